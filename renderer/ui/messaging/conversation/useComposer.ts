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

/** A message as it was when somebody sent it: they write the next one meanwhile. */
interface Outgoing {
  draft: Draft;
  replyTo?: ChatMessage;
  editing?: ChatMessage;
  attachment?: PendingAttachment;
}

/** What was not sent stands in the field again, before what was written since. */
function joined(drafts: readonly Draft[]): Draft {
  const written = drafts.filter(({ text }) => text.trim() !== '');
  if (written.length < 2) return written[0] ?? EMPTY;
  const text = written.map(each => each.text).join('\n');
  const isRich = written.every(({ markup }) => markup !== undefined);
  return isRich ? { text, markup: written.map(({ markup }) => markup).join('') } : { text };
}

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
  /** In the order in which they were sent; the one before may still be on its way. */
  const waiting = useRef<Outgoing[]>([]);
  const underWay = useRef<Outgoing>(undefined);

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
  const sendLive = async (content: string, { draft: said, replyTo: to }: Outgoing) => {
    const { socket, connected } = line;
    if (!socket || !connected) return false;
    const before = new Set(messages.current.current.map(({ id }) => id));
    const isIt = (heard: ChatMessage) =>
      heard.senderId === me && heard.content === content && !before.has(heard.id);
    const { send, newMessage } = CHAT_SOCKET_EVENTS;
    const isRich = said.markup !== undefined;
    const payload = { roomId, content, ...(isRich && { contentType: 'text' }), parentMessageId: to?.id };
    if (await sayLive(socket, send, payload, newMessage, isIt)) return true;
    // Its echo may have been lost where the message was not.
    await messages.newest.reload();
    return messages.current.current.some(isIt);
  };

  const sendByRequest = async (content: string, { replyTo: to }: Outgoing) => {
    const parentMessageId = to?.id;
    const answer = await chatService.sendMessage(roomId, { content, parentMessageId, senderId: me });
    const message = recordOf<ChatMessage>(answer, 'message');
    if (!message) return;
    const createdAt = message.createdAt ?? new Date().toISOString();
    const waits = isWaiting(answer as object) && { _isLocal: true, parentMessage: to };
    messages.add([{ ...message, roomId, senderId: me, content, createdAt, ...waits }]);
  };

  const editByLine = async (id: string, content: string, { markup }: Draft) => {
    const { socket, connected } = line;
    if (markup === undefined || !socket || !connected) return false;
    const { edit, messageEdited } = CHAT_SOCKET_EVENTS;
    return sayLive<ChatMessage>(
      socket,
      edit,
      { messageId: id, content },
      messageEdited,
      heard => heard.id === id,
    );
  };

  const deliver = async (message: Outgoing) => {
    const { draft: said, editing: edited, attachment: file } = message;
    const text = said.text.trim();
    const content = text && said.markup && hasFormatting(said.markup) ? said.markup : text;
    typing.stop();
    if (edited) {
      if (!(await editByLine(edited.id, content, said))) await chatService.editMessage(edited.id, content);
      messages.add([{ ...edited, content }]);
    } else if (file) {
      await chatService.uploadAttachment(roomId, file.file, content);
      await messages.newest.reload();
    } else if (!(await sendLive(content, message))) {
      await sendByRequest(content, message);
    }
    setEditing(now => (now === edited ? undefined : now));
    setAttachment(now => (now === file ? undefined : now));
    onSent();
  };
  const send = useAction(
    async () => {
      // In one go: those that wait also leave when the room is closed.
      for (let next = waiting.current.shift(); next; next = waiting.current.shift()) {
        underWay.current = next;
        await deliver(next);
      }
    },
    {
      failed: FAILED,
      about: 'What you wrote last',
      onFailed: () => {
        const unsent = [underWay.current, ...waiting.current].filter(each => each !== undefined);
        waiting.current = [];
        setDraft(now => joined([...unsent.map(each => each.draft), now]));
        setReplyTo(now => now ?? unsent[0]?.replyTo);
      },
    },
  );

  const hasText = draft.text.trim() !== '';
  const { clearError, busy, run } = send;
  // Sent in the moment in which the last one arrived.
  useEffect(() => {
    if (!busy && waiting.current.length > 0) void run();
  }, [busy, run]);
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
    busy,
    canSend: hasText || (attachment !== undefined && !editing),
    send: () => {
      if (!hasText && (!attachment || editing)) return;
      // A file and a correction are ended before anything follows them.
      if (busy && (attachment || editing)) return;
      waiting.current.push({ draft, replyTo, editing, attachment });
      void run();
      setDraft(EMPTY);
      setReplyTo(undefined);
    },
  };
}

export type Composing = ReturnType<typeof useComposer>;
