/*
 * Lists the nurse's next shifts, with buttons to clock in or out, to ask for a swap and to
 * withdraw such a request. The rows are drawn from the shared MyShifts state and judged against
 * its clock time, so a reload of that state redraws them. Clocking goes through the clock handed
 * in by the page, a withdrawal through an action held here, and a swap through a dialog that opens
 * for the shift kept in state.
 */
import { Button } from '@mantine/core';
import { IconArrowsExchange } from '@tabler/icons-react';
import { useState } from 'react';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { PageCard } from '#ui/page/PageCard';
import { type RosterShift, rosterService, type ShiftSwap } from '../../services/rosterService';
import { withReasons } from '../../shared/my-shifts/rosterRefusals';
import { ShiftLine } from '../../shared/my-shifts/ShiftLine';
import { SwapRequestDialog } from '../../shared/my-shifts/SwapRequestDialog';
import {
  dayOf,
  factsOf,
  isOfToday,
  shiftColour,
  shiftName,
  shiftTimes,
} from '../../shared/my-shifts/shiftRules';
import { waitingSwapOf } from '../../shared/my-shifts/swapRules';
import type { Clock } from '../../shared/my-shifts/useClock';
import type { MyShifts } from '../../shared/my-shifts/useMyShifts';
import { SWAP_STATUSES } from '../../vocabulary';

/** So many are read without scrolling. */
const FIRST = 6;

/**
 * The order of the tests matters. A no-show wins over any clock times, and the clock-out is asked
 * before the clock-in, since a finished shift that has both would otherwise read as still running.
 * Hours are rounded to one decimal, so 7.96 reads "8.0h".
 */
function attendanceText({ attendance }: RosterShift): string {
  // A shift without attendance falls back to an empty object, passes every test below and ends as
  // an empty text.
  const { status, clockInAt, clockOutAt, workedHours = 0, lateMinutes = 0 } = attendance ?? {};
  if (status === 'no_show') return 'Recorded as not attended';
  if (clockOutAt) return `Clocked out · ${workedHours.toFixed(1)}h`;
  if (clockInAt) return `On shift${lateMinutes > 0 ? ` · ${lateMinutes} min late` : ''}`;
  return '';
}

interface ComingShiftsProps {
  mine: MyShifts;
  clock: Clock;
  /** The shift that was opened in the calendar. */
  focused?: string;
}

/** A nurse's next shifts, each with what she can do about it. */
export function ComingShifts({ mine, clock, focused }: ComingShiftsProps) {
  const { upcoming, next, now, asked, roster, reload, ownIds } = mine;
  // Only ever set to true: once opened, the list stays whole until the component is mounted anew.
  const [isWhole, setWhole] = useState(false);
  const [swapping, setSwapping] = useState<RosterShift>();
  // This is -1 when nothing is focused or the shift is not in the list, and -1 never reaches
  // FIRST, so the list stays short.
  const place = upcoming.findIndex(({ _id }) => _id === focused);
  // A focused shift must be drawn to be marked and scrolled to. At index 5 it is among the first
  // six; at index 6 it would be cut off, so the whole list opens.
  const shown = isWhole || place >= FIRST ? upcoming : upcoming.slice(0, FIRST);
  // One action serves all rows, so while a withdrawal runs every Withdraw button is disabled. Its
  // error stands above the list, not in the row.
  const withdraw = useAction((swap: ShiftSwap) => withReasons(() => rosterService.withdrawSwap(swap._id)), {
    reload: mine,
    done: 'Swap request withdrawn. You keep the shift.',
  });

  const line = (shift: RosterShift) => {
    const { isAhead, canClockIn, canClockOut } = factsOf(shift, now);
    // A waiting swap decides between the two swap buttons: a shift that is ahead offers Swap
    // without one and Withdraw with one, never both.
    const swap = waitingSwapOf(shift._id, asked);
    const isToday = isOfToday(shift, now);
    // An empty text is dropped by the filter below, together with a false TODAY and missing notes,
    // so no separator is left hanging.
    const attended = attendanceText(shift);
    return (
      <ShiftLine
        key={shift._id}
        day={dayOf(shift)}
        shift={`${shiftName(shift)} ${shiftTimes(shift)}`}
        colour={shiftColour(shift)}
        marked={shift._id === focused}
        under={
          <>
            {[isToday && 'TODAY', shift.roleRequired, attended, shift.notes].filter(Boolean).join(' · ')}
            {swap && (
              <>
                {' · '}asked {swap.counterpartyName || 'a colleague'} <SWAP_STATUSES.Badge of={swap.status} />
              </>
            )}
          </>
        }
      >
        {/* The next one has its clock above. */}
        {shift !== next && (canClockIn || canClockOut) && (
          <Button
            size="xs"
            variant={canClockIn ? undefined : 'default'}
            disabled={clock.busy}
            onClick={() => (canClockIn ? clock.clockIn(shift) : clock.clockOut(shift))}
          >
            {canClockIn ? 'Clock in' : 'Clock out'}
          </Button>
        )}
        {isAhead && !swap && (
          <Button
            size="xs"
            variant="default"
            leftSection={<IconArrowsExchange size={14} />}
            onClick={() => setSwapping(shift)}
          >
            Swap
          </Button>
        )}
        {isAhead && swap && (
          <Button
            size="xs"
            variant="default"
            disabled={withdraw.busy}
            onClick={() => void withdraw.run(swap)}
          >
            Withdraw
          </Button>
        )}
      </ShiftLine>
    );
  };

  // The count is left out until the roster has data, and also while onlyOwn is set. "Show all"
  // goes away by itself once as many rows are shown as there are shifts.
  return (
    <PageCard
      title="Coming shifts"
      count={roster.data && !roster.onlyOwn ? upcoming.length : undefined}
      flush
    >
      <div>
        <ActionError of={withdraw} m="sm" />
        <Loaded
          from={roster}
          failed="Your shifts could not be loaded."
          empty="No shifts are published for you in the next six weeks"
          isEmpty={() => upcoming.length === 0}
        >
          {() => (
            <ul className="mys-list" aria-label="Coming shifts">
              {shown.map(line)}
            </ul>
          )}
        </Loaded>
        {upcoming.length > shown.length && (
          <Button variant="subtle" fullWidth radius={0} onClick={() => setWhole(true)}>
            Show all {upcoming.length}
          </Button>
        )}
      </div>
      {swapping && (
        <SwapRequestDialog
          shift={swapping}
          ownIds={ownIds}
          reload={reload}
          onClose={() => setSwapping(undefined)}
        />
      )}
    </PageCard>
  );
}
