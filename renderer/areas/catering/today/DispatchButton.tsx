import { Button } from '@mantine/core';
import { formatOpsTime } from '#core/display/facilityTime';
import { apiErrorMessage } from '#core/kit/errors';
import { tellOutcome } from '#ui/data/tellDone';
import { useAction } from '#ui/data/useAction';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { Toast } from '#ui/feedback/Toast';
import type { Board, WardRow } from '../services/cateringRecords';
import { cateringService } from '../services/cateringService';
import { useKitchen } from '../shared/kitchen';
import { mealLabel } from '../vocabulary';
import { toLookAt } from './wardBeds';

interface DispatchButtonProps {
  ward: WardRow;
  date: string;
  meal: string;
  approvedAt: string;
  /** For when the day can't be asked for. */
  board: Board;
  reload: { reload: () => Promise<void> };
}

/** Sends the trolley of one ward. Each is sent by itself: several leave the kitchen within the same moment. */
export function DispatchButton({ ward, date, meal, approvedAt, board, reload }: DispatchButtonProps) {
  const { wardId, wardName } = ward;
  const { tz } = useKitchen();
  const prompt = usePrompt();
  const areTraysRight = async (changes: readonly string[]) =>
    changes.length === 0 ||
    (await prompt.confirm({
      title: `Are these trays of ${wardName} right?`,
      message: (
        <ul className="ui-bullets">
          {changes.map(text => (
            <li key={text}>{text}</li>
          ))}
        </ul>
      ),
      confirmLabel: 'They are right, dispatch',
      cancelLabel: 'Not yet',
      danger: true,
    }));
  /** Somebody may have begun to fast since the list was loaded: the tray must not leave before it is looked at anew. */
  const dispatch = async () => {
    const fresh = await cateringService.todayNow({ date, meal }).catch(() => undefined);
    const row = (fresh ?? board).wards.find(each => each.wardId === wardId);
    if (!row) return;
    if (row.delivery.dispatchedAt) {
      Toast.info(`${wardName} has its trolley since ${formatOpsTime(row.delivery.dispatchedAt, tz)}.`);
      return;
    }
    const changes = toLookAt(row, approvedAt);
    if (!fresh) changes.push('Newer changes could not be loaded: ask the ward who fasts');
    if (!(await areTraysRight(changes))) return;
    try {
      // Other trolleys may have left while this one was asked about: only its own write tells whether it waits here.
      await tellOutcome(async () => {
        await cateringService.markDispatched(
          { date, meal, wardId },
          `${mealLabel(meal)} dispatched to ${wardName}, ${date}`,
        );
        return `${wardName} dispatched.`;
      });
    } catch (error) {
      // The button goes with its trolley, which a colleague may have sent.
      Toast.error(`${wardName}: ${apiErrorMessage(error)}`);
    }
  };
  const action = useAction(dispatch, { done: false, reload });
  return (
    <Button
      size="xs"
      variant="default"
      loading={action.busy}
      onClick={() => void action.run()}
      aria-label={`Dispatch to ${wardName}`}
    >
      Dispatch
    </Button>
  );
}
