/*
 * Checks that a shift counts as unseen when its fingerprint differs from the stored one or its
 * identifier is not stored.
 */
import { expect, test } from 'vitest';
import { rosterShiftOf } from './rosterRecords';
import { countUnseen, readSeen, seenOf } from './unseenShifts';

const shift = (fields: object = {}) =>
  rosterShiftOf({ id: 's1', shiftStart: '2026-03-10T06:00:00Z', unitId: 'w1', ...fields });

test.each([
  ['as it was', {}, 0],
  ['in another unit', { unitId: 'w2' }, 1],
  ['cancelled', { status: 'cancelled' }, 1],
  ['new', { id: 's2' }, 1],
  ['changed in a way that only its server knows', { updatedAt: '2026-03-09T10:00:00Z' }, 1],
  ['without an identifier', { id: '' }, 0],
])('a shift that is %s', (_, fields, unseen) => {
  expect(countUnseen([shift(fields)], seenOf([shift()]))).toBe(unseen);
});

// The last two parse as JSON but are no records, the first two fail to parse; each reads as
// undefined, which counts 0.
test.each([null, 'nonsense', '["s1"]', '3'])('before the first look nothing is new: %s', stored => {
  expect(countUnseen([shift()], readSeen(stored))).toBe(0);
});
