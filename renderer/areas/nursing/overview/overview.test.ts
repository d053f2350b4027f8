/*
 * Checks, without drawing a screen, how the overview's rules answer for a nurse's granted scopes
 * and for her counts. The first test follows one scope through the tabs, the choice of a view and
 * the comparison of widths. The second feeds one set of counts to the figures and varies only what
 * is degraded.
 */
import { expect, test } from 'vitest';
import type { OverviewScope } from '../services/nurseOverviewService';
import { allowedView, isNarrower, nurseKpis, scopeTabs } from './overviewRules';

/**
 * The levels stand out of order on purpose of the check: the tabs must still come narrowest first.
 * Facility is granted but closed, department is not granted at all.
 */
const scope: OverviewScope = {
  grantedLevels: ['facility', 'assigned', 'ward'],
  views: [{ id: 'facility', available: false, reason: 'It has expired.' }],
};

test('a view is hers only while it is granted and can be had', () => {
  expect(scopeTabs(scope).map(tab => [tab.level, tab.available])).toEqual([
    ['assigned', true],
    ['ward', true],
    ['facility', false],
  ]);
  // Facility fails as closed, department as not granted and undefined as no choice; all three land
  // on ward, the broadest open tab.
  expect(
    ['assigned', 'ward', 'facility', 'department', undefined].map(view => allowedView(view, scope)),
  ).toEqual(['assigned', 'ward', 'ward', 'ward', 'ward']);
  expect(allowedView('ward', undefined)).toBe('assigned');
  expect([
    isNarrower('ward', 'facility'),
    isNarrower('facility', 'ward'),
    isNarrower('ward', undefined),
  ]).toEqual([true, false, false]);
});

test('what could not be counted has no number, and says why', () => {
  // The zero for ED is a real count and must stay a number, while labs as null means that nobody
  // knows.
  const counts = { medsDue: { due: 4, overdue: 1 }, pendingResults: { imaging: 2, labs: null }, ed: 0 };
  const figure = (label: string, degraded = {}) =>
    nurseKpis(counts, degraded).find(each => each.label === label);
  expect(figure('ED')).toMatchObject({ value: 0 });
  expect(figure('Meds due')).toMatchObject({ value: 4, badge: '1 overdue' });
  expect(figure('Meds due', { medsDue: 'slow' })).toMatchObject({
    value: undefined,
    unavailable: 'Could not be read',
  });
  expect(figure('Pending results')).toMatchObject({ value: 2, badge: 'labs unknown' });
  // The counts still hold 2 for imaging, yet the whole figure goes when no lab system is set up.
  expect(figure('Pending results', { labs: 'not_configured' })).toBeUndefined();
  expect(figure('Beds')).toBeUndefined();
});
