/*
 * Checks how cases, last reports and the first day of a period together decide each facility's
 * count and its rank.
 */
import { expect, test } from 'vitest';
import { placesOf } from './useDistrictPlaces';

const facility = (key: string) => ({ key, name: `Clinic ${key}`, type: 'clinic' });
const point = (facilityId: string, count: number) => ({ lng: 1, lat: 1, facilityId, count });

test('a facility without cases, a silent one and one of which nobody knows are told apart', () => {
  const reports = [
    { key: 'ill', at: '2026-12-20T01:00:00Z' },
    { key: 'well', at: '2026-12-30T01:00:00Z' },
    { key: 'silent', at: '2026-12-19T23:00:00Z' },
  ];
  const facilities = ['silent', 'unheard', 'well', 'ill'].map(facility);
  const counted = placesOf(facilities, reports, [point('ill', 2), point('ill', 3)], '2026-12-24');
  // 'ill' last reported before the 24th, yet its cases count: 2 + 3 = 5. 'unheard' and 'well' both
  // rank as 0, so their names decide.
  expect(counted.map(({ key, count }) => [key, count])).toEqual([
    ['ill', 5],
    ['unheard', undefined],
    ['well', 0],
    ['silent', null],
  ]);
  // One point without a facility is enough to leave all counts open, even that of 'silent'.
  const unnamed = placesOf(facilities, reports, [{ lng: 1, lat: 1, count: 9 }], '2026-12-24');
  expect(unnamed.every(({ count }) => count === undefined)).toBe(true);
  // Neither cases nor reports were loaded: no figure is made up.
  expect(
    placesOf(facilities, undefined, undefined, '2026-12-24').every(({ count }) => count === undefined),
  ).toBe(true);
});
