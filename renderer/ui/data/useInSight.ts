import { useEffect, useRef } from 'react';
import './data.css';

/**
 * Brings an element into view when it appears or says something new; the person may have scrolled away. With the
 * class `ui-in-sight` it stays clear of what lies over the page.
 */
export function useInSight<Shown extends HTMLElement>(says: unknown, wanted = true) {
  const element = useRef<Shown>(null);
  useEffect(() => {
    if (says && wanted) element.current?.scrollIntoView({ block: 'nearest' });
  }, [says, wanted]);
  return element;
}
