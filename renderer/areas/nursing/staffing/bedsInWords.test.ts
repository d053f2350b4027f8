/*
 * Checks how bed numbers become words: sorting, ranges, pairs, a name without digits, and an empty
 * list.
 */
import { expect, test } from 'vitest';
import { bedsInWords } from './bedsInWords';

test.each([
  [['MW-10', 'MW-09', 'MW-11'], 'MW-09 to MW-11'],
  [['MW-39', 'MW-40', 'CW-41'], 'CW-41, MW-39, MW-40'],
  [['MW-1', 'MW-2', 'MW-3', 'MW-5', 'Window'], 'MW-1 to MW-3, MW-5, Window'],
  [[], ''],
])('%o', (numbers, text) => {
  expect(bedsInWords(numbers)).toBe(text);
});
