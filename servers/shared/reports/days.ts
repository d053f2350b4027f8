import { addDays } from '#core/kit/dates';
import { startOfDay, wallTime } from '../../kit/query';
import type { Call } from '../../kit/routes';
import { needRight } from '../rights';

export const minutesBetween = (from: unknown, to: unknown): number =>
  (Date.parse(String(to)) - Date.parse(String(from))) / 60_000;

/** The days that a report speaks of, where whoever asks is. */
export interface ReportDays {
  from: string;
  to: string;
  today: string;
  isIn: (moment: unknown) => boolean;
  /** The day of a moment. */
  dayOf: (moment: unknown) => string;
}

const USUAL = 30;

/** The days of whoever may read the facility's reports. */
export function daysAsked(call: Call): ReportDays {
  needRight(call, 'report', 'read', 'Your role may not read reports');
  return daysOf(call);
}

/** What the request names, up to today; without dates the last 30 days. */
export function daysOf(call: Call): ReportDays {
  const { tz = 'UTC' } = call.query;
  const today = wallTime(new Date(), tz).slice(0, 10);
  const asked = (call.query.to ?? call.query.endDate ?? today).slice(0, 10);
  // Nothing has happened yet on the days to come.
  const to = [asked, today].sort()[0]!;
  const from = (call.query.from ?? call.query.startDate ?? addDays(to, 1 - USUAL)).slice(0, 10);
  const [start, end] = [startOfDay(from, tz), startOfDay(to, tz, 1)];
  return {
    from,
    to,
    today,
    isIn: value => {
      const text = String(value ?? '');
      return text.length === 10 ? text >= from && text <= to : text >= start && text < end;
    },
    dayOf: moment => {
      const text = String(moment ?? '');
      return text.length === 10 ? text : wallTime(new Date(text), tz).slice(0, 10);
    },
  };
}

/** Each day once, also those on which nothing happened. */
export function eachDay({ from, to }: Pick<ReportDays, 'from' | 'to'>): string[] {
  const days: string[] = [];
  for (let day = from; day <= to; day = addDays(day, 1)) days.push(day);
  return days;
}

/** In percent with one decimal; nothing where there is nothing to take a share of. */
export const share = (part: number, whole: number): number | null =>
  whole > 0 ? Math.round((1000 * part) / whole) / 10 : null;

/** The value that so many of a hundred are not above; nothing without values. */
export function percentile(values: readonly number[], hundredths: number): number | null {
  const sorted = values.toSorted((a, b) => a - b);
  const value = sorted[Math.min(sorted.length - 1, Math.floor((sorted.length * hundredths) / 100))];
  return value === undefined ? null : Math.round(value);
}

export const mean = (values: readonly number[], decimals = 0): number | null => {
  if (values.length === 0) return null;
  const factor = 10 ** decimals;
  return Math.round((factor * values.reduce((sum, each) => sum + each, 0)) / values.length) / factor;
};

export function countsOf<Item>(items: readonly Item[], keyOf: (item: Item) => string): Map<string, number> {
  const counts = new Map<string, number>();
  for (const item of items) counts.set(keyOf(item), (counts.get(keyOf(item)) ?? 0) + 1);
  return counts;
}

export const mostFirst = (counts: ReadonlyMap<string, number>): [name: string, count: number][] =>
  [...counts].sort(([a, first], [b, second]) => second - first || a.localeCompare(b));

export function groupsOf<Item, Key>(items: readonly Item[], keyOf: (item: Item) => Key): Map<Key, Item[]> {
  const groups = new Map<Key, Item[]>();
  for (const item of items) {
    const key = keyOf(item);
    const own = groups.get(key);
    if (own) own.push(item);
    else groups.set(key, [item]);
  }
  return groups;
}
