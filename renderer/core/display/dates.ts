import { type DateValue, MONTHS, parseMoment, toIsoDay } from '#core/kit/dates';

/** "YYYY-MM-DD" of the local calendar day of a moment, whatever the date is in UTC. */
export const toLocalIsoDate = (moment: Date = new Date()): string => toIsoDay(moment);

/** "Mar 5, 2:05 PM" in local time, or "—". */
export function formatUsShortDateTime(value: DateValue): string {
  const moment = parseMoment(value);
  if (!moment) return '—';
  const hours = moment.getHours();
  const minutes = String(moment.getMinutes()).padStart(2, '0');
  const day = `${MONTHS[moment.getMonth()]!.slice(0, 3)} ${moment.getDate()}`;
  return `${day}, ${hours % 12 || 12}:${minutes} ${hours < 12 ? 'AM' : 'PM'}`;
}
