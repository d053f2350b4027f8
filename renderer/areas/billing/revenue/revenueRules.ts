import { parseDay, timeNow, toIsoDay } from '#core/kit/dates';
import type { DayRange } from '#core/kit/periods';
import type { RevenueMonth, RevenueShare } from '../services/revenueAnswers';

/** So many calendar months, the last one being that of the day. */
export const monthsUntil =
  (count: number) =>
  (day: string): DayRange => {
    const date = parseDay(day) ?? timeNow();
    return { start: toIsoDay(new Date(date.getFullYear(), date.getMonth() + 1 - count, 1)), end: day };
  };

/** The height of a bar in per cent of the tallest; small values stay visible, nothing is a hairline. */
export function barHeight(value: number, largest: number): string {
  if (value <= 0) return '1px';
  return `${Math.max(3, Math.round((value / Math.max(1, largest)) * 100))}%`;
}

export const largestOf = (months: readonly RevenueMonth[]): number =>
  Math.max(1, ...months.flatMap(({ revenue, writeOffs, credits }) => [revenue, writeOffs, credits]));

export interface Slice extends RevenueShare {
  /** Of the whole, in per cent. */
  share: number;
  /** Where it begins and how long it is on a circle of length 100. */
  start: number;
  length: number;
}

/** The shares as slices of a ring, clockwise from the top; what nobody paid is left out. */
export function slicesOf(shares: readonly RevenueShare[]): Slice[] {
  const paid = shares.filter(({ amount }) => amount > 0);
  const total = paid.reduce((sum, { amount }) => sum + amount, 0) || 1;
  let start = 0;
  return paid.map(each => {
    const length = (each.amount / total) * 100;
    const slice = { ...each, share: Math.round(length), start, length };
    start += length;
    return slice;
  });
}

/** "31 – 60" as "31–60 days"; "Current" stays. */
export const ageText = (name: string): string =>
  /^\d+(\s*[-–]\s*\d+|\+)$/.test(name) ? `${name.replace(/\s*[-–]\s*/, '–')} days` : name;
