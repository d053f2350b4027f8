import { normalizeRoleName, normalizeUserRoles } from '#core/kit/roles';
import { storedSurveillanceUser } from './surveillanceSession';

/** The roles of the people of a health authority, the one with the most rights first. */
export const MINISTRY_USER_ROLES = ['Super Admin', 'Admin', 'Analyst', 'Viewer'] as const;

/** What only some of them may do: `decide` about data (pairs, alerts, reports), `administer` people and the server. */
export const SURVEILLANCE_RIGHTS = {
  decide: ['Super Admin', 'Admin', 'Analyst'],
  administer: ['Super Admin', 'Admin'],
} as const;
export type SurveillanceRight = keyof typeof SURVEILLANCE_RIGHTS;

const isIn = (roles: readonly string[], role: string) => roles.some(each => normalizeRoleName(each) === role);

/** False only for whoever is known to lack the right: of a role that nobody here knows the server decides. */
export function maySurveillance(right: SurveillanceRight, user = storedSurveillanceUser()): boolean {
  const roles = normalizeUserRoles(user);
  return (
    !roles.length ||
    roles.some(role => isIn(SURVEILLANCE_RIGHTS[right], role) || !isIn(MINISTRY_USER_ROLES, role))
  );
}
