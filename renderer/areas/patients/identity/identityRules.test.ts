/*
 * Checks the pure rules behind patient identity, without rendering anything: how well a patient is
 * verified, what a scanned card text yields, and when a NUIC can be computed and saved. The NUIC
 * tests share one filled form and change single fields of it, so each expectation hangs on that
 * one change.
 */
import { expect, test } from 'vitest';
import { patientOf } from '../services/patient';
import { describeIdentityBasis, getIdentityVerification } from '../shared/identityVerification';
import { cardFileName, extractHealthIdToken, isRegisteredAt } from './healthIdRules';
import { formOf, nuicDecision, partsOf } from './nuicRules';

// The rows also fix precedence: an unknown patient is not verified despite a national ID, a blank
// ID counts as none, and IDs are named in a set order rather than in that of the record.
test.each([
  [null, 'not_verified', 'No government ID or contact details on file'],
  [
    { isUnknownPatient: true, nationalId: '1' },
    'not_verified',
    'No government ID or contact details on file',
  ],
  [
    { voterId: 'V1', nationalId: '1', phone: '7' },
    'verified',
    'Government ID on file: National ID, Voter ID',
  ],
  [
    { nationalId: ' ', phone: '7', phoneNumber: '7' },
    'partially_verified',
    'Contact details only (Phone number, Phone number) — no government ID on file',
  ],
  [{ identityVerification: { status: 'verified' } }, 'verified', 'Government ID on file'],
])('who %j is', (patient, status, sentence) => {
  const verification = getIdentityVerification(patient);
  expect(verification).toMatchObject({ status, verified: status === 'verified' });
  expect(describeIdentityBasis(verification)).toBe(sentence);
});

// In an address "token" wins over "t", wherever it stands. JSON without a token is kept whole as
// the token.
test.each([
  ['{"token":"abc"}', 'abc'],
  ['{"id":"7"}', '{"id":"7"}'],
  ['https://velto.example/card?t=one&token=two', 'two'],
  ['https://velto.example/card?t=one', 'one'],
  [' velto:1:f00d ', 'velto:1:f00d'],
  ['  ', ''],
])('the scanned text %s holds the token %s', (scanned, token) => {
  expect(extractHealthIdToken(scanned)).toBe(token);
});

test('a card knows its file name and where its holder is registered', () => {
  expect(cardFileName({ fullName: 'Maria   Theresa Kila' })).toBe('Maria_Theresa_Kila_Health_ID.pdf');
  expect(cardFileName({})).toBe('Patient_Health_ID.pdf');
  // The facilities are given as currentFacilityIds, while isRegisteredAt reads facilityIds, so
  // this also covers the mapping in patientOf.
  expect(isRegisteredAt(patientOf({ currentFacilityIds: ['f1', 'f2'] }), 'f2')).toBe(true);
  expect(isRegisteredAt(patientOf({ currentFacilityIds: ['f1'] }), undefined)).toBe(false);
});

/**
 * Complete apart from the district, which may stay empty.
 */
const filled = {
  ...formOf({ available: true, suggestion: { sexRecorded: 'F' } }),
  hand: 'R',
  birthOrder: '2',
};

test('a NUIC is computed from complete parts only', () => {
  expect(partsOf(filled)).toEqual({ hand: 'R', birthOrder: 2, district: '', sexRecorded: 'F' });
  // 0 and 100 lie just outside the range of 1 to 99.
  for (const birthOrder of ['0', '100', '1.5', 'two', ''])
    expect(partsOf({ ...filled, birthOrder })).toBeUndefined();
});

test('a NUIC that differs from the computed one, or from the issued one, needs a reason', () => {
  const preview = { nuic: 'RORUD021ID' };
  const decide = (changes: object, current?: string) => {
    const { needsReason, canSave } = nuicDecision({ ...filled, ...changes }, preview, current);
    return [needsReason, canSave];
  };
  expect(decide({})).toEqual([false, true]);
  // Case, spaces and hyphens are dropped before comparing, so this equals the computed code and
  // needs no reason.
  expect(decide({ typedCode: 'ror-ud 021id' })).toEqual([false, true]);
  // "no" has two characters, one short of the three that a reason needs.
  expect(decide({ typedCode: 'LORUD021ID', reason: 'no' })).toEqual([true, false]);
  expect(decide({ typedCode: 'LORUD021ID', reason: 'on the card' })).toEqual([true, true]);
  // With a code already issued, a reason is needed even though nothing was typed.
  expect(decide({}, 'RORUD021IX')).toEqual([true, false]);
  // The preview still holds a code, but incomplete parts alone prevent saving.
  expect(decide({ birthOrder: '' })).toEqual([false, false]);
});
