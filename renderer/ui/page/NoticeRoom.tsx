import { type ReactNode, useLayoutEffect, useRef } from 'react';
import { keepRoom } from './cardRooms';
import './page.css';

interface NoticeRoomProps {
  name: string;
  /** Nobody knows yet whether there is something to tell. */
  awaited: boolean;
  children: ReactNode;
}

/** Above a page, for what only sometimes has something to tell: until it is known, it takes as much room as last time. */
export function NoticeRoom({ name, awaited, children }: NoticeRoomProps) {
  const place = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => (place.current ? keepRoom(place.current, name) : undefined), [name]);
  return (
    <div ref={place} className="ui-notice-room" data-awaited={awaited || undefined}>
      {children}
    </div>
  );
}
