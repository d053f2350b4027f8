import { type RefObject, useLayoutEffect } from 'react';
import { keep, keptValue } from '../data/useKept';

interface Place {
  /** Of the list's own scrolling part, and of the page around it. */
  list: number;
  page: number;
}

const page = () => document.querySelector('[data-shell-main]');

/** A list that is opened again stands where it was left. */
export function useKeptScroll(name: string | undefined, list: RefObject<HTMLElement | null>): void {
  useLayoutEffect(() => {
    if (name === undefined) return;
    const key = `${name} scroll`;
    const place = keptValue<Place>(key);
    const [own, around] = [list.current, page()];
    if (place && own) own.scrollTop = place.list;
    if (place && around) around.scrollTop = place.page;
    return () => keep(key, { list: own?.scrollTop ?? 0, page: around?.scrollTop ?? 0 });
  }, [name, list]);
}
