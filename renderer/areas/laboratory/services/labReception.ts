import { normalizeUserRoles } from '#core/kit/roles';

const RECEPTION = ['receptionist', 'lab receptionist', 'laboratory receptionist'];

/** Whoever takes requests and samples in, and does nothing else: results are no business of theirs. */
export function worksAtReceptionOnly(user: { role?: unknown; roles?: unknown } | null | undefined): boolean {
  const roles = normalizeUserRoles(user);
  return roles.length > 0 && roles.every(role => RECEPTION.includes(role));
}
