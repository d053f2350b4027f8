import { normalizeUserRoles } from '#core/kit/roles';

export const ROLE_GROUPS = {
  receptionist: ['receptionist'],
  admin: ['admin', 'super admin'],
  doctor: ['doctor'],
  nurse: ['nurse', 'head nurse', 'registered nurse'],
} as const;

export type RoleGroup = keyof typeof ROLE_GROUPS;

type WithRoles = { roles?: unknown; role?: unknown } | null | undefined;

export function getUserRoleGroups(user: WithRoles): Set<RoleGroup> {
  const roles = normalizeUserRoles(user);
  const groups = Object.keys(ROLE_GROUPS) as RoleGroup[];
  return new Set(groups.filter(group => ROLE_GROUPS[group].some(role => roles.includes(role))));
}

export const hasRoleGroup = (user: WithRoles): boolean => getUserRoleGroups(user).size > 0;

export const isAdminUser = (user: WithRoles): boolean => getUserRoleGroups(user).has('admin');

export const isAdminOrReceptionist = (user: WithRoles): boolean =>
  isAdminUser(user) || getUserRoleGroups(user).has('receptionist');

export const isDoctorWithoutAdmin = (user: WithRoles): boolean =>
  getUserRoleGroups(user).has('doctor') && !isAdminUser(user);

export const isSuperAdminUser = (user: WithRoles): boolean =>
  normalizeUserRoles(user).includes('super admin');

export const isNonAdminGroupMember = (user: WithRoles): boolean => hasRoleGroup(user) && !isAdminUser(user);
