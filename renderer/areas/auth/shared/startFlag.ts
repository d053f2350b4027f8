import { useEffect, useRef } from 'react';

/** Whether another page has left this wish for the next start of a page; it counts once. */
function takeFlag(key: string): boolean {
  try {
    const isSet = localStorage.getItem(key) === 'true';
    if (isSet) localStorage.removeItem(key);
    return isSet;
  } catch {
    return false;
  }
}

/** Starts the set-up that a page was opened for, once it is known that nobody is signed in there. */
export function useRequestedSetup(
  key: string,
  { restoring, user }: { restoring: boolean; user: unknown },
  start: () => void,
): void {
  const checked = useRef(false);
  useEffect(() => {
    if (restoring || checked.current) return;
    checked.current = true;
    if (!user && takeFlag(key)) start();
  });
}
