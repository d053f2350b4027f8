import { expect, test } from 'vitest';
import { hasOwnAntibodies, hctOutcomeOf } from './hctResult';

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

test.each([
  ['2026-07-01', '2027-12-31', 'indeterminate'],
  ['2026-07-01', '2028-01-01', 'positive'],
  ['', '2028-01-01', 'positive'],
])('of a child born on %s the antibodies found on %s are %s', (born, on, outcome) =>
  expect(hctOutcomeOf([yes, yes, yes], hasOwnAntibodies(born, on))).toBe(outcome),
);
