/*
 * Puts each action of the staff chat into a request and hands back the raw answer, which callers
 * unpack. Most reads go through `read`, which adds the facility to the address. Requests with a
 * file, and the creation of a room, go through `formOf` and `sendForm`; the other writes use
 * `apiClient`. Of the writes, only `sendMessage` may wait on the device.
 */
import { apiClient } from '#core/http/apiClient';
import { path } from '#core/kit/paths';
import { getFacilityId } from '#core/session/sessionStore';
import { formOf, sendForm } from './chatForms';
import type { ChatParticipantInput } from './chatTypes';

interface NewRoom {
  type?: string;
  name?: string;
  description?: string;
  participants: readonly ChatParticipantInput[];
  avatar?: File;
}

interface RoomChanges {
  name?: string;
  description?: string;
  avatarUrl?: string;
  /**
   * A file here turns the change from plain fields into a form.
   */
  avatar?: File;
}

interface NewMessage {
  content: string;
  contentType?: string;
  parentMessageId?: string;
  /** Who writes: shown on this device until the server has the message. */
  senderId?: string;
}

/**
 * Shared by the `apiClient` writes that are not to wait in the queue.
 */
const online = { noOffline: true };

/** Copies of answers are kept by address: with the facility in it, each has its own. */
function read(address: string): Promise<unknown> {
  const facilityId = getFacilityId();
  // Goes along as a query parameter despite its header-like name; `sendForm` sends the same name
  // as a real header.
  return apiClient.get(address, facilityId ? { 'x-facility-id': facilityId } : {}, { _noMerge: true });
}

function participantFields(
  participants: readonly ChatParticipantInput[],
): Record<string, string | undefined> {
  const fields: Record<string, string | undefined> = {};
  participants.forEach(({ userId, userSource, displayName, avatarUrl }, index) => {
    // A form is flat, so the position is written into the name: the second person's id goes as
    // participants[1][userId].
    fields[`participants[${index}][userId]`] = userId;
    fields[`participants[${index}][userSource]`] = userSource;
    // An empty name or picture becomes undefined, which `formOf` leaves out.
    fields[`participants[${index}][displayName]`] = displayName || undefined;
    fields[`participants[${index}][avatarUrl]`] = avatarUrl || undefined;
  });
  return fields;
}

/** Rooms and messages of the staff chat. */
export const chatService = {
  getRooms: () => read('/chat/rooms'),
  getRoom: (roomId: string) => read(path`/chat/rooms/${roomId}`),
  getRoomParticipants: (roomId: string) => read(path`/chat/rooms/${roomId}/participants`),
  addRoomParticipant: (roomId: string, participant: ChatParticipantInput) =>
    apiClient.post(path`/chat/rooms/${roomId}/participants`, participant, online),
  removeRoomParticipant: (roomId: string, userId: string) =>
    apiClient.delete(path`/chat/rooms/${roomId}/participants/${userId}`, online),

  // Goes as a form even without a picture. An empty name or description is left out here, whereas
  // `updateRoom` sends it.
  createRoom: ({ type = 'direct', name, description, participants, avatar }: NewRoom) =>
    sendForm(
      'POST',
      '/chat/rooms',
      formOf({
        type,
        name: name || undefined,
        description: description || undefined,
        avatar,
        ...participantFields(participants),
      }),
      'Create room',
    ),
  updateRoom(roomId: string, { avatar, name, description, avatarUrl }: RoomChanges): Promise<unknown> {
    const address = path`/chat/rooms/${roomId}`;
    // Only undefined means unchanged. With no name and an empty description, just the description
    // is sent, which is how a text is cleared.
    const texts = Object.entries({ name, description, avatarUrl }).filter(([, value]) => value !== undefined);
    const given = Object.fromEntries(texts);
    if (!avatar) return apiClient.patch(address, given, online);
    return sendForm('PATCH', address, formOf({ ...given, avatar }), 'Update');
  },
  deleteRoom: (roomId: string) => apiClient.delete(path`/chat/rooms/${roomId}`, online),

  // Calls the client directly, not through `read`: the address gets no facility, but the caller
  // can page with `cursor` and abandon the request through `signal`.
  getMessages: (roomId: string, params: { limit?: string; cursor?: string } = {}, signal?: AbortSignal) =>
    apiClient.get(path`/chat/rooms/${roomId}/messages`, params, { _noMerge: true, signal }),
  /** Waits on this device while the server is out of reach. */
  sendMessage: (roomId: string, { content, contentType = 'text', parentMessageId, senderId }: NewMessage) =>
    apiClient.post(
      path`/chat/rooms/${roomId}/messages`,
      { content, contentType, ...(parentMessageId && { parentMessageId }) },
      { collection: 'chat-messages', localOnlyFields: { roomId, senderId } },
    ),
  editMessage: (messageId: string, content: string) =>
    apiClient.patch(path`/chat/messages/${messageId}`, { content }, online),
  deleteMessage: (messageId: string) => apiClient.delete(path`/chat/messages/${messageId}`, online),
  // `roomId` is the room the message stands in, `targetRoomId` the one it goes to.
  forwardMessage: (roomId: string, messageId: string, targetRoomId: string) =>
    apiClient.post(path`/chat/rooms/${roomId}/messages/${messageId}/forward`, { targetRoomId }, online),
  // Rejects when offline or out of time, as `sendForm` keeps nothing for later; the caller must
  // still hold the file to try again.
  uploadAttachment: (roomId: string, file: File, caption?: string) =>
    sendForm(
      'POST',
      path`/chat/rooms/${roomId}/attachments`,
      formOf({ file, caption: caption || undefined }),
      'Upload',
    ),

  markRead: (roomId: string) => apiClient.post(path`/chat/rooms/${roomId}/read`, {}, online),
  getUnreadCount: (roomId: string) => read(path`/chat/rooms/${roomId}/unread-count`),
  /** Who is online now. */
  getUsers: () => read('/chat/users/online'),
};
