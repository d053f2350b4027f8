import { recordOf } from '#core/kit/answers';
import { timeNow } from '#core/kit/dates';
import { hasFormatting } from '../messageText';
import { chatService } from '../services/chatService';
import { CHAT_SOCKET_EVENTS } from '../services/chatSocket';
import type { ChatMessage } from '../services/chatTypes';
import type { ChatLine } from '../useChatSocket';
import { isWaiting } from './conversationRules';
import { sayLive } from './sayLive';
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
  line: ChatLine;
  messages: Messages;
}

/** Into the room by the live channel; false when nobody there heard it. */
async function sendLive(content: string, { draft, replyTo }: Outgoing, to: Destination): Promise<boolean> {
  const { roomId, me, messages } = to;
  const { socket, connected } = to.line;
  if (!socket || !connected) return false;
  const before = new Set(messages.current.current.map(({ id }) => id));
  const isIt = (heard: ChatMessage) =>
    heard.senderId === me && heard.content === content && !before.has(heard.id);
  const { send, newMessage } = CHAT_SOCKET_EVENTS;
  const isRich = draft.markup !== undefined;
  const payload = { roomId, content, ...(isRich && { contentType: 'text' }), parentMessageId: replyTo?.id };
  if (await sayLive(socket, send, payload, newMessage, isIt)) return true;
  // Its echo may have been lost where the message was not.
  await messages.newest.reload();
  return messages.current.current.some(isIt);
}

async function sendByRequest(
  content: string,
  { replyTo }: Outgoing,
  { roomId, me, messages }: Destination,
): Promise<void> {
  const parentMessageId = replyTo?.id;
  const answer = await chatService.sendMessage(roomId, { content, parentMessageId, senderId: me });
  const message = recordOf<ChatMessage>(answer, 'message');
  if (!message) return;
  const createdAt = message.createdAt ?? timeNow().toISOString();
  const waits = isWaiting(answer as object) && { _isLocal: true, parentMessage: replyTo };
  messages.add([{ ...message, roomId, senderId: me, content, createdAt, ...waits }]);
}

async function editLive(id: string, content: string, { markup }: Draft, line: ChatLine): Promise<boolean> {
  const { socket, connected } = line;
  if (markup === undefined || !socket || !connected) return false;
  const { edit, messageEdited } = CHAT_SOCKET_EVENTS;
  const isIt = (heard: ChatMessage) => heard.id === id;
  return sayLive(socket, edit, { messageId: id, content }, messageEdited, isIt);
}

/** Brings a message, a file or a correction to its room: live where somebody hears it, else by a request. */
export async function deliver(message: Outgoing, to: Destination): Promise<void> {
  const { draft, editing, attachment } = message;
  const text = draft.text.trim();
  const content = text && draft.markup && hasFormatting(draft.markup) ? draft.markup : text;
  if (editing) {
    if (!(await editLive(editing.id, content, draft, to.line))) {
      await chatService.editMessage(editing.id, content);
    }
    to.messages.add([{ ...editing, content }]);
  } else if (attachment) {
    await chatService.uploadAttachment(to.roomId, attachment.file, content);
    await to.messages.newest.reload();
  } else if (!(await sendLive(content, message, to))) {
    await sendByRequest(content, message, to);
  }
}
