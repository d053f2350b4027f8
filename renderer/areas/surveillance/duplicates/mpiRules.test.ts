/*
 * Checks the rules for comparing two records, grading a score, reading the counts and naming a
 * side. Raw objects go through patientIdentityPairOf first, so the reading of the server's
 * differing field names is tested along with the comparison.
 */
import { expect, test } from 'vitest';
import { patientIdentityPairOf } from '../services/patientIdentityPair';
import { comparedFields, confidenceTier, formatMpiDate, mpiCountsOf, sideName } from './mpiRules';

const pair = (patientA: object, patientB: object, matchedFields: string[] = []) =>
  patientIdentityPairOf({ id: '1', patientA, patientB, matchedFields });
/**
 * Boils each compared field down to one word under its label. `same` is asked first, because a
 * field that reads the same is matched as well.
 */
const signs = (...sides: Parameters<typeof pair>) =>
  Object.fromEntries(
    comparedFields(pair(...sides)).map(({ label, same, matched }) => [
      label,
      same ? 'same' : matched ? 'counted' : 'differs',
    ]),
  );

// The index may name a field by its key ('phone') or by its label ('Gender'). Gender is empty on
// both sides and yet counted, as the index's word is enough.
test('fields are compared as they are read, and the index may count others', () => {
  expect(
    signs(
      { name: ' Ana Wari', dob: '1980-05-12', phone: '7123 4567', source: 'ehr', address: 'Lae' },
      { fullName: 'ANA wari ', dateOfBirth: '1980-05-12T00:00:00Z', phone: '71234567', source: 'EHR' },
      ['phone', 'Gender'],
    ),
  ).toEqual({
    'Full Name': 'same',
    'Date of Birth': 'same',
    Gender: 'counted',
    'NHI / Patient ID': 'differs',
    Phone: 'counted',
    'Village / Address': 'differs',
    Facility: 'differs',
    'Source System': 'same',
  });
});

test('two records without a date of birth have nothing in common there', () => {
  expect(signs({ name: 'A' }, { name: 'A' })['Date of Birth']).toBe('differs');
});

// 'date_of_birth' is the label 'Date of Birth' in lower case with underscores.
test('twins with a differing date stay marked as counted', () => {
  expect(signs({ dob: '2026-11-03' }, { dob: '2025-11-03' }, ['date_of_birth'])['Date of Birth']).toBe(
    'counted',
  );
});

test.each([
  [84.6, 'medium'],
  [85, 'high'],
  [64.9, 'low'],
  [undefined, 'unknown'],
])('a score of %s is %s', (score, tier) => {
  expect(confidenceTier(score)).toBe(tier);
});

// '12' comes as text under the second name for pending and is read as the number 12.
test('counts come under several names, and are none where the server sends none', () => {
  expect(mpiCountsOf({ data: { pendingCount: '12', auto_matched: 3 } })).toEqual({
    pending: 12,
    autoMatched: 3,
    resolved: 0,
    deferred: 0,
  });
});

test('a record without a name goes by its number', () => {
  expect(sideName(pair({ patientId: 'P-7' }, {}).patientA)).toBe('ID: P-7');
  expect(sideName(pair({}, {}).patientB)).toBe('—');
  expect(formatMpiDate('')).toBe('—');
});
