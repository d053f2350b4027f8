/*
 * Loads a person's chat rooms, remembers which one is open and keeps the list fresh by socket
 * events, named data changes and, while the line is down, polling. Opening a room marks it read
 * and then reloads the list, so unread numbers come from the server and are not reckoned here.
 * Their sum goes out as a window event for the badge.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { raise } from '#core/events/windowEvents';
import { expectList } from '#core/kit/answers';
import { useLoaded } from '../data/useLoaded';
import { POLL_MS } from './conversation/useMessages';
import { inOrderOfTalk } from './rooms/roomRules';
import { chatService } from './services/chatService';
import { CHAT_SOCKET_EVENTS, CHAT_UNREAD_EVENT } from './services/chatSocket';
import type { ChatMessage, ChatRoom } from './services/chatTypes';
import { type useChatSocket, useSocketEvents } from './useChatSocket';

export interface OpenRoom {
  id: string;
  /** Known before the list has it. */
  made?: ChatRoom;
  draft?: string;
}

/** The conversations of somebody as they go on, and which of them is open. */
export function useRooms(me: string, line: ReturnType<typeof useChatSocket>) {
  const [open, setOpen] = useState<OpenRoom>();
  const rooms = useLoaded({
    choice: [me],
    load: async () => inOrderOfTalk(expectList<ChatRoom>(await chatService.getRooms(), 'rooms')),
    every: line.connected ? undefined : POLL_MS,
    changes: ['chat-rooms', 'chat-messages'],
  });
  const { data: list, reload } = rooms;

  const markRead = useCallback(
    async (roomId: string) => {
      // A failed mark is swallowed, so the reload follows in either case.
      await chatService.markRead(roomId).catch(() => undefined);
      await reload();
    },
    [reload],
  );
  const leave = () => {
    setOpen(undefined);
    void reload();
  };

  const greeted = useRef(false);
  useSocketEvents(line.socket, {
    [CHAT_SOCKET_EVENTS.connected]: () => {
      // Just the first `connected` event of this mount reloads the list.
      if (!greeted.current) void reload();
      greeted.current = true;
    },
    // Without the check on `roomId`, a message lacking one would equal the missing id of no open
    // room and be marked read.
    [CHAT_SOCKET_EVENTS.newMessage]: ({ roomId }: ChatMessage) =>
      void (roomId && roomId === open?.id ? markRead(roomId) : reload()),
    [CHAT_SOCKET_EVENTS.participantRemoved]: ({ roomId, userId }: { roomId: string; userId: string }) => {
      // Only one's own removal from the open room closes it; any other removal just changes the
      // list.
      if (userId === me && roomId === open?.id) leave();
      else void reload();
    },
  });

  // The frame's badge follows this list, and counts by itself again afterwards.
  const total = list?.reduce((sum, { unreadCount = 0 }) => sum + unreadCount, 0);
  useEffect(() => {
    // Until the list has loaded, `total` is undefined and nothing is raised, so the badge gets no
    // false 0. Rooms with 2, no and 3 unread give 5.
    if (total !== undefined) raise(CHAT_UNREAD_EVENT, { active: true, total });
  }, [total]);
  useEffect(() => () => raise(CHAT_UNREAD_EVENT, { active: false }), []);

  return {
    rooms,
    room: open && (list?.find(({ id }) => id === open.id) ?? open.made),
    /** What the open conversation begins with. */
    draft: open?.draft,
    openRoom: (next: OpenRoom) => {
      setOpen(next);
      void markRead(next.id);
    },
    markRead,
    leave,
  };
}
