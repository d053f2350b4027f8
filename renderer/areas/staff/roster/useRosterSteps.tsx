/*
 * Carries a roster period through generating, publishing and its changes of status. Each step
 * clears the last notice, asks where a confirmation is needed, calls the service and reports the
 * outcome through the one shared notice. The periods, slots and violations are handed to each
 * action as what to reload, because the board reads its state from them. Reopening a published
 * period goes through a dialog that takes a reason, which the caller has to render; the other
 * questions go through the prompt.
 */
import { type ReactNode, useState } from 'react';
import { counted } from '#core/display/counts';
import { ApiError } from '#core/http/ApiError';
import { serverNow } from '#core/http/serverTime';
import { apiErrorMessage } from '#core/kit/errors';
import { useAction } from '#ui/data/useAction';
import { ReasonDialog } from '#ui/dialogs/ReasonDialog';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { rosterService } from '../services/rosterService';
import { ROSTER_STATUSES } from '../vocabulary';
import {
  countOf,
  gapsIn,
  generatedNotice,
  type Notice,
  nextToLose,
  periodLabel,
  publishedNotice,
  shortfallLines,
  slotState,
  weekdayAndDay,
} from './rosterRules';
import type { RosterBoardStore } from './useRosterBoard';

/** Generating, publishing and the states of a period, each with what it asks and what it then says. */
export function useRosterSteps(board: RosterBoardStore) {
  const { period, periods, slots, violations, unit, openCount } = board;
  const prompt = usePrompt();
  const [notice, say] = useState<Notice>();
  const [reopening, setReopening] = useState(false);
  const id = period?._id ?? '';
  const reload = [periods, slots, violations];
  const failed = (text: string) => (error: unknown) =>
    say({ kind: 'error', text, detail: apiErrorMessage(error) });

  /** Where only the answer was lost, the period itself tells what came of it. */
  const publishingFailed = async (error: unknown) => {
    // Only an error that may have reached the server is worth checking. If that check fails too,
    // the empty list leads to the ordinary failure notice.
    const isUnclear = error instanceof ApiError && error.mayHaveArrived;
    const known = isUnclear ? await rosterService.getPeriods({ unitId: unit.id }).catch(() => []) : [];
    if (known.some(({ _id, status }) => _id === id && status === 'published'))
      say({ kind: 'info', text: 'Published, though the server’s answer was lost. Staff see their shifts.' });
    else failed('Publishing failed.')(error);
  };

  const generate = useAction(
    () => {
      say(undefined);
      return rosterService.generate(id);
    },
    {
      reload,
      done: false,
      onDone: result => say(generatedNotice(result)),
      onFailed: failed('Generation failed.'),
    },
  );

  const publish = useAction(
    async () => {
      say(undefined);
      // With open shifts this question is skipped, because the refusal below asks a fuller one;
      // the planner is then not asked twice.
      if (openCount === 0) {
        const isMeant = await prompt.confirm({
          title: `Publish ${period ? periodLabel(period) : 'this roster'}?`,
          message: `Everybody on it is told of their shifts at once, on ${unit.name || 'this unit'}.`,
          confirmLabel: 'Publish',
        });
        if (!isMeant) return undefined;
      }
      try {
        // The first attempt never allows gaps, so the server decides whether there are any, even
        // when the loaded slots are out of date.
        return await rosterService.publish(id, { allowGaps: false });
      } catch (error) {
        const refusal = gapsIn(error);
        // An error that is not about gaps goes on to publishingFailed.
        if (!refusal) throw error;
        const isMeant = await prompt.confirm({
          title: `Publish with ${counted(refusal.gaps, 'unfilled shift')}?`,
          message: (
            <>
              Publishing records the shortfall against this period and puts these shifts on the uncovered
              list. Staff are notified of the shifts that ARE filled.
              <ul className="ui-bullets">
                {shortfallLines(refusal).map(line => (
                  <li key={line}>{line}</li>
                ))}
              </ul>
            </>
          ),
          confirmLabel: 'Publish anyway',
          danger: true,
        });
        // Declining gives undefined, as at the first question, and onDone then says nothing. A
        // failure of this second attempt also ends in publishingFailed.
        return isMeant ? rosterService.publish(id, { allowGaps: true }) : undefined;
      }
    },
    {
      reload,
      done: false,
      onDone: result => result && say(publishedNotice(result, unit.type, unit.name)),
      onFailed: publishingFailed,
    },
  );

  const change = async (status: string, reason?: string) => {
    // The reason is sent only when there is one, so the plain changes carry the status alone.
    await rosterService.changeStatus(id, reason ? { status, reason } : { status });
    say({ kind: 'info', text: `Roster is now ${ROSTER_STATUSES.label(status).toLowerCase()}.` });
  };
  // Used for the changes that are confirmed by prompt. The reason dialog calls change directly and
  // is given the same reload list.
  const changeStatus = useAction(change, {
    reload,
    done: false,
    onFailed: failed('Could not change the roster status.'),
  });

  const ask = async (
    status: string,
    title: string,
    message: string,
    confirmLabel: string,
    danger = false,
  ) => {
    say(undefined);
    if (await prompt.confirm({ title, message, confirmLabel, danger })) await changeStatus.run(status);
  };
  // A published roster is the only one that needs a reason to go back to draft; from other states
  // a plain confirmation is enough.
  const toDraft = () =>
    period?.status === 'published'
      ? setReopening(true)
      : ask(
          'draft',
          'Move this roster back to draft?',
          'It can be edited and regenerated again.',
          'Back to draft',
        );
  const toReview = () =>
    ask(
      'review',
      'Mark this roster ready for review?',
      'It stays editable and can still be published or sent back.',
      'Ready for review',
    );
  const toClosed = () => {
    // Server time decides what is still to come, so a wrong clock on this computer does not alter
    // the warning. A shift starting at 14:00 counts at 13:59 but no longer at 14:00, and cancelled
    // ones never count.
    const now = serverNow().getTime();
    const coming = (slots.data ?? []).filter(
      slot => slotState(slot) !== 'cancelled' && Date.parse(slot.shiftStart) > now,
    ).length;
    const warning = coming > 0 ? ` ${countOf(coming)} still to come could be given to nobody any more.` : '';
    return ask(
      'closed',
      'Close this roster period?',
      `A closed period is history: it can no longer be changed. Do this once the dates have passed.${warning}`,
      'Close period',
      true,
    );
  };

  /** Who loses their beds first: a shift that begins in an hour has nobody then. */
  const losing = reopening ? nextToLose(slots.data ?? [], serverNow().getTime()) : [];
  // With nobody to lose, next is undefined and the paragraph naming the shift and its people is
  // left out.
  const [next] = losing;
  const dialog: ReactNode = reopening && (
    <ReasonDialog
      title="Move this roster back to draft?"
      message={
        <>
          Future shifts leave the ward's live coverage until it is published again. Shifts already under way
          stay as they are. Staff keep their notifications.
          {next && (
            <p>
              <b>
                The next to lose its people: {next.shiftDefinition.label.toLowerCase()} of{' '}
                {weekdayAndDay(next.shiftDate)},{' '}
                {countOf(losing.length, 'person').replace('persons', 'people')}
              </b>{' '}
              ({losing.map(slot => slot.assignedStaffName).join(', ')}).
            </p>
          )}
        </>
      }
      label="Why is the published roster being reopened?"
      confirmLabel="Back to draft"
      danger
      reload={reload}
      onConfirm={reason => change('draft', reason)}
      onClose={() => setReopening(false)}
    />
  );

  return {
    notice,
    say,
    generate,
    publish,
    toDraft,
    toReview,
    toClosed,
    dialog,
    busy: generate.busy || publish.busy || changeStatus.busy,
  };
}
