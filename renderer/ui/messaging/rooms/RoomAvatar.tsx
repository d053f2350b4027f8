/*
 * Draws a conversation's avatar with the name and picture that `roomRules` finds for `me`, and
 * marks it when the other person is online.
 */
import { useStoredPicture } from '../../documents/viewer/useStoredPicture';
import { PersonAvatar } from '../../people/PersonAvatar';
import type { ChatRoom } from '../services/chatTypes';
import { roomName, roomPicture } from './roomRules';

interface RoomAvatarProps {
  room: ChatRoom;
  me: string;
  /** The other person is there now. */
  online?: boolean;
}

export function RoomAvatar({ room, me, online = false }: RoomAvatarProps) {
  const { address } = useStoredPicture(roomPicture(room, me));
  // False becomes undefined to leave the attribute out; React would write `data-online="false"`.
  return (
    <span className="msg-avatar" data-online={online || undefined}>
      <PersonAvatar name={roomName(room, me)} picture={address} size={36} />
    </span>
  );
}
