/*
 * Tries names as they are typed; "CSF drainage" makes sure that the letters "cs" alone are not
 * enough.
 */
import { expect, test } from 'vitest';
import { isObstetric } from './obstetricOperations';

test.each([
  ['Emergency caesarean section', true],
  ['Cesarian, twins', true],
  ['Repeat LSCS', true],
  ['C/S for breech', true],
  ['Laparotomy', false],
  ['CSF drainage', false],
])('whether a baby is born in "%s": %s', (procedure, isBorn) => {
  expect(isObstetric(procedure)).toBe(isBorn);
});
