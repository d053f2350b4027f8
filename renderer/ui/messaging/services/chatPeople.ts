/*
 * Gathers the people a user may write to and brings them into one shape, whichever service they
 * come from. `listChatContacts` picks one source, `contactOf` turns each raw record into a
 * contact, and a last filter drops unsuitable roles, the user and repeats. `participantOf` later
 * reduces a chosen contact to what the chat service sends for a room.
 */
import { apiClient } from '#core/http/apiClient';
import { readAllPages } from '#core/kit/allPages';
import { asText, expectList, type Fields, firstOf, idOf, nameIn } from '#core/kit/answers';
import { normalizeRoleName } from '#core/kit/roles';
import { lisClient } from '#core/lab/lisClient';
import { getFacilityId, getParentFacilityId, getSessionScope } from '#core/session/sessionStore';
import { chatService } from './chatService';
import type { ChatParticipantInput } from './chatTypes';

/** Somebody to write to. */
export interface ChatContact {
  /** The person's user account. */
  id: string;
  userId: string;
  firstName: string;
  lastName: string;
  displayName: string;
  profilePicture?: string;
  role: string;
  /**
   * Any string is allowed; the two literals remain as suggestions in the editor.
   */
  userSource: 'velto' | 'lis' | (string & {});
  /**
   * Set only when the laboratory's staff list is the source.
   */
  email?: string;
}

/**
 * An empty text becomes undefined, so a picture is either a usable text or missing.
 */
const pictureOf = (person: Fields) =>
  asText(firstOf(person.profilePicture, person.avatarSignedUrl, person.avatarUrl, person.avatar)) ||
  undefined;

function contactOf(person: Fields, userSource: string): ChatContact {
  // A staff record has an identifier of its own; messages go to the person's account.
  const id = asText(firstOf(idOf(person.userId), idOf(person)));
  const displayName = nameIn(firstOf(person.displayName, person.name));
  // "Ana Maria Silva" gives "Ana" here and "Maria Silva" below. Even an empty name splits into one
  // part, so the first always exists.
  const firstName = asText(person.firstName) || displayName.split(' ')[0]!;
  const lastName = asText(person.lastName) || displayName.split(' ').slice(1).join(' ');
  return {
    id,
    userId: id,
    firstName,
    lastName,
    displayName: displayName || `${firstName} ${lastName}`.trim(),
    profilePicture: pictureOf(person),
    role: nameIn(person.role) || 'Staff',
    userSource: asText(person.userSource) || userSource,
    ...(userSource === 'lis' && { email: asText(person.email) }),
  };
}

async function staffOf(facilityId: string | undefined): Promise<Fields[]> {
  const { rows } = await readAllPages<Fields>(
    (page, limit) =>
      apiClient.get(
        '/staff/all-staff',
        { ...(facilityId && { facilityId }), limit, page },
        { _noMerge: true },
      ),
    { keys: ['staff'] },
  );
  return rows;
}

/** Their pages have no messages, so what is written to them would reach nobody. */
const WITHOUT_MESSAGES =
  /^(radiolog|radiographer|department admin|principal investigator|research coordinator|sub investigator|data officer)/;

/** Everybody whom `me` may write to: who is online, the laboratory's staff, or the staff of the facility. */
export async function listChatContacts(me: string, onlineOnly = false): Promise<ChatContact[]> {
  let people: ChatContact[];
  // This choice comes before the session's scope, so a laboratory user also gets the chat's online
  // users.
  if (onlineOnly) {
    people = expectList(await chatService.getUsers()).map(each => contactOf(each, 'velto'));
  } else if (getSessionScope() === 'laboratory') {
    const answer = await lisClient.get('/staff', { limit: 100 });
    people = expectList(answer, 'staff').map(each => contactOf(each, 'lis'));
  } else {
    const parent = getParentFacilityId();
    const facilities = [getFacilityId(), ...(parent ? [parent] : [])];
    // Results keep the order of `facilities`, so for somebody listed in both, the own facility's
    // record comes first. If either request fails, the whole list fails.
    const staff = (await Promise.all(facilities.map(staffOf))).flat();
    people = staff.map(each => contactOf(each, 'velto'));
  }
  // The empty id drops people without an account, and `me` drops the user.
  const known = new Set(['', me]);
  // `add` returns the set, which is truthy, so the last term both records the id and keeps the
  // person: ids u1, u2, u1 leave the first two. The role is tested first, so a record dropped for
  // its role does not block a later one of the same person.
  return people.filter(
    ({ id, role }) => !WITHOUT_MESSAGES.test(normalizeRoleName(role)) && !known.has(id) && known.add(id),
  );
}

export const participantOf = (person: ChatContact): ChatParticipantInput => ({
  userId: person.id,
  userSource: person.userSource,
  displayName: person.displayName,
  avatarUrl: person.profilePicture,
});
