import { localCache } from '#core/cache/localCache';
import { db } from '#core/offline/database';
import { getPendingCount, reseed, syncSourceOf } from '#core/offline/pendingCounts';
import { getSessionOwner } from './sessionUser';

/** This user's writes that still wait for the health-record server; another user's wait for that user. */
function ownRows() {
  const owner = getSessionOwner();
  return db.syncQueue.filter(
    ({ source, userId }) => syncSourceOf(source) === 'ehr' && (!userId || !owner || userId === owner),
  );
}

/** Counts in the queue itself: the counters of a page know nothing of what other pages have queued or sent. */
export async function countUnsentWrites(): Promise<number> {
  const queued = await ownRows()
    .count()
    .catch(() => getPendingCount('ehr'));
  return queued + localCache.getPendingSyncCount();
}

/** Deletes them for good, because the user has chosen so. */
export async function discardUnsentWrites(): Promise<void> {
  localCache.clearSyncQueue();
  try {
    await ownRows().delete();
    await reseed();
  } catch {
    // What could not be deleted stays queued and counted.
  }
}
