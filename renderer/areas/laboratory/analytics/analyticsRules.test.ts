/*
 * Checks the rules for periods, trends and chart columns, and how an exported file is turned into
 * text. The period rules read the current day, so those tests first set a fake clock through `on`,
 * and the real one is restored after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { fileTextOf } from '../services/labAnalyticsService';
import {
  comparedDays,
  computeAnalyticsPeriod,
  isGoodTrend,
  shownTrend,
  trendOf,
  volumeColumn,
} from './analyticsRules';

// Without this the fake date would leak into the tests that follow.
afterEach(() => vi.useRealTimers());
/**
 * The time has no zone, so it is read as local time, and nine in the morning keeps the local day
 * equal to the one named.
 */
const on = (day: string) => vi.useFakeTimers({ now: new Date(`${day}T09:00:00`) });

// The cases cross a year's end on purpose: in January, 'Last Month' must land in December of the
// year before.
test.each([
  [
    '2026-12-15',
    'This Month',
    ['2026-12-01', '2026-12-15', '2026-11-01', '2026-11-30', 'December 2026', 'daily'],
  ],
  [
    '2027-01-31',
    'Last Month',
    ['2026-12-01', '2026-12-31', '2026-11-01', '2026-11-30', 'December 2026', 'daily'],
  ],
  [
    '2026-12-31',
    'Last 3 Months',
    ['2026-10-01', '2026-12-31', '2026-07-01', '2026-09-30', 'Oct – Dec 2026', 'weekly'],
  ],
  [
    '2026-12-15',
    'custom',
    ['2026-11-15', '2026-12-15', '2026-10-15', '2026-11-14', 'Nov 15 – Dec 15, 2026', 'daily'],
  ],
])('on %s, %s is compared with the days before it', (day, period, expected) => {
  on(day);
  // Both sides are sorted, so the order in which the fields are returned doesn't matter.
  expect(Object.values(computeAnalyticsPeriod(period)).sort()).toEqual([...expected].sort());
});

// On 31 March, 30 days on from 1 February would be 3 March, so the range stops at 28 February.
// 'Last Month' is over already and is compared with the whole month before it.
test.each([
  ['2027-01-02', 'This Month', '2026-12-01', '2026-12-02'],
  ['2027-03-31', 'This Month', '2027-02-01', '2027-02-28'],
  ['2027-01-02', 'Last 3 Months', '2026-08-01', '2026-10-02'],
  ['2027-03-15', 'Last Month', '2027-01-01', '2027-01-31'],
])('on %s the figures of %s are compared with those of %s to %s', (day, period, start, end) => {
  on(day);
  expect(comparedDays(computeAnalyticsPeriod(period))).toEqual({ start, end });
});

test('a range of more than 60 days is shown by weeks', () => {
  // The limit itself is still daily: 1 March to 30 April lies 60 days apart, and 1 May makes it
  // 61.
  expect(computeAnalyticsPeriod('', '2026-03-01', '2026-04-30').volumePeriod).toBe('daily');
  expect(computeAnalyticsPeriod('', '2026-03-01', '2026-05-01').volumePeriod).toBe('weekly');
});

test('a fall is good news only where less is better; no change says nothing', () => {
  expect(trendOf(90, 100)).toEqual({ value: '10.0', up: false });
  // A rise from zero has no percentage, so there is no trend.
  expect(trendOf(5, 0)).toBeUndefined();
  expect(isGoodTrend({ value: -4.2, up: false }, true)).toBe(true);
  expect(isGoodTrend({ value: 4.2, up: true }, true)).toBe(false);
  expect(shownTrend({ value: '0.0', up: false })).toBeUndefined();
});

test('thirty columns are named at every third, and an empty one is a line', () => {
  const bucket = {
    date: '2026-12-01',
    totalTests: 0,
    byPriority: { routine: 0, urgent: 0, stat: 0 },
    revenue: 0,
  };
  // Thirty columns give a step of 30 / 10 = 3, so positions 0, 3, 6 and so on get a label.
  const named = Array.from({ length: 30 }, (_, at) => volumeColumn(bucket, at, 30, 10).axis !== '');
  expect(named.flatMap((isNamed, at) => (isNamed ? [at] : [])).slice(0, 3)).toEqual([0, 3, 6]);
  expect(volumeColumn(bucket, 0, 30, 10).height).toBe('2px');
  // One test out of 1000 would be 0.1% high; the floor of 3% keeps it visible.
  expect(volumeColumn({ ...bucket, totalTests: 1 }, 0, 30, 1000).height).toBe('3%');
});

test('a file comes as its text, wrapped or not', () => {
  expect(['a,b', { data: 'a,b' }, { data: [1] }, undefined].map(fileTextOf)).toEqual([
    'a,b',
    'a,b',
    '[\n  1\n]',
    '',
  ]);
});
