import { asText, type Fields, isRecord } from '#core/kit/answers';

export const ANALYTICS_PERIODS = ['daily', 'weekly', 'monthly', 'yearly'] as const;
export type AnalyticsPeriod = (typeof ANALYTICS_PERIODS)[number];

/** "DAILY"; people and older screens also say "annually". */
export const upperPeriod = (period: unknown): string => {
  const word = asText(period).toUpperCase() || 'DAILY';
  return word === 'ANNUALLY' ? 'YEARLY' : word;
};
export const lowerPeriod = (period: unknown): string => upperPeriod(period).toLowerCase();

export const present = (...values: unknown[]): unknown =>
  values.find(value => value !== undefined && value !== null);
export const fieldOf = (record: Fields, names: readonly string[]): unknown =>
  present(...names.map(name => record[name]));

const NUMBER = ['amount', 'value', 'total', 'count'];

/** A figure, however the server wrote it: "1,234.50" and `{ amount: 12 }` too. What is no figure counts as 0. */
export function toAnalyticsNumber(value: unknown): number {
  const inner = isRecord(value) ? fieldOf(value, NUMBER) : value;
  if (typeof inner === 'number') return Number.isFinite(inner) ? inner : 0;
  if (typeof inner !== 'string') return 0;
  return Number.parseFloat(inner.replace(/(?<=\d),(?=\d{3})/g, '')) || 0;
}

/** What stands in `data`, else the answer itself. */
export const bodyOf = (answer: unknown): unknown => (isRecord(answer) && answer.data) || answer;

/** Several figures of one record, each under the first of its names. */
export function figuresOf<Names extends Record<string, readonly string[]>>(
  answer: unknown,
  names: Names,
): { [Name in keyof Names]: number } {
  const body = bodyOf(answer);
  const record = isRecord(body) ? body : {};
  const figures = Object.entries(names).map(([name, keys]) => [
    name,
    toAnalyticsNumber(fieldOf(record, keys)),
  ]);
  return Object.fromEntries(figures);
}
