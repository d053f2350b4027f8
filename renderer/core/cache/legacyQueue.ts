/*
 * Delivers queued writes one after another, oldest first, and settles each by the server's reply.
 * processSyncQueue lets one run at a time into drain, which hands each due entry to send; accept,
 * isDone or noteFailure then decides whether it leaves the queue. Each step reads the queue from
 * storage again, so entries added during a request are not lost. Within a run, a map from local to
 * server identifiers links the entries, so the creation of a record must stand before the writes
 * that mention it.
 */
import { raise } from '#core/events/windowEvents';
import { type ApiError, isDepartmentRefusal, statusOf } from '#core/http/ApiError';
import { bodyWithServerIds, withServerIds } from '#core/offline/localIds';
import { createUuid } from '#core/offline/offlineWrites';
import { type CachedItem, getCollection, idsOf, saveCollection } from './collections';
import { flushPendingWrites, writeKey } from './roomyStorage';
import { currentFacility, isProtected, ownKeys, readKey, readText, scopedKey } from './scopedStorage';
import { untrackDeletion } from './tombstones';

/** A write in the key-value queue that came before the indexed one; nothing new is put into it. */
export interface LegacySyncQueueEntry {
  id: string;
  collection: string;
  /**
   * 'create' and 'delete' get their own handling in accept and isDone; after any other operation
   * the cached record merely loses its local marker.
   */
  operation: string;
  endpoint: string;
  method: string;
  data: unknown;
  itemId: string | null;
  /**
   * The facility that was current when the write was queued. The entry waits while another one is
   * current, and goes out with this one in its header.
   */
  facilityId: string | null;
  idempotencyKey: string | null;
  source: string;
  timestamp: string;
  /**
   * Counts only failures that say something about the write: no answer, or a status in NOT_NOW,
   * leaves it as it is.
   */
  retries: number;
  lastRetryAt?: string;
}

export interface LegacySyncFailure {
  id: string;
  endpoint: string;
  error: string;
  timestamp: string;
}

/**
 * Has to reject when a write is refused, with an error whose status statusOf can find. Whatever it
 * resolves with is taken as acceptance, and the entry leaves the queue.
 */
type LegacyRequest = (
  endpoint: string,
  options: { method: string; headers: Record<string, string>; body?: string },
) => Promise<unknown>;

const MOST_ENTRIES = 1_000;
const MOST_FAILURES = 50;
const MOST_ATTEMPTS = 5;
const LOCK = 'velto-sync-lock';
const EXPIRED = 'Session expired. Please log in again to sync your offline changes.';
/** The server is busy or away: such a failure says nothing about the write. */
const NOT_NOW = [408, 429, 502, 503, 504];

/**
 * Guards this page alone; the lock in processSyncQueue keeps other pages out.
 */
let draining = false;

function readList<T>(name: string): T[] {
  const list = readKey(scopedKey(name));
  return Array.isArray(list) ? list : [];
}

const getSyncQueue = () => readList<LegacySyncQueueEntry>('sync_queue');
const saveQueue = (entries: LegacySyncQueueEntry[]) => writeKey(scopedKey('sync_queue'), entries);
const removeFromSyncQueue = (id: string) => saveQueue(getSyncQueue().filter(entry => entry.id !== id));
const getSyncFailures = () => readList<LegacySyncFailure>('sync_failures');

function addToSyncQueue(
  collection: string,
  operation: string,
  endpoint: string,
  method: string,
  data: unknown = null,
  itemId: string | null = null,
  source = 'ehr',
  idempotencyKey: string | null = null,
): boolean {
  const queue = getSyncQueue();
  const facilityId = currentFacility();
  const entry = { collection, operation, endpoint, method, data, itemId, facilityId, idempotencyKey, source };
  const stamped = { ...entry, id: `sync_${createUuid()}`, timestamp: new Date().toISOString(), retries: 0 };
  // A queue of 1,000 entries first gives up its oldest 100, so it holds 901 afterwards.
  return saveQueue([...queue.slice(queue.length >= MOST_ENTRIES ? 100 : 0), stamped]);
}

