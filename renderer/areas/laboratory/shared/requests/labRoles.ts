import { normalizeUserRoles } from '#core/kit/roles';
import type { StoredSessionUser } from '#core/session/sessionStore';

const ADMINISTRATORS = ['lab admin', 'laboratory admin', 'admin', 'super admin'];
const REVIEWERS = [...ADMINISTRATORS, 'lab scientist', 'laboratory scientist', 'pathologist'];

const hasRole = (user: StoredSessionUser, roles: readonly string[]) =>
  normalizeUserRoles(user).some(role => roles.includes(role));

/** Scientists and pathologists decide which requests the laboratory takes. */
export const mayReview = (user: StoredSessionUser): boolean => hasRole(user, REVIEWERS);

export const isLabAdmin = (user: StoredSessionUser): boolean => hasRole(user, ADMINISTRATORS);
