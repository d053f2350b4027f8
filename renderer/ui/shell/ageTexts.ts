/*
 * Turns a moment into the text of its age, in three wordings for three places. Each takes the
 * present as a parameter, so that tests can fix it, and tries its limits from the shortest up; a
 * moment slightly ahead of this clock therefore reads as "just now".
 */
import { byServers } from '#core/http/serverTime';
import { formatTime } from '#core/kit/dates';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

const clock = (time: number) => formatTime(byServers(time));

/** Age of the last synchronisation on the administrators' pill. */
export function pillAge(time: number | null, now = Date.now()): string {
  if (time === null) return '';
  const age = now - time;
  if (age < 30_000) return 'Just now';
  if (age < MINUTE) return '< 1m ago';
  if (age < HOUR) return `${Math.floor(age / MINUTE)}m ago`;
  // From an hour on the pill names the clock time instead of counting; from a day on, the date
  // stands before it.
  if (age < DAY) return clock(time);
  const day = new Date(time).toLocaleDateString([], { month: 'short', day: 'numeric' });
  return `${day} ${clock(time)}`;
}

/** Age of the last synchronisation in the role dashboards. */
export function indicatorAge(time: number | null, now = Date.now()): string {
  if (time === null) return 'never';
  const age = now - time;
  if (age < MINUTE) return 'just now';
  if (age < HOUR) return `${Math.floor(age / MINUTE)}m ago`;
  if (age < DAY) return `${Math.floor(age / HOUR)}h ago`;
  return `${Math.floor(age / DAY)}d ago`;
}

/** Age of a notification, in words. */
export function notificationAge(time: number, now = Date.now()): string {
  const age = now - time;
  // `n` is at least 1, as shorter ages have returned before: 90 minutes round down to "1 hour
  // ago".
  const words = (n: number, unit: string) => `${n} ${unit}${n > 1 ? 's' : ''} ago`;
  if (age < MINUTE) return 'Just now';
  if (age < HOUR) return `${Math.floor(age / MINUTE)} min ago`;
  if (age < DAY) return words(Math.floor(age / HOUR), 'hour');
  return words(Math.floor(age / DAY), 'day');
}

export const clockTime = clock;
