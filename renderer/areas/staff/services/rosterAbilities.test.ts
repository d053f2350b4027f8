/*
 * Pins down which roles and grants open which abilities on rosters and beds. The abilities are
 * worked out by plain functions, so the tests pass made-up grants and need neither a session nor a
 * rendered hook.
 */
import { expect, test } from 'vitest';
import { bedStaffingAbilitiesOf, type Grants, rosterAbilitiesOf } from './rosterAbilities';

const all: Grants = { isSuperAdmin: false, has: () => true, hasOperation: () => true };
/**
 * Reduces the abilities to the names of those that are true, in the order in which the object
 * lists them; the exact list expected below depends on that order.
 */
const able = (roles: string[], grants = all) =>
  Object.entries(rosterAbilitiesOf(roles, grants)).flatMap(([name, may]) => (may ? name : []));

test('a nurse only looks, and a head nurse does all but what holds for the whole facility', () => {
  expect(able(['nurse'])).toEqual(['canView']);
  expect(able(['doctor'])).toEqual([]);
  const everything = able(['admin']);
  expect(everything.filter(name => !able(['head nurse']).includes(name))).toEqual([
    'canPublish',
    'canDecideUplifts',
    'canEditShiftDefs',
    'canDeleteShiftDefs',
    'canEditWeights',
  ]);
});

test('a role alone is not enough: the grant and the operation have to be there', () => {
  const without = (missing: string) => ({
    ...all,
    // One word is held against actions and operations alike: 'approve' takes an action away,
    // 'beds.roster.publish' only the operation.
    has: (_resource: string, action: string) => action !== missing,
    hasOperation: (operation: string) => operation !== missing,
  });
  expect(able(['admin'], without('beds.roster.publish'))).not.toContain('canPublish');
  expect(able(['super admin'], without('approve'))).not.toContain('canPublish');
  expect(able(['head nurse'], without('assign'))).not.toContain('canAssign');
  // The flag replaces the missing role, but the grants are still asked and here say yes.
  expect(able([], { ...all, isSuperAdmin: true })).toContain('canPublish');
});

test('rounds are started by nurses, beds given by those who lead', () => {
  expect(bedStaffingAbilitiesOf(['nurse'], all)).toEqual({
    canAssign: false,
    canEnd: false,
    canStartRounding: true,
  });
  expect(bedStaffingAbilitiesOf(['head nurse'], all)).toEqual({
    canAssign: true,
    canEnd: true,
    canStartRounding: true,
  });
});
