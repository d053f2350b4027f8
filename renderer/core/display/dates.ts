import { type DateValue, MONTHS, parseMoment, toIsoDay } from '#core/kit/dates';

/** "YYYY-MM-DD" of the local calendar day of a moment, whatever the date is in UTC. */
export const toLocalIsoDate = (moment: Date = new Date()): string => toIsoDay(moment);

const clockOf = (hours: number, minutes: number) =>
  `${String(hours % 12 || 12).padStart(2, '0')}:${String(minutes).padStart(2, '0')} ${hours < 12 ? 'AM' : 'PM'}`;

/** "02:05 PM" in local time, of a moment or of "14:05"; for screens that are asked for the clock of 12 hours. */
export function formatClock(value: DateValue, missing = '--'): string {
  const [, hours, minutes] = /^(\d\d):(\d\d)(?::\d\d)?$/.exec(String(value ?? '')) ?? [];
  if (hours && minutes) return clockOf(Number(hours), Number(minutes));
  const moment = parseMoment(value);
  return moment ? clockOf(moment.getHours(), moment.getMinutes()) : missing;
}

/** "Mar 5, 2:05 PM" in local time, or "—". */
export function formatUsShortDateTime(value: DateValue): string {
  const moment = parseMoment(value);
  if (!moment) return '—';
  const hours = moment.getHours();
  const minutes = String(moment.getMinutes()).padStart(2, '0');
  const day = `${MONTHS[moment.getMonth()]!.slice(0, 3)} ${moment.getDate()}`;
  return `${day}, ${hours % 12 || 12}:${minutes} ${hours < 12 ? 'AM' : 'PM'}`;
}
