/*
 * Writes a date value as day-first text with a twelve-hour clock.
 */
import { type DateValue, parseMoment } from '#core/kit/dates';

const two = (value: number) => String(value).padStart(2, '0');

/** "05/03/2025, 01:07 PM" in local time, or "—". */
export function formatDateTime12h(value: DateValue): string {
  const moment = parseMoment(value);
  if (!moment) return '—';
  // `getMonth` counts from 0, so March comes as 2.
  const day = [two(moment.getDate()), two(moment.getMonth() + 1), moment.getFullYear()].join('/');
  const hours = moment.getHours();
  // Hours 0 and 12 both leave 0, which becomes 12: 00:05 reads "12:05 AM".
  return `${day}, ${two(hours % 12 || 12)}:${two(moment.getMinutes())} ${hours < 12 ? 'AM' : 'PM'}`;
}
