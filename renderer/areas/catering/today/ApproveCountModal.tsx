import { Alert, Button, Skeleton, Text } from '@mantine/core';
import { IconAlertTriangle, IconBan } from '@tabler/icons-react';
import { Fragment, useState } from 'react';
import { counted } from '#core/display/counts';
import { formatOpsDateShort, formatOpsTime } from '#core/display/facilityTime';
import { isOfflineError } from '#core/http/ApiError';
import { byServers } from '#core/http/serverTime';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import type { Board, CountPreview } from '../services/cateringRecords';
import { cateringService } from '../services/cateringService';
import { useKitchen } from '../shared/kitchen';
import { mealLabel, mealWord } from '../vocabulary';
import { type ApprovedBeds, bedsToApprove, countOfBoard, newBeds, placeOf, wardsOfCount } from './approval';
import { withoutMeal } from './wardBeds';

interface ApproveCountModalProps {
  /** The day's board, for when the count can't be asked for. */
  board: Board;
  /** When the server told it, in milliseconds. */
  boardAt: number;
  date: string;
  meal: string;
  reload: { reload: () => Promise<void> };
  onPrint: () => void;
  /** The server has it. */
  onApproved: () => void;
  onClose: () => void;
}

interface CountToReadProps {
  count: CountPreview;
  board: Board;
  /** What was refused before: beds that stand differently since are marked. */
  refused?: ApprovedBeds;
}

/** Who gets no tray and who another one, how many of each diet, and which wards have not signed. */
function CountToRead({ count, board, refused }: CountToReadProps) {
  const wards = wardsOfCount(count, board);
  const beds = bedsToApprove(wards);
  const fresh = newBeds(refused, beds);
  return (
    <>
      <div className="ml-approve">
        <section data-serve="none">
          <h3>
            <IconBan size={18} aria-hidden="true" />{' '}
            {counted(
              wards.reduce((sum, ward) => sum + withoutMeal(ward), 0),
              'bed gets',
              'beds get',
            )}{' '}
            NO MEAL
          </h3>
          {beds.noMeal.map(({ ward, beds: places }) => (
            <p key={ward}>
              {ward}
              <b>
                {places.map(bed => (
                  <Fragment key={bed}>
                    <span data-new={fresh.has(placeOf(ward, bed)) || undefined}>{bed}</span>{' '}
                  </Fragment>
                ))}
              </b>
            </p>
          ))}
        </section>
        <section data-serve="safe">
          <h3>
            <IconAlertTriangle size={18} aria-hidden="true" />{' '}
            {counted(beds.safe.length, 'bed gets', 'beds get')} a SAFE MEAL
          </h3>
          {beds.safe.map(({ ward, bed, who, without }) => (
            <p key={placeOf(ward, bed)} data-new={fresh.has(placeOf(ward, bed)) || undefined} title={ward}>
              <b>{bed}</b> {who}
              <b>{without}</b>
            </p>
          ))}
          {beds.check.length > 0 && (
            <h3 className="ml-check">
              {counted(beds.check.length, 'allergy', 'allergies')} to check with the ward
            </h3>
          )}
          {beds.check.map(({ ward, bed, who, text }) => (
            <p key={placeOf(ward, bed)} title={ward}>
              <b>{bed}</b> {who} <b>“{text}”</b>
            </p>
          ))}
        </section>
        <dl>
          {[
            ['Normal', count.totals.normal],
            ['Light or soft', count.totals.soft],
            ['Special', count.totals.special],
          ].map(([diet, number]) => (
            <div key={diet}>
              <dt>{diet}</dt>
              <dd>{number}</dd>
            </div>
          ))}
          {Object.entries(count.totals.specialByType).map(([diet, number]) => (
            <div key={diet} data-kind>
              <dt>{diet}</dt>
              <dd>{number}</dd>
            </div>
          ))}
        </dl>
      </div>
      {fresh.size > 0 && (
        <Alert color="critical" mb="sm">
          <b>New since you read it:</b> {[...fresh].join(', ')}
        </Alert>
      )}
      {count.totalWards > 0 && (
        <Text size="sm" c="gray.7" mb="xs">
          {count.signedWards < count.totalWards
            ? `${count.signedWards} of ${count.totalWards} wards signed.`
            : `All ${count.totalWards} wards signed.`}
        </Text>
      )}
      {count.unsignedWards.map(({ wardName, using, meals, neededTrays = meals }) => (
        <Alert key={wardName} color="warning" icon={<IconAlertTriangle size={18} />} mb="xs">
          <b>{wardName} has not signed.</b>{' '}
          {using ? `Its ${meals} trays are the count of ${using}.` : 'It has no count.'}
          {neededTrays !== meals && ` Who is there now needs ${neededTrays}.`}
        </Alert>
      ))}
      {!count.menuPublished && (
        <Alert color="warning" icon={<IconAlertTriangle size={18} />}>
          <b>No published menu</b> for this meal, so allergy checks did not run.
        </Alert>
      )}
    </>
  );
}

