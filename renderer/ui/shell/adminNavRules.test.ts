/*
 * Checks which sidebar entries `showsAdminEntry` leaves over for different roles, facilities and
 * rights. Each test names just the facts that differ from an ordinary hospital administrator;
 * `shown` runs every registered entry through the rules and returns the ids that remain, in
 * sidebar order.
 */
import { describe, expect, test } from 'vitest';
import { ROLE_SCREENS } from '#core/access/permissionMatrix';
import { canAccessScreen, SCREEN_ACCESS_RULES } from '#core/access/screenRules';
import '#dashboards/admin/adminNav';
import { type AdminNavFacts, isPlatformAdmin, showsAdminEntry } from './adminNavRules';
import { ADMIN_NAV_ITEMS } from './navItems';

/**
 * The changes replace whole fields: a test that passes `user` also drops the default `role:
 * 'admin'`, which would otherwise count as a second role.
 */
const facts = (changes: Partial<AdminNavFacts>): AdminNavFacts => ({
  user: { role: 'admin', roles: ['admin'] },
  facilityId: 'f1',
  facilityType: 'hospital',
  birthManagement: true,
  deathManagement: true,
  prnReview: true,
  research: false,
  facilityRequests: true,
  documentUpload: true,
  sharedDocuments: false,
  myShifts: false,
  canAccessScreen: () => true,
  // Answers with the fallback, so the tests see the rules' own defaults and no facility's
  // settings.
  isFeatureVisible: (_feature, fallback) => fallback,
  ...changes,
});

const shown = (changes: Partial<AdminNavFacts>) =>
  ADMIN_NAV_ITEMS.map(item => item.id).filter(id => showsAdminEntry(id, facts(changes)));

describe('the administrators’ sidebar', () => {
  test('a receptionist gets the desk, not the management', () => {
    // `sharedDocuments` stays false here: the assigned documents appear because of the role alone.
    const ids = shown({ user: { roles: ['Receptionist'] }, myShifts: true });
    expect(ids).toEqual(
      expect.arrayContaining([
        'patients',
        'appointments',
        'departmentWorkspace',
        'myAssignedDocuments',
        'myShifts',
      ]),
    );
    for (const id of ['departments', 'operatingTheatres', 'reports', 'audit', 'formBuilder', 'approvals']) {
      expect(ids).not.toContain(id);
    }
  });

  test('a platform administrator without a facility sees only the level authority', () => {
    const user = { roles: [{ name: 'PLATFORM_ADMIN' }] };
    expect(shown({ user, facilityId: null })).toEqual(['levelAuthority']);
    expect(shown({ user })).toEqual(expect.arrayContaining(['levelAuthority', 'patients']));
    // The single `role` is not enough, even with the right name; the name has to stand in the list
    // `roles`.
    expect(isPlatformAdmin({ role: 'platform admin' })).toBe(false);
  });

  test('wards and theatres of a clinic depend on birth management', () => {
    const clinic = { facilityType: 'clinic' };
    // A clinic without births gets the fallback false for its wards; with births, as below, it
    // gets true.
    const without = shown({ ...clinic, birthManagement: false });
    for (const id of ['beds', 'wardStaffing']) expect(without).not.toContain(id);
    expect(shown(clinic)).toEqual(expect.arrayContaining(['beds', 'operatingTheatres']));
    // Approvals fall back to "not a clinic", whatever birth management says.
    expect(shown(clinic)).not.toContain('approvals');
  });

  test('a billing officer is offered nothing of wards, staff and approvals', () => {
    // Gathers the view rights of all screens of the role, so that `canAccessScreen` decides by the
    // real rules.
    const grants = ROLE_SCREENS['billing officer']!.flatMap(id => SCREEN_ACCESS_RULES[id]?.view ?? []);
    const has = (resource: string, action: string) =>
      grants.some(grant => grant.resource === resource && grant.action === action);
    const user = { roles: ['Billing Officer'] };
    const ids = shown({ user, canAccessScreen: id => canAccessScreen(id, has) });
    expect(ids).toEqual(expect.arrayContaining(['patients', 'billing']));
    for (const id of ['beds', 'wardStaffing', 'staff', 'patientAccess', 'approvals'])
      expect(ids).not.toContain(id);
    // The officer's role alone rules approvals out; an administrator's role beside it lifts that.
    expect(shown({ user: { roles: ['Billing Officer', 'Admin'] } })).toContain('approvals');
  });

  test('a refused screen hides its entry, whatever the features say', () => {
    expect(shown({ canAccessScreen: id => id !== 'billing' })).not.toContain('billing');
  });
});
