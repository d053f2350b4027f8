import type { RosterShift } from '#areas/staff/services/rosterService';
import { shiftClock } from '#areas/staff/shared/my-shifts/shiftRules';
import { asText, idOf } from '#core/kit/answers';
import { parseMoment, timeNow, toIsoDay } from '#core/kit/dates';

/** A rostered shift, as calendars and the line about the next one show it. */
export interface RosterShiftEvent {
  id: string;
  slotId: string;
  source: 'roster_shift';
  label: string;
  place: string;
  title: string;
  start: Date;
  end: Date;
  /** "08:00" and "16:30" by the hospital's clock, whatever this computer is set to. */
  hours: readonly [from: string, to: string];
  /** "YYYY-MM-DD" of the day that it belongs to. */
  shiftDate: string;
  colorHex: string;
  attendance?: RosterShift['attendance'];
}

const PLACES: Record<string, string> = { theatre: 'Theatre', department: 'Department' };

function eventOf(shift: RosterShift): RosterShiftEvent | undefined {
  const slotId = idOf(shift);
  const [start, end] = [parseMoment(shift.shiftStart), parseMoment(shift.shiftEnd)];
  if (!slotId || !start || !end || end <= start) return undefined;
  const { label, code, colour } = shift.shiftDefinition ?? {};
  const name = label || code || 'Shift';
  const place = asText(shift.unitName) || PLACES[asText(shift.unitType)] || 'Ward';
  return {
    id: `shift-${slotId}`,
    slotId,
    source: 'roster_shift',
    label: name,
    place,
    title: `${name} shift · ${place}`,
    start,
    end,
    hours: [shiftClock(shift, start), shiftClock(shift, end)],
    shiftDate: asText(shift.shiftDate).slice(0, 10) || toIsoDay(start),
    colorHex: colour || '#0EA5E9',
    attendance: shift.attendance,
  };
}

/** The shifts that have a beginning and an end, earliest first. */
export const rosterShiftsToCalendarEvents = (shifts: readonly RosterShift[]): RosterShiftEvent[] =>
  shifts.flatMap(shift => eventOf(shift) ?? []).sort((a, b) => a.start.getTime() - b.start.getTime());

export type NextShift = RosterShiftEvent & { live: boolean };

/** The shift of now, else the next one. */
export function nextShiftOf(events: readonly RosterShiftEvent[], now = timeNow()): NextShift | undefined {
  const next = events.find(({ end }) => end > now);
  return next && { ...next, live: next.start <= now };
}
