import { useCallback, useReducer, useState } from 'react';
import { localCache } from '#core/cache/localCache';
import { idOf, isRecord, listOf, recordOf } from '#core/kit/answers';
import { timeNow } from '#core/kit/dates';
import { useLoaded } from '../../data/useLoaded';
import { chatService } from '../services/chatService';
import { CHAT_SOCKET_EVENTS, reviveChatSocket } from '../services/chatSocket';
import type { ChatMessage, ChatMessagePage } from '../services/chatTypes';
import { type ChatLine, useSocketEvents } from '../useChatSocket';
import { isWaiting, mergeMessages, withDeleted } from './conversationRules';

const PAGE = '100';
/** How often a conversation is asked for while the live channel is cut. */
export const POLL_MS = 5_000;

const named = (message: ChatMessage): ChatMessage => ({ ...message, id: idOf(message) });

/** A page is a list, or a record that holds one beside what it says about further pages. */
function pageOf(answer: unknown): ChatMessagePage {
  const page = recordOf<Partial<ChatMessagePage>>(answer) ?? {};
  return {
    messages: listOf<ChatMessage>(answer, 'messages').map(named),
    hasMore: Boolean(page.hasMore),
    nextCursor: page.nextCursor || undefined,
    aiSummary: page.aiSummary || undefined,
  };
}

/** What a person wrote into the room and this device still holds. */
const waitingIn = (roomId: string, me: string): ChatMessage[] =>
  localCache
    .getCollection<ChatMessage>('chat-messages')
    .filter(each => each.roomId === roomId && each.senderId === me && isWaiting(each))
    .map(each => named({ ...each, createdAt: each.createdAt ?? each._createdAt ?? timeNow().toISOString() }));

type Change = (messages: readonly ChatMessage[]) => readonly ChatMessage[];
const apply = (messages: readonly ChatMessage[], change: Change) => change(messages);
const none: readonly ChatMessage[] = [];

/** The messages of one room, kept up to date. Give its component the room as `key`: rooms never mix. */
export function useMessages(roomId: string, me: string, { socket, connected }: ChatLine) {
  const [messages, change] = useReducer(apply, none);
  const add = useCallback((arrived: readonly ChatMessage[]) => {
    change(before => mergeMessages(before, arrived.map(named)));
  }, []);
  const remove = useCallback((id: string) => change(before => before.filter(each => each.id !== id)), []);

  const newest = useLoaded({
    choice: [roomId],
    every: connected ? undefined : POLL_MS,
    changes: ['chat-messages'],
    load: async signal => {
      const answer = await chatService.getMessages(roomId, { limit: PAGE }, signal);
      const page = pageOf(answer);
      const fromServer = !isRecord(answer) || !answer._offlineCache;
      const waiting = waitingIn(roomId, me);
      const stillWaits = ({ id, isLeaving }: ChatMessage) =>
        isLeaving || waiting.some(each => each.id === id);
      change(before => {
        const kept = before.filter(each => !fromServer || !isWaiting(each) || stillWaits(each));
        return mergeMessages(mergeMessages(kept, waiting), page.messages);
      });
      // The server is there again, so the live channel may be too.
      if (fromServer) reviveChatSocket();
      return page;
    },
  });

  const [further, setFurther] = useState<Pick<ChatMessagePage, 'hasMore' | 'nextCursor'>>();
  const { hasMore = false, nextCursor } = further ?? newest.data ?? {};
  const [loadingOlder, setLoadingOlder] = useState(false);
  const loadOlder = async () => {
    if (!hasMore || !nextCursor || loadingOlder) return;
    setLoadingOlder(true);
    try {
      const page = pageOf(await chatService.getMessages(roomId, { limit: PAGE, cursor: nextCursor }));
      add(page.messages);
      setFurther(page);
    } catch {
      // The way to ask for them stays.
    } finally {
      setLoadingOlder(false);
    }
  };

  const { reload } = newest;
  const ofRoom = (message: ChatMessage) => !message.roomId || message.roomId === roomId;
  useSocketEvents(socket, {
    [CHAT_SOCKET_EVENTS.newMessage]: (message: ChatMessage) => ofRoom(message) && add([message]),
    [CHAT_SOCKET_EVENTS.messageEdited]: (message: ChatMessage) =>
      change(before =>
        before.some(({ id }) => id === idOf(message)) ? mergeMessages(before, [named(message)]) : before,
      ),
    [CHAT_SOCKET_EVENTS.messageDeleted]: ({ messageId }: { messageId: string }) =>
      change(before => withDeleted(before, messageId)),
    // Whatever was said while the line was cut.
    [CHAT_SOCKET_EVENTS.connected]: () => void reload(),
  });

  return { messages, add, remove, newest, hasMore, loadOlder, loadingOlder };
}

export type Messages = ReturnType<typeof useMessages>;
