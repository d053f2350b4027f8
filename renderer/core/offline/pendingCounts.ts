import { db, SYNC_SOURCES, type SyncSource, syncSourceOf } from './store';

export { SYNC_SOURCES, type SyncSource, syncSourceOf } from './store';

/** How many queued writes wait for each server, as far as this page knows. */
let counts: Record<SyncSource, number> = { ehr: 0, lis: 0, surveillance: 0 };

export function incrementPendingCount(source: unknown): void {
  counts[syncSourceOf(source)] += 1;
}

export function decrementPendingCount(source: unknown): void {
  const known = syncSourceOf(source);
  counts[known] = Math.max(0, counts[known] - 1);
}

export function getPendingCount(source: unknown): number {
  return counts[syncSourceOf(source)];
}

export const isAnythingPending = (): boolean => SYNC_SOURCES.some(source => counts[source] > 0);

/** Recounts from the queue, which other pages change too; when it cannot be read, the counts stay. */
export async function reseed(): Promise<void> {
  try {
    const fresh: Record<SyncSource, number> = { ehr: 0, lis: 0, surveillance: 0 };
    await db.syncQueue.each(row => {
      fresh[syncSourceOf(row.source)] += 1;
    });
    counts = fresh;
  } catch {
    // Counts of a moment ago are closer to the truth than zeros.
  }
}

if (typeof indexedDB !== 'undefined') void reseed();
