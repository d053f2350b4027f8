import { normalizeRoleName, normalizeUserRoles } from '#core/kit/roles';
import { MINISTRY_USER_ROLES, SURVEILLANCE_RIGHTS, type SurveillanceRight } from './ministryRoles';
import { storedSurveillanceUser } from './surveillanceSession';

const isIn = (roles: readonly string[], role: string) => roles.some(each => normalizeRoleName(each) === role);

/** False only for whoever is known to lack the right: of a role that nobody here knows the server decides. */
export function maySurveillance(right: SurveillanceRight, user = storedSurveillanceUser()): boolean {
  const roles = normalizeUserRoles(user);
  if (right === 'define' && (user?.geoLevel ?? 'country') !== 'country') return false;
  return (
    !roles.length ||
    roles.some(role => isIn(SURVEILLANCE_RIGHTS[right], role) || !isIn(MINISTRY_USER_ROLES, role))
  );
}
