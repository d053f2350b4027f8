/*
 * Checks how beds are sorted into states and counted, with beds that differ from one stable,
 * occupied default only in the facts each test names.
 */
import { expect, test } from 'vitest';
import type { ShiftBed } from '../services/activeShift';
import { bedStateOf, shiftBedStats } from './shiftBeds';

const bed = (facts: Partial<ShiftBed>) =>
  ({ status: 'occupied', condition: 'stable', patientId: 'p1', patientName: 'Mary', ...facts }) as ShiftBed;

test('an unanswered critical result counts, whatever was said of the patient earlier', () => {
  const beds = [
    bed({ criticalFindings: ['Sodium 114 mmol/L'] }),
    bed({ criticalFindings: [] }),
    bed({ condition: 'critical' }),
  ];
  // The first bed is still called stable, yet its finding makes it critical; an empty list of
  // findings does not. Critical beds are occupied too, hence 3.
  expect(beds.map(bedStateOf)).toEqual(['critical', 'occupied', 'critical']);
  expect(shiftBedStats(beds)).toMatchObject({ critical: 2, occupied: 3 });
});

test('whoever lies in an isolation bed counts as isolated, an empty one does not', () => {
  const beds = [
    bed({ bedType: 'isolation', condition: 'critical' }),
    bed({ bedType: 'standard' }),
    bed({ bedType: 'isolation', status: 'available', patientId: '', patientName: '' }),
  ];
  // The first bed counts under three headings at once, the third under none of these.
  expect(shiftBedStats(beds)).toMatchObject({ isolation: 1, critical: 1, occupied: 2 });
});
