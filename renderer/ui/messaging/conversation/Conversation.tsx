/*
 * Shows one open room: its header, its messages and the composer, plus the dialogs for forwarding,
 * viewing a picture and the room's details. useMessages supplies the messages, which both the
 * composer and the deletion also receive. The socket is used to join the room, to hear who is
 * typing and to delete, with chatService as the second way for deletion. A change to the room,
 * including a message sent, is reported upward through onChanged. Search text and dialog state
 * live here and belong to one room, hence the need for a key.
 */
import { ActionIcon } from '@mantine/core';
import { IconInfoCircle } from '@tabler/icons-react';
import { useEffect, useState } from 'react';
import { counted } from '#core/display/counts';
import { LoadFailed, Oldness } from '../../data/Loaded';
import { useAction } from '../../data/useAction';
import { usePrompt } from '../../dialogs/usePrompt';
import { DocumentViewerModal } from '../../documents/viewer/DocumentViewerModal';
import { AiInsightCallout } from '../../feedback/AiInsightCallout';
import { SearchBox } from '../../page/Toolbar';
import { RoomAvatar } from '../rooms/RoomAvatar';
import { RoomDetailsDialog } from '../rooms/RoomDetailsDialog';
import { isDirect, isRoomAdmin, partnerIn, roomName } from '../rooms/roomRules';
import { chatService } from '../services/chatService';
import { CHAT_SOCKET_EVENTS } from '../services/chatSocket';
import type { ChatMessage, ChatRoom } from '../services/chatTypes';
import { type ChatLine, useSocketEvents } from '../useChatSocket';
import { isPicture } from './attachmentRules';
import { Composer } from './Composer';
import { downloadAttachment } from './downloadAttachment';
import { ForwardDialog } from './ForwardDialog';
import { MessageItem } from './MessageItem';
import { MessageList, MessageSkeleton } from './MessageList';
import { sayLive } from './sayLive';
import { useComposer } from './useComposer';
import { type Messages, useMessages } from './useMessages';
import { useTypists } from './useTyping';

interface ConversationProps {
  room: ChatRoom;
  rooms: readonly ChatRoom[];
  me: string;
  line: ChatLine;
  online: ReadonlySet<string>;
  draft?: string;
  /** The room itself has changed, or is no more. */
  onChanged: () => void;
  onLeft: () => void;
}

