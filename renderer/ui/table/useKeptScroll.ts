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
    const kept = keptValue<Place>(key);
    const [own, around] = [list.current, page()];
    if (kept && own) own.scrollTop = kept.list;
    if (kept && around) around.scrollTop = kept.page;
    // Asked only when it is left, the browser would lay out the whole page once more before the next one shows.
    const place = { list: kept?.list ?? own?.scrollTop ?? 0, page: kept?.page ?? around?.scrollTop ?? 0 };
    const follow = ({ target }: Event) => {
      if (target === own && own) place.list = own.scrollTop;
      if (target === around && around) place.page = around.scrollTop;
    };
    for (const each of [own, around]) each?.addEventListener('scroll', follow);
    return () => {
      for (const each of [own, around]) each?.removeEventListener('scroll', follow);
      keep(key, place);
    };
  }, [name, list]);
}
