import { getUserDisplayName } from '#core/display/names';
import { asText, type Fields, firstOf, idOf, nameIn } from '#core/kit/answers';
import { setSyncUserGetter } from '#core/offline/syncUser';
import { readJson, writeKey } from './sessionKeys';

/** The signed-in user as every screen knows them. */
export interface StoredSessionUser {
  id: string;
  email: string;
  username?: string;
  firstName?: string;
  lastName?: string;
  name: string;
  /** The first role in lower case; compare roles with `normalizeRoleName`. */
  role: string;
  roles: string[];
  avatar?: string;
  /** Older names of the identifier and the picture, which some servers' users still carry. */
  _id?: string;
  profilePhoto?: string;
  profilePicture?: string;
  photo?: string;
  [more: string]: unknown;
}

export const avatarOf = (user: Fields): string | undefined =>
  asText(firstOf(user.avatar, user.profilePhoto, user.profilePicture, user.photo)) || undefined;

/** Builds the stored user from the server's; `identifier` is what was typed to sign in. */
export function sessionUserOf(server: Fields, identifier: string): StoredSessionUser {
  const list = Array.isArray(server.roles) ? server.roles : [];
  const first = list.length > 0 ? (nameIn(list[0]) || 'user').toLowerCase() : '';
  return {
    id: asText(firstOf(server.id, server._id)),
    email: asText(server.email) || identifier,
    username: asText(server.username) || undefined,
    firstName: asText(server.firstName) || undefined,
    lastName: asText(server.lastName) || undefined,
    name: getUserDisplayName(server, identifier),
    role: first || nameIn(server.role) || 'user',
    roles: list.map(nameIn).filter(Boolean),
    avatar: avatarOf(server),
  };
}

export const getCurrentUser = (): StoredSessionUser | undefined =>
  readJson<StoredSessionUser>('velto_auth_user');

/** Lays fields over the stored user; does nothing when nobody is signed in. */
export function updateStoredUser(fields: Partial<StoredSessionUser>): void {
  const user = getCurrentUser();
  if (user) writeKey('velto_auth_user', JSON.stringify({ ...user, ...fields }));
}

let owner = '';

/** Whose session this page holds; it may differ from the stored one after a sign-in in another window. */
export const getSessionOwner = (): string | undefined => owner || idOf(getCurrentUser()) || undefined;

/** Whether this page has opened or taken up a session of the health records itself. */
export const hasOwnSession = (): boolean => owner !== '';

export function setSessionOwner(userId: string | undefined): void {
  owner = userId ?? '';
}

export function storeSession(token: string, user: StoredSessionUser): void {
  writeKey('velto_auth_token', token);
  writeKey('velto_auth_user', JSON.stringify(user));
  setSessionOwner(user.id);
}

/** Lets the queue know whose writes it takes. */
export const followSessionUser = (): void =>
  setSyncUserGetter('ehr', getSessionOwner, () => {
    const user = getCurrentUser();
    // After a sign-in in another window the stored name is already the next person's.
    return user && idOf(user) === getSessionOwner() ? getUserDisplayName(user) : null;
  });
