/*
 * Draws one table line of the attendance list: person, clocked times, hours, status and at most
 * one action button. What it says and offers comes from the attendance rules; what the viewer may
 * do comes in as flags. The component is memoised, so it depends on its parent for props that stay
 * equal from one render to the next.
 */
import { Button } from '@mantine/core';
import { memo } from 'react';
import { PersonCell } from '#ui/people/PersonCell';
import type { AttendanceRow } from '../../services/rosterService';
import { HoursBar } from '../../shared/my-shifts/HoursBar';
import { clockedTimes } from '../../shared/my-shifts/historyRules';
import { formatHours, shiftPlace } from '../../shared/my-shifts/shiftRules';
import { AttendanceStatusCell } from './AttendanceStatusCell';
import {
  actionFor,
  hoursWorked,
  isAtWork,
  shareWorked,
  type TimesKind,
  timeWarnings,
} from './attendanceRules';

/** The same for as long as the list stands: a week has hundreds of lines. */
export interface LineActs {
  open: (row: AttendanceRow) => void;
  ask: (kind: TimesKind, row: AttendanceRow) => void;
  findCover: (row: AttendanceRow) => void;
}

interface AttendanceLineProps {
  row: AttendanceRow;
  /** Only for those whose hours grow. */
  now?: Date;
  isOpen: boolean;
  canCorrect: boolean;
  canBoard: boolean;
  acts: LineActs;
}

/** One person on one shift. */
export const AttendanceLine = memo(function AttendanceLine(props: AttendanceLineProps) {
  // The list hands over `now` just for rows at work, so the other lines keep equal props and are
  // not drawn again every minute. The fixed date fills the place for those.
  const { row, now = new Date(0), isOpen, canCorrect, canBoard, acts } = props;
  const warnings = timeWarnings(row);
  // Undefined means there are no worked hours to show, and the cell falls back to the rostered
  // ones. A zero still gets its bar.
  const worked = hoursWorked(row, now);
  const { main, label } = actionFor(row);
  // Finding cover needs the right to the board, and any other action the right to correct. With
  // 'none' there is no button, whatever the rights.
  const isOffered = main === 'board' ? canBoard : main !== 'none' && canCorrect;
  return (
    <tr
      data-replaced={row.coveredBy !== '' || undefined}
      aria-current={isOpen || undefined}
      onClick={event => {
        // Clicks inside a button are left to that button. Otherwise the name would call open
        // twice, and the action button would open the drawer along with its dialog.
        if (!(event.target as HTMLElement).closest('button')) acts.open(row);
      }}
    >
      <td>
        <button type="button" className="sa-person" onClick={() => acts.open(row)}>
          <PersonCell
            name={row.staffName || 'Nobody assigned'}
            detail={[row.roleRequired, shiftPlace(row)].filter(Boolean).join(' · ')}
          />
        </button>
      </td>
      <td>
        {clockedTimes(row, 'now') || <span className="mys-quiet">—</span>}
        {warnings && <small className="sa-warning">{warnings}</small>}
      </td>
      <td>
        {worked === undefined ? (
          <span className="mys-quiet">{formatHours(row.plannedHours)} rostered</span>
        ) : (
          <HoursBar worked={worked} share={shareWorked(row, now)}>
            {isAtWork(row) ? ' so far' : ` / ${formatHours(row.plannedHours)}`}
          </HoursBar>
        )}
      </td>
      <td>
        <AttendanceStatusCell row={row} />
      </td>
      <td>
        {isOffered && (
          <Button
            size="xs"
            variant="default"
            onClick={() => (main === 'board' ? acts.findCover(row) : acts.ask(main as TimesKind, row))}
          >
            {label}
          </Button>
        )}
      </td>
    </tr>
  );
});
