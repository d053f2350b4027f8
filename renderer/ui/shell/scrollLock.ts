import { useEffect } from 'react';

let locks = 0;

/** Keeps the page behind a pop-up from scrolling; nested pop-ups lock once and unlock with the last. */
export function useAdminScrollLock(active = true): void {
  useEffect(() => {
    if (!active) return;
    const area = document.querySelector<HTMLElement>('[data-shell-main]') ?? document.body;
    locks += 1;
    if (locks === 1) area.style.overflow = 'hidden';
    return () => {
      locks = Math.max(0, locks - 1);
      if (locks === 0) area.style.overflow = '';
    };
  }, [active]);
}
