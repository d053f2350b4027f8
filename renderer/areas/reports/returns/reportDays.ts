import { addDays, MONTHS, parseDay } from '#core/kit/dates';
import { type DayRange, monthCode, monthOf, type PeriodPreset, quarterOf, yearOf } from '#core/kit/periods';

export const MONTH_NAMES: readonly string[] = MONTHS;

export interface PeriodDay {
  /** "YYYY-MM-DD", by which the answers' daily rows are found. */
  date: string;
  day: number;
  /** "5 Mar" */
  label: string;
}

const shortMonth = (date: Date) => MONTH_NAMES[date.getMonth()]!.slice(0, 3);

/** The days of a return, the first and the last included. */
export function periodDays(from: string, to: string): PeriodDay[] {
  const days: PeriodDay[] = [];
  for (let date = from; date && date <= to; date = addDays(date, 1)) {
    const day = parseDay(date);
    if (!day) break;
    days.push({ date, day: day.getDate(), label: `${day.getDate()} ${shortMonth(day)}` });
  }
  return days;
}

/** "5 Mar 2024" on every return, however the person wants dates on the screen: the ministry reads it. */
export function formatReportDate(date: string): string {
  const day = parseDay(date);
  return day ? `${day.getDate()} ${shortMonth(day)} ${day.getFullYear()}` : date;
}

/** "1 Nov 2026 — 30 Nov 2026", or the one day. */
export const formatReportPeriod = (startDate: string, endDate: string): string =>
  startDate === endDate
    ? formatReportDate(startDate)
    : `${formatReportDate(startDate)} — ${formatReportDate(endDate)}`;

/** "1 to 30 Nov 2026" for the screen, where it stands in a line with other words. */
export function periodSpan({ start, end }: DayRange): string {
  if (start === end) return formatReportDate(start);
  if (start.slice(0, 7) === end.slice(0, 7)) return `${Number(start.slice(8))} to ${formatReportDate(end)}`;
  if (start.slice(0, 4) !== end.slice(0, 4)) return `${formatReportDate(start)} to ${formatReportDate(end)}`;
  return `${formatReportDate(start).slice(0, -5)} to ${formatReportDate(end)}`;
}

type Frequency = 'month' | 'quarter' | 'year';

const quarterPreset = (today: string, by: number): PeriodPreset => {
  const days = quarterOf(today, by);
  const quarter = Math.ceil(Number(days.start.slice(5, 7)) / 3);
  const year = days.start.slice(0, 4);
  return { value: `quarter-${quarter}-${year}`, label: `Quarter ${quarter}, ${year}`, days: () => days };
};

const yearPreset = (today: string, by: number): PeriodPreset => {
  const year = Number(today.slice(0, 4)) + by;
  return { value: `year-${year}`, label: `${year}`, days: () => yearOf(`${year}-01-01`) };
};

/** The periods that a return can be for: the running one, then the last whole one, with which it opens, and those before. */
export function returnPeriods(frequency: Frequency, today: string): PeriodPreset[] {
  const back = [0, -1, -2, -3, -4, -5];
  if (frequency === 'quarter') return back.map(by => quarterPreset(today, by));
  if (frequency === 'year') return back.map(by => yearPreset(today, by));
  const lastMonth = addDays(monthOf(today).start, -1);
  return [
    { value: monthCode(today), label: 'This month', days: () => monthOf(today) },
    { value: monthCode(lastMonth), label: 'Last month', days: () => monthOf(lastMonth) },
  ];
}
