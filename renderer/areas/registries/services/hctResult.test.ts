import { expect, test } from 'vitest';
import { hctOutcomeOf } from './hctResult';

const [yes, no, invalid] = ['reactive', 'non_reactive', 'invalid'];

test.each([
  [[], undefined],
  [[no], 'negative'],
  [[yes], undefined],
  [[yes, yes], undefined],
  [[yes, yes, yes], 'positive'],
  [[yes, no], 'indeterminate'],
  [[yes, yes, no], 'indeterminate'],
  [[invalid], undefined],
  // The first kit turned out to be a failed one: the second says nothing without it.
  [[invalid, no], undefined],
  // Two kits that react and one that failed are not three.
  [[yes, invalid, yes], undefined],
  [[null, undefined, ''], undefined],
])('tests %j are %s', (results, outcome) => expect(hctOutcomeOf(results)).toBe(outcome));
