import { addDays, formatDay, parseDay, SHORT_MONTHS, timeNow, today, toIsoDay } from './dates';

/** First and last day, both included, as "YYYY-MM-DD" of the local calendar. */
export interface DayRange {
  start: string;
  end: string;
}

/** A period with a name. Without `days` it narrows nothing. */
export interface PeriodPreset {
  value: string;
  label: string;
  days?: (today: string) => DayRange;
}

const dateOf = (day: string): Date => parseDay(day) ?? timeNow();
const between = (year: number, firstMonth: number, months: number): DayRange => ({
  start: toIsoDay(new Date(year, firstMonth, 1)),
  end: toIsoDay(new Date(year, firstMonth + months, 0)),
});

/** Monday to Sunday around a day. */
export function weekOf(day: string): DayRange {
  const start = addDays(day, -((dateOf(day).getDay() + 6) % 7));
  return { start, end: addDays(start, 6) };
}

export const monthOf = (day: string): DayRange =>
  between(dateOf(day).getFullYear(), dateOf(day).getMonth(), 1);

export const yearOf = (day: string): DayRange => between(dateOf(day).getFullYear(), 0, 12);

/** The quarter around a day; `-1` is the one before. */
export const quarterOf = (day: string, by = 0): DayRange =>
  between(dateOf(day).getFullYear(), (Math.floor(dateOf(day).getMonth() / 3) + by) * 3, 3);

/** So many days, the last one being today. */
export const lastDays =
  (count: number) =>
  (day: string): DayRange => ({ start: addDays(day, 1 - count), end: day });

export const PERIODS: readonly PeriodPreset[] = [
  { value: 'all', label: 'All Time' },
  { value: 'today', label: 'Today', days: lastDays(1) },
  { value: 'week', label: 'This Week', days: weekOf },
  { value: 'month', label: 'This Month', days: monthOf },
  { value: 'year', label: 'This Year', days: yearOf },
];

/** The code of the month that a day lies in; January is 0. */
export const monthCode = (day: string): string => `month-${Number(day.slice(5, 7)) - 1}-${day.slice(0, 4)}`;

/** The code of any days; one day when the second is left out. */
export const customCode = (from: string, to = ''): string => `custom-${from}_${to || from}`;

export const isCustom = (period: string): boolean => period.startsWith('custom-');

/** The month that a code names, as its days. */
export function chosenMonth(period: string): DayRange | undefined {
  const [, month, year] = /^month-(\d{1,2})-(\d{4})$/.exec(period) ?? [];
  return month && year && Number(month) < 12 ? between(Number(year), Number(month), 1) : undefined;
}

function chosenDays(period: string): DayRange | undefined {
  const [, from = '', to = ''] = /^custom-([\d-]{10})_([\d-]{10})$/.exec(period) ?? [];
  if (!parseDay(from) || !parseDay(to)) return undefined;
  return from <= to ? { start: from, end: to } : { start: to, end: from };
}

/** The days of a period: one of the table's, a month or any days. Nothing where it narrows nothing. */
export function daysOfPeriod(
  period: string | undefined,
  presets: readonly PeriodPreset[] = PERIODS,
  day = today(),
): DayRange | undefined {
  if (!period) return undefined;
  const preset = presets.find(({ value }) => value === period);
  return preset ? preset.days?.(day) : (chosenMonth(period) ?? chosenDays(period));
}

/** How a period is called: "This Week", "Mar 2026", "01/03/2026 – 10/03/2026". */
export function periodLabel(period: string, presets: readonly PeriodPreset[] = PERIODS): string {
  const month = chosenMonth(period);
  if (month) return `${SHORT_MONTHS[dateOf(month.start).getMonth()]} ${month.start.slice(0, 4)}`;
  const days = chosenDays(period);
  if (days?.start === days?.end && days) return formatDay(days.start);
  if (days) return `${formatDay(days.start)} – ${formatDay(days.end)}`;
  return presets.find(({ value }) => value === period)?.label ?? (period || (presets[0]?.label ?? ''));
}
