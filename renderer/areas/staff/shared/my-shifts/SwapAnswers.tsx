/*
 * Shows the two sides of shift swaps that do not belong to a single roster shift: requests this
 * person has to answer, and what became of earlier ones. Both components read their lists from the
 * same MyShifts object and draw each request as a ShiftLine, with swapShift turning the request
 * into its day, text and colour. An answer goes to the roster service through one action, which is
 * given that object to reload. Either component draws nothing when its list is empty.
 */
import { Button } from '@mantine/core';
import { ActionError } from '#ui/data/ActionError';
import { LoadFailed } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { PageCard } from '#ui/page/PageCard';
import { SteadyList } from '#ui/table/SteadyList';
import { rosterService, type ShiftSwap } from '../../services/rosterService';
import { isWaitingSwap, SWAP_STATUSES } from '../../vocabularyOfRosters';
import { withReasons } from './rosterRefusals';
import { ShiftLine } from './ShiftLine';
import { dateLabel, dayOf, shiftColour, shiftName, shiftTimes } from './shiftRules';
import type { MyShifts } from './useMyShifts';

/** The shift that a request is about. */
const swapShift = ({ requesterSlot, shiftDate }: ShiftSwap) => ({
  day: requesterSlot ? dayOf(requesterSlot) : shiftDate,
  shift: requesterSlot
    ? [shiftName(requesterSlot), shiftTimes(requesterSlot)].filter(Boolean).join(' ')
    : 'a shift',
  colour: requesterSlot && shiftColour(requesterSlot),
});

/** Colleagues who ask this person to take a shift. */
export function SwapAnswers({ mine, focused }: { mine: MyShifts; focused?: string }) {
  const { toAnswer, swaps } = mine;
  // One action serves the whole list: while any answer is under way, answer.busy disables the
  // buttons of all requests, and a failure shows once above them.
  const answer = useAction(
    (swap: ShiftSwap, agree: boolean) => withReasons(() => rosterService.answerSwap(swap._id, { agree })),
    { reload: mine, done: false },
  );
  // The failure takes over the card just while there is no data at all; after a first success, a
  // failed reload leaves the known requests in place. This has to come before the test for an
  // empty list, which would otherwise hide a failed load.
  if (swaps.error && !swaps.data) {
    return (
      <PageCard title="Waiting for you" flush>
        <LoadFailed
          error={swaps.error}
          what="Requests of colleagues could not be loaded."
          onRetry={swaps.reload}
          busy={swaps.loading}
        />
      </PageCard>
    );
  }
  if (toAnswer.length === 0) return null;
  return (
    <PageCard title="Waiting for you" count={toAnswer.length} flush>
      <ActionError of={answer} m="sm" />
      <SteadyList className="mys-list" aria-label="Waiting for you">
        {toAnswer.map(swap => {
          const name = swap.requesterName || 'A colleague';
          const own = swap.counterpartySlot;
          // A request with a counterpartySlot is an exchange, and the sentence then names the
          // shift that would be given away. Without one it ends after "asks you to take it".
          const inReturn = own ? `, and takes your ${shiftName(own)} of ${dateLabel(dayOf(own))} for it` : '';
          // The sentence sets its own full stop after the quoted reason, so one at the end of the
          // reason is cut off first: "Family visit." is shown as “Family visit”.
          return (
            <ShiftLine
              key={swap._id}
              {...swapShift(swap)}
              marked={swap._id === focused}
              under={
                <>
                  {name} asks you to take it{inReturn}
                  {swap.reason && `: “${swap.reason.replace(/\.$/, '')}”`}. If you agree, a manager decides;
                  until then it stays theirs.
                </>
              }
            >
              <Button
                size="xs"
                disabled={answer.busy}
                aria-label={`Agree to take the shift of ${name}`}
                onClick={() => void answer.run(swap, true)}
              >
                Agree
              </Button>
              <Button
                size="xs"
                variant="default"
                disabled={answer.busy}
                aria-label={`Decline the shift of ${name}`}
                onClick={() => void answer.run(swap, false)}
              >
                Decline
              </Button>
            </ShiftLine>
          );
        })}
      </SteadyList>
    </PageCard>
  );
}

/** What became of requests, one's own and those of others; the own ones that wait stand with their shifts. */
export function SwapHistory({ mine: { agreed, asked } }: { mine: MyShifts }) {
  // Holds the very objects of asked, not copies, because asked.includes(swap) below tells own
  // requests from those of others by identity. A copied row would read "from" where it should read
  // "asked".
  const rows = [...agreed, ...asked.filter(swap => !isWaitingSwap(swap))];
  if (rows.length === 0) return null;
  return (
    <PageCard title="Shift swaps" count={rows.length} flush>
      <ul className="mys-list" aria-label="Shift swaps">
        {rows.map(swap => (
          <ShiftLine
            key={swap._id}
            {...swapShift(swap)}
            under={[
              asked.includes(swap)
                ? swap.counterpartyName && `asked ${swap.counterpartyName}`
                : swap.requesterName && `from ${swap.requesterName}`,
              swap.notes && `“${swap.notes}”`,
            ]
              .filter(Boolean)
              .join(' · ')}
          >
            <SWAP_STATUSES.Badge of={swap.status} />
          </ShiftLine>
        ))}
      </ul>
    </PageCard>
  );
}
