/*
 * Shows one attendance row in a side panel, with its times, notes and history, and offers the
 * actions that the row and the viewer's rights permit. It changes nothing itself: buttons hand the
 * row to onAction or onBoard, and the parent passes in the new row once it has loaded. The history
 * is the one thing loaded here, by the row's slot.
 */
import { Button, Group, Text } from '@mantine/core';
import { formatOpsDay, formatOpsTime } from '#core/display/facilityTime';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { FactList } from '#ui/page/FactList';
import { SidePanel } from '#ui/page/SidePanel';
import { type AttendanceRow, rosterService } from '../../services/rosterService';
import { isLate } from '../../shared/my-shifts/historyRules';
import {
  dateLabel,
  formatHours,
  formatMinutes,
  shiftClock,
  shiftPlace,
  shiftTimes,
} from '../../shared/my-shifts/shiftRules';
import { mayCorrectTimes } from '../../vocabulary';
import { AttendanceStatusCell } from './AttendanceStatusCell';
import { actionFor, hoursWorked, isAtWork, type TimesKind } from './attendanceRules';

interface ShiftAttendanceDrawerProps {
  /**
   * Expected to be the newest version of the row, since the history is asked for again when its
   * state or times differ.
   */
  row: AttendanceRow;
  now: Date;
  canCorrect: boolean;
  /** The way to the roster, for whoever may see it. */
  onBoard?: (row: AttendanceRow) => void;
  /**
   * Called with 'excuse' or with one of the kinds that ask for times; the dialog is the parent's
   * affair.
   */
  onAction: (kind: TimesKind, row: AttendanceRow) => void;
  onClose: () => void;
}

/**
 * Drops false, undefined and empty parts, so a condition can stand in the list without leaving a
 * stray dot: joined('07:05', false) is just "07:05".
 */
const joined = (...parts: (string | false | undefined)[]) => parts.filter(Boolean).join(' · ');

/** One person's shift: when they came and went, who changed that, and what can be done about it. */
export function ShiftAttendanceDrawer(props: ShiftAttendanceDrawerProps) {
  const { row, now, canCorrect, onBoard, onAction, onClose } = props;
  // History entries are shown in the time zone of the shift, not in that of this computer.
  const zone = row.shiftDefinition.timezone;
  const { main, label, excuse } = actionFor(row);
  // Missing minutes count as none, and the fact then says nothing about leaving early.
  const early = row.earlyDepartureMinutes ?? 0;
  // True if the main action itself asks for times. TypeScript carries this check over to `main` in
  // the footer, where it can be passed to onAction without a cast. For any other action the button
  // offers 'times' under the name "Correct times", provided that mayCorrectTimes agrees.
  const isTimes = main === 'clockIn' || main === 'clockOut' || main === 'times';
  const worked = hoursWorked(row, now);
  // State and both clock times belong to what the history depends on. Saving a correction or an
  // excuse changes one of them, and the list then follows without being told to reload.
  const history = useLoaded({
    choice: [row.slotId],
    view: [row.state, row.clockInAt, row.clockOutAt],
    load: signal => rosterService.getAttendanceHistory(row.slotId, signal),
  });
  // Lateness is told only beside a real clock-in, and an early end only beside a real clock-out.
  // With 75 minutes early the fact reads like "13:00 · 1 h 15 min early", but without a clock-out
  // it is the dash alone. The button to the board depends on onBoard being there, not on
  // canCorrect.
  return (
    <SidePanel
      title={row.staffName || 'Nobody assigned'}
      sub={joined(row.roleRequired, shiftPlace(row))}
      onClose={onClose}
      foot={
        <Group gap="xs">
          {canCorrect && mayCorrectTimes(row) && (
            <Button size="xs" onClick={() => onAction(isTimes ? main : 'times', row)}>
              {isTimes ? label : 'Correct times'}
            </Button>
          )}
          {canCorrect && excuse && (
            <Button size="xs" variant="default" onClick={() => onAction('excuse', row)}>
              Excuse
            </Button>
          )}
          {onBoard && (
            <Button size="xs" variant="default" onClick={() => onBoard(row)}>
              {main === 'board' ? `${label} on the Roster Board` : 'Open the Roster Board'}
            </Button>
          )}
        </Group>
      }
    >
      <Text size="sm" mb="xs">
        <b>{row.shiftLabel}</b> · {dateLabel(row.shiftDate)} · {shiftTimes(row)}
      </Text>
      <AttendanceStatusCell row={row} />
      <FactList
        facts={[
          ['Rostered', formatHours(row.plannedHours)],
          [
            'Clocked in',
            joined(
              shiftClock(row, row.clockInAt) || '—',
              row.clockInAt !== '' && isLate(row) && `${formatMinutes(row.lateMinutes ?? 0)} late`,
            ),
          ],
          [
            'Clocked out',
            joined(
              shiftClock(row, row.clockOutAt) || '—',
              row.clockOutAt !== '' && early > 0 && `${formatMinutes(early)} early`,
            ),
          ],
          ['Worked', `${formatHours(worked)}${isAtWork(row) ? ' so far' : ''}`],
          ['Notes', row.notes, true],
          ['Handover', row.handoverOverrideReason, true],
        ]}
      />
      <h3 className="sa-head">History</h3>
      <Loaded
        from={history}
        failed="Could not load the history."
        empty={<Text size="sm">Nothing recorded yet.</Text>}
      >
        {entries => (
          <ul className="mys-list">
            {entries.map(entry => (
              <li key={`${entry.at} ${entry.text}`} className="sa-entry">
                <small>
                  {formatOpsDay(entry.at, zone)} · {formatOpsTime(entry.at, zone)}
                </small>
                {joined(entry.text, entry.by)}
                {entry.reason && <small>{entry.reason}</small>}
              </li>
            ))}
          </ul>
        )}
      </Loaded>
    </SidePanel>
  );
}
