import type { Socket } from 'socket.io-client';
import { asText, type Fields } from '#core/kit/answers';
import { CHAT_SOCKET_EVENTS } from '../services/chatSocket';

const PATIENCE_MS = 3_000;

/**
 * Says something on the live channel. The channel gives no receipt, and what is said into a dying line is lost:
 * true only once everybody in the room, and so this page too, has heard of it. Fails when the server refuses.
 */
export function sayLive<Heard>(
  socket: Socket,
  event: string,
  payload: object,
  echo: string,
  isEcho: (heard: Heard) => boolean,
): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const end = () => {
      clearTimeout(timer);
      socket.off(echo, hear);
      socket.off('disconnect', lose);
      socket.off(CHAT_SOCKET_EVENTS.error, refuse);
    };
    const hear = (heard: Heard) => {
      if (!isEcho(heard)) return;
      end();
      resolve(true);
    };
    const lose = () => {
      end();
      resolve(false);
    };
    const refuse = ({ message }: Fields) => {
      end();
      reject(new Error(asText(message) || 'Failed to send message.'));
    };
    const timer = setTimeout(lose, PATIENCE_MS);
    socket.on(echo, hear);
    socket.on('disconnect', lose);
    socket.on(CHAT_SOCKET_EVENTS.error, refuse);
    socket.emit(event, payload);
  });
}