function getPendingSyncCount(source?: string): number {
  const queue = getSyncQueue();
  // Entries without a source count as 'ehr', here as in drain.
  return source ? queue.filter(entry => (entry.source || 'ehr') === source).length : queue.length;
}

/** How many cached records show that the server refused them. */
function getFailedSyncCount(): number {
  let count = 0;
  for (const key of ownKeys()) {
    // The text is searched before it is parsed, so lists without a refused record cost no parsing.
    // The keys are those of every facility, not just the current one.
    if (isProtected(key) || !readText(key)?.includes('"_syncFailed":true')) continue;
    const list = readKey(key);
    if (Array.isArray(list)) count += list.filter(item => item?._syncFailed === true).length;
  }
  return count;
}

function logSyncFailure(entry: LegacySyncQueueEntry, error: unknown): void {
  const message = (error as Error | null)?.message || String(error);
  const failure = {
    id: entry.id,
    endpoint: entry.endpoint,
    error: message,
    timestamp: new Date().toISOString(),
  };
  writeKey(scopedKey('sync_failures'), [...getSyncFailures(), failure].slice(-MOST_FAILURES));
}

function mustWait(entry: LegacySyncQueueEntry): boolean {
  const facility = currentFacility();
  if (entry.facilityId && facility && entry.facilityId !== facility) return true;
  // An entry whose failures were all of the "not now" kind still has no retries, so the next run
  // may try it at once.
  if (!entry.retries || !entry.lastRetryAt) return false;
  // The wait doubles with each counted failure: 2 seconds after the first, 16 after the fourth,
  // and never more than 5 minutes.
  return Date.now() - Date.parse(entry.lastRetryAt) < Math.min(1000 * 2 ** entry.retries, 300_000);
}

function confirmItem({ collection, itemId }: LegacySyncQueueEntry, serverId?: string): void {
  const list = getCollection(collection).map((item): CachedItem => {
    if (!itemId || !idsOf(item).includes(itemId)) return item;
    const { _isLocal, ...rest } = item;
    // Both identifier fields change together, so that later look-ups by either one find the record
    // under its server identifier.
    if (serverId) return { ...rest, _id: serverId, id: serverId, _isLocal: false };
    return { ...rest, _updatedAt: new Date().toISOString() };
  });
  saveCollection(collection, list);
}

function send(entry: LegacySyncQueueEntry, request: LegacyRequest, serverIds: Map<string, string>) {
  const endpoint = withServerIds(entry.endpoint, serverIds);
  // Local identifiers are replaced in the body as well as in the address: a note may name its
  // patient in both.
  const body = entry.method !== 'DELETE' && entry.data ? bodyWithServerIds(entry.data, serverIds) : undefined;
  const headers: Record<string, string> = {};
  if (body) headers['Content-Type'] = 'application/json';
  if (entry.facilityId) headers['x-facility-id'] = entry.facilityId;
  if (entry.idempotencyKey) headers['Idempotency-Key'] = entry.idempotencyKey;
  return request(endpoint, {
    method: entry.method,
    headers,
    ...(body ? { body: JSON.stringify(body) } : {}),
  });
}

function accept(entry: LegacySyncQueueEntry, answer: unknown, serverIds: Map<string, string>): void {
  if (entry.operation === 'delete') {
    untrackDeletion(entry.collection, entry.itemId);
  } else {
    const record = answer as CachedItem | undefined;
    const data = record?.data as CachedItem | undefined;
    // The identifier may stand at the top of the answer or inside its `data`.
    const serverId = record?._id || record?.id || data?._id || data?.id;
    const isNew = entry.operation === 'create' && entry.itemId && serverId && serverId !== entry.itemId;
    confirmItem(entry, isNew ? String(serverId) : undefined);
    // Later entries of this run need it: after local_1 became p7, /patients/local_1/notes is sent
    // as /patients/p7/notes.
    if (isNew && entry.itemId) serverIds.set(entry.itemId, String(serverId));
  }
  removeFromSyncQueue(entry.id);
}

