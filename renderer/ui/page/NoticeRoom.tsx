import { type ReactNode, useEffect, useLayoutEffect, useRef } from 'react';
import { followRows } from '../data/onRows';
import { afterPatience } from '../data/patience';
import { keepRoom } from './cardRooms';
import './page.css';

interface NoticeRoomProps {
  name: string;
  /** Nobody knows yet whether there is something to tell. */
  awaited: boolean;
  children: ReactNode;
}

/**
 * Above a page, for what only sometimes has something to tell: until it is known, it takes as much room as last time. What
 * comes while somebody works in a list below lies over the head of the page, and pushes no row away from under the pointer.
 */
export function NoticeRoom({ name, awaited, children }: NoticeRoomProps) {
  const place = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => (place.current ? keepRoom(place.current, name) : undefined), [name]);
  useEffect(() => {
    const room = place.current;
    if (!room) return;
    const tellIfOver = () => room.toggleAttribute('data-over', room.scrollHeight > room.clientHeight + 1);
    const changes = new MutationObserver(tellIfOver);
    const end = followRows(rows => {
      // Not of a list that stands before it or in it.
      if (rows && room.compareDocumentPosition(rows) === Node.DOCUMENT_POSITION_FOLLOWING) {
        room.style.height ||= `${room.getBoundingClientRect().height}px`;
        changes.observe(room, { childList: true, characterData: true, subtree: true });
      } else {
        changes.disconnect();
        room.style.height = '';
        room.removeAttribute('data-over');
      }
    });
    return () => {
      end();
      changes.disconnect();
    };
  }, []);
  useEffect(() => {
    if (awaited) return afterPatience(() => place.current?.removeAttribute('data-first'));
  }, [awaited]);
  return (
    <div ref={place} className="ui-notice-room" data-awaited={awaited || undefined}>
      {children}
    </div>
  );
}
