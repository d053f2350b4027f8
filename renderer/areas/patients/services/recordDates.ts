import { dateOnly, parseMoment } from '#core/kit/dates';

const DAY_FIRST = /^(\d{1,2})[/.-](\d{1,2})[/.-](\d{4})$/;
// The platform reads a date into almost any text with a number in it, so the rest must look like one.
const WORDED =
  /^([a-z]{3,9},?\s+)?([a-z]{3,9}\.?\s+\d{1,2}|\d{1,2}\s+[a-z]{3,9}|\d{1,2}[/.-]\d{1,2}[/.-]\d{4})\b/i;

/** The moment that a value of a patient's record names; 12/05/2024 is 12 May, and a date alone a local day. */
export function parseFlexibleDate(value: unknown): Date | undefined {
  if (typeof value === 'number' || value instanceof Date) return parseMoment(value);
  if (typeof value !== 'string') return undefined;
  const text = value.trim();
  const [, day = '', month = '', year = ''] = DAY_FIRST.exec(text) ?? [];
  const known = parseMoment(year ? `${year}-${month.padStart(2, '0')}-${day.padStart(2, '0')}` : text);
  if (known || !WORDED.test(text)) return known;
  const date = new Date(text);
  return Number.isNaN(date.getTime()) ? undefined : date;
}

const TIME = /^\s*([01]?\d|2[0-3]):([0-5]\d)(?::([0-5]\d))?\s*(am|pm)?\s*$/i;

/** A date with the time that stands in a field of its own; a time that cannot be read changes nothing. */
export function combineDateAndTime(date: unknown, time?: unknown): Date | undefined {
  const found = typeof time === 'string' ? TIME.exec(time) : null;
  if (!found) return parseFlexibleDate(date);
  // With its time elsewhere, a date sent as midnight UTC is that calendar day and no moment.
  const day = parseFlexibleDate((typeof date === 'string' && dateOnly(date)) || date);
  if (!day) return undefined;
  const half = found[4]?.toLowerCase();
  const hour = Number(found[1]);
  const ofDay = half === 'pm' && hour < 12 ? hour + 12 : half === 'am' && hour === 12 ? 0 : hour;
  const moment = new Date(day);
  moment.setHours(ofDay, Number(found[2]), Number(found[3] ?? 0), 0);
  return moment;
}

/** Milliseconds for ordering; what has no readable date is the oldest. */
export const timeOf = (value: unknown): number =>
  parseFlexibleDate(value)?.getTime() ?? Number.NEGATIVE_INFINITY;

export const newestFirst = <T>(rows: readonly T[], moment: (row: T) => unknown): T[] =>
  rows
    .map(row => ({ row, at: timeOf(moment(row)) }))
    // Equal ones, also two without a date, keep their order.
    .sort((a, b) => (a.at === b.at ? 0 : b.at - a.at))
    .map(({ row }) => row);
