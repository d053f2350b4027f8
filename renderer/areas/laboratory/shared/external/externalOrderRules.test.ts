import { expect, test } from 'vitest';
import { isCriticalAlone } from './externalOrderRules';

test.each([
  ['6.4', '3.5 - 5.1', 'HH', false],
  ['2.1', '3.5 - 5.1', 'LL', false],
  // Marked by hand: a dangerously low value must not be called high.
  ['3.6', '3.5 - 5.1', 'HH', true],
  ['4.0', '', 'HH', true],
  ['positive', 'negative', 'HH', true],
  ['6.4', '3.5 - 5.1', 'H', false],
])('%s in "%s" with %s is called critical without a side: %s', (value, referenceRange, flag, isAlone) => {
  expect(isCriticalAlone({ value, referenceRange, flag })).toBe(isAlone);
});
