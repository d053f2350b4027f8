import { useLayoutEffect } from 'react';
import { mainPart, scrollBack, scrolledTo } from './scrolled';

/** What opens in the place of a list begins at its top, and the list is found again where it was left. */
export function useOwnTop(isOpen: boolean): void {
  useLayoutEffect(() => {
    if (!isOpen) return;
    const page = mainPart();
    const left = scrolledTo(page);
    scrollBack(page, 0);
    return () => scrollBack(page, left);
  }, [isOpen]);
}
