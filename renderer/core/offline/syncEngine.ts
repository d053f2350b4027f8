import { emitDataChanged } from '#core/events/dataChanged';
import { raise } from '#core/events/windowEvents';
import { path } from '#core/kit/paths';
import { getIsNetworkAvailable, onBecameAvailable } from './availability';
import { db } from './database';
import { getLastSyncedAt, recordLastSyncTime, recordSyncTimestamp, storeLastSyncedAt } from './lastSync';
import { createdId, namedLocalIds, readMappings, temporaryChildOf } from './localIds';
import { takeOverOlderQueue, takeOverOlderRefusals } from './olderQueue';
import { countWaiting } from './pendingCounts';
import { HeldWrites } from './recordOrder';
import { readRefusedWrites } from './refusedWrites';
import { isRefused, SYNC_SOURCES, type SyncQueueRow, type SyncSource } from './store';
import { type SyncClient, SyncPass, type SyncResult } from './syncPass';

export type { SyncRefusedDetail } from '#core/events/windowEvents';
export {
  getLastSyncedAt,
  getLastSyncTime,
  recordLastSyncTime,
  recordSyncTimestamp,
  subscribeLastSyncTime,
} from './lastSync';
export type { SyncClient, SyncRequestOptions, SyncResult } from './syncPass';

/** Shared by every page, so that two of them never replay the queue at once. */
const LOCK = 'velto-offline-sync';
const POLL_MS = 15_000;
const AFTER_ONLINE_MS = 400;
const AFTER_LOAD_MS = 2_000;

const clients = new Map<SyncSource, SyncClient>();
let running = false;
/** Somebody asked for a pass during one, perhaps for a write that this one has not seen. */
let wantedAgain = false;

/** A server's client offers itself when it loads; rows of a source without one stay in the queue. */
export function registerSyncClient(source: SyncSource, client: SyncClient): void {
  if (SYNC_SOURCES.includes(source) && typeof client?.request === 'function') clients.set(source, client);
}

const nothing = (): SyncResult => ({ synced: 0, failed: 0, total: 0 });

async function runPass(force: boolean): Promise<SyncResult> {
  running = true;
  raise('velto:sync-start');
  const pass = new SyncPass(clients, force);
  let complete = false;
  try {
    // Without room for that they stay where they are.
    await takeOverOlderQueue().catch(() => {});
    await takeOverOlderRefusals().catch(() => {});
    await pass.run();
    complete = pass.result.failed === 0;
    await readRefusedWrites();
    if (pass.result.synced > 0) emitDataChanged('*', 'sync');
    if (complete && pass.result.synced > 0) recordLastSyncTime();
    return pass.result;
  } finally {
    running = false;
    // "Last synced" is a promise to the user: a pass that left something behind does not renew it.
    if (complete) storeLastSyncedAt(Date.now());
    const { synced, failed } = pass.result;
    raise('velto:sync-end', { synced, failed, lastSyncedAt: getLastSyncedAt() });
    if (wantedAgain) setTimeout(() => void startPassIfAnythingWaits().catch(() => {}));
    wantedAgain = false;
  }
}

/**
 * Sends what waits in the queue. Does nothing while a pass runs in this page or another, or, without `force`,
 * while the servers are out of reach.
 */
export async function processSyncQueue({ force = false }: { force?: boolean } = {}): Promise<SyncResult> {
  if (running) wantedAgain = true;
  if (running || (!force && !getIsNetworkAvailable())) return nothing();
  const locks = globalThis.navigator?.locks;
  if (!locks) return runPass(force);
  return locks.request(LOCK, { mode: 'exclusive', ifAvailable: true }, lock =>
    lock && !running ? runPass(force) : nothing(),
  );
}

const startPass = (force: boolean) => void processSyncQueue({ force }).catch(() => {});

type NewWrite = Omit<Parameters<HeldWrites['blocks']>[0], 'userId'> & { userId: string | null };

/**
 * Whether a new write has to go behind queued ones: sent now, it would be overwritten when the older writes
 * to its record follow, or name a record that no server knows yet. Such a write belongs into the queue.
 */
export async function hasWritesAhead(write: NewWrite): Promise<boolean> {
  try {
    if ((await db.syncQueue.count()) === 0) return false;
    const [all, mappings] = await Promise.all([db.syncQueue.toArray(), db.idMappings.toArray()]);
    const rows = all.filter(row => !isRefused(row));
    const waiting = new HeldWrites(readMappings(mappings).ids);
    for (const row of rows) waiting.add(row);
    const named = namedLocalIds(write);
    const isAwaited = (row: SyncQueueRow) =>
      [createdId(row), temporaryChildOf(row.data)].some(id => id !== null && named.has(id));
    return waiting.blocks(write) || rows.some(isAwaited);
  } catch {
    // A store that cannot be read holds nothing that could still be sent.
    return false;
  }
}

/** The health-record client's verbs, which the server's own sync endpoints are called with. */
export interface SyncServerClient {
  get: (path: string, query?: Record<string, unknown>, options?: Record<string, unknown>) => Promise<unknown>;
  post: (path: string, body?: unknown, options?: Record<string, unknown>) => Promise<unknown>;
}

let server: SyncServerClient | undefined;

/** The health-record client hands its verbs over when it loads, since it stands on this engine itself. */
export function setSyncServerClient(client: SyncServerClient): void {
  server = client;
}

function verbs(): SyncServerClient {
  if (!server) throw new Error('The health-record client has not been loaded');
  return server;
}

type Query = Record<string, unknown>;
const ONLINE_ONLY = { noOffline: true };

export const offlineSyncService = {
  processSyncQueue,
  registerSyncClient,
  getLastSyncedAt,
  recordSyncTimestamp,
  isSyncing: (): boolean => running,

  getStatus: (query?: Query, options?: Query) => verbs().get('/offline-sync/status', query, options),
  pull: (query: Query = {}) => verbs().get('/offline-sync/pull', query),
  pushToQueue: (item: unknown) => verbs().post('/offline-sync/queue', item, ONLINE_ONLY),
  pushToQueueBulk: (items: readonly unknown[]) =>
    verbs().post('/offline-sync/queue/bulk', { items }, ONLINE_ONLY),
  getConflicts: (query: Query = {}) => verbs().get('/offline-sync/conflicts', query),
  getFacilityConflicts: (query: Query = {}) => verbs().get('/offline-sync/conflicts/facility', query),
  getConflictStats: () => verbs().get('/offline-sync/conflicts/stats'),
  getConflictById: (id: string) => verbs().get(path`/offline-sync/conflicts/${id}`),
  resolveConflict: (id: string, body: unknown) =>
    verbs().post(path`/offline-sync/conflicts/${id}/resolve`, body, ONLINE_ONLY),
  getSchemas: () => verbs().get('/offline-sync/schemas', {}, ONLINE_ONLY),
};

async function startPassIfAnythingWaits(): Promise<void> {
  if (running || !getIsNetworkAvailable()) return;
  if ((await countWaiting()) > 0) startPass(false);
}

if (typeof window !== 'undefined') {
  onBecameAvailable(() => startPass(true));
  window.addEventListener('online', () => setTimeout(() => startPass(true), AFTER_ONLINE_MS));
  window.addEventListener('focus', () => startPass(false));
  setInterval(() => void startPassIfAnythingWaits().catch(() => {}), POLL_MS);
  setTimeout(() => startPass(false), AFTER_LOAD_MS);
}
