import { db, REFUSED, SYNC_SOURCES, type SyncSource, syncSourceOf } from './store';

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

async function countAll(): Promise<typeof counts> {
  const [all, lis, surveillance, refused] = await Promise.all([
    db.syncQueue.count(),
    db.syncQueue.where('source').equals('lis').count(),
    db.syncQueue.where('source').equals('surveillance').count(),
    db.syncQueue.where('retries').equals(REFUSED).toArray(),
  ]);
  // Rows of the first schema name no server; they are the health records'.
  const found = { ehr: all - lis - surveillance, lis, surveillance };
  for (const { source } of refused) found[syncSourceOf(source)] -= 1;
  return found;
}

/** How many writes wait to be sent: to one server, or to all. What was refused waits for its author alone. */
export async function countWaiting(source?: unknown): Promise<number> {
  const found = await countAll();
  return source ? found[syncSourceOf(source)] : found.ehr + found.lis + found.surveillance;
}

/** Recounts from the queue, which other pages change too; when it cannot be read, the counts stay. */
export async function reseed(): Promise<void> {
  // Counts of a moment ago are closer to the truth than zeros.
  counts = await countAll().catch(() => counts);
}

if (typeof indexedDB !== 'undefined') void reseed();
