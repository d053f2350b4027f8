/*
 * Turns one user record from the server into the flat shape that the list of people shows. Each
 * field takes the first spelling that holds something and otherwise a fixed word, so a row can be
 * drawn from a sparse record. Nothing is stored or asked for here: the result depends on the given
 * record alone.
 */
import { asText, type Fields, firstOf, inside } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';

export interface MinistryUser {
  id: string;
  name: string;
  firstName: string;
  lastName: string;
  email: string;
  role: string;
  dept: string;
  tfa?: unknown;
  lastLogin: string;
  status: string;
  inviteEmailSentAt?: string;
  geoLevel: string;
  geoCodes: string[];
}

/**
 * A role comes as plain text or as a record with a name: 'Analyst' and { name: 'Analyst' } both
 * give 'Analyst'.
 */
const nameOfRole = (role: unknown) => asText(typeof role === 'object' ? inside(role).name : role);

/** Somebody who works for a health authority, as the list of its people shows them. */
export function normalizeMinistryUser(user: Fields): MinistryUser {
  const roles = Array.isArray(user.roles) ? user.roles : [];
  // Trimming keeps a lone first or last name free of a stray space, and leaves nothing where both
  // are missing, so that 'Unknown User' can take over.
  const fullName = [asText(user.firstName), asText(user.lastName)].join(' ').trim();
  return {
    id: asText(firstOf(user.id, user._id)),
    name: asText(firstOf(user.name, user.fullName)) || fullName || 'Unknown User',
    firstName: asText(user.firstName),
    lastName: asText(user.lastName),
    email: asText(user.email),
    role: nameOfRole(user.role) || nameOfRole(roles[0]) || 'Viewer',
    dept: asText(firstOf(user.department, user.dept)) || 'N/A',
    tfa: firstOf(user.twoFactorEnabled, user.tfa),
    lastLogin: user.lastLoginAt
      ? formatDateTime(asText(user.lastLoginAt))
      : asText(user.lastLogin) || 'Never',
    status: user.isActive === false ? 'Suspended' : asText(user.status) || 'Active',
    inviteEmailSentAt: asText(user.inviteEmailSentAt) || undefined,
    geoLevel: asText(user.geoLevel) || 'country',
    geoCodes: Array.isArray(user.geoCodes) ? user.geoCodes.map(asText).filter(Boolean) : [],
  };
}
