import { localCache } from '#core/cache/localCache';
import { countUnsentFiles, discardUnsentFiles } from '#core/files/waitingFiles';
import { writesSettled } from '#core/http/underWay';
import { db, discardQueuedWrites, isRefused, promptly, type SyncQueueRow } from '#core/offline/database';
import { countOtherWork, discardOtherWork } from '#core/offline/otherWork';
import { getPendingCount, type SyncSource, syncSourceOf } from '#core/offline/pendingCounts';
import { getSessionOwner } from './sessionUser';

/** Thousands of writes take a moment to look through. */
const STORE_PATIENCE_MS = 8_000;

type IsOwn = (row: SyncQueueRow) => boolean;

/**
 * Tells this user's writes that wait for a server, mostly the health records'. Who that is has to be asked before anything is
 * waited for: the session may end in the same moment, and nobody's writes are everybody's.
 */
function ownWrites(source: SyncSource): IsOwn {
  const owner = getSessionOwner();
  return row =>
    owner !== undefined && row.userId === owner && syncSourceOf(row.source) === source && !isRefused(row);
}

/** Counts in the queue itself: the counters of a page know nothing of what other pages have queued or sent. */
export async function countUnsentWrites(source: SyncSource = 'ehr'): Promise<number> {
  const isOwn = ownWrites(source);
  await writesSettled();
  // A store that never answers must not keep anybody signed in.
  const queued = await promptly(db.syncQueue.filter(isOwn).count(), STORE_PATIENCE_MS).catch(() =>
    getPendingCount(source),
  );
  return queued + (await countUnsentFiles()) + countOtherWork() + localCache.getPendingSyncCount();
}

/** Deletes them for good, because the user has chosen so. */
export async function discardUnsentWrites(source: SyncSource = 'ehr'): Promise<void> {
  const isOwn = ownWrites(source);
  localCache.clearSyncQueue();
  await discardUnsentFiles();
  await discardOtherWork();
  // What could not be deleted stays queued and counted.
  await promptly(discardQueuedWrites(isOwn), STORE_PATIENCE_MS).catch(() => {});
}
