import { expect, test } from 'vitest';
import { buildOutsideFacilityPayload, EMPTY_OUTSIDE } from './outsideRules';

test('only what is filled in is sent, as the directory holds it', () => {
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
