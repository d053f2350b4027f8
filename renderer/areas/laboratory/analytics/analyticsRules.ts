import { asNumber } from '#core/kit/answers';
import {
  addDays,
  daysBetween,
  MONTHS,
  parseDay,
  SHORT_MONTHS,
  timeNow,
  today,
  toIsoDay,
  weekdayName,
} from '#core/kit/dates';
import { type DayRange, monthOf, type PeriodPreset } from '#core/kit/periods';
import type { VolumeBucket } from '../services/labAnalyticsService';

/** The days that are shown, and those with which they are compared; all as "YYYY-MM-DD". */
export interface AnalyticsPeriod {
  startDate: string;
  endDate: string;
  prevStartDate: string;
  prevEndDate: string;
  label: string;
  volumePeriod: 'daily' | 'weekly';
}

const dateOf = (day: string): Date => parseDay(day) ?? timeNow();
const monthName = (day: string) => MONTHS[dateOf(day).getMonth()]!;
const shortMonth = (day: string) => SHORT_MONTHS[dateOf(day).getMonth()]!;
const yearOf = (day: string) => dateOf(day).getFullYear();
const dayNumber = (day: string) => dateOf(day).getDate();

/** The month so many months away from that of a day. */
function monthsFrom(day: string, by: number): DayRange {
  const date = dateOf(day);
  return monthOf(toIsoDay(new Date(date.getFullYear(), date.getMonth() + by, 1)));
}

export function computeAnalyticsPeriod(period: string, customStart = '', customEnd = ''): AnalyticsPeriod {
  const now = today();
  const compared = (prev: DayRange) => ({ prevStartDate: prev.start, prevEndDate: prev.end });
  const fullName = (day: string) => `${monthName(day)} ${yearOf(day)}`;
  if (period === 'This Month') {
    const startDate = monthOf(now).start;
    const days = { startDate, endDate: now, ...compared(monthsFrom(now, -1)) };
    return { ...days, label: fullName(now), volumePeriod: 'daily' };
  }
  if (period === 'Last Month') {
    const { start, end } = monthsFrom(now, -1);
    const days = { startDate: start, endDate: end, ...compared(monthsFrom(now, -2)) };
    return { ...days, label: fullName(start), volumePeriod: 'daily' };
  }
  if (period === 'Last 3 Months') {
    const startDate = monthsFrom(now, -2).start;
    const before = { start: monthsFrom(now, -5).start, end: monthsFrom(now, -3).end };
    const label = `${shortMonth(startDate)} – ${shortMonth(now)} ${yearOf(now)}`;
    return { startDate, endDate: now, ...compared(before), label, volumePeriod: 'weekly' };
  }
  const startDate = customStart || addDays(now, -30);
  const endDate = customEnd || now;
  const length = daysBetween(startDate, endDate);
  const from = `${shortMonth(startDate)} ${dayNumber(startDate)}`;
  const to = `${shortMonth(endDate)} ${dayNumber(endDate)}, ${yearOf(endDate)}`;
  return {
    startDate,
    endDate,
    ...compared({ start: addDays(startDate, -(length + 1)), end: addDays(startDate, -1) }),
    label: `${from} – ${to}`,
    volumePeriod: length > 60 ? 'weekly' : 'daily',
  };
}

/**
 * With which days the figures are compared: while a period runs, with as many of the one before as have gone by of it, or
 * each month would begin with a steep fall.
 */
export function comparedDays(period: AnalyticsPeriod): DayRange {
  const { startDate, endDate, prevStartDate, prevEndDate } = period;
  const sameDay = addDays(prevStartDate, daysBetween(startDate, endDate));
  const isRunning = endDate === today();
  return { start: prevStartDate, end: isRunning && sameDay < prevEndDate ? sameDay : prevEndDate };
}

const preset = (value: string): PeriodPreset => ({
  value,
  label: value,
  days: () => {
    const { startDate, endDate } = computeAnalyticsPeriod(value);
    return { start: startDate, end: endDate };
  },
});
export const ANALYTICS_PERIODS = ['This Month', 'Last Month', 'Last 3 Months'].map(preset);

export interface Trend {
  /** In percent. */
  value: number | string;
  up: boolean;
}

/** The change against the days before; none where one of the figures is not known, or was zero. */
export function trendOf(now: number | undefined, before: number | undefined): Trend | undefined {
  if (now === undefined || !before) return undefined;
  const change = ((now - before) / before) * 100;
  return { value: Math.abs(change).toFixed(1), up: change > 0 };
}

/** A trend that says something; `undefined` for none, no number, and no change. */
export const shownTrend = (trend?: Trend | null): Trend | undefined =>
  trend && asNumber(trend.value) ? trend : undefined;

/** Whether it is good news: for some figures a fall is. */
export const isGoodTrend = ({ up }: Trend, invertColor = false): boolean => up !== invertColor;

/** How a column of the volume stands in a chart of so many. */
export function volumeColumn(bucket: VolumeBucket, at: number, count: number, most: number) {
  const { totalTests, date } = bucket;
  const isLabelled = count <= 14 || at % Math.ceil(count / 10) === 0;
  return {
    height: totalTests > 0 ? `${Math.max(3, (100 * totalTests) / Math.max(most, 1))}%` : '2px',
    showsValue: totalTests > 0 && count <= 20,
    axis: isLabelled ? `${dayNumber(date)} ${shortMonth(date)}` : '',
  };
}

/** What a column tells when one points at it. */
export function volumeLines(bucket: VolumeBucket, money: (amount: number) => string): string[] {
  const { date, totalTests, byPriority, revenue } = bucket;
  const { routine, urgent, stat } = byPriority;
  return [
    `${weekdayName(dateOf(date)).slice(0, 3)}, ${shortMonth(date)} ${dayNumber(date)}`,
    `Tests: ${totalTests}`,
    routine > 0 && `Routine: ${routine}`,
    urgent > 0 && `Urgent: ${urgent}`,
    stat > 0 && `STAT: ${stat}`,
    revenue > 0 && `Revenue: ${money(revenue)}`,
  ].filter(line => line !== false);
}
