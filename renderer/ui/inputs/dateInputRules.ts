import { dateOnly, hospitalDay, today } from '#core/kit/dates';
import type { EntryCheck, EntryRules } from './typedEntry';

export interface DateLimits {
  /** ISO date. Absent: today; empty or null: no upper bound. */
  max?: string | null;
  min?: string;
}

/** The hospital may be a day ahead of this computer: a baby of this morning is none of tomorrow. */
const present = () => [today(), hospitalDay()].sort()[1]!;

/** The latest allowed date as an ISO date, or an empty text. */
export const latestOf = ({ max }: DateLimits): string => (max === undefined ? present() : (max ?? ''));

/** What somebody typed or pasted, in the mask "DD / MM / YYYY". */
export function maskDate(text: string): string {
  const digits = text.replace(/\D/g, '').slice(0, 8);
  return [digits.slice(0, 2), digits.slice(2, 4), digits.slice(4)].filter(Boolean).join(' / ');
}

const parts = (value: string) => (dateOnly(value) || value).split('-');

/** An ISO date as it stands in the box; a text that is no date stays as it is. */
export function shownDate(value: string): string {
  const [year, month, day, ...more] = parts(value);
  return day === undefined || more.length > 0 ? value : `${day} / ${month} / ${year}`;
}

/** The same for messages: "03/05/2024". */
export const quotedDate = (value: string): string => shownDate(value).replaceAll(' / ', '/');

/** What a typed entry means so far: a date to report, a message, or neither yet. */
export function checkEntry(entry: string, limits: DateLimits): EntryCheck {
  const digits = entry.replace(/\D/g, '');
  if (!digits) return { state: 'empty' };
  const [day, month, year] = [digits.slice(0, 2), digits.slice(2, 4), digits.slice(4, 8)];
  if (day.length === 2 && !within(day, 31)) return { message: 'Day must be 01–31 (DD/MM/YYYY).' };
  if (month.length === 2 && !within(month, 12)) {
    return { message: 'Month must be 01–12 — the format is DD/MM/YYYY.' };
  }
  if (digits.length < 8) return { state: 'incomplete' };
  const date = `${year}-${month}-${day}`;
  // The digits of 2012-10-12 begin with a day, too: nobody here means the year 1012.
  if (year < '1800' || dateOnly(date) !== date)
    return { message: `${day}/${month}/${year} isn't a real date.` };
  const latest = latestOf(limits);
  if (latest && date > latest) return { message: `Can't be after ${quotedDate(latest)}.` };
  if (limits.min && date < limits.min) return { message: `Can't be before ${quotedDate(limits.min)}.` };
  return { value: date };
}

const within = (digits: string, most: number) => Number(digits) >= 1 && Number(digits) <= most;

export const dateRules = (limits: DateLimits): EntryRules => ({
  mask: maskDate,
  check: entry => checkEntry(entry, limits),
  typed: shownDate,
  shown: shownDate,
  quoted: quotedDate,
  whole: 'Enter the full date as DD/MM/YYYY.',
});
