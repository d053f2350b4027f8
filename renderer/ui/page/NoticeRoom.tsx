import { type ReactNode, useEffect, useLayoutEffect, useRef } from 'react';
import { followRows } from '../data/onRows';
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
  useEffect(
    () =>
      followRows(rows => {
        const room = place.current;
        if (!room) return;
        // Not of a list that stands before it or in it.
        const isAbove = rows && room.compareDocumentPosition(rows) === Node.DOCUMENT_POSITION_FOLLOWING;
        if (room.toggleAttribute('data-still', isAbove === true))
          room.style.height ||= `${room.offsetHeight}px`;
        else room.style.height = '';
      }),
    [],
  );
  return (
    <div ref={place} className="ui-notice-room" data-awaited={awaited || undefined}>
      {children}
    </div>
  );
}
