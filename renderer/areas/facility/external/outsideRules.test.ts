/*
 * Covers both directions of the rule that empty fields are left out: what the payload then
 * contains, and which emptied fields are reported because the saved entry still holds them.
 */
import { expect, test } from 'vitest';
import { outsideFacility } from '#core/access/policyRecords';
import { buildOutsideFacilityPayload, EMPTY_OUTSIDE, keptFields } from './outsideRules';

test('only what is filled in is sent, as the directory holds it', () => {
  // A form with only a name still sends isOverseas, because false is an answer and not a gap.
  expect(buildOutsideFacilityPayload({ ...EMPTY_OUTSIDE, name: ' Clinic ' })).toEqual({
    name: 'Clinic',
    isOverseas: false,
  });
  expect(
    buildOutsideFacilityPayload({
      ...EMPTY_OUTSIDE,
      name: 'Heart Institute',
      countryCode: ' au ',
      phone: ' ',
      estimatedTier: '7',
      specialties: ' Cardiology,, Surgery ,',
      isOverseas: true,
    }),
  ).toEqual({
    name: 'Heart Institute',
    countryCode: 'AU',
    estimatedTier: 7,
    specialties: ['Cardiology', 'Surgery'],
    isOverseas: true,
  });
});

test('what was emptied and stands there all the same is told', () => {
  const saved = { name: 'Clinic', phone: '555 0101', email: 'clinic@example.org', region: null };
  const form = { ...EMPTY_OUTSIDE, name: 'Clinic', email: 'clinic@example.org' };
  // Only the phone is both empty in the form and held by the record; the email is filled in and
  // the region is held by neither.
  expect(keptFields(form, outsideFacility.written({ data: saved }))).toEqual(['phone']);
  // An answer without a record holds no values, so nothing is reported as kept.
  expect(keptFields(form, outsideFacility.written({ success: true }))).toEqual([]);
});
