/*
 * Handles both sides of typing notices in a room. `useTyping` announces this person's typing and
 * its end over the socket, and `useTypists` collects the notices of others, each with an expiry
 * time. The sender's repeat interval has to stay below the receiver's expiry, or a steady typist
 * would flicker out of the list.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { CHAT_SOCKET_EVENTS } from '../services/chatSocket';
import type { ChatMessage } from '../services/chatTypes';
import { type ChatLine, useSocketEvents } from '../useChatSocket';

const PAUSE_MS = 3_000;
/** A lost "stopped" must not leave somebody typing for ever. */
const FORGET_MS = 8_000;
const REPEAT_MS = 5_000;

/** Tells the others in a room that somebody is typing, again and again, until they pause. */
export function useTyping(roomId: string, { socket }: ChatLine) {
  // Zero means that no announcement is open, so `stop` then sends nothing.
  const announcedAt = useRef(0);
  const pause = useRef<ReturnType<typeof setTimeout>>(undefined);

  const stop = useCallback(() => {
    clearTimeout(pause.current);
    if (!announcedAt.current) return;
    announcedAt.current = 0;
    if (socket?.connected) socket.emit(CHAT_SOCKET_EVENTS.typingStop, { roomId });
  }, [socket, roomId]);
  // On unmount, or when the socket or room changes, the earlier `stop` runs and ends the typing in
  // the room it was announced in.
  useEffect(() => stop, [stop]);

  const start = () => {
    clearTimeout(pause.current);
    pause.current = setTimeout(stop, PAUSE_MS);
    // With steady typing from second 0, notices go out at about 0, 5 and 10 seconds; keystrokes
    // between them only postpone the pause.
    if (!socket?.connected || Date.now() - announcedAt.current < REPEAT_MS) return;
    announcedAt.current = Date.now();
    socket.emit(CHAT_SOCKET_EVENTS.typing, { roomId });
  };
  return { start, stop };
}

interface Typist {
  roomId: string;
  userId: string;
  displayName: string;
}

/** The names of those who are typing in the room now. */
export function useTypists(roomId: string, me: string, { socket }: ChatLine): string[] {
  const [typists, setTypists] = useState<readonly (Typist & { until: number })[]>([]);
  const forget = (userId: string | undefined) =>
    setTypists(before => before.filter(each => each.userId !== userId));

  useSocketEvents(socket, {
    [CHAT_SOCKET_EVENTS.typing]: (typist: Typist) => {
      if (typist.userId === me || typist.roomId !== roomId) return;
      const until = Date.now() + FORGET_MS;
      // Replacing the earlier entry keeps each person listed once and renews their expiry.
      setTypists(before => [...before.filter(each => each.userId !== typist.userId), { ...typist, until }]);
    },
    [CHAT_SOCKET_EVENTS.typingStop]: ({ userId }: Typist) => forget(userId),
    [CHAT_SOCKET_EVENTS.newMessage]: ({ senderId }: ChatMessage) => forget(senderId),
  });

  useEffect(() => {
    // With nobody typing, `Math.min()` gives Infinity and no timer is set. Otherwise one timer
    // waits for the earliest expiry, and the new list it sets runs this effect again for the next.
    const next = Math.min(...typists.map(each => each.until));
    if (!Number.isFinite(next)) return;
    const timer = setTimeout(
      () => setTypists(before => before.filter(each => each.until > Date.now())),
      next - Date.now() + 10,
    );
    return () => clearTimeout(timer);
  }, [typists]);
  return typists.map(({ displayName }) => displayName);
}
