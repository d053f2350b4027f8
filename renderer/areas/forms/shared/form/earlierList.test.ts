import { expect, test } from 'vitest';
import { lastComparable } from './EarlierList';

test('a total is compared with one of the same version of the form only', () => {
  const entries = [
    { id: 'corrected', version: 3, total: 1, isOld: true },
    { id: 'before the points changed', version: 2, total: 2 },
    { id: 'same', version: 3, total: 3 },
  ];
  expect(lastComparable(entries, 3)?.id).toBe('same');
  expect(lastComparable(entries, 4)).toBeUndefined();
  // Assessments that stand in code have no versions.
  expect(lastComparable([{ id: 'a', total: 5 }], 1)?.id).toBe('a');
});
