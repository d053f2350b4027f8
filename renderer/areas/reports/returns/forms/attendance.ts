import { counted } from '#core/display/counts';
import { asNumber, asText, type Fields } from '#core/kit/answers';
import { rowsOf } from '../formValues';
import { periodDays } from '../reportDays';

const NOBODY = { male: 0, female: 0, other: 0, total: 0 };
const sumOf = (rows: readonly Fields[], name: string) =>
  rows.reduce((sum, row) => sum + (asNumber(row[name]) ?? 0), 0);

/**
 * One row a day of the period, with the sums over them. Some servers give a row only the day of the month: it is used
 * where that number occurs once, or a visit would count in every month of a quarter.
 */
export function dailyAttendance(answer: Fields, startDate: string, endDate: string): Fields {
  const filed = new Map<string, Fields>();
  for (const row of rowsOf(answer.dailyAttendance)) {
    const date = asText(row.date).slice(0, 10);
    const day = asNumber(row.day);
    if (date) filed.set(date, row);
    else if (day !== undefined) filed.set(String(Math.trunc(day)), row);
  }
  const days = periodDays(startDate, endDate);
  const times = new Map<number, number>();
  for (const { day } of days) times.set(day, (times.get(day) ?? 0) + 1);
  const rows = days.map(({ date, day, label }) => {
    const byNumber = times.get(day) === 1 ? filed.get(String(day)) : undefined;
    return { ...(filed.get(date) ?? byNumber ?? NOBODY), label };
  });
  const sums = { male: sumOf(rows, 'male'), female: sumOf(rows, 'female'), other: sumOf(rows, 'other') };
  return { ...answer, dailyAttendance: rows, sums };
}

/** The service counts visits too whose day it doesn't know, or which lie outside the period. */
export function unplacedVisits(answer: Fields): string {
  const placed = sumOf(rowsOf(answer.dailyAttendance), 'total');
  const by = (asNumber(answer.totalVisits) ?? 0) - placed;
  if (by > 0)
    return `The total holds ${counted(by, 'visit that belongs', 'visits that belong')} to none of these days.`;
  if (by < 0) return `These days hold ${(-by).toLocaleString('en')} more than the total.`;
  return '';
}
