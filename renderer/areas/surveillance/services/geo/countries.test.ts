/*
 * Checks the lookups by point and by name for the two countries whose boundaries are bundled, and
 * that other countries have none.
 */
import { expect, test } from 'vitest';
import { loadCountryAreas } from './countries';
import * as png from './papuaNewGuinea';
import * as samoa from './samoa';

test('towns lie in their districts, and the sea in none', async () => {
  for (const [lat, lng, code] of [
    [-6.73, 147.0, 'MPL'],
    [-9.45, 147.19, 'NCD'],
    [-3.58, 143.65, 'ESW'],
    [-8, 148.9, null],
  ] as const)
    expect(png.assignDistrictCode(lat, lng)).toBe(code);
  expect(samoa.assignDistrict(-13.84, -171.77)).toMatchObject({ name: 'Tuamasaga' });
  expect((await loadCountryAreas('WS'))?.districtToRegionCode('FAA')).toBe('SAVAII');
  // Fiji has a name in the list of countries but no areas, which gives null and no error.
  expect(await loadCountryAreas('FJ')).toBeNull();
});

test('names of regions', () => {
  // The whole name has to match, in any case; a word more and there is no region.
  expect(['momase', 'Momase Region'].map(png.provinceToRegionCode)).toEqual(['MOMASE', null]);
  expect(['Savaii', "SAVAI'I", 'Upolu', 'Manono'].map(samoa.islandToRegionCode)).toEqual([
    'SAVAII',
    'SAVAII',
    'UPOLU',
    null,
  ]);
  expect(png.districtToRegionCode('MPL')).toBe('MOMASE');
});

test('a village counts up to its distance', () => {
  // No district's villages have been read here, so there is nothing to be near to.
  expect(png.assignVillageCode(-6.7, 147)).toBeNull();
  expect(samoa.assignVillageCode(-13.833, -171.767)).toBe('TUA-APIA');
  // Some hundred kilometres south of the nearest village, far beyond the limit of 8.
  expect(samoa.assignVillageCode(-15, -171.7)).toBeNull();
});
