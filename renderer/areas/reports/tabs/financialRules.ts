import type { DashboardStats, RevenueMonth, RevenueShare } from '#areas/billing/services/revenueAnswers';
import type { Fields } from '#core/kit/answers';
import { chartColour } from '../shared/chartTheme';
import { pickArray, toFiniteNumber } from '../shared/reportFormats';
import { numberOf } from './trendRows';

export interface MoneySlice {
  name: string;
  value: number;
  colour: string;
  percentage?: number;
}

const byValue = (slices: readonly MoneySlice[]): MoneySlice[] =>
  slices.filter(({ value }) => value > 0).sort((a, b) => b.value - a.value);

/** A slice keeps the colour of its place in the answer, wherever it stands in the end. */
export const mixSlices = (answer: unknown): MoneySlice[] =>
  byValue(
    pickArray<Fields>(answer, 'buckets', 'items', 'byServiceLine').map((row, at) => ({
      name: String(row.serviceLine || row.category || row.label || row.name || 'Other'),
      value: numberOf(row, 'amount', 'total', 'revenue', 'value') ?? 0,
      colour: chartColour(at),
    })),
  );

export const payerSlices = (shares: readonly RevenueShare[]): MoneySlice[] =>
  byValue(
    shares.map(({ name, amount, percentage }, at) => ({
      name,
      value: amount,
      colour: chartColour(at),
      ...(percentage !== undefined && { percentage }),
    })),
  );

const MOST_LINES = 6;

/** The largest by name, and the others as one line: the list adds up to the whole. */
export function legendOf(slices: readonly MoneySlice[]): readonly MoneySlice[] {
  const others = slices.slice(MOST_LINES);
  if (others.length < 2) return slices;
  const value = others.reduce((sum, each) => sum + each.value, 0);
  return [...slices.slice(0, MOST_LINES), { name: `${others.length} others`, value, colour: 'transparent' }];
}

/** "Mar 25" */
export const monthRows = (months: readonly RevenueMonth[]) =>
  months.map(({ month, year, revenue, writeOffs, credits }) => ({
    x: `${month} ${year.slice(-2)}`.trim(),
    revenue,
    writeOffs,
    credits,
  }));

/** What is owed after its day, and what is not due yet. */
export function agingSums(buckets: readonly RevenueShare[]) {
  const sum = (rows: readonly RevenueShare[]) => rows.reduce((all, { amount }) => all + amount, 0);
  const total = sum(buckets);
  const pastDue = sum(buckets.filter(({ name }) => !/current/i.test(name)));
  return { total, pastDue, current: total - pastDue };
}

/** What was billed, collected and is owed, under whichever names the server tells it; null for what it leaves out. */
export function billingTotals(stats: Partial<DashboardStats> | undefined) {
  const billed = numberOf(stats, 'totalBilled', 'totalBilling', 'billed');
  const collected = numberOf(stats, 'totalCollected', 'collected', 'paid');
  const told = numberOf(stats, 'collectionRate');
  return {
    billed,
    outstanding:
      numberOf(stats, 'totalOutstanding', 'outstanding', 'balance') ?? toFiniteNumber(stats?.pending),
    pastDue: numberOf(stats, 'pastDueTotal'),
    /** Of nothing billed, nothing can be collected: no rate, not a bad one. */
    rate: billed === 0 ? null : (told ?? (billed ? Math.round(((collected ?? 0) / billed) * 100) : null)),
  };
}
