import { localCache } from '#core/cache/localCache';
import type { SyncRefusedDetail } from '#core/events/windowEvents';
import { db, withRoom } from './database';
import { reseed } from './pendingCounts';
import { sealSecrets } from './secretFields';
import { REFUSED, type SyncOperation, syncSourceOf } from './store';

/**
 * Moves what an older version of the application has left in the key-value storage into the queue, where it is
 * sent. The keys stay, so that a page closed in between moves a write twice without any harm.
 */
async function takeOverOlderQueue(): Promise<void> {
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

const OLDER_REFUSALS = 'velto_refused_writes';

interface OlderRefusal extends SyncRefusedDetail {
  id: string;
  userId: string | null;
}

/** An earlier version kept refused writes, without their facility, beside the queue. */
async function takeOverOlderRefusals(): Promise<void> {
  const text = localStorage.getItem(OLDER_REFUSALS);
  if (text === null) return;
  const found: unknown = JSON.parse(text);
  const rows = (Array.isArray(found) ? (found as OlderRefusal[]) : []).map(write => ({
    timestamp: write.queuedAt,
    endpoint: write.endpoint,
    method: write.method,
    data: write.data,
    idempotencyKey: write.id,
    collection: write.collection,
    operation: write.operation as SyncOperation,
    itemId: write.operation === 'create' ? `local_${write.id}` : null,
    facilityId: null,
    source: syncSourceOf(undefined),
    userId: write.userId,
    retries: REFUSED,
    refusal: { at: write.queuedAt, status: write.status, message: write.message },
  }));
  await withRoom(() => db.syncQueue.bulkAdd(rows));
  localStorage.removeItem(OLDER_REFUSALS);
}

/** What has no room in the queue stays where it is. */
export async function takeOverOlderWrites(): Promise<void> {
  await takeOverOlderQueue().catch(() => {});
  await takeOverOlderRefusals().catch(() => {});
}
