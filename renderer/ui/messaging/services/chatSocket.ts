import { io, type Socket } from 'socket.io-client';
import { API_BASE_URL, getAuthToken } from '#core/http/request';
import { NetworkAvailabilityMonitor } from '#core/offline/availability';

export const CHAT_SOCKET_EVENTS = {
  heartbeat: 'chat:heartbeat',
  joinRoom: 'chat:join-room',
  read: 'chat:read',
  delete: 'chat:delete',
  typing: 'chat:typing',
  typingStop: 'chat:typing:stop',
  connected: 'chat:connected',
  joinedRoom: 'chat:joined-room',
  error: 'chat:error',
  newMessage: 'chat:new-message',
  messageEdited: 'chat:message-edited',
  messageDeleted: 'chat:message-deleted',
  readReceipt: 'chat:read-receipt',
  participantRemoved: 'chat:participant-removed',
  online: 'presence:online',
  offline: 'presence:offline',
} as const;

/** Any screen may take over the page's unread total with it. */
export const CHAT_UNREAD_EVENT = 'velto:chat-unread';

const HEARTBEAT_MS = 45_000;
const LINGER_MS = 10_000;

let socket: Socket | undefined;
let openedWith: string | undefined;
let holders = 0;
let closing: ReturnType<typeof setTimeout> | undefined;
let heartbeat: ReturnType<typeof setInterval> | undefined;

/** The live channel stands beside the REST interface of the same server. */
export const chatAddress = (apiBase: string): string => `${apiBase.replace(/\/api(\/v1)?\/?$/, '')}/chat`;

function stopHeartbeat(): void {
  clearInterval(heartbeat);
  heartbeat = undefined;
}

function tearDown(): void {
  stopHeartbeat();
  socket?.disconnect();
  socket = undefined;
  openedWith = undefined;
}

function open(): Socket {
  const made = io(chatAddress(API_BASE_URL), {
    // Read anew for each attempt: the token may have been renewed since.
    auth: send => send({ token: getAuthToken() }),
    transports: ['websocket', 'polling'],
    reconnectionDelay: 1_000,
    reconnectionAttempts: 5,
  });
  made.on('connect', () => {
    stopHeartbeat();
    heartbeat = setInterval(() => made.emit(CHAT_SOCKET_EVENTS.heartbeat), HEARTBEAT_MS);
  });
  made.on('disconnect', stopHeartbeat);
  return made;
}

/**
 * Starts a connection anew that has used up its attempts; otherwise a page would stay without one for good.
 * Whoever has just heard from the server calls it.
 */
export function reviveChatSocket(): void {
  if (socket && !socket.connected) socket.connect();
}

/** The page's one live connection; nothing while nobody is signed in. Each one taken is released once. */
export function acquireChatSocket(): Socket | undefined {
  const token = getAuthToken();
  if (!token) return undefined;
  clearTimeout(closing);
  closing = undefined;
  if (socket && openedWith !== token) tearDown();
  if (socket) reviveChatSocket();
  socket ??= open();
  openedWith = token;
  holders += 1;
  return socket;
}

/** Screens come and go: the connection outlives a short time without any. */
export function releaseChatSocket(): void {
  holders = Math.max(0, holders - 1);
  if (holders > 0 || !socket || closing !== undefined) return;
  closing = setTimeout(() => {
    closing = undefined;
    if (holders === 0) tearDown();
  }, LINGER_MS);
}

NetworkAvailabilityMonitor.onBecameAvailable(reviveChatSocket);
