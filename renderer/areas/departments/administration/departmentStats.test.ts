/*
 * Pins down the rounding, the totals and the precedence between server figures and list figures in
 * analyticsOf and topStats.
 */
import { expect, test } from 'vitest';
import { departmentOf } from '../services/department';
import { analyticsOf, topStats } from './departmentStats';

/**
 * Goes through departmentOf, so the tests start from the nested bedOccupancy shape; more is spread
 * last and can override the rest.
 */
const beds = (name: string, occupied: number, capacity: number, more: object = {}) =>
  departmentOf({ _id: name, name, bedOccupancy: { occupied, capacity }, ...more });

test('the occupancy of all beds is no mean of the departments, and no beds are not 0 %', () => {
  // 3 of 4 is 75, 1 of 16 is 6.25 and rounds to 6, and C has no beds to divide by. Together 6 of
  // 20 make 30, where a mean of 75 and 6 would be 40.5.
  const { rows, totals } = analyticsOf([beds('A', 3, 4), beds('B', 1, 16), beds('C', 2, 0)]);
  expect(totals).toMatchObject({ bedOccupied: 6, bedTotal: 20, occupancy: 30, consultations: undefined });
  expect(rows.map(({ occupancy }) => occupancy)).toEqual([75, 6, undefined]);
});

test('the server never counts fewer departments than the list shows, but its patients of today hold', () => {
  const departments = [beds('A', 1, 2, { patientsToday: 4 }), beds('B', 2, 4), beds('C', 0, 9)];
  // Three listed departments beat the 2 that were told, yet the told 0 patients stand against the
  // 4 listed. A and B both reach 50 %, and the earlier one is kept.
  expect(topStats(departments, { activeDepartments: 2, patientsSeenToday: 0 })).toMatchObject({
    activeDepartments: 3,
    patientsSeenToday: 0,
    highestOccupancy: { name: 'A', occupancyPercent: 50 },
  });
});
