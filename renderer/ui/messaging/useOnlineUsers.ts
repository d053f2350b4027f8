/*
 * Keeps the set of user ids that are online, from two sources: a request for the list whenever the
 * line connects, and live events that add or remove one person at a time. A cut line empties the
 * set, and the next connect asks anew.
 */
import { useEffect, useState } from 'react';
import { idOf, listOf } from '#core/kit/answers';
import { chatService } from './services/chatService';
import { CHAT_SOCKET_EVENTS } from './services/chatSocket';
import { type ChatLine, useSocketEvents } from './useChatSocket';

interface Somebody {
  userId: string;
}

const nobody: ReadonlySet<string> = new Set();

/** Who is online now, by their accounts; nobody is known to be while the live channel is cut. */
export function useOnlineUsers({ socket, connected }: ChatLine): ReadonlySet<string> {
  const [online, setOnline] = useState(nobody);
  useEffect(() => {
    if (!connected) return setOnline(nobody);
    let wanted = true;
    // The answer is merged into `before`, because an online event may come in while the request
    // runs. One that arrives after the line was cut is dropped through `wanted`.
    chatService.getUsers().then(
      answer =>
        wanted &&
        setOnline(before => new Set([...before, ...listOf(answer, 'users').map(each => idOf(each.userId))])),
      () => {},
    );
    return () => {
      wanted = false;
    };
  }, [connected]);
  useSocketEvents(socket, {
    [CHAT_SOCKET_EVENTS.online]: ({ userId }: Somebody) => setOnline(before => new Set([...before, userId])),
    [CHAT_SOCKET_EVENTS.offline]: ({ userId }: Somebody) =>
      setOnline(before => new Set([...before].filter(each => each !== userId))),
  });
  return online;
}
