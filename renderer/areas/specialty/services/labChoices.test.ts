/*
 * Checks which tests of a small catalogue are offered for a clinic's test, and in what order.
 */
import { expect, test } from 'vitest';
import { matchHivLabTests } from './labChoices';

const CATALOGUE = [
  { code: 'X1', name: 'HIV-1 RNA PCR' },
  { code: 'X2', name: 'Viral load (VL)' },
  { code: 'hiv_vl', name: 'Plasma test' },
  { code: 'X3', name: 'Lamivudine level' },
  { code: 'X4', name: 'LAM, urine' },
  { code: 'X5', name: 'Hepatitis B DNA' },
  { code: 'X6', name: 'MTB / RIF' },
];

// `hiv_vl` matches by code whatever its case and scores 3, so it precedes X1 and X2.
test.each([
  ['viral_load', ['hiv_vl', 'X1', 'X2']],
  ['tb_lam', ['X4']],
  ['genexpert', ['X6']],
  ['cd4', []],
])('%s is offered as %j', (key, codes) =>
  expect(matchHivLabTests(key, CATALOGUE).map(({ code }) => code)).toEqual(codes),
);
