import { addDays, MONTHS, parseDay } from '#core/kit/dates';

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
