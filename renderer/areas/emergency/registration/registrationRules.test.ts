/*
 * Checks that isOfSameArrival takes two equal forms for one person only if they tell who it is.
 */
import { expect, test } from 'vitest';
import { EMPTY_REGISTRATION, isOfSameArrival } from './registrationRules';

// Symptoms don't name anybody, nor does a search with neither record nor number.
test.each([
  [{ chiefCondition: 'Injury' }, false],
  [{ chiefCondition: 'Injury', symptoms: 'Hit by a bus, left leg' }, false],
  [{ unidentified: false, firstName: 'Mary', lastName: 'Kila' }, true],
  [{ way: 'search' }, false],
] as const)('of two registrations that say %j the second is of the same person: %s', (typed, isSame) => {
  const form = { ...EMPTY_REGISTRATION, ...typed };
  expect(isOfSameArrival(form, { ...form })).toBe(isSame);
});
