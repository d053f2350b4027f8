import {
  addDays,
  dayAndMonth,
  formatDay,
  MONTHS,
  parseDay,
  SHORT_MONTHS,
  timeNow,
  today,
  toIsoDay,
  weekdayName,
} from '#core/kit/dates';
import { type DayRange, monthOf as daysOfMonth, weekOf, yearOf } from '#core/kit/periods';

export type { DayRange } from '#core/kit/periods';

export type CalendarMode = 'day' | 'week' | 'month' | 'year';

const dateOf = (day: string): Date => parseDay(day) ?? timeNow();
const weekdayOf = (day: string) => weekdayName(dateOf(day)).slice(0, 3);
const monthOf = (day: string) => MONTHS[dateOf(day).getMonth()]!;

const weekStartOf = (day: string): string => weekOf(day).start;

/** The days that are shown when this day is chosen. */
export function getAppointmentRange(mode: CalendarMode, day: string): DayRange {
  if (mode === 'week') return weekOf(day);
  if (mode === 'month') return daysOfMonth(day);
  return mode === 'year' ? yearOf(day) : { start: day, end: day };
}

/** A short caption for the figures of a range. */
export function formatRangeLabel(mode: CalendarMode, { start, end }: DayRange): string {
  const date = dateOf(start);
  if (mode === 'year') return String(date.getFullYear());
  if (mode === 'month') return `${SHORT_MONTHS[date.getMonth()]} ${date.getFullYear()}`;
  if (mode === 'week') return `${dayAndMonth(date)} – ${dayAndMonth(dateOf(end))}`;
  return start === today() ? 'Today' : dayAndMonth(date);
}

export interface StripDay {
  date: string;
  /** "MON" */
  weekday: string;
  /** "05" */
  number: string;
}

/** The seven days around a day, from Monday on. */
export const weekStrip = (day: string): StripDay[] =>
  Array.from({ length: 7 }, (_, index) => {
    const date = addDays(weekStartOf(day), index);
    return {
      date,
      weekday: weekdayOf(date).toUpperCase(),
      number: date.slice(8),
    };
  });

const monthAndYear = (day: string) => `${monthOf(day)} ${dateOf(day).getFullYear()}`;

export function rangeHeading(mode: CalendarMode, day: string): string {
  if (mode === 'year') return day.slice(0, 4);
  if (mode === 'month') return monthAndYear(day);
  if (mode === 'day') return `${weekdayOf(day)} ${day.slice(8)}`;
  const { start, end } = getAppointmentRange('week', day);
  const short = (date: string) => `${SHORT_MONTHS[dateOf(date).getMonth()]} ${dateOf(date).getDate()}`;
  return `Week of ${short(start)} – ${short(end)}`;
}

/** The month around a day or week; nothing where the heading says it already. */
export function monthCaption(mode: CalendarMode, day: string): string {
  if (mode === 'year' || mode === 'month') return '';
  return monthAndYear(mode === 'week' ? weekStartOf(day) : day);
}

/** "Wednesday, 30/12/2026" */
export const todayCaption = (now = timeNow()): string => `${weekdayName(now)}, ${formatDay(now)}`;

/** The same day one period on, or back; the 31st becomes the last day of a shorter month. */
export function stepDay(mode: CalendarMode, day: string, by: 1 | -1): string {
  if (mode === 'day') return addDays(day, by);
  if (mode === 'week') return addDays(day, 7 * by);
  const date = dateOf(day);
  const month = date.getMonth() + (mode === 'year' ? 12 * by : by);
  const last = new Date(date.getFullYear(), month + 1, 0);
  last.setDate(Math.min(date.getDate(), last.getDate()));
  return toIsoDay(last);
}
