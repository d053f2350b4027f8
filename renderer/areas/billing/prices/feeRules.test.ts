/*
 * Tests the rules for fee schedule items: checking new and edited fees, building the body of an
 * edit, naming a price outside its period, and warning of a gap in prices. Fixed days are passed
 * in, so the results do not depend on the day the tests run.
 */
import { expect, test } from 'vitest';
import { type FeeScheduleItem, otherTime } from '../services/feeScheduleService';
import { checkFeeEdit, checkNewFee, feeEditBody, priceGap } from './feeRules';

/**
 * Its end, 2025-12-31, lies before the 2026-03-05 used below, so it serves as a price that has
 * already ended.
 */
const item = {
  description: 'Dressing',
  standardPrice: 12,
  effectiveFrom: '2025-01-01',
  effectiveTo: '2025-12-31',
  isActive: true,
  notes: '',
} as FeeScheduleItem;
const edit = (parts: object) => ({ ...item, ...parts });

test('a price that has ended may be renamed, but gets no other end in the past', () => {
  const wrong = (parts: object) => Object.keys(checkFeeEdit(edit(parts), item, '2026-03-05'));
  expect(wrong({ description: 'Large dressing' })).toEqual([]);
  expect(wrong({ effectiveTo: '2026-02-01' })).toEqual(['effectiveTo']);
  // This day is before the start as well as in the past; both checks report under the same field,
  // so one name comes back.
  expect(wrong({ effectiveTo: '2024-02-01' })).toEqual(['effectiveTo']);
  expect(wrong({ standardPrice: '', description: ' ' })).toEqual(['description', 'standardPrice']);
});

test('only what was changed is sent, and an emptied end is cleared by name', () => {
  // A price of 0 is a real value and is sent as it is; only an empty string turns into null.
  expect(feeEditBody(edit({ standardPrice: 0, effectiveTo: '' }), item)).toEqual({
    standardPrice: 0,
    effectiveTo: null,
  });
});

test("a doctor's own consultation fee needs a price alone", () => {
  const own = { category: 'consultation', doctor: { id: 'd1' }, standardPrice: 40, description: '' };
  expect(checkNewFee(own as never, '2026-03-05')).toEqual({});
  // Without a doctor the same fee is the facility's, so the blank description now counts.
  expect(checkNewFee({ ...own, doctor: null } as never, '2026-03-05')).toHaveProperty('description');
});

test('a price of another time says so, up to its last day', () => {
  const period = { effectiveFrom: '2025-01-01', effectiveTo: '2025-12-31' };
  // The days just outside and just on both ends, which shows that the first and last day belong to
  // the period.
  const days = ['2024-12-31', '2025-01-01', '2025-12-31', '2026-01-01'];
  expect(days.map(day => otherTime(period, day))).toEqual([
    'Only from 1 Jan 2025',
    '',
    '',
    'Ended 31 Dec 2025',
  ]);
  expect(otherTime({}, '2026-01-01')).toBe('');
});

test('a price that begins later is asked about while today has no other', () => {
  const today = { ...item, effectiveTo: '' };
  // The new start is one day after the day asked about, so the old price would have to end on that
  // very day, 31 Dec.
  const gap = (parts: object, of = today) => priceGap({ ...of, ...parts }, of, '2026-12-31');
  expect(gap({ standardPrice: 9, effectiveFrom: '2027-01-01' })).toMatch(
    /12\.00 ends at once, and until 1 Jan 2027 .* let this one end on 31 Dec/,
  );
  expect(gap({ standardPrice: 9 })).toBeUndefined();
  // Nothing is lost where the price had ended, or had not begun.
  expect(gap({ effectiveFrom: '2027-01-01' }, item)).toBeUndefined();
});
