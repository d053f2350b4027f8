/*
 * Works out what the signed-in person may do on rosters and with bed staffing, as an object of
 * yes-or-no abilities. Two plain functions hold the rules and take roles and grants as arguments,
 * so they can be tested without React. One shared hook gathers the roles and grants of the
 * session, hands them to either function and adds `ready`, which screens have to await before they
 * trust the rest.
 */
import { useMemo } from 'react';
import { useHasOperation, usePermissions } from '#core/access/accessControl';
import { normalizeRoleName, normalizeUserRoles } from '#core/kit/roles';
import { getCurrentUser } from '#core/session/sessionStore';

export interface Grants {
  /** By their grants, whatever their roles say. */
  isSuperAdmin: boolean;
  /**
   * Asks for an action on a resource, such as 'approve' on 'roster'; hasOperation asks for one
   * named operation instead, and publishing needs both.
   */
  has: (resource: string, action: string) => boolean;
  hasOperation: (operation: string) => boolean;
}

const ADMINISTRATORS = ['admin', 'super admin'];
/**
 * The lists build on one another, so whoever manages can also view. They are compared by exact
 * text with normalized roles: a new entry has to be spelled as the normalizer spells it.
 */
const MANAGERS = [...ADMINISTRATORS, 'head nurse'];
const VIEWERS = [...MANAGERS, 'nurse'];

/** A super administrator is at every level, and a head nurse is a nurse too. */
const levelOf = (roles: readonly string[], isSuperAdmin: boolean) => (wanted: readonly string[]) =>
  isSuperAdmin || roles.includes('super admin') || roles.some(role => wanted.includes(role));

/** What somebody may do on rosters: each thing needs its role and its grant. */
export function rosterAbilitiesOf(roles: readonly string[], { isSuperAdmin, has, hasOperation }: Grants) {
  const isOne = levelOf(roles, isSuperAdmin);
  // A super administrator passes the level but still needs the grant, since has() is asked in any
  // case.
  const may = (level: readonly string[], action: string) => isOne(level) && has('roster', action);
  return {
    canView: may(VIEWERS, 'read'),
    canCreatePeriod: may(MANAGERS, 'create'),
    canEditPeriod: may(MANAGERS, 'update'),
    canChangeStatus: may(MANAGERS, 'update'),
    canGenerate: may(MANAGERS, 'execute'),
    canAssign: may(MANAGERS, 'assign'),
    canCancelSlot: may(MANAGERS, 'update'),
    canAddSlot: may(MANAGERS, 'create'),
    canPublish: may(ADMINISTRATORS, 'approve') && hasOperation('beds.roster.publish'),
    canDecideUplifts: may(ADMINISTRATORS, 'approve'),
    canEditShiftDefs: may(ADMINISTRATORS, 'create'),
    canDeleteShiftDefs: may(ADMINISTRATORS, 'delete'),
    canEditRequirements: may(MANAGERS, 'create'),
    canManageTemplates: may(MANAGERS, 'create'),
    canEditWeights: isOne(ADMINISTRATORS),
    canManageOnCall: may(MANAGERS, 'create'),
    canReadViolations: may(MANAGERS, 'read'),
    canRunNoShowCheck: may(MANAGERS, 'execute'),
    canSeeAttendance: may(MANAGERS, 'read'),
    canCorrectAttendance: may(MANAGERS, 'update'),
  };
}

/** Who may give nurses their beds, and start a round. */
export function bedStaffingAbilitiesOf(roles: readonly string[], { isSuperAdmin, has }: Grants) {
  // The levels are the same as for rosters, but the grants are those of beds and clinical tasks: a
  // roster grant opens nothing here.
  const isOne = levelOf(roles, isSuperAdmin);
  return {
    canAssign: isOne(MANAGERS) && has('bed_allocation', 'create'),
    canEnd: isOne(MANAGERS) && has('bed_allocation', 'update'),
    canStartRounding: isOne([...ADMINISTRATORS, 'nurse', 'head nurse']) && has('clinical_task', 'create'),
  };
}

/**
 * `of` is among the dependencies of the memo, so it has to be a function that stays the same
 * between renders; one written inline would rebuild the abilities on every render.
 */
function useAbilities<Abilities extends object>(of: (roles: readonly string[], grants: Grants) => Abilities) {
  const permissions = usePermissions();
  const { hasOperation, ready: knowsOperations } = useHasOperation();
  return useMemo(() => {
    // Roles come from the permissions and from two fields of the session's user. The set drops
    // those that turn up twice after normalizing.
    const roles = new Set([
      ...permissions.roles.map(normalizeRoleName),
      ...normalizeUserRoles({ roles: getCurrentUser()?.roles }),
      ...normalizeUserRoles({ role: getCurrentUser()?.role }),
    ]);
    return {
      /** Everything that a role may do is offered until the grants are known: show nothing before. */
      ready: permissions.ready && knowsOperations,
      ...of([...roles], { isSuperAdmin: permissions.isSuperAdmin, has: permissions.has, hasOperation }),
    };
  }, [permissions, hasOperation, knowsOperations, of]);
}

export const useRosterAbilities = () => useAbilities(rosterAbilitiesOf);
export type RosterAbilities = ReturnType<typeof useRosterAbilities>;

export const useBedStaffingAbilities = () => useAbilities(bedStaffingAbilitiesOf);
export type BedStaffingAbilities = ReturnType<typeof useBedStaffingAbilities>;
