/*
 * Pins down how the choropleth rules count, colour and order areas. Most tests share a made-up
 * country of three squares, each one degree wide, and feed in answers of differing shapes to see
 * under which district code the numbers end up. The last test joins counts and reports into the
 * states told, silent and unknown.
 */
import type { FeatureCollection } from 'geojson';
import { expect, test } from 'vitest';
import {
  areaFigures,
  byFigure,
  colourOf,
  countsOfCases,
  countsOfMetric,
  countsOfPoints,
  countsOfVisits,
  radiusOf,
  reportingDistricts,
} from './choroplethRules';

/**
 * The squares stand side by side from 0 to 3 degrees east, so a point at 1.5, 0.5 lies in BBB. The
 * ring repeats its first corner, as GeoJSON demands.
 */
const square = (code: string, west: number) => ({
  type: 'Feature' as const,
  properties: { code, name: `District ${code}` },
  geometry: {
    type: 'Polygon' as const,
    coordinates: [
      [
        [west, 0],
        [west + 1, 0],
        [west + 1, 1],
        [west, 1],
        [west, 0],
      ],
    ],
  },
});
const country: FeatureCollection = {
  type: 'FeatureCollection',
  features: [square('AAA', 0), square('BBB', 1), square('CCC', 2)],
};

// Exactly 0 takes the colour handed in, while the tiniest value above it already gets the lowest
// colour. Beyond the highest, 500 of 100 keeps the top one.
test.each([
  [1, 1, '#F97316'],
  [3, 3, '#B91C1C'],
  [0.00005, 3, '#14B8A6'],
  [0, 3, '#FFFFFF'],
  [500, 100, '#B91C1C'],
])('the colour of %d where the highest is %d', (value, most, colour) => {
  expect(colourOf(value, most, '#FFFFFF')).toBe(colour);
});

test('the highest village has the widest circle', () => {
  // A straight line from 5 to 22 gives 9.25 at a quarter of the way; a whole 9 is expected.
  expect([radiusOf(0, 40), radiusOf(10, 40), radiusOf(40, 40)]).toEqual([5, 9, 22]);
});

test("the server's figures stand under the area of the level that is shown", () => {
  const rows = [
    { districtCode: 'AAA', villageCode: 'v1', value: 3 },
    { regionCode: 'BBB', villageCode: 'v2', count: '4' },
    { districtCode: 'AAA', villageCode: 'v3', value: 5 },
    { value: 9 },
  ];
  // Rows of one area are not added up: 3 and 5 give 5, not 8. The text '4' becomes a number, and
  // the row without a code is dropped.
  expect([...countsOfMetric({ data: rows }, 'district')]).toEqual([
    ['AAA', 5],
    ['BBB', 4],
  ]);
  expect([...countsOfMetric(rows, 'village').keys()]).toEqual(['v1', 'v2', 'v3']);
});

test('cases add up by district, also of points that only tell where they are', () => {
  const clusters = {
    data: {
      clusters: [
        { lat: 0.5, lng: 0.5, districtCode: 'AAA', count: 7 },
        { lat: 0.5, lng: 0.6, districtCode: 'AAA' },
        { lat: 0.5, lng: 1.5, cases: 0 },
        { lat: 'no', lng: 1.5, count: 99 },
      ],
    },
  };
  // A missing count and a 0 each stand for one case: 7 + 1 = 8. The point with an unreadable
  // latitude drops out with its 99.
  expect([...countsOfCases(clusters, country.features)]).toEqual([
    ['AAA', 8],
    ['BBB', 1],
  ]);
  const features = [{ geometry: { coordinates: [2.5, 0.5] }, properties: { total: 6 } }];
  expect([...countsOfCases({ features }, country.features)]).toEqual([['CCC', 6]]);
});

test('visits count for the district in which their facility lies', () => {
  const lists = {
    hospital: { facilities: [{ id: 'f1', visits: 12 }] },
    lab: { facilities: [{ _id: 'f2', totalVisits: 3 }] },
  };
  const placed = [
    { id: 'f1', lng: 0.5, lat: 0.5, districtCode: 'AAA' },
    { id: 'f2', lng: 1.5, lat: 0.5 },
  ];
  // f2 names no district, so its position puts its 3 visits into BBB.
  expect([...countsOfVisits(lists, placed, country.features)]).toEqual([
    ['AAA', 12],
    ['BBB', 3],
  ]);
  expect([...countsOfPoints(placed, country.features)]).toEqual([
    ['AAA', 1],
    ['BBB', 1],
  ]);
});

test('nothing reported, nobody ill and nothing loaded are three things', () => {
  const reporting = reportingDistricts([
    { districtCode: 'AAA', facilities: { reporting: 0, total: 4 } },
    { districtCode: 'BBB', facilities: { reporting: 0, total: 2 } },
    // One hospital of two has told.
    { districtCode: 'CCC', facilities: { reporting: 1, total: 1 } },
    { districtCode: 'CCC', facilities: { reporting: 0, total: 1 } },
  ]);
  // BBB has no reporting facility, but its 2 cases make it told. CCC is told with 0, as one report
  // is enough.
  const figures = areaFigures(country, new Map([['BBB', 2]]), reporting);
  expect(byFigure(figures).map(({ code, state }) => [code, state])).toEqual([
    ['BBB', 'told'],
    ['CCC', 'told'],
    ['AAA', 'silent'],
  ]);
  expect(areaFigures(country, undefined, reporting).every(({ state }) => state === 'unknown')).toBe(true);
  // Of a place that the boundaries don't know, cases are listed all the same.
  const elsewhere = areaFigures(country, new Map([['ZZZ', 4]]), reporting).at(-1);
  expect(elsewhere).toEqual({ code: 'ZZZ', name: 'ZZZ', state: 'told', value: 4 });
  // An officer of one district sees nothing of the others.
  const unsure = areaFigures(country, new Map([['BBB', 2]]), new Map([['BBB', true]]));
  // A district missing from the reports is unknown, not silent.
  expect(unsure.map(({ state }) => state)).toEqual(['unknown', 'told', 'unknown']);
});
