/*
 * Checks the matching of laboratory tests to a clinic's questions, and the helpers that label
 * codes and pick fields. Matching is tried for its order and for names that look alike but mean
 * another test.
 */
import { expect, test } from 'vitest';
import { pickFields, toOptionList } from './clinicHelpers';
import { matchStiLabTests } from './stiClinic';

/**
 * Leaves the code empty unless given, so a row can try the name alone.
 */
const named = (name: string, code = '') => ({ code, name });

test('the best test of a catalogue comes first, whatever the laboratory calls it', () => {
  const byName = named('Treponema pallidum haemagglutination', 'SER-12');
  // Listed worst first: a match by name, a longer code, then the exact code. The expected result
  // is therefore the reverse, taken from a copy because reverse() changes its array.
  const catalogue = [byName, named('', 'TPHA_QUANT'), named('', 'TPHA')];
  expect(matchStiLabTests('tpha', catalogue)).toEqual([...catalogue].reverse());
});

// "Interproximal" contains the letters "rpr", so finding them inside a word must not count as the
// test RPR.
test.each([
  ['hiv_final', named('HIV 1/2 rapid'), true],
  ['hiv_final', named('HIV confirmation', 'HIV'), true],
  // A kit that also looks for syphilis confirms nothing.
  ['hiv_final', named('HIV/Syphilis Duo', 'R-7'), false],
  ['hiv_final', named('Rapid test', 'HIV_SYPH'), false],
  ['hiv_final', named('HIV viral load', 'LAB-9'), false],
  ['hiv_final', named('HIV quantitative', 'HIV_VL'), false],
  ['gc_culture', named('Culture for Neisseria gonorrhoeae'), true],
  ['gc_culture', named('Blood culture'), false],
  ['vdrl', named('RPR'), true],
  ['vdrl', named('Interproximal film'), false],
  ['unknown', named('HIV'), false],
])('%s is done with %j: %j', (key, offered, isOne) => {
  expect(matchStiLabTests(key, [offered])).toHaveLength(isOne ? 1 : 0);
});

test('codes get their words, and a field that is missing is cleared on the server', () => {
  expect(toOptionList(['N', 'lost_to_follow_up'], { N: 'Normal' }).map(({ label }) => label)).toEqual([
    'Normal',
    'Lost to follow up',
  ]);
  // The 0 is kept, the unnamed b is dropped, and the absent c becomes null.
  expect(pickFields({ a: 0, b: 1 }, ['a', 'c'])).toEqual({ a: 0, c: null });
});
