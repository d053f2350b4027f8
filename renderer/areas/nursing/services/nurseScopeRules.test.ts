/*
 * Checks the scope rules as plain functions, without server or screen. Where an end date matters,
 * one fixed moment is handed in, so the results stay the same on whatever day the tests run.
 */
import { expect, test } from 'vitest';
import {
  describeNurseScope,
  matchesNurseScopeFilter,
  matchesNurseSearch,
  normalizeNurseScopeLevels,
  toggleNurseScopeLevel,
  validateNurseScope,
} from './nurseScopeRules';

const now = Date.parse('2026-03-01T10:00:00Z');

test('levels keep one order, and her own patients cannot be taken away', () => {
  expect(normalizeNurseScopeLevels({ levels: ['facility', 'assigned', 'ward', 'assigned'] })).toEqual([
    'assigned',
    'ward',
    'facility',
  ]);
  // For a level that is held already a toggle normally removes it; "assigned" is the exception.
  expect(toggleNurseScopeLevel({ levels: ['assigned'] }, 'assigned')).toEqual(['assigned']);
  // An older record with a single level: taking that away would leave nothing, so "assigned" steps
  // in.
  expect(toggleNurseScopeLevel({ level: 'facility' }, 'facility')).toEqual(['assigned']);
});

// Whole lists are compared, so the order of the sentences counts too: the reason comes before the
// end date.
test.each([
  [{}, ['Choose what patients this nurse should see.']],
  [
    { levels: ['facility'] },
    ['Say why she needs to see the whole hospital.', 'Give the whole-hospital access an end date.'],
  ],
  [
    { levels: ['facility'], reason: 'nights', expiresAt: '2026-02-28' },
    ['That end date has already passed.'],
  ],
  [{ levels: ['facility'], reason: 'nights', expiresAt: 'soon' }, ['That end date is not a date.']],
  [{ levels: ['ward'] }, ['Pick at least one ward for her.']],
  [{ levels: ['assigned'] }, []],
])('%j: %j', (scope, problems) => {
  expect(validateNurseScope(scope, {}, now)).toEqual(problems);
});

test('a review sees the widest grant, also beside narrower ones', () => {
  const row = { levels: ['assigned', 'facility'], expiresAt: '2026-03-20' };
  expect(describeNurseScope(row, { now })).toMatchObject({ needsReview: true, expiringSoon: true });
  expect(matchesNurseScopeFilter(row, 'facility', { now })).toBe(true);
  // She holds "assigned" as well, but the filter compares only the widest level.
  expect(matchesNurseScopeFilter(row, 'assigned', { now })).toBe(false);
});

test('a nurse is found by words of her name, ward and department together', () => {
  const row = { firstName: 'Ruth', lastName: 'Kila', wardNames: ['Ward A'], departmentNames: ['Surgery'] };
  expect(matchesNurseSearch(row, ' kila SURG')).toBe(true);
  expect(matchesNurseSearch(row, 'kila ward b')).toBe(false);
});
