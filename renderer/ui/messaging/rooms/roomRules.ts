import { idOf } from '#core/kit/answers';
import { holdsTyped } from '#core/kit/searchText';
import type { ChatContact } from '../services/chatPeople';
import type { ChatParticipant, ChatRoom } from '../services/chatTypes';

export const isDirect = (room: ChatRoom): boolean => room.type === 'direct';

/** The other person of a direct room. */
export const partnerIn = (room: ChatRoom, me: string): ChatParticipant | undefined =>
  isDirect(room) ? room.participants?.find(({ userId }) => userId !== me) : undefined;

export const roomName = (room: ChatRoom, me: string): string =>
  partnerIn(room, me)?.displayName || room.name || 'Conversation';

export const roomPicture = (room: ChatRoom, me: string): string | undefined =>
  partnerIn(room, me)?.avatarUrl || room.avatarUrl;

export const directRoomWith = (rooms: readonly ChatRoom[], userId: string): ChatRoom | undefined =>
  rooms.find(room => isDirect(room) && room.participants?.some(each => each.userId === userId));

export const isRoomAdmin = (room: ChatRoom, me: string): boolean =>
  room.participants?.some(({ userId, role }) => userId === me && role === 'admin') === true;

/** The rooms as the list shows them: who wrote last stands first. */
export function inOrderOfTalk(rooms: readonly ChatRoom[]): ChatRoom[] {
  const lastWord = (room: ChatRoom) => Date.parse(room.lastMessage?.createdAt ?? '') || 0;
  return rooms.map(room => ({ ...room, id: idOf(room) })).sort((a, b) => lastWord(b) - lastWord(a));
}

const MOST = 10;

/** People whose name holds what was typed; those in `without` are there already. */
export function suggestContacts(
  people: readonly ChatContact[],
  typed: string,
  without: ReadonlySet<string>,
): ChatContact[] {
  if (!typed.trim()) return [];
  return people
    .filter(({ id, displayName }) => id && !without.has(id) && holdsTyped(displayName, typed))
    .slice(0, MOST);
}

/** Whom a new direct conversation would only double. */
export const partnersOf = (rooms: readonly ChatRoom[]): string[] =>
  rooms.filter(isDirect).flatMap(room => room.participants?.map(({ userId }) => userId) ?? []);
