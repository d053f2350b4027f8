/*
 * Checks the date and lane arithmetic behind the calendar views on plain data, without drawing
 * anything.
 */
import { expect, test } from 'vitest';
import { daysOfView, entriesOn, minutesOn, placeEntries, stepView } from './scheduleRules';

const at = (id: string, from: string, to: string) => ({
  id,
  title: id,
  start: new Date(`2026-03-10T${from}`),
  end: new Date(`${to.includes('T') ? to : `2026-03-10T${to}`}`),
});
const DAY = '2026-03-10';

test('entries that overlap stand side by side, and too many become one', () => {
  const rows = [at('a', '09:00', '10:00'), at('b', '09:30', '10:30'), at('c', '10:30', '11:00')];
  // `c` starts just as `b` ends, which closes the group: it gets the full width again.
  expect(placeEntries(rows, DAY).map(({ entries, lane, lanes }) => [entries[0]!.id, lane, lanes])).toEqual([
    ['a', 0, 2],
    ['b', 1, 2],
    ['c', 0, 1],
  ]);
  const many = 'abcde'.split('').map(id => at(id, '09:00', '10:00'));
  // `a` takes lane 0; the other four would need lanes 1 to 4 and share the last one.
  const crowd = placeEntries(many, DAY, 2);
  expect(crowd.map(({ entries }) => entries.length)).toEqual([1, 4]);
});

test('what goes on over midnight stands on both days, to their ends', () => {
  const night = at('night', '22:00', '2026-03-11T06:00');
  // 22 * 60 is 1320, and the end is cut at midnight, 1440.
  expect(minutesOn(night, DAY)).toEqual([1320, 1440]);
  expect(minutesOn(night, '2026-03-11')).toEqual([0, 360]);
  expect(entriesOn([night], '2026-03-12')).toEqual([]);
});

// 1 March 2026 is a Sunday, so weeks from Monday reach back to 23 February and make six rows.
test.each([
  ['week', 1, '2026-03-09', '2026-03-15', 7],
  ['week', 0, '2026-03-08', '2026-03-14', 7],
  ['month', 1, '2026-02-23', '2026-04-05', 42],
  ['agenda', 1, '2026-03-10', '2026-03-17', 8],
] as const)('a %s that begins on weekday %d shows %s to %s', (view, first, from, to, count) => {
  const days = daysOfView(view, DAY, first);
  expect([days[0], days.at(-1), days.length]).toEqual([from, to, count]);
});

test('stepping through months never skips a short one', () => {
  // A step goes to the first of the next month, as there is no 31 February.
  expect(stepView('month', '2026-01-31', 1)).toBe('2026-02-01');
  expect(stepView('month', '2026-03-31', -1)).toBe('2026-02-01');
});
