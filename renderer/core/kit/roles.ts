import { nameIn } from './answers';

/** A role as the servers give it: its name, or a record that carries the name. */
export type Role = string | { name?: string };

/** "Head_Nurse " and { name: "head nurse" } are one role: compare roles only in this form. */
export function normalizeRoleName(role: unknown): string {
  return nameIn(role)
    .replace(/[_\s]+/g, ' ')
    .trim()
    .toLowerCase();
}

/** The normalised roles of a user: the list where there is one, else the single role; each once. */
export function normalizeUserRoles(user: { roles?: unknown; role?: unknown } | null | undefined): string[] {
  const roles = Array.isArray(user?.roles) && user.roles.length > 0 ? user.roles : [user?.role];
  return [...new Set(roles.map(normalizeRoleName))].filter(Boolean);
}

/** Whoever runs a facility, in all the words that servers have for it. */
export const FACILITY_ADMINS: readonly string[] = [
  ...['admin', 'super admin', 'superadmin', 'owner', 'facility admin', 'facility owner'],
];

/** Whether somebody has one of these roles, be it the single one or one of the list. */
export const holdsRole = (
  { role, roles }: { role?: unknown; roles?: unknown },
  wanted: readonly string[],
): boolean =>
  [...normalizeUserRoles({ role }), ...normalizeUserRoles({ roles })].some(each =>
    wanted.includes(each.replace(/-+/g, ' ')),
  );

/** Whether one of these roles is a doctor's own: administrators are none. */
export const isDoctorAmong = (roles: readonly unknown[]): boolean =>
  roles.some(role => /doctor|physician|medical[ -]officer/.test(normalizeRoleName(role)));
