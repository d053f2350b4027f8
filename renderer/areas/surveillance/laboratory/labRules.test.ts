/*
 * Pins down how loosely shaped answers become laboratory rows, ratios and staff totals, without a
 * server or a screen.
 */
import { expect, test } from 'vitest';
import {
  LAB_WORKFORCE_GROUPS,
  labActivityOf,
  labActivityRows,
  newPatientRatio,
  testStatistics,
  totalWorkforce,
} from './labRules';

// The name sent by the server wins over the made-up one, and a list is found bare as well as
// nested under `data`.
test('an answer without a list is one row for the country, and one without figures is none', () => {
  const names = (answer: unknown) => labActivityRows(answer).map(({ facilityName }) => facilityName);
  expect(names({ totalTests: 9 })).toEqual(['National Summary']);
  expect(names({ appointments: 1, facilityName: 'All' })).toEqual(['All']);
  expect(names({ message: 'nothing' })).toEqual([]);
  expect(names({ data: { facilities: [{ name: 'Lae' }] } })).toEqual(['Lae']);
  expect(names([{ name: 'Lae' }])).toEqual(['Lae']);
});

test('without a line and a copy nothing is known of the laboratories', () => {
  for (const read of [labActivityRows, testStatistics])
    expect(() => read({ data: [], _notCached: true })).toThrow('no copy');
});

// The cases sit on the edges: 12 of 24 is just good, 6 of 24 just a warning, and 5 of 24 falls
// below. A zero on either side gives no ratio.
test.each([
  [12, 24, '50.0%', 'good'],
  [6, 24, '25.0%', 'warning'],
  [5, 24, '20.8%', 'critical'],
  [0, 24, undefined, undefined],
  [3, 0, undefined, undefined],
])('%i new patients of %i appointments', (newPatients, appointments, text, color) => {
  const ratio = newPatientRatio(labActivityOf({ newPatients, appointments }));
  expect([ratio?.text, ratio?.color]).toEqual([text, color]);
});

test('who counts as laboratory staff counts once', () => {
  const staff = { labStaff: 10, adminStaff: 3, supportStaff: 5 };
  expect([totalWorkforce(staff), LAB_WORKFORCE_GROUPS[0].value(staff)]).toEqual([18, 10]);
  // The common figure goes first: 12 + 3 + 5 = 20, with the 10 and the 2 not added again.
  expect(totalWorkforce({ ...staff, labStaff: 12, labTechs: 10, pathologists: 2 })).toBe(20);
});
