/*
 * Checks that presence reckoned from usual hours follows the weekday on which a shift began, also
 * for nights over midnight.
 */
import { expect, test } from 'vitest';
import { presenceByHours } from './onShift';
import { staffMemberOf } from './staffMember';

const WEEKDAYS = ['Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday'];

// Months count from 0: the dates run from Friday 2 to Monday 5 January 2026. Monday at two counts
// nobody, since that night began on Sunday.
test.each([
  ['08:00', '14:00', 'Friday at ten', new Date(2026, 0, 2, 10), 1],
  ['08:00', '14:00', 'Saturday at ten', new Date(2026, 0, 3, 10), 0],
  ['20:00', '08:00', 'Saturday at two, from Friday evening on', new Date(2026, 0, 3, 2), 1],
  ['20:00', '08:00', 'Saturday evening', new Date(2026, 0, 3, 22), 0],
  ['20:00', '08:00', 'Monday at two', new Date(2026, 0, 5, 2), 0],
])('by usual hours %s to %s on weekdays: %s', (startTime, endTime, _when, at, count) => {
  const person = staffMemberOf({ _id: 'a', startTime, endTime, workingDays: WEEKDAYS });
  expect(presenceByHours([person], at).rows.length).toBe(count);
});
