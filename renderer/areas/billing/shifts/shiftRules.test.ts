import { expect, test } from 'vitest';
import { checkDrawer, varianceOf } from './shiftRules';

test.each([
  // Counted, reason, whether one is always asked, and the field that is wrong.
  [150, '', false, undefined],
  [150.01, '', false, 'notes'],
  [150.01, 'A coin was found', false, undefined],
  ['', 'x', false, 'counted'],
  [150, '', true, 'notes'],
] as const)('a drawer of 150 with %s, reason "%s"', (counted, notes, always, wrong) => {
  expect(Object.keys(checkDrawer({ counted, notes }, 150, always))).toEqual(wrong ? [wrong] : []);
});

test('a cent is a variance', () => expect(varianceOf(150.01, 150)).toBe(0.01));
