import { recordOf } from '#core/kit/answers';
import { timeNow } from '#core/kit/dates';
import { createUuid } from '#core/offline/offlineWrites';
import { afterPatience } from '../../data/patience';
import { hasFormatting } from '../messageText';
import { chatService } from '../services/chatService';
import type { ChatMessage } from '../services/chatTypes';
import { isWaiting } from './conversationRules';
import type { Messages } from './useMessages';

export interface Draft {
  text: string;
  /** What the rich editor holds; none in the plain field. */
  markup?: string;
}

/** A file that goes with the next message. */
export interface PendingAttachment {
  id: string;
  file: File;
  name: string;
  size: number;
  type: string;
  previewUrl?: string;
  status: 'pending';
}

/** A message as it was when somebody sent it: they write the next one meanwhile. */
export interface Outgoing {
  draft: Draft;
  replyTo?: ChatMessage;
  editing?: ChatMessage;
  attachment?: PendingAttachment;
}

/** Where it goes, and who says it. */
export interface Destination {
  roomId: string;
  me: string;
  messages: Messages;
}

function contentOf({ text, markup }: Draft): string {
  const plain = text.trim();
  return plain && markup && hasFormatting(markup) ? markup : plain;
}

/** On a slow line people see in the conversation what they have sent. Returns what ends that. */
export function showLeaving(message: Outgoing, { roomId, me, messages }: Destination): () => void {
  const { draft, replyTo, editing, attachment } = message;
  // These stay above the field until they are gone.
  if (editing || attachment) return () => {};
  const [id, createdAt] = [createUuid(), timeNow().toISOString()];
  const own = { roomId, senderId: me, content: contentOf(draft), parentMessage: replyTo };
  const stop = afterPatience(() => messages.add([{ ...own, id, createdAt, isLeaving: true }]));
  return () => {
    stop();
    messages.remove(id);
  };
}

/**
 * By a request, never by the live channel: what is said into a dying line may still arrive minutes later, beside
 * the copy that was sent in its place. The server knows a repeated request, and tells the room live of each message.
 */
async function send(content: string, { replyTo }: Outgoing, { roomId, me, messages }: Destination) {
  const parentMessageId = replyTo?.id;
  const answer = await chatService.sendMessage(roomId, { content, parentMessageId, senderId: me });
  const message = recordOf<ChatMessage>(answer, 'message');
  if (!message) return;
  const createdAt = message.createdAt ?? timeNow().toISOString();
  const waits = isWaiting(answer as object) && { _isLocal: true, parentMessage: replyTo };
  messages.add([{ ...message, roomId, senderId: me, content, createdAt, ...waits }]);
}

/** Brings a message, a file or a correction to its room. */
export async function deliver(message: Outgoing, to: Destination): Promise<void> {
  const { draft, editing, attachment } = message;
  const content = contentOf(draft);
  if (editing) {
    await chatService.editMessage(editing.id, content);
    to.messages.add([{ ...editing, content }]);
  } else if (attachment) {
    await chatService.uploadAttachment(to.roomId, attachment.file, content);
    await to.messages.newest.reload();
  } else await send(content, message, to);
}
