import { listen, raise } from './windowEvents';

export type { DataChangedDetail } from './windowEvents';

let writingSource: string | undefined;

/** Tells the screens of this page that records of these collections have changed. */
export function emitDataChanged(collections: string | readonly string[], action?: unknown): void {
  const timestamp = Date.now();
  for (const collection of typeof collections === 'string' ? [collections] : collections) {
    raise('velto:data-changed', { collection, action, timestamp });
  }
}

/** A screen names itself before it writes, and clears the name afterwards, so as not to hear its own echo. */
export function setDataChangeSource(sourceId: string): void {
  writingSource = sourceId;
}

export function clearDataChangeSource(): void {
  writingSource = undefined;
}

export interface DataChangeOptions {
  /** Quiet time after the last event of a burst. */
  debounceMs?: number;
  /** Shortest time between two runs. */
  throttleMs?: number;
  /** Events raised while this is the current writing source are ignored. */
  sourceId?: string;
  /** A change within the throttle time runs at its end instead of being dropped. */
  trailing?: boolean;
}

/** Outlives one subscription, so that a restart with other options does not forget the throttle. */
export interface LastRun {
  at: number;
}

const pageIsHidden = () => typeof document !== 'undefined' && document.visibilityState === 'hidden';

/** Runs `changed` when one of the collections ("*" for all) has changed; returns the end of the subscription. */
export function subscribeToDataChanges(
  collections: readonly string[],
  changed: () => void,
  { debounceMs = 800, throttleMs = 5000, sourceId, trailing = false }: DataChangeOptions = {},
  lastRun: LastRun = { at: 0 },
): () => void {
  const names = new Set(collections.map(name => name.toLowerCase()));
  let deferred = false;
  let debounce: ReturnType<typeof setTimeout> | undefined;
  let tail: ReturnType<typeof setTimeout> | undefined;

  const tryRun = () => {
    // After the clock was set back, the last run may seem to lie ahead.
    const passed = Date.now() - lastRun.at;
    const wait = passed < 0 ? 0 : throttleMs - passed;
    if (wait <= 0) {
      lastRun.at = Date.now();
      deferred = false;
      changed();
    } else if (trailing && tail === undefined) {
      tail = setTimeout(() => {
        tail = undefined;
        if (pageIsHidden()) deferred = true;
        else tryRun();
      }, wait);
    }
  };

  const stopListening = listen('velto:data-changed', detail => {
    if (sourceId !== undefined && sourceId === writingSource) return;
    const heard = [detail?.collection, ...(detail?.collections ?? [])];
    if (!names.has('*') && !heard.some(name => name !== undefined && names.has(name.toLowerCase()))) return;
    if (pageIsHidden()) {
      deferred = true;
      return;
    }
    clearTimeout(debounce);
    debounce = setTimeout(tryRun, debounceMs);
  });

  const onVisibility = () => {
    if (deferred && !pageIsHidden()) tryRun();
  };
  if (typeof document !== 'undefined') document.addEventListener('visibilitychange', onVisibility);

  return () => {
    stopListening();
    if (typeof document !== 'undefined') document.removeEventListener('visibilitychange', onVisibility);
    clearTimeout(debounce);
    clearTimeout(tail);
  };
}
