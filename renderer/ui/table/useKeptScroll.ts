import { type RefObject, useLayoutEffect } from 'react';
import { mainPart, scrollBack, scrolledTo } from '../data/scrolled';
import { keep, keptValue } from '../data/useKept';

interface Place {
  /** Of the list's own scrolling part, and of the page around it. */
  list: number;
  page: number;
}

/** A list that is opened again stands where it was left. */
export function useKeptScroll(name: string | undefined, list: RefObject<HTMLElement | null>): void {
  useLayoutEffect(() => {
    if (name === undefined) return;
    const key = `${name} scroll`;
    const kept = keptValue<Place>(key);
    const [own, around] = [list.current, mainPart()];
    if (kept) {
      scrollBack(own, kept.list);
      scrollBack(around, kept.page);
    }
    return () => keep(key, { list: scrolledTo(own), page: scrolledTo(around) });
  }, [name, list]);
}
