/*
 * Checks where one shift ends and the next begins, and the comparison that tells a past shift from
 * one to come. Most cases pass in their moment or present shift; one replaces the hospital's clock
 * instead.
 */
import { expect, onTestFinished, test } from 'vitest';
import { followHospital } from '#core/kit/dates';
import { comingShift, getCurrentShift, isShiftOver } from './shifts';

// Months count from 0, so 2 is March. Half past midnight on 1 January belongs to the night of 31
// December, across the year.
test.each([
  [[2026, 2, 5, 5, 59], '2026-03-04', 'night'],
  [[2026, 2, 5, 6, 0], '2026-03-05', 'morning'],
  [[2026, 2, 5, 13, 59], '2026-03-05', 'morning'],
  [[2026, 2, 5, 14, 0], '2026-03-05', 'afternoon'],
  [[2026, 2, 5, 22, 0], '2026-03-05', 'night'],
  [[2026, 0, 1, 0, 30], '2025-12-31', 'night'],
] as const)('%j belongs to the shift of %s, %s', ([year, month, day, hour, minute], shiftDate, shiftType) => {
  expect(getCurrentShift(new Date(year, month, day, hour, minute))).toEqual({ shiftDate, shiftType });
});

test('the shift of now is that of the hospital’s clock, whatever zone this computer is set to', () => {
  followHospital(() => new Date(2026, 2, 5, 1, 16));
  // The clock is shared state, so it is put back even when an expectation fails.
  onTestFinished(() => followHospital(moment => moment));
  expect(getCurrentShift()).toEqual({ shiftDate: '2026-03-04', shiftType: 'night' });
  expect(isShiftOver({ shiftDate: '2026-03-05', shiftType: 'morning' })).toBe(false);
});

test('in the afternoon and after midnight "morning" is the one to come', () => {
  const [afternoon, night] = [
    { shiftDate: '2026-03-31', shiftType: 'afternoon' },
    { shiftDate: '2026-03-31', shiftType: 'night' },
  ] as const;
  // Shifts compare as date and place in the day: `2026-03-31 0` sorts before `2026-03-31 1`, so
  // that morning is over.
  expect(isShiftOver({ shiftDate: '2026-03-31', shiftType: 'morning' }, afternoon)).toBe(true);
  expect([night, afternoon].map(shift => isShiftOver(shift, afternoon))).toEqual([false, false]);
  expect(comingShift('morning', afternoon)).toEqual({ shiftDate: '2026-04-01', shiftType: 'morning' });
  expect(comingShift('afternoon', night)).toEqual({ shiftDate: '2026-04-01', shiftType: 'afternoon' });
  expect(comingShift('night', afternoon)).toEqual(night);
});
