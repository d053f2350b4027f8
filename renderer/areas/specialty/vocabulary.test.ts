/*
 * Pins which specialty a department's name leads to, with the near misses that must lead to none,
 * and that the catalogue and the keywords stay in step.
 */
import { expect, test } from 'vitest';
import { DEPARTMENT_SPECIALTY_CATALOGUE, resolveSpecialtyCode } from './vocabulary';

// "constructor" would find an inherited member if the whole names were kept in a plain object.
test.each([
  ['X-Ray', 'RADIOLOGY'],
  ['A&E', 'EMERGENCY'],
  ['Blood Bank', 'HEMATOLOGY'],
  [' gen ', 'GENERAL'],
  ['art', 'HIV_CARE'],
  ['Art therapy', null],
  ['Heart Clinic', null],
  ['ART Clinic', 'HIV_CARE'],
  ['ENT Clinic', 'ENT'],
  ['Dental Clinic', 'DENTAL'],
  ['Accident & Emergency Department', 'EMERGENCY'],
  ['Entrance', null],
  ['NICU', 'NEONATOLOGY'],
  ['Neonatal ICU', 'ICU'],
  ['Cardiac ICU', 'CARDIOLOGY'],
  ['Trauma & Orthopaedics', 'ORTHOPEDICS'],
  ['Friends (STI) Clinic', 'STI'],
  ['Maternity', null],
  ['', null],
  ['constructor', null],
])('a department called "%s" is %s', (name, code) => expect(resolveSpecialtyCode(name)).toBe(code));

test('each specialty is found by its own name, but general medicine, which is internal medicine', () => {
  const others = DEPARTMENT_SPECIALTY_CATALOGUE.filter(
    ({ code, name }) => resolveSpecialtyCode(name) !== code,
  );
  expect(DEPARTMENT_SPECIALTY_CATALOGUE).toHaveLength(48);
  // Its name contains "general med", a keyword of internal medicine, which is listed before
  // GENERAL.
  expect(others.map(({ code }) => code)).toEqual(['GENERAL']);
});
