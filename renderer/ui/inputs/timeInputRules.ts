/*
 * Turns typed text into a time, or a day and time, in two steps: a mask puts the digits into their
 * places, then a check yields a value, a message or a state. The rules for a moment build on those
 * for a time and leave the day to the date rules. Limits are compared only once both parts are
 * whole, and a value far from now gets a question instead of a refusal.
 */
import { counted } from '#core/display/counts';
import { serverNow } from '#core/http/serverTime';
import { type DateValue, formatDateTime, formatTime, localMoment, parseMoment } from '#core/kit/dates';
import { checkEntry, maskDate, shownDate } from './dateInputRules';
import type { EntryCheck, EntryRules } from './typedEntry';

/** "9:05", "905" and "0905" all mean "09:05". */
export function maskTime(text: string): string {
  // A lone first digit is a whole hour: "1:30" becomes "01:30", while "130" has no separator and
  // reads as "13:0".
  const digits = text.replace(/^\D*(\d)(?=\D)/, '0$1').replace(/\D/g, '');
  // No hour begins with 3 to 9.
  const four = (/^[3-9]/.test(digits) ? `0${digits}` : digits).slice(0, 4);
  return [four.slice(0, 2), four.slice(2)].filter(Boolean).join(':');
}

function checkTime(entry: string): EntryCheck {
  const [hours = '', minutes = ''] = entry.split(':');
  if (!hours) return { state: 'empty' };
  if (hours.length === 2 && Number(hours) > 23) return { message: 'Hours go from 00 to 23.' };
  // One digit is judged by the lowest minute it can begin: "6" counts as 60 and is refused at
  // once, "5" as 50 and is incomplete.
  if (minutes && Number(minutes.padEnd(2, '0')) > 59) return { message: 'Minutes go from 00 to 59.' };
  return minutes.length < 2 ? { state: 'incomplete' } : { value: entry };
}

const asTime = (value: string) => formatTime(value, '');

export const timeRules: EntryRules = {
  mask: maskTime,
  check: checkTime,
  typed: asTime,
  shown: asTime,
  quoted: asTime,
  whole: 'Enter the full time as HH:MM, 24 hours.',
};

export interface MomentLimits {
  /** A moment. Absent: now; empty or null: no upper bound. */
  max?: DateValue;
  min?: DateValue;
  /** What the clock shows by which it is typed. */
  now?: () => Date;
}

const DAY = 86_400_000;
/** Nearer than that a year was hardly mistyped. */
const LONG_DAYS = 300;

/** What a moment makes one ask: in January people write last year's number. */
export function askAboutMoment(value: string, now = serverNow()): string {
  const moment = parseMoment(value);
  const days = moment ? Math.round((now.getTime() - moment.getTime()) / DAY) : 0;
  if (Math.abs(days) < LONG_DAYS) return '';
  // 365 days give 12 months; from 24 months on, years are counted, so 730 days read as 2 years.
  const months = Math.round(Math.abs(days) / 30.44);
  const apart = months < 24 ? counted(months, 'month') : counted(Math.round(months / 12), 'year');
  return `${written(value)}? That is ${days > 0 ? `${apart} ago` : `in ${apart}`}.`;
}

/**
 * A full masked date is 14 characters long; whatever follows belongs to the time.
 */
const datePart = (entry: string) => entry.slice(0, 14);
const timePart = (entry: string) => entry.slice(14);
const written = (value: DateValue) => formatDateTime(value, 'short', '');

function checkMoment(entry: string, { min, max, now = serverNow }: MomentLimits): EntryCheck {
  const day = checkEntry(datePart(entry), { max: null });
  if (!('value' in day)) return day;
  const time = checkTime(maskTime(timePart(entry)));
  // A day without a time is incomplete, not empty, or leaving the box would give no message.
  if (!('value' in time)) return 'message' in time ? time : { state: 'incomplete' };
  const value = `${day.value}T${time.value}`;
  const moment = parseMoment(value)!;
  const latest = parseMoment(max);
  const earliest = parseMoment(min);
  // Only an absent limit means now; null gets past this line and the next.
  if (max === undefined && moment > now()) return { message: "Can't be in the future." };
  if (latest && moment > latest) return { message: `Can't be after ${written(latest)}.` };
  if (earliest && moment < earliest) return { message: `Can't be before ${written(earliest)}.` };
  return { value };
}

export const momentRules = (limits: MomentLimits): EntryRules => ({
  mask: text => {
    const date = maskDate(text);
    // Drops the first eight digits with their separators, so the rest of a pasted text is the time
    // alone.
    const time = text.replace(/^\D*(\d\D*){8}/, '');
    return date.length < 14 || !/\d/.test(time) ? date : `${date}, ${maskTime(time)}`;
  },
  check: entry => checkMoment(entry, limits),
  typed: value => {
    const moment = localMoment(value);
    return moment ? `${shownDate(moment.slice(0, 10))}, ${moment.slice(11)}` : value;
  },
  shown: written,
  quoted: written,
  whole: 'Enter day and time as DD/MM/YYYY, HH:MM.',
});
