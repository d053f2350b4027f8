import { usePermissions } from '#core/access/accessHooks';
import { FACILITY_ADMINS, holdsRole, normalizeUserRoles } from '#core/kit/roles';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { isSamePerson } from '../services/staffService';

/** What somebody may do with staff records; the front desk looks people up and changes nobody. */
export function useStaffRights(user: StoredSessionUser) {
  const { has } = usePermissions();
  const roles = normalizeUserRoles(user);
  const isOnlyDesk = roles.length > 0 && roles.every(role => role === 'receptionist');
  return {
    isOnlyDesk,
    /** Answers what departments ask for. */
    isAdmin: holdsRole(user, FACILITY_ADMINS),
    canAdd: !isOnlyDesk && has('staff', 'create'),
    canChange: !isOnlyDesk && has('staff', 'update'),
    /** Nobody removes themselves. */
    isSelf: (person: object) => isSamePerson(person, user),
  };
}
export type StaffRights = ReturnType<typeof useStaffRights>;
