/*
 * Pins the rules for facility coverage and programme status: where the colours change, how states
 * are filtered and which shapes of answer the counts are read from. Rows are built with
 * programmePerformanceOf, so a missing status passes through the same reader as in the tab.
 */
import { expect, test } from 'vitest';
import { programmePerformanceOf } from '../../services/surveillanceProgramme';
import {
  coverageColor,
  coveragePercent,
  coverageSummary,
  freshnessSummary,
  programmesOf,
} from './complianceRules';

// Both limits belong to the better colour, so 80 is green while 79.5 is amber. Out of range, 120
// is drawn as 100 and -5 as 0.
test.each([
  [80, 80, '#10B981'],
  [79.5, 79.5, '#F59E0B'],
  [59.9, 59.9, '#EF4444'],
  [120, 100, '#10B981'],
  [-5, 0, '#EF4444'],
  [undefined, 0, '#EF4444'],
])('a coverage of %s is drawn as %s', (percent, shown, color) => {
  expect([coveragePercent(percent), coverageColor(coveragePercent(percent))]).toEqual([shown, color]);
});

test('an unknown state is listed under all, a missing one is normal', () => {
  const rows = [{ code: 'A', performanceStatus: 'watch' }, { code: 'B' }].map(programmePerformanceOf);
  const codes = (status: string) => programmesOf(rows, status).map(({ code }) => code);
  expect([codes('all'), codes('normal'), codes('alert')]).toEqual([['A', 'B'], ['B'], []]);
});

// The missing offline count becomes 0 because other counts are told; 97 is found under the last
// name for fresh.
test('the counts of facilities come under several names and places', () => {
  expect(coverageSummary({ data: { totalFacilities: 120, reporting: 97, staleFacilities: 15 } })).toEqual({
    total: 120,
    fresh: 97,
    stale: 15,
    offline: 0,
  });
  expect(freshnessSummary({ data: [], total: 8, summary: { fresh: 5, stale: 1 } })).toMatchObject({
    total: 8,
    fresh: 5,
  });
  // Only the total is known here, so the other three stay undefined, which toEqual treats as
  // absent.
  expect(freshnessSummary({ items: [], total: 8 })).toEqual({ total: 8 });
  for (const nothing of [{ _notCached: true }, { success: true }])
    expect(() => coverageSummary(nothing)).toThrow();
});
