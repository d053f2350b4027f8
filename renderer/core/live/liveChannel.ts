import { io, type Socket } from 'socket.io-client';
import { listen } from '#core/events/windowEvents';
import { API_BASE_URL, getAuthToken } from '#core/http/request';
import { type Fields, isRecord } from '#core/kit/answers';
import { NetworkAvailabilityMonitor } from '#core/offline/availability';
import { LiveFollower, type LiveRoom, type LiveStatus, type LiveWishes } from './LiveFollower';

export type { LiveRoom, LiveStatus, LiveWishes } from './LiveFollower';

/** Screens come and go: a connection outlives a short time without any. */
const LINGER_MS = 10_000;

export interface LiveChannel<Event extends string> {
  /** Follows the channel until the returned function is called. */
  follow(wishes: LiveWishes<Event>): () => void;
  status(): LiveStatus;
}

/** The live channels stand beside the REST interface of the same server. */
export const liveAddress = (apiBase: string, namespace: string): string =>
  `${apiBase.replace(/\/api(\/v1)?\/?$/, '')}${namespace}`;

const keyOf = ({ join, of }: LiveRoom) => JSON.stringify([join, of]);

/** Cutting a connection that is still being made leaves an error in the console, so that is waited for. */
function hangUp(socket: Socket): void {
  socket.off();
  if (socket.connected || !socket.active) return void socket.disconnect();
  socket.once('connect', () => socket.disconnect());
  socket.once('connect_error', () => socket.disconnect());
}

/**
 * A namespace on which the server announces changes, with the events that it sends. Made once, where the
 * subsystem's services are: `export const bedNews = liveChannel('/bed-management', ['bed:assigned'])`. All
 * screens of the page share one connection; screens use it through `useLive`.
 */
export function liveChannel<const Event extends string>(
  namespace: string,
  events: readonly Event[],
): LiveChannel<Event> {
  const followers = new Set<LiveFollower<Event>>();
  let socket: Socket | undefined;
  let openedWith: string | null = null;
  let status: LiveStatus = 'disconnected';
  let closing: ReturnType<typeof setTimeout> | undefined;

  const tellAll = (tell: (follower: LiveFollower<Event>) => void) => {
    for (const follower of [...followers]) {
      try {
        tell(follower);
      } catch (error) {
        // One broken screen must not keep the others in the dark.
        console.error(error);
      }
    }
  };
  const turn = (next: LiveStatus) => {
    if (status === next) return;
    const wasDown = status !== 'connected';
    status = next;
    tellAll(follower => {
      follower.turn(next);
      if (next === 'connected' && wasDown) follower.refresh();
    });
  };

  const close = () => {
    clearTimeout(closing);
    closing = undefined;
    if (socket) hangUp(socket);
    socket = undefined;
    status = 'disconnected';
  };
  const open = () => {
    if (!getAuthToken()) return turn('unauthenticated');
    const made = io(liveAddress(API_BASE_URL, namespace), {
      // Read anew for each attempt: the token may have been renewed since.
      auth: send => {
        openedWith = getAuthToken();
        send({ token: openedWith });
      },
      transports: ['websocket', 'polling'],
      forceNew: true,
      reconnectionDelay: 1_000,
      reconnectionDelayMax: 10_000,
    });
    openedWith = getAuthToken();
    made.on('connect', () => {
      const rooms = [...followers].flatMap(({ wishes }) => wishes.rooms ?? []);
      for (const room of new Map(rooms.map(each => [keyOf(each), each])).values())
        made.emit(room.join, room.of);
      turn('connected');
    });
    made.on('connect_error', () => turn('error'));
    made.on('disconnect', () => turn('disconnected'));
    for (const event of events) {
      made.on(event as string, (payload: unknown) => {
        const fields: Fields = isRecord(payload) ? payload : {};
        tellAll(follower => follower.hear(event, fields));
      });
    }
    socket = made;
    turn('connecting');
  };
  const reopen = () => {
    close();
    open();
  };
  /** A refused connection is not tried again by itself, and somebody else may have signed in since. */
  const revive = () => {
    if (!socket?.active || openedWith !== getAuthToken()) reopen();
  };

  const isFollowed = (room: LiveRoom) =>
    [...followers].some(({ wishes }) => wishes.rooms?.some(each => keyOf(each) === keyOf(room)));

  const follow = (wishes: LiveWishes<Event>) => {
    clearTimeout(closing);
    closing = undefined;
    revive();
    if (socket?.connected) {
      for (const room of wishes.rooms ?? []) if (!isFollowed(room)) socket.emit(room.join, room.of);
    }
    const follower = new LiveFollower(wishes, revive);
    followers.add(follower);
    follower.turn(status);
    return () => {
      if (!followers.delete(follower)) return;
      follower.end();
      if (socket?.connected) {
        for (const room of wishes.rooms ?? [])
          if (room.leave && !isFollowed(room)) socket.emit(room.leave, room.of);
      }
      if (followers.size === 0) closing ??= setTimeout(close, LINGER_MS);
    };
  };

  const endSession = () => {
    close();
    turn('unauthenticated');
  };
  listen('velto:session-expired', endSession);
  listen('velto:logout', endSession);
  NetworkAvailabilityMonitor.onBecameAvailable(() => {
    if (followers.size > 0 && !socket?.connected) reopen();
  });

  return { follow, status: () => status };
}
