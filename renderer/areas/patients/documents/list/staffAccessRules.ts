import { hasRoleGroup } from '#core/access/accessControl';
import { asText, type Fields, firstOf } from '#core/kit/answers';
import { normalizeRoleName } from '#core/kit/roles';
import { holdsTyped } from '#core/kit/searchText';

/** A person who may get access to a document. */
export interface StaffMember {
  id: string;
  displayName: string;
  roles: string[];
  email: string;
  username: string;
  photo?: string;
}

const PRIVILEGED = ['admin', 'super admin', 'platform admin'];

const usable = (value: unknown): string => {
  const text = asText(value).trim();
  return text.includes('@') ? '' : text;
};

const capitalised = (word: string) => word.charAt(0).toUpperCase() + word.slice(1).toLowerCase();

function nameFromEmail(email: string): string {
  const [local = ''] = email.split('@');
  return (
    local
      .split(/[._\-+\d]+/)
      .filter(Boolean)
      .map(capitalised)
      .join(' ') || local
  );
}

/** The name of a member of staff, however little is known of them. */
export function accessStaffName(member: Fields): string {
  const { name, firstName, lastName, username, email } = member;
  const address = [email, name].map(asText).find(text => text.includes('@')) ?? '';
  return (
    usable(name) ||
    usable([firstName, lastName].map(asText).filter(Boolean).join(' ')) ||
    usable(username) ||
    nameFromEmail(address) ||
    'Unnamed staff'
  );
}

const roleText = (role: unknown) => asText(typeof role === 'object' && role ? (role as Fields).name : role);

export function toStaffMember(member: Fields): StaffMember {
  const roles = Array.isArray(member.roles) ? member.roles : [member.role];
  const photo = firstOf(member.avatar, member.profilePhoto, member.profilePicture, member.photo);
  return {
    id: asText(firstOf(member.id, member._id, member.userId)),
    displayName: accessStaffName(member),
    roles: roles.map(roleText).filter(Boolean),
    email: asText(member.email),
    username: asText(member.username),
    photo: asText(photo) || undefined,
  };
}

/**
 * The people who are offered, in the order of their names: colleagues with a clinical or desk role, and whoever has
 * access already, which nobody could take away otherwise.
 */
export function offeredStaff(
  staff: readonly StaffMember[],
  {
    currentUserId,
    showPrivileged,
    assigned,
  }: { currentUserId: string; showPrivileged: boolean; assigned: ReadonlySet<string> },
): StaffMember[] {
  const isPrivileged = ({ roles }: StaffMember) =>
    roles.some(role => PRIVILEGED.includes(normalizeRoleName(role)));
  return staff
    .filter(member => member.id && member.id !== currentUserId)
    .filter(member => hasRoleGroup(member) || assigned.has(member.id))
    .filter(member => showPrivileged || !isPrivileged(member))
    .sort((a, b) => a.displayName.localeCompare(b.displayName, 'en'));
}

export interface StaffCategory {
  role: string;
  count: number;
}

/** The roles of the staff, those of most people first. */
export function staffCategories(staff: readonly StaffMember[]): StaffCategory[] {
  const counts = new Map<string, number>();
  for (const role of staff.flatMap(({ roles }) => [...new Set(roles)]))
    counts.set(role, (counts.get(role) ?? 0) + 1);
  return [...counts]
    .map(([role, count]) => ({ role, count }))
    .sort((a, b) => b.count - a.count || a.role.localeCompare(b.role, 'en'));
}

/** Everybody, those who have access, or those of one role. */
export type StaffFilter = { kind: 'all' } | { kind: 'assigned' } | { kind: 'role'; role: string };

export interface StaffGroup {
  title: string;
  staff: StaffMember[];
}

const plural = (role: string) => (/(s|staff)$/i.test(role) ? role : `${role}s`);

export function shownStaff(
  staff: readonly StaffMember[],
  { filter, search, assigned }: { filter: StaffFilter; search: string; assigned: ReadonlySet<string> },
): StaffGroup[] {
  const matches = ({ displayName, email, username, roles }: StaffMember) =>
    holdsTyped([displayName, email, username, ...roles].join(' '), search);
  const isChosen = ({ id, roles }: StaffMember) =>
    filter.kind === 'all' || (filter.kind === 'assigned' ? assigned.has(id) : roles.includes(filter.role));

  const groups = new Map<string, StaffMember[]>();
  for (const member of staff.filter(isChosen).filter(matches)) {
    const role = filter.kind === 'role' ? filter.role : (member.roles[0] ?? 'Staff');
    groups.set(role, [...(groups.get(role) ?? []), member]);
  }
  return [...groups]
    .sort(([a], [b]) => a.localeCompare(b, 'en'))
    .map(([role, members]) => ({ title: plural(role), staff: members }));
}
