import { hasRole, type StaffMember } from '../../services/staffMember';

/** Both identifiers of whoever is signed in, and their address: lists carry people under any of them. */
export interface OwnIdentity {
  ids: readonly string[];
  email: string;
}

const GONE = ['inactive', 'deactivated', 'terminated', 'suspended'];

/** Whom one can ask to take a shift: colleagues who work here, once each, never oneself. */
export function colleaguesOf(people: readonly StaffMember[], own: OwnIdentity): StaffMember[] {
  const isOneself = ({ _id, userId, email }: StaffMember) =>
    own.ids.some(id => id !== '' && (id === _id || id === userId)) ||
    (email !== '' && email.toLowerCase() === own.email.toLowerCase());
  const once = new Map(people.map(person => [person._id || person.userId || person, person]));
  return [...once.values()].filter(person => !isOneself(person) && !GONE.includes(person.status));
}

/** The list of a role may hold whoever was once filed under it. */
export const nursesAmong = (people: readonly StaffMember[]): StaffMember[] =>
  people.filter(person => person.roles.length === 0 || hasRole(person, 'nurs') || hasRole(person, 'midwi'));
