import type { LocalItemMarkers } from '#core/cache/localCache';

export interface ChatParticipant {
  userId: string;
  /** "admin" marks an administrator of the room. */
  role?: string;
  userSource?: string;
  displayName?: string;
  avatarUrl?: string;
}

export interface ChatMessage extends LocalItemMarkers {
  id: string;
  roomId?: string;
  senderId?: string;
  senderDisplayName?: string;
  senderAvatarSignedUrl?: string;
  /** Plain text or markup; may be empty beside an attachment. */
  content?: string;
  contentType?: string;
  parentMessageId?: string;
  parentMessage?: Pick<
    ChatMessage,
    'senderDisplayName' | 'content' | 'attachmentUrl' | 'attachmentFileName'
  > | null;
  createdAt: string;
  attachmentUrl?: string;
  /** Where the file can be fetched for a while. */
  attachmentSignedUrl?: string;
  attachmentFileName?: string;
  attachmentMimeType?: string;
  attachmentFileSize?: number;
  isDeleted?: boolean;
  /** Its request is under way; neither the server nor this device's queue has it yet. */
  isLeaving?: boolean;
}

export interface ChatRoom {
  id: string;
  /** "direct" for two people; anything else is a group. */
  type?: string;
  name?: string;
  description?: string;
  avatarUrl?: string;
  participants?: ChatParticipant[];
  unreadCount?: number;
  lastMessage?: Pick<ChatMessage, 'createdAt' | 'content' | 'attachmentFileName'> | null;
}

export interface ChatMessagePage {
  messages: ChatMessage[];
  hasMore: boolean;
  nextCursor?: string;
  /** The server's summary of the conversation. */
  aiSummary?: string;
}

export interface ChatParticipantInput {
  userId: string;
  userSource: 'velto' | 'lis' | (string & {});
  displayName?: string;
  avatarUrl?: string;
}
