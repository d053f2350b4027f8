/*
 * Checks how the days of a period are filled up around the entries that the server tells.
 */
import { expect, test } from 'vitest';
import { addDays, today } from '#core/kit/dates';
import { entriesByDay } from './trendRows';

// Two days ago until today makes three rows, though the period ends later. Without a start only
// known days remain.
test('a day without entries is a day with none, and days to come are not shown', () => {
  const [from, to] = [addDays(today(), -2), addDays(today(), 5)];
  const byDay = [{ day: from, entries: 4 }];
  expect(entriesByDay({ byDay, period: { from, to } }).map(({ entries }) => entries)).toEqual([4, 0, 0]);
  const moments = { from: `${from}T00:00:00.000Z` };
  expect(entriesByDay({ byDay, period: moments }).map(({ entries }) => entries)).toEqual([4, 0, 0]);
  expect(entriesByDay({ byDay, period: {} })).toHaveLength(1);
  expect(entriesByDay({ byDay: [], period: { from, to } })).toEqual([]);
});
