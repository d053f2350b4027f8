import { useEffect, useRef } from 'react';

/** Brings an element into view when it appears or says something new; the person may have scrolled away. */
export function useInSight<Shown extends HTMLElement>(says: unknown, wanted = true) {
  const element = useRef<Shown>(null);
  useEffect(() => {
    if (says && wanted) element.current?.scrollIntoView({ block: 'nearest' });
  }, [says, wanted]);
  return element;
}
