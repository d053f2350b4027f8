/*
 * Draws the shifts of one day as coloured labels. In short form it names the first two and folds
 * the others into a "+n more" whose tooltip gives their times; in detail each is written out with
 * times and place.
 */
import type { CSSProperties } from 'react';
import type { RosterShiftEvent } from './rosterEvents';

const timesOf = ({ hours }: RosterShiftEvent) => hours.join('–');
const inFull = (shift: RosterShiftEvent) => `${shift.label} shift · ${timesOf(shift)} · ${shift.place}`;

interface CalendarDayHeaderProps {
  shifts: readonly RosterShiftEvent[];
  /** All of them, with times and places. */
  detailed?: boolean;
}

const SHOWN = 2;

/** The doctor's shifts beside the number of a day. */
export function CalendarDayHeader({ shifts, detailed = false }: CalendarDayHeaderProps) {
  const shown = detailed ? shifts : shifts.slice(0, SHOWN);
  // Empty in detail, where the whole list is shown; of five shifts in short form, three are left
  // here.
  const others = shifts.slice(shown.length);
  return (
    <span className="dc-shifts">
      {shown.map(shift => (
        <span key={shift.id} title={inFull(shift)} style={{ '--dc-shift': shift.colorHex } as CSSProperties}>
          {detailed ? inFull(shift) : shift.label}
        </span>
      ))}
      {others.length > 0 && (
        <span title={others.map(shift => `${shift.label} shift · ${timesOf(shift)}`).join('\n')}>
          +{others.length} more
        </span>
      )}
    </span>
  );
}
