/*
 * Checks how instruments are narrowed to the departments that the catalogue names for the ordered
 * tests, and how they are sorted and labelled.
 */
import { expect, test } from 'vitest';
import { labOrderOf } from '../services/labOrder';
import { instrumentsFor, mayMeasure, toInstrument } from './instruments';

test('a result is measured where its test is done; what is out of service comes last and says so', () => {
  // The refrigerator belongs to another department, so it drops out once chemistry is known.
  const instruments = [
    { _id: 'fridge', name: 'Refrigerator', departmentId: 'blood' },
    { _id: 'old', name: 'Old analyser', departmentId: 'chemistry', status: 'Out of Service' },
    { _id: 'new', name: 'Analyser', departmentId: 'chemistry', status: 'operational' },
  ].map(toInstrument);
  const catalogue = [{ departmentId: 'chemistry', labTest: { _id: 'k', testCode: 'K' } }];
  const labels = (tests: unknown[]) =>
    instrumentsFor(instruments, labOrderOf({ tests }).tests, catalogue).map(({ label }) => label);
  expect(labels(['k'])).toEqual(['Analyser', 'Old analyser (out of service)']);
  // No catalogue entry matches, so the departments stay empty and all three instruments are
  // offered.
  expect(labels(['unknown'])).toHaveLength(3);
  const potassium = { _id: 'k', code: 'K' };
  expect(instruments.map(each => mayMeasure(each, potassium, catalogue))).toEqual([false, true, true]);
});
