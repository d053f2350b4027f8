import { localCache } from '#core/cache/localCache';
import { db, withRoom } from './database';
import { reseed } from './pendingCounts';
import { sealSecrets } from './secretFields';
import { type SyncOperation, syncSourceOf } from './store';

/**
 * Moves what an older version of the application has left in the key-value storage into the queue, where it is
 * sent. The keys stay, so that a page closed in between moves a write twice without any harm.
 */
export async function takeOverOlderQueue(): Promise<void> {
  for (const entry of localCache.getSyncQueue()) {
    const { endpoint, method, collection, itemId, facilityId, source } = entry;
    const row = {
      endpoint,
      method,
      collection,
      itemId,
      facilityId,
      operation: entry.operation as SyncOperation,
      data: await sealSecrets(entry.data),
      source: syncSourceOf(source),
      idempotencyKey: entry.idempotencyKey || entry.id,
      timestamp: Date.parse(entry.timestamp) || Date.now(),
      retries: 0,
    };
    await withRoom(() => db.syncQueue.add(row));
    localCache.removeFromSyncQueue(entry.id);
    await reseed();
  }
}
