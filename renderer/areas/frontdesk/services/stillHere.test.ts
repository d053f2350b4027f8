import { expect, test } from 'vitest';
import { isStillHere } from './stillHere';

test.each([
  ['checked_in', '2026-12-31T13:50:00Z', true],
  ['in_progress', '2026-12-31T13:50:00Z', true],
  ['checked_in', '2026-12-31T08:00:00Z', true],
  ['completed', '2026-12-31T13:50:00Z', false],
  ['scheduled', '2026-12-31T13:50:00Z', false],
  // Nobody signed them out.
  ['checked_in', '2026-12-30T23:00:00Z', false],
])('%s since %s is still here after midnight: %s', (status, checkedInAt, expected) => {
  const visit = { status, checkedInAt, scheduledDate: '2026-12-30T22:00:00Z' };
  expect(isStillHere(visit, new Date('2026-12-31T14:01:00Z'))).toBe(expected);
});

test('whoever walked in before midnight waits after it, also when nobody has checked them in', () => {
  const visit = { status: 'scheduled', isWalkIn: true, scheduledDate: '2026-12-31T13:57:00Z' };
  expect(isStillHere(visit, new Date('2026-12-31T14:01:00Z'))).toBe(true);
  expect(isStillHere(visit, new Date('2027-01-01T02:00:00Z'))).toBe(false);
});
