/*
 * Decides by role name who may record body maps.
 */
import { normalizeRoleName } from '#core/kit/roles';
import { getCurrentUser } from '#core/session/sessionStore';

export const BODY_MAP_RECORDER_ROLES = [
  'super_admin',
  'admin',
  'doctor',
  'medical_officer',
  'nurse',
  'head_nurse',
];

/** Whether somebody may make, change and remove body maps. */
export function canRecordBodyMaps(user: object | null | undefined = getCurrentUser()): boolean {
  // Just an undefined user falls back to the current one; null means nobody.
  const { role, roles } = (user ?? {}) as { role?: unknown; roles?: unknown };
  // The single role and the list both count, with spaces and hyphens turned into underscores.
  const names = [role, ...(Array.isArray(roles) ? roles : [])].map(each =>
    normalizeRoleName(each).replace(/[\s-]+/g, '_'),
  );
  return names.some(name => BODY_MAP_RECORDER_ROLES.includes(name));
}
