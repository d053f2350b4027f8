/*
 * Runs small literal answers through the search for a list of points, then through the readers of
 * facilities, patients and cases. The last steps join placed and unplaced rows into sums by
 * district, so the functions are checked together as the map uses them.
 */
import { expect, test } from 'vitest';
import { countsOfPoints } from './choroplethRules';
import { diseasePoints, facilityPoints, findPointList, patientPoints, unplacedIn } from './pointRules';

/**
 * Wraps the value in that many records: deep(2, x) gives { in: { in: x } }.
 */
const deep = (levels: number, value: unknown): unknown =>
  levels === 0 ? value : { in: deep(levels - 1, value) };

test('points are found wherever the server puts them', () => {
  const points = [{ lat: 1, lng: 2 }];
  expect(findPointList({ data: { items: points } })).toEqual(points);
  expect(findPointList(deep(6, points))).toEqual(points);
  // Six nested records are opened and no more, so the list inside a seventh stays unseen.
  expect(findPointList(deep(7, points))).toEqual([]);
  // A list of something else stands before them.
  expect(
    findPointList({ warnings: [{ text: 'late' }], rows: [{ id: 1 }, { latitude: 1, longitude: 2 }] }),
  ).toHaveLength(2);
  // With no places anywhere, the first list that begins with a record is taken.
  expect(findPointList({ empty: [], plain: [{ name: 'a' }] })).toEqual([{ name: 'a' }]);
});

test('a facility is read from every place in which servers keep its position', () => {
  const rows = [
    { id: 'a', name: 'A', lat: '-6.1', lng: '147', type: 'Hospital', districtCode: 'MPL' },
    { _id: 'b', facilityName: 'B', coords: { latitude: -6, longitude: 147 } },
    { facilityId: 'c', title: 'C', location: { lat: -7, long: 146 }, regionCode: 'NCD' },
    { id: 'nowhere', lat: 0, lng: 0 },
    { id: 'wrong', lat: 147, lng: -6 },
    { id: 'none' },
  ];
  // 0/0, a latitude beyond 90 and a missing position drop three rows. 'lab' fills in only where a
  // row tells no type.
  expect(facilityPoints(rows, 'lab')).toMatchObject([
    { id: 'a', lat: -6.1, lng: 147, type: 'hospital', districtCode: 'MPL' },
    { id: 'b', name: 'B', type: 'lab' },
    { id: 'c', name: 'C', lat: -7, lng: 146, districtCode: 'NCD' },
  ]);
});

test('what nobody has placed counts in its district all the same', () => {
  const rows = [
    { id: 'a', lat: -6, lng: 147, districtCode: 'MPL', count: 3 },
    { id: 'b', districtCode: 'MPL', count: 40 },
    { id: 'c', lat: 0, lng: 0, districtCode: 'WBR', total: 9 },
    { id: 'd', count: 5 },
  ];
  // 'b' adds its 40 to the 3 of 'a', 'c' still gives 9, and 'd' has no district to count in.
  const points = patientPoints(rows);
  expect([...countsOfPoints([...points, ...unplacedIn(rows, points)], [])]).toEqual([
    ['MPL', 43],
    ['WBR', 9],
  ]);
});

test('patients at 0/0 have no place, cases may', () => {
  const rows = [
    { lat: 0, lng: 0, count: 2, disease: 'Dengue' },
    { lat: -6, lng: 147, total: 3, name: 'Measles' },
  ];
  expect(patientPoints(rows).map(({ count }) => count)).toEqual([3]);
  expect(diseasePoints(rows).map(({ disease, count }) => [disease, count])).toEqual([
    ['Dengue', 2],
    ['Measles', 3],
  ]);
});
