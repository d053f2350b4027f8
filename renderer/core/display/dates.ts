import {
  type DateValue,
  formatDay,
  formatTime,
  parseMoment,
  SHORT_MONTHS,
  timeNow,
  toIsoDay,
} from '#core/kit/dates';
import { twoDigits } from '#core/kit/words';

/** "YYYY-MM-DD" of the local calendar day of a moment, whatever the date is in UTC. */
export const toLocalIsoDate = (moment: Date = timeNow()): string => toIsoDay(moment);

const clockOf = (hours: number, minutes: number) =>
  `${twoDigits(hours % 12 || 12)}:${twoDigits(minutes)} ${hours < 12 ? 'AM' : 'PM'}`;

/** "02:05 PM" in local time, of a moment or of "14:05"; for screens that are asked for the clock of 12 hours. */
export function formatClock(value: DateValue, missing = '--'): string {
  const [, hours, minutes] = /^(\d\d):(\d\d)(?::\d\d)?$/.exec(String(value ?? '')) ?? [];
  if (hours && minutes) return clockOf(Number(hours), Number(minutes));
  const moment = parseMoment(value);
  return moment ? clockOf(moment.getHours(), moment.getMinutes()) : missing;
}

/** "05 Mar 2026" in local time, as receipts and summaries write a day. */
export function paddedDay(value: DateValue, missing = ''): string {
  const moment = parseMoment(value);
  if (!moment) return missing;
  return `${twoDigits(moment.getDate())} ${SHORT_MONTHS[moment.getMonth()]} ${moment.getFullYear()}`;
}

/** "05 Mar 2026 14:05". */
export const paddedDateTime = (value: DateValue): string =>
  parseMoment(value) ? `${paddedDay(value)} ${formatTime(value)}` : '';

/** "05/03/2026, 02:05 PM" in local time. */
export function formatDateTime12h(value: DateValue, missing = '—'): string {
  const moment = parseMoment(value);
  return moment ? `${formatDay(moment, 'numeric')}, ${formatClock(moment)}` : missing;
}

/** "Mar 5, 2:05 PM" in local time, or "—". */
export function formatUsShortDateTime(value: DateValue): string {
  const moment = parseMoment(value);
  if (!moment) return '—';
  const hours = moment.getHours();
  const minutes = twoDigits(moment.getMinutes());
  const day = `${SHORT_MONTHS[moment.getMonth()]} ${moment.getDate()}`;
  return `${day}, ${hours % 12 || 12}:${minutes} ${hours < 12 ? 'AM' : 'PM'}`;
}