/** Before the kitchen cooks, its supervisor sees every bed that gets no tray, and every safe one. */
export function ApproveCountModal(props: ApproveCountModalProps) {
  const { board, boardAt, date, meal, reload, onPrint, onApproved, onClose } = props;
  const { userName, tz } = useKitchen();
  const asked = useLoaded({
    choice: [date, meal],
    load: signal => cateringService.countPreview(date, meal, signal),
    every: 0,
  });
  // An earlier refusal has shown what is new: that stays marked until it is approved.
  const [refused, setRefused] = useState<ApprovedBeds>();
  const isOffline = asked.fromCache || (!asked.data && isOfflineError(asked.error));
  const isSameBoard = board.meal === meal && board.date === date;
  // This device's copy of the count may be hours older than the board behind it.
  const isBoardNewer = isSameBoard && (!asked.data || boardAt > asked.loadedAt);
  // The kitchen has to cook also where only the count fails; the server still compares what is approved.
  const isFailed = !asked.data && Boolean(asked.error);
  const count = (isOffline || isFailed) && isBoardNewer ? countOfBoard(board) : asked.data;
  const countedAt = isBoardNewer ? boardAt : asked.loadedAt;
  const asOf =
    countedAt > 0 ? ` as of ${formatOpsTime(new Date(byServers(countedAt)).toISOString(), tz)}` : '';
  const beds = bedsToApprove(count ? wardsOfCount(count, board) : []);
  const approve = useAction(
    () =>
      cateringService.approveCount(
        {
          date,
          meal,
          totals: count!.totals,
          byWard: count!.wards.map(({ wardId, totals }) => ({ wardId, totals })),
        },
        `${mealLabel(meal)} meal count approval for ${date}`,
        // The count can't be looked at once more before it is sent: then the server alone compares it.
        isFailed && !isOffline ? undefined : count,
      ),
    {
      done: 'Count approved.',
      reload,
      onDone: (_, waits) => {
        if (!waits) onApproved();
        onClose();
      },
      onFailed: () => {
        setRefused(before => before ?? beds);
        void asked.reload();
      },
    },
  );
  const trays = count?.totals.meals;
  return (
    <Dialog
      title={`Approve ${trays === undefined ? 'the' : trays} ${mealWord(meal)} trays for ${formatOpsDateShort(date)}?`}
      sub="Approving sends the count to the kitchen board and locks it. Later ward changes come in as amendments."
      size={820}
      onClose={onClose}
      busy={approve.busy}
      foot={
        <>
          <p className="ml-sign">
            <b>{userName}, Catering Supervisor</b>
            Recorded with your name, the time and this computer
          </p>
          <Button variant="default" onClick={onPrint}>
            Print count
          </Button>
          <Button
            disabled={!count || asked.loading || asked.refreshing}
            loading={approve.busy}
            onClick={() => approve.run()}
          >
            Approve and send to kitchen
          </Button>
        </>
      }
    >
      <ActionError of={approve} />
      {isFailed && !isOffline && count && (
        <Alert color="warning" mb="sm">
          <b>The count could not be loaded.</b> These are the numbers on the board{asOf}. Ward changes after
          now come in as amendments.
        </Alert>
      )}
      {isOffline && count && (
        <Alert color="warning" mb="sm">
          <b>You are offline.</b> These are the numbers on the board{asOf}. Approving saves them here and
          sends them when the connection returns; ward changes after now come in as amendments.
        </Alert>
      )}
      {!count && (
        <Loaded
          from={asked}
          failed="The count could not be loaded."
          // As high as what comes: a dialog that grows moves away from under the pointer.
          skeleton={
            isSameBoard ? (
              <Skeleton aria-hidden="true">
                <CountToRead count={countOfBoard(board)} board={board} />
              </Skeleton>
            ) : undefined
          }
        >
          {() => null}
        </Loaded>
      )}
      {count && <CountToRead count={count} board={board} refused={refused} />}
    </Dialog>
  );
}