/** The open room. Give it the room as `key`. */
export function Conversation(props: ConversationProps) {
  const { room, rooms, me, line } = props;
  const roomId = room.id;
  const messages = useMessages(roomId, me, line);
  // Sending reports onChanged as well, so the parent reloads its rooms after a message goes out.
  const composing = useComposer({
    roomId,
    me,
    line,
    messages,
    draft: props.draft,
    onSent: props.onChanged,
  });
  const typists = useTypists(roomId, me, line);
  useJoining(roomId, line);
  const deletion = useDeletion(line, messages);
  const [search, setSearch] = useState('');
  // The message each dialog is about also serves as its open flag: undefined means closed.
  const [forwarded, setForwarded] = useState<ChatMessage>();
  const [viewed, setViewed] = useState<ChatMessage>();
  const [details, setDetails] = useState(false);

  // Pictures open in the viewer within the application; a file of another type is downloaded
  // through its signed address.
  const openFile = (message: ChatMessage) => {
    if (isPicture(message.attachmentMimeType)) setViewed(message);
    else void downloadAttachment(message.attachmentSignedUrl, message.attachmentFileName);
  };

  const partner = partnerIn(room, me);
  // Without a partner there is nobody to look up, so the room counts as offline.
  const isOnline = partner !== undefined && props.online.has(partner.userId);
  const people = room.participants?.length ?? 0;
  // A direct room shows the partner's presence, a group its number of people. A group without a
  // participants list counts as 0. Only groups add their description, and an empty one is filtered
  // out along with its separator.
  const state = isDirect(room) ? (isOnline ? 'Online' : 'Offline') : counted(people, 'person', 'people');
  const { newest } = messages;

  // The order of the cases in the body matters: an error replaces the messages only while nothing
  // has been loaded. Once there is data, a failed refresh leaves the messages in place and Oldness
  // is given the state to report. Deleting is offered for one's own messages and, to an admin of
  // the room, for everybody's. Two typists A and B read as "A, B are typing…". A failed deletion
  // is told on that same line.
  return (
    <section className="msg-room" aria-label={roomName(room, me)}>
      <header className="msg-head">
        <RoomAvatar room={room} me={me} online={isOnline} />
        <div>
          <h2>{roomName(room, me)}</h2>
          <span>{[state, !isDirect(room) && room.description].filter(Boolean).join(' · ')}</span>
        </div>
        <SearchBox value={search} onChange={setSearch} placeholder="Search messages" width={200} />
        <ActionIcon size={36} aria-label="Details" title="Details" onClick={() => setDetails(true)}>
          <IconInfoCircle size={20} />
        </ActionIcon>
      </header>
      <div className="msg-body">
        {newest.data === undefined && newest.error ? (
          <LoadFailed
            error={newest.error}
            what="The messages could not be loaded."
            onRetry={newest.reload}
            busy={newest.refreshing}
          />
        ) : newest.data === undefined ? (
          <MessageSkeleton />
        ) : (
          <>
            <Oldness from={newest} />
            <AiInsightCallout title="Summary" text={newest.data.aiSummary} className="msg-summary" />
            <MessageList
              messages={messages.messages}
              me={me}
              search={search}
              hasMore={messages.hasMore}
              loadingOlder={messages.loadingOlder}
              onOlder={messages.loadOlder}
            >
              {message => (
                <MessageItem
                  key={message.id}
                  message={message}
                  own={message.senderId === me}
                  inGroup={!isDirect(room)}
                  mayDelete={message.senderId === me || isRoomAdmin(room, me)}
                  onReply={composing.reply}
                  onForward={setForwarded}
                  onEdit={composing.edit}
                  onDelete={deletion.ask}
                  onOpenFile={openFile}
                />
              )}
            </MessageList>
          </>
        )}
        <div className="msg-typing" role="status">
          {typists.length > 0 && `${typists.join(', ')} ${typists.length > 1 ? 'are' : 'is'} typing…`}
          {deletion.error}
        </div>
      </div>
      <Composer composing={composing} />
      {forwarded && (
        <ForwardDialog
          message={forwarded}
          roomId={roomId}
          rooms={rooms}
          me={me}
          onClose={() => setForwarded(undefined)}
        />
      )}
      {viewed && (
        <DocumentViewerModal
          attachment={{
            url: viewed.attachmentUrl || viewed.attachmentSignedUrl,
            name: viewed.attachmentFileName || 'Image',
          }}
          onClose={() => setViewed(undefined)}
        />
      )}
      {details && (
        <RoomDetailsDialog
          room={room}
          me={me}
          onChanged={props.onChanged}
          onLeft={props.onLeft}
          onClose={() => setDetails(false)}
        />
      )}
    </section>
  );
}

/** The server tells only those who have joined a room what is said in it. */
function useJoining(roomId: string, { socket }: ChatLine): void {
  // Joining and marking as read go together after each connect, since what was said during the
  // break may now be in view. Without a socket both calls do nothing.
  const join = () => {
    socket?.emit(CHAT_SOCKET_EVENTS.joinRoom, { roomId });
    socket?.emit(CHAT_SOCKET_EVENTS.read, { roomId });
  };
  // After a break it has forgotten who was there.
  useSocketEvents(socket, { [CHAT_SOCKET_EVENTS.connected]: join });
  // A socket that was connected before this room opened won't announce it again, so the handler
  // above would not run; the effect joins at once. If the socket isn't connected yet, the handler
  // does it later.
  useEffect(() => {
    if (socket?.connected) socket.emit(CHAT_SOCKET_EVENTS.joinRoom, { roomId });
  }, [socket, roomId]);
}

/** Asks before a message is deleted for everybody. */
function useDeletion({ socket, connected }: ChatLine, { newest }: Messages) {
  const prompt = usePrompt();
  // Tries the socket first and falls back to chatService. In either case the newest messages are
  // given to useAction for reloading.
  const { error, run } = useAction(
    async ({ id }: ChatMessage) => {
      const { delete: event, messageDeleted } = CHAT_SOCKET_EVENTS;
      // The event tells of any deleted message, so only the one with this id counts as the answer.
      const isIt = ({ messageId }: { messageId: string }) => messageId === id;
      // Falsy at once when there is no socket or no connection, so nobody waits for an answer that
      // can't come. Otherwise sayLive sends the request and its result decides whether the second
      // way is needed.
      const heard =
        socket && connected && (await sayLive(socket, event, { messageId: id }, messageDeleted, isIt));
      if (!heard) await chatService.deleteMessage(id);
    },
    { reload: newest, failed: 'The message could not be deleted.' },
  );
  // The question comes before the action, so `run` and its error state are untouched when the user
  // declines.
  const ask = async (message: ChatMessage) => {
    const title = 'Are you sure you want to delete this message?';
    if (await prompt.confirm({ title, confirmLabel: 'Delete', danger: true })) void run(message);
  };
  return { ask, error };
}
