/*
 * Shows the messaging screen: the list of conversations at the side and, beside it, the open one
 * or a placeholder. The chat socket obtained here is handed down as `line`, so online marks, the
 * rooms and the open conversation work from the same one. useRooms holds which room is open and
 * with what draft; clicks in the list, the dialog for new rooms and a request from another screen
 * end in its openRoom. Such a request waits until the rooms are loaded, because an existing direct
 * room is preferred to a new one.
 */
import { ActionIcon, Title } from '@mantine/core';
import { IconMessagePlus } from '@tabler/icons-react';
import { useEffect, useRef, useState } from 'react';
import { asText, isRecord } from '#core/kit/answers';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { Loaded } from '../data/Loaded';
import { useAction } from '../data/useAction';
import { EmptyState } from '../feedback/EmptyState';
import { Conversation } from './conversation/Conversation';
import { createDirectRoom, NewRoomDialog } from './rooms/NewRoomDialog';
import { RoomList } from './rooms/RoomList';
import { directRoomWith } from './rooms/roomRules';
import type { ChatRoom } from './services/chatTypes';
import { useChatSocket } from './useChatSocket';
import { useOnlineUsers } from './useOnlineUsers';
import { type OpenRoom, useRooms } from './useRooms';
import './messaging.css';

export interface OpenDirectWith {
  userId: string;
  displayName?: string;
  avatarUrl?: string;
  /** A text to begin with; it is not sent. */
  draft?: string;
}

export interface MessagesOptions {
  openDirectWith?: OpenDirectWith;
}

interface DirectMessagesViewProps {
  user: Partial<StoredSessionUser>;
  /** What another screen asks for. */
  initialOptions?: MessagesOptions | Record<string, unknown> | null;
  /** Offers the people who are online now in place of the staff directory. */
  useChatRoster?: boolean;
}

/** Opens the conversation with whomever another screen names, or makes it; answers why that failed. */
function useAskedConversation(
  asked: OpenDirectWith | undefined,
  rooms: readonly ChatRoom[] | undefined,
  onOpen: (room: OpenRoom) => void,
): string {
  // Request and rooms come in as arguments, so a run works on the values its effect saw. The
  // result has the shape of an OpenRoom and goes to onOpen through onDone.
  const { run, error } = useAction(
    async ({ userId, displayName, avatarUrl, draft }: OpenDirectWith, known: readonly ChatRoom[]) => {
      // A new room is created only if the known ones hold none with this person.
      const made =
        directRoomWith(known, userId) ??
        (await createDirectRoom({ userId, userSource: 'velto', displayName, avatarUrl }));
      return { id: made.id, made, draft };
    },
    { failed: 'Failed to create room', onDone: onOpen },
  );
  // The request last acted on, compared by identity. The rooms change when they are reloaded, and
  // without this the effect would then open the asked room again over whatever the user has chosen
  // since. A new object counts as a new request, even for the same userId.
  const answered = useRef<OpenDirectWith>(undefined);
  useEffect(() => {
    // An undefined list means not loaded yet, so it can't tell whether a room exists. An empty
    // list is an answer and leads to a new room.
    if (!asked?.userId || !rooms || answered.current === asked) return;
    answered.current = asked;
    void run(asked, rooms);
  }, [asked, rooms, run]);
  return error;
}

/** Talks with colleagues: the conversations at the left, the open one beside them. */
export function DirectMessagesView({ user, initialOptions, useChatRoster }: DirectMessagesViewProps) {
  const me = asText(user.id ?? user._id);
  const line = useChatSocket();
  const online = useOnlineUsers(line);
  const { rooms, room, draft, openRoom, markRead, leave } = useRooms(me, line);
  const list = rooms.data;
  const [creating, setCreating] = useState(false);

  const asked = isRecord(initialOptions) ? (initialOptions as MessagesOptions).openDirectWith : undefined;
  const failure = useAskedConversation(asked, list, openRoom);

  const startNew = { label: 'New conversation', onClick: () => setCreating(true) };
  // The room's id as key gives each room its own Conversation, so search text and open dialogs
  // don't carry over. A failed request is told only while no room is open.
  return (
    <div className="msg-view">
      <aside className="msg-side">
        <header className="msg-head">
          <Title order={1} fz="lg">
            Messages
          </Title>
          <ActionIcon
            variant="light"
            color="blue"
            size={36}
            aria-label={startNew.label}
            title={startNew.label}
            onClick={startNew.onClick}
          >
            <IconMessagePlus size={20} />
          </ActionIcon>
        </header>
        <Loaded
          from={rooms}
          failed="The conversations could not be loaded."
          empty={<EmptyState type="messages" size="small" title="No conversations yet" action={startNew} />}
        >
          {shown => (
            <RoomList
              rooms={shown}
              me={me}
              active={room?.id}
              online={online}
              onOpen={id => openRoom({ id })}
              onMarkRead={markRead}
            />
          )}
        </Loaded>
      </aside>
      {room ? (
        <Conversation
          key={room.id}
          room={room}
          rooms={list ?? []}
          me={me}
          line={line}
          online={online}
          draft={draft}
          onChanged={rooms.reload}
          onLeft={leave}
        />
      ) : (
        <div className="msg-none">
          {failure ? (
            <p role="alert">{failure}</p>
          ) : (
            <EmptyState
              type="messages"
              title="No conversation open"
              description="Choose one on the left, or start a new one."
            />
          )}
        </div>
      )}
      {creating && (
        <NewRoomDialog
          me={me}
          rooms={list ?? []}
          onlineOnly={useChatRoster}
          onClose={() => setCreating(false)}
          onCreated={made => {
            setCreating(false);
            // The room itself goes along with its id, whereas a click in the list passes the id
            // alone.
            openRoom({ id: made.id, made });
          }}
        />
      )}
    </div>
  );
}
