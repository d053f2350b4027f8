import { useEffect, useRef } from 'react';
import './data.css';

/**
 * First in what somebody opens in the middle of a page: it may begin above what is in sight, or end below, and is seen from its
 * top on.
 */
export function FromItsTop() {
  const top = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // All of it if there is room, its beginning in any case.
    top.current?.parentElement?.scrollIntoView({ block: 'nearest' });
    top.current?.scrollIntoView({ block: 'nearest' });
  }, []);
  return <div ref={top} className="ui-in-sight" />;
}
