import { useEffect, useRef } from 'react';
import { Toast } from '../feedback/Toast';
import { isSeen, rowsPointedAt } from './lieOverRows';
import { READING_TIME } from './tellDone';
import './data.css';

/**
 * Brings an element into view when it appears or says something new; the person may have scrolled away. With the
 * class `ui-in-sight` it stays clear of what lies over the page. Whoever points at rows reads `failure` where they are: to scroll
 * would bring another row under their pointer.
 */
export function useInSight<Shown extends HTMLElement>(says: unknown, wanted = true, failure = '') {
  const element = useRef<Shown>(null);
  useEffect(() => {
    const shown = element.current;
    if (!says || !wanted || !shown) return;
    if (!failure || !rowsPointedAt(shown)) shown.scrollIntoView({ block: 'nearest' });
    else if (!isSeen(shown)) Toast.error(failure, READING_TIME);
  }, [says, wanted, failure]);
  return element;
}
