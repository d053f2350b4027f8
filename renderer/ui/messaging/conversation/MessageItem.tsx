/*
 * Renders one message as up to two bubbles, one for the text and one for the file, with sender,
 * quote, state and the actions allowed on it. MessageItem first derives a few flags from the
 * message, and the markup below follows them. Content decides between plain and rich text, and
 * FileCard between a picture and an icon. The actions are callbacks from the parent, which receive
 * the whole message; nothing is changed here.
 */
import { UnstyledButton } from '@mantine/core';
import { IconFile, IconFileSpreadsheet, IconFileText, IconLink, IconPhoto } from '@tabler/icons-react';
import type { MouseEvent, ReactNode } from 'react';
import { openExternalLink } from '#core/bridge/bridge';
import { formatTime } from '#core/kit/dates';
import { toSafeImageSource } from '../../documents/viewer/avatarSource';
import { PersonAvatar } from '../../people/PersonAvatar';
import { isRichText, plainTextOf, safeMarkup } from '../messageText';
import { SyncPendingBadge } from '../SyncPendingBadge';
import type { ChatMessage } from '../services/chatTypes';
import { isPicture } from './attachmentRules';
import { DELETED, isWaiting, sizeText } from './conversationRules';

export interface MessageActions {
  onReply: (message: ChatMessage) => void;
  onForward: (message: ChatMessage) => void;
  onEdit: (message: ChatMessage) => void;
  onDelete: (message: ChatMessage) => void;
  onOpenFile: (message: ChatMessage) => void;
}

interface MessageItemProps extends MessageActions {
  message: ChatMessage;
  own: boolean;
  /** In groups people must see who writes. */
  inGroup: boolean;
  mayDelete: boolean;
}

/**
 * Either address is enough for a file to be shown; FileCard needs the signed one before it can be
 * clicked.
 */
const hasFile = (message: ChatMessage) => Boolean(message.attachmentUrl || message.attachmentSignedUrl);

function fileIcon(type = '') {
  if (isPicture(type)) return IconPhoto;
  // Spreadsheets are tested before texts, because "text/csv" matches both patterns and should get
  // the spreadsheet icon. A missing type becomes an empty string and matches neither.
  if (/csv|sheet|excel/.test(type)) return IconFileSpreadsheet;
  return /pdf|word|text/.test(type) ? IconFileText : IconFile;
}

/** One message: its text, its file, and what can be done with it. */
export function MessageItem(props: MessageItemProps) {
  const { message, own, inGroup, mayDelete } = props;
  const { isDeleted, parentMessage } = message;
  // A deleted message shows the fixed text in place of its own, and the next lines hide its file
  // too.
  const content = isDeleted ? DELETED : (message.content ?? '');
  const name = message.senderDisplayName || 'Unknown';
  const withFile = hasFile(message) && !isDeleted;
  // A message with neither text nor file still gets a text bubble, so its time has a place. A file
  // without text gets the file bubble alone.
  const withText = content !== '' || !withFile;
  // Answering, forwarding, editing and deleting are offered only once the message is no longer
  // waiting and while it isn't deleted.
  const settled = !isDeleted && !isWaiting(message);
  const named = inGroup && !own;
  // A refusal wins over a message on its way, and that over the badge, which renders nothing for a
  // message that isn't waiting. Time and state are built once, as they go into whichever bubble
  // comes first.
  const end = (
    <span className="msg-end">
      {message._syncFailed ? (
        <span className="msg-refused" title={message._syncError}>
          Not sent
        </span>
      ) : message.isLeaving ? (
        'Sending'
      ) : (
        <SyncPendingBadge item={message} label="Sending" />
      )}
      <time dateTime={message.createdAt}>{formatTime(message.createdAt, '')}</time>
    </span>
  );

  // Quote and end belong to the text bubble if there is one, otherwise to the file bubble, so
  // neither appears twice. Editing is limited to one's own messages without a file.
  return (
    <article className="msg-item" data-own={own || undefined} aria-label={`${own ? 'You' : name}`}>
      {named && (
        <PersonAvatar
          name={name}
          picture={toSafeImageSource(message.senderAvatarSignedUrl, true)}
          size={30}
        />
      )}
      <div className="msg-column">
        {named && <span className="msg-sender">{name}</span>}
        {withText && (
          <div className="msg-bubble" data-deleted={isDeleted || undefined}>
            {parentMessage && <Quote of={parentMessage} />}
            <Content>{content}</Content>
            {end}
          </div>
        )}
        {withFile && (
          <div className="msg-bubble">
            {!withText && parentMessage && <Quote of={parentMessage} />}
            <FileCard message={message} onOpen={() => props.onOpenFile(message)} />
            {!withText && end}
          </div>
        )}
        {settled && (
          <div className="msg-actions">
            <Act onClick={() => props.onReply(message)}>Reply</Act>
            <Act onClick={() => props.onForward(message)}>Forward</Act>
            {own && !withFile && <Act onClick={() => props.onEdit(message)}>Edit</Act>}
            {mayDelete && <Act onClick={() => props.onDelete(message)}>Delete</Act>}
          </div>
        )}
      </div>
    </article>
  );
}

