import { addDays, daysBetween, formatDay, parseDay } from '#core/kit/dates';
import { LEAVE_REASONS } from '../../vocabularyOfRosters';

/** Longer absences are leave, which somebody decides on. */
const LONGEST = 31;

export interface Absence {
  type: string;
  startDate: string;
  endDate: string;
  note: string;
}

/** What keeps an absence from being reported, by the field that has to change. */
export function checkAbsence(
  { type, startDate, endDate, note }: Absence,
  today: string,
): Partial<Record<keyof Absence, string>> {
  if (!type) return { type: 'Please choose a reason.' };
  if (!parseDay(startDate) || !parseDay(endDate) || endDate < startDate)
    return {
      [parseDay(startDate) ? 'endDate' : 'startDate']: 'Choose a start date and an end date on or after it.',
    };
  if (startDate < addDays(today, -1))
    return { startDate: 'An absence can only be reported from yesterday onwards.' };
  if (daysBetween(startDate, endDate) + 1 > LONGEST)
    return { endDate: 'Absences longer than 31 days need a leave request instead.' };
  if (type === 'other' && !note.trim()) return { note: 'Add a note saying why, for the reason "Other".' };
  return {};
}

/** "5 Mar 2026", or both ends. */
export const shortRange = ({ startDate, endDate }: Pick<Absence, 'startDate' | 'endDate'>): string =>
  startDate === endDate ? formatDay(startDate) : `${formatDay(startDate)} – ${formatDay(endDate)}`;

/** Why somebody is away; what was asked for often begins with its kind. */
export function leaveText({ leaveType, reason }: { leaveType: string; reason: string }): string {
  const kind = leaveType ? LEAVE_REASONS.label(leaveType) : reason ? '' : 'Annual leave';
  return reason.toLowerCase().startsWith(kind.toLowerCase())
    ? reason
    : [kind, reason].filter(Boolean).join(': ');
}

const NOT_TOLD = 'Nobody has been told yet: call whoever is in charge.';

/** What a report of whole days has come to; without a number, the server has not heard of it. */
export function absenceOutcome(freed: number | undefined): string {
  if (freed === undefined) return `Absence saved. ${NOT_TOLD}`;
  return freed > 0
    ? `Recorded. ${freed} of your shifts ${freed === 1 ? 'was' : 'were'} freed and your managers have been told, so they can be covered.`
    : 'Recorded. You had no rostered shifts in those dates.';
}

/** What calling off one shift has come to. */
export function callOffOutcome(freed: number | undefined): string {
  if (freed === undefined) return `Absence saved. ${NOT_TOLD}`;
  return freed > 0
    ? 'The shift is off your roster and your managers have been told.'
    : 'Recorded. The shift was no longer on your roster.';
}
