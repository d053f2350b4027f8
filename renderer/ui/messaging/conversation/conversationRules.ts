import { addDays, formatDay, parseDay, today, toIsoDay } from '#core/kit/dates';
import type { ChatMessage } from '../services/chatTypes';

export const DELETED = 'This message was deleted';

/** It exists only on this device so far. */
export const isWaiting = (item: object | null | undefined): boolean => {
  const { _isLocal, _postPending, _offlineQueued, isLeaving } = (item ?? {}) as Partial<ChatMessage>;
  return Boolean(_isLocal || _postPending || _offlineQueued || isLeaving);
};

/** By the server's clock; what is on its way comes after all that has arrived. */
const sentAt = ({ createdAt, isLeaving }: ChatMessage) =>
  isLeaving ? Number.MAX_VALUE : Date.parse(createdAt) || 0;
const inOrder = (messages: Iterable<ChatMessage>) => [...messages].sort((a, b) => sentAt(a) - sentAt(b));

/**
 * Adds messages to a conversation, each once and oldest first. A message that waited on this device goes when
 * the server's own copy of it arrives; one that was there before is another message with the same words.
 */
export function mergeMessages(
  before: readonly ChatMessage[],
  arrived: readonly ChatMessage[],
): readonly ChatMessage[] {
  if (arrived.length === 0) return before;
  const merged = new Map(before.map(each => [each.id, each]));
  for (const message of arrived) {
    const known = merged.get(message.id);
    if (!known && !isWaiting(message)) {
      const placeholder = [...merged.values()].find(
        each =>
          isWaiting(each) && each.senderId === message.senderId && (each.content ?? '') === message.content,
      );
      if (placeholder) merged.delete(placeholder.id);
    }
    const given = Object.entries(message).filter(([, value]) => value !== undefined);
    merged.set(message.id, { ...known, ...(Object.fromEntries(given) as unknown as ChatMessage) });
  }
  return inOrder(merged.values());
}

export const withDeleted = (messages: readonly ChatMessage[], id: string): readonly ChatMessage[] =>
  messages.map(each =>
    each.id === id ? { ...each, content: DELETED, isDeleted: true, attachmentUrl: undefined } : each,
  );

export interface MessageDay {
  label: string;
  messages: ChatMessage[];
}

export function dayLabel(moment: string | undefined): string {
  const day = parseDay(moment);
  if (!day) return '';
  const iso = toIsoDay(day);
  if (iso === today()) return 'Today';
  return iso === addDays(today(), -1) ? 'Yesterday' : formatDay(day, 'short');
}

export function groupByDay(messages: readonly ChatMessage[]): MessageDay[] {
  const days: MessageDay[] = [];
  for (const message of messages) {
    const label = dayLabel(message.createdAt);
    const last = days.at(-1);
    if (last?.label === label) last.messages.push(message);
    else days.push({ label, messages: [message] });
  }
  return days;
}

export function sizeText(bytes: number | undefined): string {
  if (!bytes || bytes < 0) return '';
  if (bytes < 1024) return `${bytes} B`;
  if (bytes < 1024 * 1024) return `${Math.round(bytes / 1024)} KB`;
  return `${(bytes / 1024 / 1024).toFixed(1)} MB`;
}
