/*
 * Lays out one roster shift to read, with closing as the sole thing to do. Attendance decides the
 * clock rows: a no-show takes the place of the clock-in time, and a shift still ahead gets no
 * clock-in value.
 */
import { serverNow } from '#core/http/serverTime';
import { Dialog } from '#ui/dialogs/Dialog';
import { FactList } from '#ui/page/FactList';
import type { RosterShift } from '../../services/rosterService';
import {
  describeShift,
  factsOf,
  formatHours,
  shiftClock,
  shiftPlace,
  shiftTimes,
} from '../../shared/my-shifts/shiftRules';

/** A shift for which there is nothing to do: one that is over, or that lies months ahead. */
export function ShiftFactsDialog({ shift, onClose }: { shift: RosterShift; onClose: () => void }) {
  const { status, clockInAt, clockOutAt, workedHours } = shift.attendance ?? {};
  // A time that is missing, or that shiftClock turns into nothing, reads "Not recorded".
  const clock = (at = '') => shiftClock(shift, at) || 'Not recorded';
  const came = status === 'no_show' ? 'Recorded as not attended' : clock(clockInAt);
  // While the shift is ahead, a missing clock-in is no omission, so its row gets false instead of
  // "Not recorded".
  const isAhead = factsOf(shift, serverNow()).isAhead;
  return (
    <Dialog title={describeShift(shift)} sub={shiftPlace(shift)} size={420} onClose={onClose}>
      <FactList
        facts={[
          ['Rostered', shiftTimes(shift)],
          ['Role', shift.roleRequired],
          ['Clocked in', !isAhead && came],
          ['Clocked out', clockInAt && clock(clockOutAt)],
          ['Worked', workedHours !== undefined && formatHours(workedHours)],
          ['Note', shift.notes, true],
        ]}
      />
    </Dialog>
  );
}
