import { formatMoney, getCurrencySymbol } from '#core/display/money';
import { type Fields, isRecord } from '#core/kit/answers';
import { type DateValue, parseDay, parseMoment } from '#core/kit/dates';

/** A number, or null for what is none: a failed figure is never 0 by itself. */
export const toFiniteNumber = (value: unknown): number | null => {
  if (value === null || value === undefined || value === '' || typeof value === 'boolean') return null;
  const number = Number(value);
  return Number.isFinite(number) ? number : null;
};

export const formatCount = (value: unknown): string => (toFiniteNumber(value) ?? 0).toLocaleString();
export const formatWholePercent = (value: unknown): string => `${Math.round(toFiniteNumber(value) ?? 0)}%`;
export const formatBriefingMoney = (value: unknown): string => formatMoney(value ?? 0, { decimals: 0 });

/** What stands in place of a figure whose call failed. */
export const orDash = <T>(value: T | null | undefined, shown: (value: T) => string): string =>
  value === null || value === undefined ? '—' : shown(value);

/** One call of several: its answer's `data`, or null where it failed. */
export function settledValue<T = unknown>(result: PromiseSettledResult<unknown>): T | null {
  if (result.status === 'rejected') return null;
  return unwrapData<T>(result.value);
}

export const unwrapData = <T = unknown>(answer: unknown): T | null =>
  ((isRecord(answer) && answer.data !== undefined ? answer.data : answer) ?? null) as T | null;

export const orNull = <T>(value: T | undefined): T | null => value ?? null;

/** The value when it is a list, else the first named field that holds one. */
export function pickArray<T = unknown>(value: unknown, ...names: string[]): T[] {
  if (Array.isArray(value)) return value;
  const fields = isRecord(value) ? value : {};
  return (names.map(name => fields[name]).find(Array.isArray) ?? []) as T[];
}

const written = (date: Date, options: Intl.DateTimeFormatOptions) =>
  date.toLocaleDateString('en-GB', options).replace('Sept', 'Sep');

/** "05 Mar 2024" */
export const formatBriefingDate = (date: DateValue): string => {
  const moment = parseMoment(date);
  return moment ? written(moment, { day: '2-digit', month: 'short', year: 'numeric' }) : '';
};

const dayOf = (text: unknown) => parseDay(String(text ?? '').split('T')[0] ?? '');

/** "05 Mar" */
export const formatDayMonth = (text: unknown): string => {
  const day = dayOf(text);
  return day ? written(day, { day: '2-digit', month: 'short' }) : String(text ?? '');
};

/** "05 Mar 2024" */
export const formatReportDateOrDash = (text: unknown): string => {
  if (!text) return '—';
  const day = dayOf(text);
  return day ? written(day, { day: '2-digit', month: 'short', year: 'numeric' }) : String(text);
};

/** "K1.3M", "K1.5k", "K999": with the sign of the facility's own money. */
export function formatCompactDollars(value: unknown): string {
  const sign = getCurrencySymbol();
  const amount = toFiniteNumber(value);
  if (amount === null) return `${sign}0`;
  const size = Math.abs(amount);
  // Half a step below the next unit already rounds up to it.
  if (size >= 999_950) return `${sign}${(amount / 1_000_000).toFixed(1)}M`;
  return size >= 1_000 ? `${sign}${(amount / 1_000).toFixed(1)}k` : `${sign}${Math.round(amount)}`;
}

export const formatWholeDollars = (value: unknown): string =>
  `${getCurrencySymbol()}${Math.round(toFiniteNumber(value) ?? 0).toLocaleString('en-US')}`;

export const formatAmount2 = (value: unknown): string => {
  const amount = toFiniteNumber(value);
  return amount
    ? amount.toLocaleString(undefined, { minimumFractionDigits: 2, maximumFractionDigits: 2 })
    : '0.00';
};

/** "05 Mar 2024 to 18 Mar 2024"; a day that was not told stays empty. */
export const formatReportDays = ({ from, to }: Fields): string =>
  [from, to].map(day => (day ? formatReportDateOrDash(day) : '')).join(' to ');

export interface PriorComparison {
  value: number;
  direction: 'up' | 'down' | 'flat';
  /** "+20% vs prior" */
  label: string;
  isImprovement: boolean;
}

/** How a figure stands to the one before it; null where there is nothing to compare with. */
export function compareWithPrior(
  current: unknown,
  prior: unknown,
  { higherIsBetter = true }: { higherIsBetter?: boolean } = {},
): PriorComparison | null {
  const now = toFiniteNumber(current);
  const before = toFiniteNumber(prior);
  if (now === null || !before) return null;
  const value = Math.round(((now - before) / Math.abs(before)) * 100);
  const direction = value > 0 ? 'up' : value < 0 ? 'down' : 'flat';
  return {
    value,
    direction,
    label: `${value > 0 ? '+' : ''}${value}% vs prior`,
    isImprovement: direction === 'flat' || (direction === 'up') === higherIsBetter,
  };
}

export type CoverageTone = 'none' | 'good' | 'warning' | 'critical';

export function coverageTone(percent: unknown): { tone: CoverageTone; label?: string } {
  const value = toFiniteNumber(percent);
  if (value === null) return { tone: 'none' };
  if (value >= 95) return { tone: 'good', label: 'on target' };
  return value >= 85
    ? { tone: 'warning', label: 'below target' }
    : { tone: 'critical', label: 'well below target' };
}

export interface ReportIndicator {
  value?: number | null;
  numerator?: number | null;
  denominator?: number | null;
}

export const formatIndicatorPercent = (indicator?: ReportIndicator | null): string =>
  orDash(indicator?.value, value => `${value}%`);

export const formatNumeratorOfDenominator = (indicator?: ReportIndicator | null): string =>
  indicator?.denominator ? `${indicator.numerator ?? 0} of ${indicator.denominator}` : '';
