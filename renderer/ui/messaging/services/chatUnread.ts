import { subscribeToDataChanges } from '#core/events/dataChanged';
import { listen } from '#core/events/windowEvents';
import { getAuthToken } from '#core/http/request';
import { asNumber, expectList, isRecord } from '#core/kit/answers';
import { provideBadge } from '../../shell/badges';
import { chatService } from './chatService';
import { acquireChatSocket, CHAT_SOCKET_EVENTS, releaseChatSocket, reviveChatSocket } from './chatSocket';
import type { ChatRoom } from './chatTypes';

const POLL_MS = 60_000;
const BURST_MS = 400;

export const unreadIn = (rooms: readonly ChatRoom[]): number =>
  rooms.reduce((sum, room) => sum + (asNumber(room.unreadCount) ?? 0), 0);

/** The last total, shown at once where the next screen brings a frame of its own. */
let last: { token: string | null; total: number } | undefined;

/** Counts the unread messages of all rooms, and reports each new total until it is stopped. */
export function watchChatUnread(report: (total: number) => void): () => void {
  let overridden = false;
  let stopped = false;
  let newest = 0;
  let recount: ReturnType<typeof setTimeout> | undefined;

  const publish = (total: number) => {
    last = { token: getAuthToken(), total };
    report(total);
  };
  const count = async () => {
    if (overridden || stopped) return;
    newest += 1;
    const asked = newest;
    try {
      const answer = await chatService.getRooms();
      // Without the server and without a copy of its answer, an empty list says nothing.
      const unknown = isRecord(answer) && answer._notCached;
      if (unknown || overridden || stopped || asked !== newest) return;
      publish(unreadIn(expectList<ChatRoom>(answer)));
    } catch {
      // The former number is better than none.
    }
  };
  const countSoon = () => {
    clearTimeout(recount);
    recount = setTimeout(count, BURST_MS);
  };

  if (last && last.token === getAuthToken()) report(last.total);
  void count();
  const poll = setInterval(() => {
    reviveChatSocket();
    void count();
  }, POLL_MS);

  const socket = acquireChatSocket();
  const { connected, newMessage, messageDeleted, readReceipt, participantRemoved } = CHAT_SOCKET_EVENTS;
  const heard = [connected, newMessage, messageDeleted, readReceipt, participantRemoved];
  for (const event of heard) socket?.on(event, countSoon);

  const stopOverride = listen('velto:chat-unread', detail => {
    overridden = detail?.active !== false;
    if (!overridden) return countSoon();
    const total = asNumber(detail?.total);
    if (total === undefined) return;
    clearTimeout(recount);
    publish(total);
  });
  const stopChanges = subscribeToDataChanges(['chat-messages', 'chat-rooms'], countSoon);

  return () => {
    stopped = true;
    clearInterval(poll);
    clearTimeout(recount);
    stopOverride();
    stopChanges();
    if (!socket) return;
    for (const event of heard) socket.off(event, countSoon);
    releaseChatSocket();
  };
}

provideBadge('chat', watchChatUnread);
