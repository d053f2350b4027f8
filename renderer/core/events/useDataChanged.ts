import { useEffect, useRef } from 'react';
import { type DataChangeOptions, subscribeToDataChanges } from './dataChanged';

/**
 * Runs the callback when one of the collections has changed ("*": any), at most once per throttle time and
 * never while the page is hidden. Screens that must show the last of several quick changes set `trailing`.
 */
export function useDataChanged(
  collections: readonly string[],
  callback: () => void,
  { debounceMs, throttleMs, sourceId, trailing }: DataChangeOptions = {},
): void {
  const latest = useRef(callback);
  const lastRun = useRef({ at: 0 });
  useEffect(() => {
    latest.current = callback;
  });

  const names = collections.join(',');
  useEffect(
    () =>
      subscribeToDataChanges(
        names.split(','),
        () => latest.current(),
        { debounceMs, throttleMs, sourceId, trailing },
        lastRun.current,
      ),
    [names, debounceMs, throttleMs, sourceId, trailing],
  );
}
