/*
 * Checks the rules behind the surveillance frame without drawing anything: which section stands
 * behind a detail, what a change of country closes, which entries facility scope loses, and how
 * search answers are read. The places are worked out on a small table of its own, while the
 * sidebar entries are the real ones.
 */
import { expect, test } from 'vitest';
import type { Sections } from '#areas/surveillance/shared/sections';
import { entryDetail, entryTitle, placeOfEntry, searchGroups } from './searchRules';
import { entriesFor } from './surveillanceNav';
import { placeAbroad, placeOf } from './useSections';

const draw = () => null;
/**
 * `over` lists the sections a detail may stand over, and its first item is the fallback.
 * `isOfCountry` marks a detail that closes when the country changes.
 */
const table: Sections = {
  overview: { draw },
  facilities: { draw },
  'map-analytics': { draw, over: ['overview', 'facilities'] },
  patients: { draw },
  'patient-details': { draw, over: ['patients'], isOfCountry: true },
};
/**
 * The options carry the section's name, so a test can tell whether they were kept or replaced by
 * empty ones.
 */
const at = (section: 'overview' | 'facilities' | 'alerts') => ({ section, options: { of: section } });

test('a detail stands over what it was opened from', () => {
  const map = placeOf(table, at('facilities'), 'map-analytics', {});
  expect(map.behind).toEqual(at('facilities'));
  // From a place that it does not belong to, as from a search, it leads to the first.
  expect(placeOf(table, at('alerts'), 'map-analytics', {}).behind?.section).toBe('overview');
  // Opened again from itself, the map finds no match in its own section and takes the one behind
  // it, so `facilities` remains.
  expect(placeOf(table, map, 'map-analytics', { period: 'x' }).behind).toEqual(at('facilities'));
  expect(placeOf(table, map, 'overview', {}).behind).toBeUndefined();
});

test('a patient does not follow into another country, a map does', () => {
  const map = placeOf(table, at('facilities'), 'map-analytics', {});
  // `toBe` expects the very same object: a place that may stay is not copied.
  expect(placeAbroad(table, map)).toBe(map);
  // Neither the map nor `facilities` is in the patient's `over`, so `patients` with empty options
  // is put behind, and that is what remains abroad.
  const patient = placeOf(table, map, 'patient-details', { patient: { id: '1' } });
  expect(placeAbroad(table, patient)).toEqual({ section: 'patients', options: {} });
});

test('whoever reports for one facility has nothing to compare', () => {
  const [all, own] = [entriesFor(false), entriesFor(true)].map(entries => entries.map(({ id }) => id));
  // The order is that of the sidebar, not that of the list of hidden sections.
  expect(all!.filter(id => !own!.includes(id))).toEqual([
    'coverage',
    'referrals',
    'event-mapping',
    'fhir-export',
    'mpi-dedup',
  ]);
});

test('what a search finds', () => {
  // The empty `patients` and the number in `meta` must yield no group, while the unknown key `odd`
  // keeps its own name as title.
  const groups = searchGroups({
    data: { patients: [], facilities: [{ facilityName: 'Lae' }], odd: [{ id: '123456789' }], meta: 3 },
  });
  expect(groups.map(({ title, entries }) => [title, entryTitle(entries[0]!)])).toEqual([
    ['Facilities', 'Lae'],
    ['odd', '12345678'],
  ]);
  const alert = { title: 'Dengue above baseline', status: 'new', description: 'Morobe · 48 cases' };
  expect(entryDetail({ ...alert, observedDate: '2027-01-01' })).toBe('New · Morobe · 48 cases · 1 Jan 2027');
  expect([
    placeOfEntry('programmes', { code: 'TB' }),
    placeOfEntry('programmes', {}),
    placeOfEntry('odd', {}),
    placeOfEntry('alerts', alert),
  ]).toEqual([
    ['programmes', { selected: 'TB' }],
    ['programmes'],
    undefined,
    ['alerts', { search: 'Dengue above baseline' }],
  ]);
});
