import { getUserDisplayName } from '#core/display/names';
import { asText, recordOf } from '#core/kit/answers';
import { callWithSession } from './authCalls';
import { avatarOf, getCurrentUser, type StoredSessionUser, updateStoredUser } from './sessionUser';

/** Fills in the user's names and picture from the server; gives nothing when it cannot say more. */
export async function completeProfileFromServer(
  user: StoredSessionUser | undefined = getCurrentUser(),
): Promise<StoredSessionUser | undefined> {
  if (!user) return undefined;
  try {
    const answer = await callWithSession('/auth/me');
    const server = answer.ok ? recordOf(answer.body, 'user') : undefined;
    if (!server) return undefined;
    const completed = { ...user };
    for (const field of ['firstName', 'lastName', 'username', 'email'] as const) {
      const value = asText(server[field]);
      if (value) completed[field] = value;
    }
    completed.avatar = avatarOf(server) ?? completed.avatar;
    // Some servers join a missing last name into the full name as a word.
    const fullName = asText(server.fullName).trim();
    const usable = /\b(null|undefined)\b/i.test(fullName) ? '' : fullName;
    completed.name = getUserDisplayName({ ...completed, fullName: usable }) || completed.name;
    updateStoredUser(completed);
    return completed;
  } catch {
    return undefined;
  }
}

/** The user with their names, asked for only where one is missing. */
export async function withFullName(user: StoredSessionUser): Promise<StoredSessionUser> {
  if (user.firstName && user.lastName) return user;
  return (await completeProfileFromServer(user)) ?? user;
}
