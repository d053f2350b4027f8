import { useEffect, useRef, useState } from 'react';
import { createUuid } from '#core/offline/offlineWrites';
import { useAction } from '../../data/useAction';
import { keep, keptValue } from '../../data/useKept';
import { keptTyping, useKeptTyping } from '../../dialogs/keptTyping';
import { isRichText, plainTextOf, safeMarkup } from '../messageText';
import type { ChatMessage } from '../services/chatTypes';
import type { ChatLine } from '../useChatSocket';
import { isPicture, refusalOf, withOwnType } from './attachmentRules';
import { type Draft, deliver, type Outgoing, type PendingAttachment, showLeaving } from './messageDelivery';
import type { Messages } from './useMessages';
import { useTyping } from './useTyping';

const FAILED = 'Failed to send message.';
const EMPTY: Draft = { text: '' };

/** What was not sent stands in the field again, before what was written since. */
function joined(drafts: readonly Draft[]): Draft {
  const written = drafts.filter(({ text }) => text.trim() !== '');
  if (written.length < 2) return written[0] ?? EMPTY;
  const text = written.map(each => each.text).join('\n');
  const isRich = written.every(({ markup }) => markup !== undefined);
  return isRich ? { text, markup: written.map(({ markup }) => markup).join('') } : { text };
}

interface Leaving extends Outgoing {
  /** Takes what the conversation shows of it away: it has arrived, or stands in the field again. */
  hide: () => void;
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
  const place = `${me} writes in ${roomId}`;
  const left = () => keptValue<Draft>(place) ?? EMPTY;
  const [message, setMessage] = useState(() => {
    const begun = left().text ? left() : { ...EMPTY, ...keptTyping<Draft>(place) };
    const isThere = !prepared || begun.text.includes(prepared);
    return isThere ? begun : joined([begun, { text: prepared }]);
  });
  // Whoever looks into another room finds their sentence as they left it, and whoever has to sign in again, too.
  useEffect(() => keep(place, message), [place, message]);
  useKeptTyping(place, message.text.trim() ? message : undefined, { stays: true });
  const [correction, setCorrection] = useState(EMPTY);
  const [replyTo, setReplyTo] = useState<ChatMessage>();
  const [editing, setEditing] = useState<ChatMessage>();
  const [attachment, setAttachment] = useState<PendingAttachment>();
  const [refusal, setRefusal] = useState('');
  const typing = useTyping(roomId, line);
  const [draft, setDraft] = editing ? [correction, setCorrection] : [message, setMessage];
  const rich = draft.markup !== undefined;
  /** In the order in which they were sent; the one before may still be on its way. */
  const waiting = useRef<Leaving[]>([]);
  const underWay = useRef<Leaving>(undefined);
  const destination = { roomId, me, messages };

  const preview = attachment?.previewUrl;
  useEffect(() => () => void (preview && URL.revokeObjectURL(preview)), [preview]);

  const attach = (chosen: File) => {
    const file = withOwnType(chosen);
    const refused = refusalOf(file);
    setRefusal(refused ?? '');
    if (refused) return;
    const { name, size, type } = file;
    const previewUrl = isPicture(type) ? URL.createObjectURL(file) : undefined;
    setAttachment({ id: createUuid(), file, name, size, type, previewUrl, status: 'pending' });
  };

  const sendNext = async (next: Leaving) => {
    typing.stop();
    await deliver(next, destination);
    next.hide();
    setEditing(now => (now === next.editing ? undefined : now));
    setAttachment(now => (now === next.attachment ? undefined : now));
    onSent();
  };
  const send = useAction(
    async () => {
      // In one go: those that wait also leave when the room is closed.
      for (let next = waiting.current.shift(); next; next = waiting.current.shift()) {
        underWay.current = next;
        await sendNext(next);
      }
    },
    {
      failed: FAILED,
      // Each message says itself that it waits.
      done: false,
      about: 'What you wrote last',
      onFailed: () => {
        const unsent = [underWay.current, ...waiting.current].filter(each => each !== undefined);
        waiting.current = [];
        for (const each of unsent) each.hide();
        const words = unsent.filter(each => !each.editing).map(each => each.draft);
        // The room may be closed by now.
        keep(place, joined([...words, left()]));
        setMessage(now => joined([...words, now]));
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
    reply(to: ChatMessage) {
      setReplyTo(to);
      setEditing(undefined);
      field.current?.focus();
    },
    editing,
    edit(sent: ChatMessage) {
      const content = sent.content ?? '';
      setEditing(sent);
      setReplyTo(undefined);
      const markup = isRichText(content) ? safeMarkup(content) : undefined;
      setCorrection({ text: plainTextOf(content), markup });
      field.current?.focus();
    },
    /** Ends the answer or the edit. */
    leave() {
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
      const message = { draft, replyTo, editing, attachment };
      waiting.current.push({ ...message, hide: showLeaving(message, destination) });
      void run();
      if (!editing) setMessage(EMPTY);
      setReplyTo(undefined);
    },
  };
}

export type Composing = ReturnType<typeof useComposer>;