const Act = ({ onClick, children }: { onClick: () => void; children: ReactNode }) => (
  <UnstyledButton className="msg-act" onClick={onClick}>
    {children}
  </UnstyledButton>
);

/** Links lead out of the application, never away from this page. */
function followLink(event: MouseEvent): void {
  // One handler on the container serves all links in the markup. The click may land on an element
  // inside the link, such as bold text, so the nearest enclosing anchor is looked up; clicks
  // elsewhere do nothing.
  const link = event.target instanceof Element ? event.target.closest('a') : null;
  if (!link) return;
  event.preventDefault();
  openExternalLink(link.href);
}

function Content({ children }: { children: string }) {
  // Plain text goes in as a React child, so characters such as < appear as typed. Only rich text
  // takes the way through safeMarkup into HTML.
  if (!isRichText(children)) return <p className="msg-text">{children}</p>;
  return (
    // biome-ignore lint/a11y: the links inside are what is clicked, with the keyboard too
    <div
      className="msg-text msg-rich"
      onClick={followLink}
      // biome-ignore lint/security/noDangerouslySetInnerHtml: sanitised on the same line
      dangerouslySetInnerHTML={{ __html: safeMarkup(children) }}
    />
  );
}

/**
 * Shows the answered message in short: its markup is reduced to plain text, and a file appears by
 * name only, or as "Attachment" when it has none.
 */
function Quote({ of }: { of: NonNullable<ChatMessage['parentMessage']> }) {
  return (
    <blockquote className="msg-quote">
      <strong>{of.senderDisplayName}</strong>
      {of.content && <span>{plainTextOf(of.content)}</span>}
      {(of.attachmentUrl || of.attachmentFileName) && (
        <span>
          <IconLink size={13} aria-hidden="true" /> {of.attachmentFileName || 'Attachment'}
        </span>
      )}
    </blockquote>
  );
}

function FileCard({ message, onOpen }: { message: ChatMessage; onOpen: () => void }) {
  const { attachmentSignedUrl, attachmentMimeType, attachmentFileName, attachmentFileSize } = message;
  // Needs both a picture type and a source that toSafeImageSource yields; otherwise the card falls
  // back to the icon for the file's type.
  const picture = isPicture(attachmentMimeType) ? toSafeImageSource(attachmentSignedUrl, true) : undefined;
  const Icon = fileIcon(attachmentMimeType);
  const name = attachmentFileName || 'Attachment';
  return (
    <UnstyledButton
      className="msg-file"
      disabled={!attachmentSignedUrl}
      title={picture ? `Open ${name}` : `Download ${name}`}
      onClick={onOpen}
    >
      {picture ? <img src={picture} alt="" /> : <Icon size={24} aria-hidden="true" />}
      <span>
        <strong>{name}</strong>
        <span>{sizeText(attachmentFileSize)}</span>
      </span>
    </UnstyledButton>
  );
}
