/*
 * Tests the access rules that need no server or page: which screens are open, how the permission
 * matrix is grouped, how role names are read, how a refused policy is explained and when a policy
 * starts.
 */
import { describe, expect, test } from 'vitest';
import { buildPermissionMatrixRows } from './permissionMatrix';
import { describePolicyError, toStartOfDayIso } from './policyErrors';
import { getUserRoleGroups, isAdminUser, isDoctorWithoutAdmin, isNonAdminGroupMember } from './roleGroups';
import { canAccessScreen, canAccessTab } from './screenRules';

test('a screen that no rule names is open, also one named like a part of every object', () => {
  // Denies every grant, so a true result can only come from the lack of a rule.
  const nothing = () => false;
  // Every plain object inherits 'constructor' and 'toString', so a bare lookup in a rules object
  // would find a function and take it for a rule.
  expect(canAccessScreen('constructor', nothing)).toBe(true);
  expect(canAccessTab('constructor', 'toString', nothing)).toBe(true);
  expect(canAccessScreen('patients', nothing)).toBe(false);
});

describe('the permission matrix', () => {
  const rows = buildPermissionMatrixRows(['doctor', 'Head_Nurse']);

  test('gives one row for each grant, however many screens and roles it serves', () => {
    // Two screens ask for the same grant and share one row, whose id joins both names. The roles
    // keep the spelling they were passed in.
    const births = rows.find(({ view }) => view.resource === 'birth');
    expect(births).toMatchObject({
      rowId: 'birth-child+birth-child-management',
      navIds: ['birth-child-management', 'birth-child'],
      label: 'Births and children',
      roles: ['doctor', 'Head_Nurse'],
    });
    const views = rows.map(({ view }) => `${view.resource}:${view.action}`);
    expect(new Set(views).size).toBe(views.length);
  });

  test('names each task once and never two tasks alike', () => {
    for (const { tasks } of rows) {
      // Two checks are needed, because different keys could still stand for the same resource and
      // action.
      expect(new Set(tasks.map(({ key }) => key)).size).toBe(tasks.length);
      expect(new Set(tasks.map(({ resource, action }) => `${resource}:${action}`)).size).toBe(tasks.length);
    }
  });
});

test('role groups read every spelling of a role', () => {
  expect([...getUserRoleGroups({ roles: [], role: 'Registered_Nurse' })]).toEqual(['nurse']);
  // The groups come out with admin first although the doctor was given first, and a role may be a
  // text or an object with a name.
  expect([...getUserRoleGroups({ roles: ['DOCTOR', { name: 'super_admin' }] })]).toEqual(['admin', 'doctor']);
  expect(isDoctorWithoutAdmin({ roles: ['doctor', 'admin'] })).toBe(false);
  // Two spaces between the words are deliberate: they must read the same as the underscore above.
  expect(isNonAdminGroupMember({ role: 'registered  nurse' })).toBe(true);
  expect(isAdminUser({ role: 'superadmin' })).toBe(false);
  expect(isAdminUser(null)).toBe(false);
});

// With blockers or facilities the message is followed by what they list, so 3 patients and 1 bed
// become '(3 patients, 1 bed)'. A facility without departments is named without brackets.
test.each([
  [{}, 'Something went wrong.'],
  [{ data: { message: 'No' } }, 'No'],
  [
    {
      data: {
        code: 'FEATURE_HAS_LIVE_DATA',
        message: 'Still in use',
        blockers: [
          { count: 3, label: 'patients' },
          { count: 1, label: 'bed' },
        ],
      },
    },
    'Still in use (3 patients, 1 bed)',
  ],
  [
    {
      data: {
        code: 'POLICY_CHANGE_HAS_LIVE_DATA',
        message: 'Departments in use:',
        facilities: [{ facilityName: 'Harbour', departments: ['ED', 'ICU'] }, { facilityName: 'Hilltop' }],
      },
    },
    'Departments in use: Harbour (ED, ICU), Hilltop',
  ],
])('a refused policy says what stands in its way (%#)', (error, text) => {
  expect(describePolicyError(error)).toBe(text);
});

test('a policy starts with the local day, and without a day at once', () => {
  expect(toStartOfDayIso('')).toBeUndefined();
  // A bare date is parsed as UTC midnight, which is another hour elsewhere; reading the local hour
  // catches that. An undefined result becomes an invalid date and fails too.
  expect(new Date(toStartOfDayIso('2026-03-05') ?? '').getHours()).toBe(0);
});
