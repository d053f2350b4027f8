import { raise } from '#core/events/windowEvents';

/** Holds the decimal digits of an epoch time in milliseconds, nothing else. */
const LAST_SYNC_KEY = 'velto_last_synced_at';

type Subscriber = (lastSyncedAt: number) => void;
const subscribers = new Set<Subscriber>();

/** The stored time, which every page of this device moves; null when nothing was ever synced. */
export function getLastSyncedAt(): number | null {
  try {
    const time = Number.parseInt(localStorage.getItem(LAST_SYNC_KEY) ?? '', 10);
    return Number.isFinite(time) ? time : null;
  } catch {
    return null;
  }
}

let lastSyncTime = getLastSyncedAt();

export function storeLastSyncedAt(time: number): void {
  try {
    localStorage.setItem(LAST_SYNC_KEY, String(Math.trunc(time)));
  } catch {
    // A storage that is full shows an older time; nothing depends on it.
  }
}

/** Stores a time at which everything was in step, and tells the displays of this page. */
export function recordSyncTimestamp(time: number = Date.now()): void {
  storeLastSyncedAt(time);
  raise('velto:sync-timestamp-updated', { lastSyncedAt: time });
}

/** When writes of this page last reached a server, as far as this page knows. */
export function getLastSyncTime(): number | null {
  return lastSyncTime;
}

export function recordLastSyncTime(time: number = Date.now()): void {
  lastSyncTime = time;
  storeLastSyncedAt(time);
  for (const subscriber of [...subscribers]) {
    try {
      subscriber(time);
    } catch {
      // The next display still wants to know.
    }
  }
}

export function subscribeLastSyncTime(subscriber: Subscriber): () => void {
  subscribers.add(subscriber);
  return () => subscribers.delete(subscriber);
}
