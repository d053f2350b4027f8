/*
 * Holds the wording and fixed vocabulary of the queue and its calendar. The functions are pure:
 * they turn waits, day counts and opening hours into short texts, and `hoursText` relies on the
 * week order of `WEEKDAY_NAMES`.
 */
import { twoDigits } from '#core/kit/words';
import { vocabulary } from '#ui/badges/vocabulary';
import type { OpeningHours } from '../services/workspace/queue';

export const WEEKDAY_NAMES = [
  'Monday',
  'Tuesday',
  'Wednesday',
  'Thursday',
  'Friday',
  'Saturday',
  'Sunday',
] as const;

export const QUEUE_STAGES = vocabulary({
  waiting: ['Waiting', 'warning'],
  with_clinician: ['With clinician', 'info'],
  paused: ['Paused', 'warning'],
  in_bed: ['In a bed', 'gray'],
  late: ['Late'],
  booked: ['Booked', 'gray'],
  done: ['Seen', 'gray'],
  no_show: ['No-show'],
  cancelled: ['Cancelled'],
});

/** Somebody who waits longer has waited too long. */
export const LONG_WAIT = 60;

/** "48 min", "1 h 15", or "—" while nobody waits. */
export function formatWaitMinutes(minutes: number | null | undefined): string {
  if (minutes === undefined || minutes === null) return '—';
  // 59 stays "59 min"; 75 gives 1 and a rest of 15, "1 h 15"; 120 gives "2 h 00".
  return minutes < 60 ? `${minutes} min` : `${Math.floor(minutes / 60)} h ${twoDigits(minutes % 60)}`;
}

interface BookedDay {
  open: boolean;
  booked: number | undefined;
  outsideHours: number | undefined;
}

/** "2026-12-31: 4 booked, 1 outside hours, closed"; nothing of a day that nobody has counted. */
export function bookedText(date: string, day: BookedDay | undefined): string | undefined {
  if (!day) return undefined;
  const { booked = 0, outsideHours, open } = day;
  // Zero or unknown bookings outside hours are falsy and fall out in the filter, whereas "0
  // booked" is a text and stays.
  const parts = [`${booked} booked`, outsideHours && `${outsideHours} outside hours`, !open && 'closed'];
  return `${date}: ${parts.filter(Boolean).join(', ')}`;
}

/** "Mon–Fri 08:00–16:00" */
export function hoursText({ days, start, end }: OpeningHours): string {
  // Walks the week rather than `days`, so the order in which days were stored doesn't matter.
  const open = WEEKDAY_NAMES.map((name, index) => ({
    index,
    short: name.slice(0, 3),
    isOpen: days.includes(name),
  })).filter(({ isOpen }) => isOpen);
  const [first, last] = [open[0], open.at(-1)];
  // The indexes rise, so last minus first equals the count less one only without a gap. Monday to
  // Wednesday: 2 − 0 = 3 − 1, a range. Monday, Wednesday, Friday: 4 − 0 is not 2, a list. The week
  // doesn't wrap, so Saturday to Monday reads "Mon, Sat, Sun".
  const isRow = first && last && open.length >= 3 && last.index - first.index === open.length - 1;
  const which =
    open.length === WEEKDAY_NAMES.length
      ? 'Every day'
      : isRow
        ? `${first.short}–${last.short}`
        : open.map(({ short }) => short).join(', ');
  return `${which} ${start}–${end}`;
}
