import { addDays, daysBetween, parseDay } from '#core/kit/dates';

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
