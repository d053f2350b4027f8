/*
 * Checks that newBeds compares two counts by ward and bed together, and finds nothing new without
 * an earlier count.
 */
import { expect, test } from 'vitest';
import { wardRow } from '../services/cateringRecords';
import { bedsToApprove, newBeds } from './approval';

test('what is new in a count is told by ward and bed, also where two wards have a bed 3', () => {
  const ward = (wardName: string, fasting: number[], allergic: number[] = []) =>
    wardRow({
      wardId: wardName,
      wardName,
      fastingBeds: fasting.map(bed => ({ patientId: `${wardName} ${bed}`, bedLabel: `Bed ${bed}` })),
      alerts: allergic.map(bed => ({ bedLabel: `Bed ${bed}`, flag: 'clash', allergens: ['Egg'] })),
    });
  const before = bedsToApprove([ward('East', [3]), ward('West', [], [4])]);
  // West's bed 4 goes from "no egg" to "none" and its bed 3 appears; East's bed 3 stays "none".
  const now = bedsToApprove([ward('East', [3]), ward('West', [3, 4])]);
  expect([...newBeds(before, now)].sort()).toEqual(['West Bed 3', 'West Bed 4']);
  expect(newBeds(undefined, now).size).toBe(0);
});
