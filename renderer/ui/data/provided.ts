import { useSyncExternalStore } from 'react';

export interface Provided<T> {
  provide: (part: T) => void;
  useProvided: () => T | undefined;
  getProvided: () => T | undefined;
}

/** A part that one area brings in its `background.ts` and that others show, whichever of them is there first. */
export function provided<T>(): Provided<T> {
  let part: T | undefined;
  const watching = new Set<() => void>();
  const watch = (tell: () => void) => {
    watching.add(tell);
    return () => void watching.delete(tell);
  };
  return {
    provide(given) {
      part = given;
      for (const tell of [...watching]) tell();
    },
    useProvided: () => useSyncExternalStore(watch, () => part),
    getProvided: () => part,
  };
}
