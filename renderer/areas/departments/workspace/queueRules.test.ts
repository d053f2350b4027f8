/*
 * Pins down the exact wording of the queue's text helpers, edge cases included.
 */
import { expect, test } from 'vitest';
import { bookedText, formatWaitMinutes, hoursText, WEEKDAY_NAMES } from './queueRules';

// Day numbers index `WEEKDAY_NAMES`, so 0 is Monday. Saturday and Sunday adjoin but are only two,
// and stay a list; a range needs three.
test.each([
  [[5, 6], 'Sat, Sun'],
  [[0, 1, 2], 'Mon–Wed'],
  [[0, 2, 4], 'Mon, Wed, Fri'],
  [[0, 1, 2, 3, 4, 5, 6], 'Every day'],
])('open on %j reads %s', (days, words) => {
  const hours = { start: '08:00', end: '16:00', days: days.map(day => WEEKDAY_NAMES[day]!) };
  expect(hoursText(hours)).toBe(`${words} 08:00–16:00`);
});

test('a day of the month is read out with what is booked, and that nobody works', () => {
  const closed = { open: false, booked: 4, outsideHours: 4 };
  expect(bookedText('2026-12-31', closed)).toBe('2026-12-31: 4 booked, 4 outside hours, closed');
  // A count of 0 outside hours drops out, while "closed" goes because the day is now open.
  expect(bookedText('2026-12-30', { ...closed, open: true, outsideHours: 0 })).toBe('2026-12-30: 4 booked');
  expect(bookedText('2027-01-01', undefined)).toBeUndefined();
});

test('waits are read at a glance, and nobody waiting is not 0 min', () => {
  expect([undefined, 0, 59, 75, 120].map(formatWaitMinutes)).toEqual([
    '—',
    '0 min',
    '59 min',
    '1 h 15',
    '2 h 00',
  ]);
});
