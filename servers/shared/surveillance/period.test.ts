/*
 * Checks under a fake clock that periods follow the current date while day numbers stay tied to
 * the sample, and which texts isDay accepts.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { Call } from '#servers/kit/routes';
import { Sample } from '#servers/kit/sample';
import { daysOf, isDay, periodOf } from './period';

afterEach(() => {
  vi.useRealTimers();
});

test('a server that runs over midnight goes on to the next day, and finds the reports of those before', () => {
  vi.useFakeTimers({ now: new Date('2026-12-31T22:00:00Z') });
  const call = { world: { sample: Sample.of('none') }, query: {} } as unknown as Call;
  // A function, so that periodOf reads the clock anew after midnight.
  const days = () => daysOf(call, periodOf(call, 2));
  expect(days()).toEqual([
    { date: '2026-12-30', day: -1 },
    { date: '2026-12-31', day: 0 },
  ]);
  vi.setSystemTime(new Date('2027-01-01T00:05:00Z'));
  // Day 0 stays on 31 December, so the new date becomes day 1.
  expect(days()).toEqual([
    { date: '2026-12-31', day: 0 },
    { date: '2027-01-01', day: 1 },
  ]);
});

// A date must come back unchanged from parsing, which 29 February 2026 cannot.
test.each([
  ['2026-12-31', true],
  ['2028-02-29', true],
  ['2026-02-29', false],
  ['2026-00-10', false],
  ['2026-1-1', false],
  ['2026-12-31T08:00:00Z', false],
  [undefined, false],
])('"%s" is a day: %s', (text, expected) => {
  expect(isDay(text)).toBe(expected);
});
