import { useEffect, useRef, useState } from 'react';
import type { Socket } from 'socket.io-client';
import { acquireChatSocket, releaseChatSocket } from './services/chatSocket';

export interface ChatLine {
  /** The page's live connection; none while nobody is signed in. */
  socket?: Socket;
  /** It works now. Otherwise everything goes by single requests. */
  connected: boolean;
}

/** Holds the page's live connection for as long as the component is on screen. */
export function useChatSocket(): ChatLine {
  const [line, setLine] = useState<ChatLine>({ connected: false });
  useEffect(() => {
    const socket = acquireChatSocket();
    if (!socket) return;
    const note = () => setLine({ socket, connected: socket.connected });
    note();
    socket.on('connect', note);
    socket.on('disconnect', note);
    return () => {
      socket.off('connect', note);
      socket.off('disconnect', note);
      releaseChatSocket();
      setLine({ connected: false });
    };
  }, []);
  return line;
}

type Listeners = Record<string, (payload: never) => void>;

/** Listens to live events for as long as the component is on screen; always calls the newest listeners. */
export function useSocketEvents(socket: Socket | undefined, listeners: Listeners): void {
  const latest = useRef(listeners);
  useEffect(() => {
    latest.current = listeners;
  });
  useEffect(() => {
    if (!socket) return;
    const heard = Object.keys(latest.current).map(event => {
      const listener = (payload: unknown) => latest.current[event]?.(payload as never);
      socket.on(event, listener);
      return () => socket.off(event, listener);
    });
    return () => {
      for (const stop of heard) stop();
    };
  }, [socket]);
}
