import { localCache } from '#core/cache/localCache';
import { countUnsentFiles, discardUnsentFiles } from '#core/files/waitingFiles';
import { db, discardQueuedWrites, type SyncQueueRow } from '#core/offline/database';
import { countOtherWork, discardOtherWork } from '#core/offline/otherWork';
import { getPendingCount, syncSourceOf } from '#core/offline/pendingCounts';
import { getSessionOwner } from './sessionUser';

/** This user's writes that still wait for the health-record server; another user's wait for that user. */
function isOwn({ source, userId }: SyncQueueRow): boolean {
  const owner = getSessionOwner();
  return syncSourceOf(source) === 'ehr' && (!userId || !owner || userId === owner);
}

/** Counts in the queue itself: the counters of a page know nothing of what other pages have queued or sent. */
export async function countUnsentWrites(): Promise<number> {
  const queued = await db.syncQueue
    .filter(isOwn)
    .count()
    .catch(() => getPendingCount('ehr'));
  return queued + (await countUnsentFiles()) + countOtherWork() + localCache.getPendingSyncCount();
}

/** Deletes them for good, because the user has chosen so. */
export async function discardUnsentWrites(): Promise<void> {
  localCache.clearSyncQueue();
  await discardUnsentFiles();
  await discardOtherWork();
  // What could not be deleted stays queued and counted.
  await discardQueuedWrites(isOwn).catch(() => {});
}
