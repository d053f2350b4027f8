import { localCache } from '#core/cache/localCache';
import type { Origin } from './origin';

const LATE_LIST_MS = 5_000;

/** Forgets the copy of a record that its server no longer has, though a list asked for before may still bring it. */
export function forgetRecord(collection: string, id: string, inCopies: Origin['inCopies']): void {
  inCopies(() => localCache.deleteItem(collection, id));
  // Remembered for longer, the deletion would hide a record that comes back.
  setTimeout(() => inCopies(() => localCache.untrackDeletion(collection, id)), LATE_LIST_MS);
}
