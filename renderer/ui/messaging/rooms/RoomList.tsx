/*
 * Draws the conversations as a list and keeps no state of its own. The rooms, the open room's id
 * and the ids of people online come in as props, and a click goes back out with the room's id,
 * through `onOpen` for the row or `onMarkRead` for its button. Rows stand in the order given, so
 * sorting is left to the caller.
 */
import { UnstyledButton, VisuallyHidden } from '@mantine/core';
import { badgeText } from '../../shell/badges';
import { dayLabel } from '../conversation/conversationRules';
import { plainTextOf } from '../messageText';
import type { ChatRoom } from '../services/chatTypes';
import { RoomAvatar } from './RoomAvatar';
import { partnerIn, roomName } from './roomRules';

interface RoomListProps {
  rooms: readonly ChatRoom[];
  me: string;
  active?: string;
  /**
   * User ids, not room ids: a direct room's partner is looked up here.
   */
  online: ReadonlySet<string>;
  onOpen: (roomId: string) => void;
  onMarkRead: (roomId: string) => void;
}

/** All conversations of a person; who wrote last stands first. */
export function RoomList({ rooms, me, active, online, onOpen, onMarkRead }: RoomListProps) {
  return (
    <ul className="msg-rooms" aria-label="Conversations">
      {rooms.map(room => {
        // The partner's name comes before the room's own, so the same direct room reads
        // differently for each of its two people.
        const name = roomName(room, me);
        // An empty text hides both the count and the Mark Read button.
        const unread = badgeText(room.unreadCount);
        const last = room.lastMessage;
        // Undefined for a group, so the avatar then gets undefined for `online`, not the false of
        // a partner who is away.
        const partner = partnerIn(room, me);
        return (
          <li key={room.id} className="msg-row" data-active={room.id === active || undefined}>
            <UnstyledButton
              className="msg-row-open"
              aria-current={room.id === active || undefined}
              onClick={() => onOpen(room.id)}
            >
              <RoomAvatar room={room} me={me} online={partner && online.has(partner.userId)} />
              <span className="msg-row-text">
                <span className="msg-row-line">
                  <strong>{name}</strong>
                  <small>{last ? dayLabel(last.createdAt) : 'No messages'}</small>
                </span>
                <span className="msg-row-line">
                  <span>{last && (plainTextOf(last.content) || last.attachmentFileName)}</span>
                  {unread && (
                    <span className="msg-unread">
                      {unread}
                      <VisuallyHidden> unread</VisuallyHidden>
                    </span>
                  )}
                </span>
              </span>
            </UnstyledButton>
            {unread && (
              <UnstyledButton
                className="msg-mark"
                aria-label={`Mark Read: ${name}`}
                onClick={() => onMarkRead(room.id)}
              >
                Mark Read
              </UnstyledButton>
            )}
          </li>
        );
      })}
    </ul>
  );
}