/** Whether a failed write is done with all the same: already deleted, or already on the server. */
function isDone(entry: LegacySyncQueueEntry, error: unknown): boolean {
  const status = statusOf(error);
  if (status === 404 && entry.operation === 'delete') {
    untrackDeletion(entry.collection, entry.itemId);
    return true;
  }
  // A conflict on creation means that the record is there already, except when it is a department
  // refusal; that goes on to noteFailure.
  if (status !== 409 || entry.operation !== 'create' || isDepartmentRefusal(error)) return false;
  confirmItem(entry);
  return true;
}

function noteFailure(entry: LegacySyncQueueEntry, error: unknown): void {
  const status = statusOf(error);
  const notNow = status === undefined || NOT_NOW.includes(status);
  const retries = entry.retries + (notNow ? 0 : 1);
  // Without an answer the entry stays however often it is tried. A 500 is given up at the fifth
  // counted attempt, a 422 at the first.
  if (notNow || (status >= 500 && retries < MOST_ATTEMPTS)) {
    const lastRetryAt = new Date().toISOString();
    // The queue is read again instead of reusing an earlier list, since entries may have been
    // added while the request was under way.
    saveQueue(
      getSyncQueue().map(other => (other.id === entry.id ? { ...other, retries, lastRetryAt } : other)),
    );
    return;
  }
  logSyncFailure(entry, error);
  removeFromSyncQueue(entry.id);
}

async function drain(request: LegacyRequest, source?: string) {
  const result = { synced: 0, failed: 0 };
  const serverIds = new Map<string, string>();
  const seen = new Set<string>();
  for (;;) {
    // `seen` lets each entry be tried once per run; without it, an entry that stays in the queue
    // would be found again and the loop would not end.
    const entry = getSyncQueue().find(
      ({ id, source: own }) => !seen.has(id) && (!source || (own || 'ehr') === source),
    );
    if (!entry) return result;
    seen.add(entry.id);
    if (mustWait(entry)) continue;
    try {
      accept(entry, await send(entry, request, serverIds), serverIds);
      result.synced += 1;
    } catch (error) {
      // The entry stays queued without a counted retry, and the run stops, because the writes
      // after it would meet the same expired session.
      if (statusOf(error) === 401) {
        raise('velto:session-expired', { message: EXPIRED });
        return { ...result, failed: result.failed + 1 };
      }
      if (isDone(entry, error)) {
        removeFromSyncQueue(entry.id);
        result.synced += 1;
      } else {
        noteFailure(entry, error as ApiError);
        result.failed += 1;
      }
    }
  }
}

/** Sends what the older queue still holds, in one page at a time. */
async function processSyncQueue(request: LegacyRequest, { source }: { source?: string } = {}) {
  const nothing = { synced: 0, failed: 0 };
  if (draining) return nothing;
  const run = async () => {
    draining = true;
    flushPendingWrites();
    try {
      // The `await` matters: without it `finally` would clear the flag while the drain is still
      // sending.
      return await drain(request, source);
    } finally {
      draining = false;
    }
  };
  const locks = globalThis.navigator?.locks;
  // With `ifAvailable` a page does not queue up for the lock: if another one holds it, the
  // callback gets null and the result is zero for both counts. Browsers without locks rely on the
  // flag alone.
  return locks ? locks.request(LOCK, { ifAvailable: true }, lock => (lock ? run() : nothing)) : run();
}

export const legacyQueue = {
  getSyncQueue,
  addToSyncQueue,
  removeFromSyncQueue,
  clearSyncQueue: () => saveQueue([]),
  getPendingSyncCount,
  getFailedSyncCount,
  processSyncQueue,
  getSyncFailures,
  logSyncFailure,
};
