/*
 * Checks the rules behind the newborn unit's screens as plain functions: which cot belongs to a
 * baby, which wards count as newborn units, how a stay is worded and whom the staff list offers.
 * Nothing is rendered or fetched; records pass through the same normalising functions the rules
 * expect.
 */
import { expect, test } from 'vitest';
import { staffMemberOf } from '#areas/staff/services/staffMember';
import { bedOf } from '../services/bed';
import { nicuAdmissionOf } from '../services/nicuAdmission';
import { bornText, reasonText, stayDates } from './historyTexts';
import { isCotOf, isNicuLike } from './nicuPlaces';
import { staffChoices, withPresent } from './nicuStaff';

const cot = (fields: object) => bedOf({ id: 'b1', bedNumber: 'N1', status: 'available', ...fields });

test('a baby without a cot has none, also among free ones', () => {
  // Neither side names a patient, and two missing identifiers must not match.
  expect(isCotOf(cot({}), nicuAdmissionOf({}))).toBe(false);
  expect(isCotOf(cot({}), nicuAdmissionOf({ bedId: 'b1' }))).toBe(true);
  // The admission has no bed here, so the patient alone makes the match.
  expect(isCotOf(cot({ id: 'b2', patientId: 'p1' }), nicuAdmissionOf({ patientId: 'p1' }))).toBe(true);
});

test('babies leave for ordinary wards only', () => {
  const names = ['Neonatal Unit', 'SCBU East', 'Children', 'Special Care Nursery'];
  // The type is 'general' throughout, so the name alone decides.
  expect(names.map(name => isNicuLike({ name, type: 'general' }))).toEqual([true, true, false, true]);
});

test('a stay in words', () => {
  const stay = { admissionDate: '2026-04-05T08:00:00', status: 'active', lengthOfStayDays: 1 };
  expect(stayDates(stay)).toBe('05 Apr 2026 – now (1 day)');
  // With no birth weight the admission weight stands in, 1450 / 1000 = 1.45, and the missing first
  // score becomes a dash.
  expect(bornText({ gestationalAgeWeeks: 31, admissionWeightGrams: 1450, apgarScore5: 7 })).toBe(
    'Born 31 wks · 1.45 kg · APGAR -/7',
  );
  expect([reasonText('jaundice'), reasonText('cold_stress'), reasonText('')]).toEqual([
    'Jaundice',
    'cold stress',
    'Not recorded',
  ]);
});

test('who cares for a baby stays in sight where the list does not hold them', () => {
  // The entry without an account must drop out, and Ana must come before Rose although she is
  // given second.
  const people = [{ userId: 'u2', name: 'Rose' }, { userId: 'u1', firstName: 'Ana' }, {}].map(staffMemberOf);
  const choices = staffChoices(people);
  expect(choices.map(each => each.label)).toEqual(['Ana', 'Rose']);
  // Index 1, because 'Not assigned' takes the first place.
  expect(withPresent(choices, 'gone')[1]).toEqual({ value: 'gone', label: 'Current (not in the list)' });
});
