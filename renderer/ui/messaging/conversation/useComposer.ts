import { useEffect, useRef, useState } from 'react';
import { recordOf } from '#core/kit/answers';
import { createUuid } from '#core/offline/offlineWrites';
import { useAction } from '../../data/useAction';
import { hasFormatting, isRichText, plainTextOf, safeMarkup } from '../messageText';
import { chatService } from '../services/chatService';
import { CHAT_SOCKET_EVENTS } from '../services/chatSocket';
import type { ChatMessage } from '../services/chatTypes';
import type { ChatLine } from '../useChatSocket';
import { chooseAttachment, isPicture } from './attachmentRules';
import { isWaiting } from './conversationRules';
import { sayLive } from './sayLive';
import type { Messages } from './useMessages';
import { useTyping } from './useTyping';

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

const FAILED = 'Failed to send message.';
const EMPTY: Draft = { text: '' };

interface ComposerRequest {
  roomId: string;
  me: string;
  line: ChatLine;
  messages: Messages;
  /** What another screen prepared. */
  draft?: string;
  onSent: () => void;
}

/** What a person writes in one room, until the server or this device's queue has it. */
export function useComposer({ roomId, me, line, messages, draft: prepared, onSent }: ComposerRequest) {
  const [draft, setDraft] = useState<Draft>({ text: prepared ?? '' });
  const [replyTo, setReplyTo] = useState<ChatMessage>();
  const [editing, setEditing] = useState<ChatMessage>();
  const [attachment, setAttachment] = useState<PendingAttachment>();
  const [refusal, setRefusal] = useState('');
  const typing = useTyping(roomId, line);
  const rich = draft.markup !== undefined;

  const preview = attachment?.previewUrl;
  useEffect(() => () => void (preview && URL.revokeObjectURL(preview)), [preview]);

  const attach = (files: File[]) => {
    const { file, refusals } = chooseAttachment(files);
    setRefusal(refusals.join(' '));
    if (!file) return;
    const { name, size, type } = file;
    const previewUrl = isPicture(type) ? URL.createObjectURL(file) : undefined;
    setAttachment({ id: createUuid(), file, name, size, type, previewUrl, status: 'pending' });
  };

  /** Into the room by the live channel; false when nobody there heard it. */
  const sendLive = async (content: string) => {
    const { socket, connected } = line;
    if (!socket || !connected) return false;
    const before = new Set(messages.current.current.map(({ id }) => id));
    const isIt = (heard: ChatMessage) =>
      heard.senderId === me && heard.content === content && !before.has(heard.id);
    const { send, newMessage } = CHAT_SOCKET_EVENTS;
    const payload = { roomId, content, ...(rich && { contentType: 'text' }), parentMessageId: replyTo?.id };
    if (await sayLive(socket, send, payload, newMessage, isIt)) return true;
    // Its echo may have been lost where the message was not.
    await messages.newest.reload();
    return messages.current.current.some(isIt);
  };

  const sendByRequest = async (content: string) => {
    const parentMessageId = replyTo?.id;
    const answer = await chatService.sendMessage(roomId, { content, parentMessageId, senderId: me });
    const message = recordOf<ChatMessage>(answer, 'message');
    if (!message) return;
    const createdAt = message.createdAt ?? new Date().toISOString();
    const waits = isWaiting(answer as object) && { _isLocal: true, parentMessage: replyTo };
    messages.add([{ ...message, roomId, senderId: me, content, createdAt, ...waits }]);
  };

  const editByLine = async (id: string, content: string) => {
    const { socket, connected } = line;
    if (!rich || !socket || !connected) return false;
    const { edit, messageEdited } = CHAT_SOCKET_EVENTS;
    return sayLive<ChatMessage>(
      socket,
      edit,
      { messageId: id, content },
      messageEdited,
      heard => heard.id === id,
    );
  };

  const send = useAction(
    async () => {
      const text = draft.text.trim();
      const content = text && draft.markup && hasFormatting(draft.markup) ? draft.markup : text;
      typing.stop();
      if (editing) {
        if (!(await editByLine(editing.id, content))) await chatService.editMessage(editing.id, content);
        messages.add([{ ...editing, content }]);
      } else if (attachment) {
        await chatService.uploadAttachment(roomId, attachment.file, content);
        await messages.newest.reload();
      } else if (!(await sendLive(content))) {
        await sendByRequest(content);
      }
    },
    {
      failed: FAILED,
      onDone: () => {
        setDraft(EMPTY);
        setReplyTo(undefined);
        setEditing(undefined);
        setAttachment(undefined);
        onSent();
      },
    },
  );

  const hasText = draft.text.trim() !== '';
  const { clearError } = send;
  const clearProblems = () => {
    setRefusal('');
    clearError();
  };
  /** The field takes the keyboard when somebody answers or edits. */
  const field = useRef<HTMLTextAreaElement>(null);

  return {
    draft,
    rich,
    field,
    write(next: Draft) {
      setDraft(next);
      if (next.text.trim()) typing.start();
    },
    replyTo,
    reply(message: ChatMessage) {
      setReplyTo(message);
      setEditing(undefined);
      field.current?.focus();
    },
    editing,
    edit(message: ChatMessage) {
      const content = message.content ?? '';
      setEditing(message);
      setReplyTo(undefined);
      const markup = isRichText(content) ? safeMarkup(content) : undefined;
      setDraft({ text: plainTextOf(content), markup });
      field.current?.focus();
    },
    /** Ends the answer or the edit. */
    leave() {
      if (editing) setDraft(EMPTY);
      setReplyTo(undefined);
      setEditing(undefined);
      clearProblems();
    },
    attachment,
    attach,
    detach: () => setAttachment(undefined),
    problem: send.error || refusal,
    clearProblems,
    busy: send.busy,
    canSend: hasText || (attachment !== undefined && !editing),
    send: () => {
      if (hasText || (attachment && !editing)) void send.run();
    },
  };
}

export type Composing = ReturnType<typeof useComposer>;
