import { asText, isRecord } from './answers';

/** A role as the servers give it: its name, or a record that carries the name. */
export type Role = string | { name?: string };

/** "Head_Nurse " and { name: "head nurse" } are one role: compare roles only in this form. */
export function normalizeRoleName(role: unknown): string {
  return asText(isRecord(role) ? role.name : role)
    .replace(/[_\s]+/g, ' ')
    .trim()
    .toLowerCase();
}

/** The normalised roles of a user: the list where there is one, else the single role; each once. */
export function normalizeUserRoles(user: { roles?: unknown; role?: unknown } | null | undefined): string[] {
  const roles = Array.isArray(user?.roles) && user.roles.length > 0 ? user.roles : [user?.role];
  return [...new Set(roles.map(normalizeRoleName))].filter(Boolean);
}
