import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  DEPARTMENT_LIST_FILTERS,
  readDepartmentListFilters,
  storeDepartmentListFilters,
  toEnrolmentQuery,
} from './listFilters';
import { daysLate, mayEdit, mayEnrol, visibleTabs } from './workspaceRules';

beforeEach(() => localStorage.clear());
afterEach(() => {
  vi.useRealTimers();
});

test('a department’s list comes back as it was left, without whom somebody searched for', () => {
  const typed = { ...DEPARTMENT_LIST_FILTERS, risk: 'high', q: 'Kila 5009871' };
  storeDepartmentListFilters('d1', typed);
  expect(readDepartmentListFilters('d1').risk).toBe('high');
  expect(JSON.stringify({ ...localStorage })).not.toContain('Kila');
  expect(readDepartmentListFilters('d2')).toEqual(DEPARTMENT_LIST_FILTERS);
  localStorage.setItem('velto_dept_ws_filters_d3', '{"status":"all"');
  expect(readDepartmentListFilters('d3')).toEqual(DEPARTMENT_LIST_FILTERS);
});

test('"today" is the day here, and only what narrows is asked for', () => {
  vi.useFakeTimers({ now: new Date('2026-12-30T00:20:00') });
  const query = toEnrolmentQuery({ ...DEPARTMENT_LIST_FILTERS, periodDays: 'today' }, ' kila ');
  expect(query).toEqual({
    status: 'active',
    q: 'kila',
    from: new Date('2026-12-30T00:00:00').toISOString(),
  });
});

test('what is due today is not late, however early it was meant', () => {
  const due = new Date('2026-12-30T09:00:00').toISOString();
  expect([daysLate(due, '2026-12-30'), daysLate(due, '2026-12-31'), daysLate('', '2026-12-31')]).toEqual([
    0, 1, 0,
  ]);
});

test.each([
  ['enabled', true, true],
  ['locked_on', true, true],
  // It goes on caring for those whom it has.
  ['read_only', true, false],
  ['disabled', false, false],
  ['locked_off', false, false],
])('a department that is %s: records are changed %j, patients enrolled %j', (state, edits, enrols) => {
  const access = { state, tabs: { registration: 'edit', treatment: 'view', risk: 'none' } };
  expect([mayEdit(access, 'registration'), mayEnrol(access)]).toEqual([edits, enrols]);
  expect(mayEdit(access, 'treatment')).toBe(false);
  expect(visibleTabs(access)).toEqual(['registration', 'treatment']);
});
