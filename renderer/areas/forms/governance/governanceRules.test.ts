/*
 * Checks the rules in governanceRules against points built by blockPolicyOf, so the parsing of
 * null and empty lists is tested together with the rules that read the result. The remaining cases
 * cover the number limits and the comparison of code sets.
 */
import { expect, test } from 'vitest';
import { blockPolicyOf } from '../services/formGovernance';
import { canReset, FIELDS_RANGE, FORMS_RANGE, isLimit, isSameSet, setBy } from './governanceRules';

test('a list is that of the country, else of all, else the built-in one', () => {
  const [none, all, own] = blockPolicyOf({
    blocks: [],
    touchpoints: [
      { touchpoint: 'a', allCountries: null, country: null },
      { touchpoint: 'b', allCountries: [], country: null },
      { touchpoint: 'c', allCountries: ['X'], country: [] },
    ],
  }).touchpoints;
  const seen = (country: string) =>
    [none!, all!, own!].map(point => [setBy(point, country), canReset(point, country)]);
  // A list that asks for nothing is one all the same.
  expect(seen('*')).toEqual([
    ['Built-in', false],
    ['Every country', true],
    ['Every country', true],
  ]);
  // For one country, b still goes by the list for all but has nothing of its own to reset; c has
  // an own list, though empty.
  expect(seen('PG')).toEqual([
    ['Built-in', false],
    ['Every country', false],
    ['PG', true],
  ]);
});

test('only whole numbers within their range are limits', () => {
  // The edges 1 and 500 count as inside; '12a' and '1.5' fail on the digits-only pattern before
  // any range is compared.
  expect(['', '1', '500', '0', '501', '12a', '1.5'].map(text => isLimit(text, FORMS_RANGE))).toEqual([
    ...[true, true, true, false, false, false, false],
  ]);
  expect(['4', '5'].map(text => isLimit(text, FIELDS_RANGE))).toEqual([false, true]);
  expect([isSameSet(['a', 'b'], ['b', 'a']), isSameSet(['a'], ['a', 'b'])]).toEqual([true, false]);
});
