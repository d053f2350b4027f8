import { emitDataChanged } from '#core/events/dataChanged';
import { raise } from '#core/events/windowEvents';
import { path } from '#core/kit/paths';
import { isAnyServerAvailable, onBecameAvailable } from './availability';
import { forgetOldNames } from './database';
import { getLastSyncedAt, recordLastSyncTime, recordSyncTimestamp, storeLastSyncedAt } from './lastSync';
import { takeOverOlderWrites } from './olderQueue';
import { countWaiting } from './pendingCounts';
import { prepareIndex } from './queueIndex';
import { readRefusedWrites } from './refusedWrites';
import { SYNC_SOURCES, type SyncSource } from './store';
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
const running = { small: false, large: false };
/** Somebody asked for a pass during one, perhaps for a write that this one has not seen. */
let wantedAgain = false;
/** One of them pressed "Sync now", which also tries servers that seem to be away. */
let wantsForce = false;

/** A server's client offers itself when it loads; rows of a source without one stay in the queue. */
export function registerSyncClient(source: SyncSource, client: SyncClient): void {
  if (SYNC_SOURCES.includes(source) && typeof client?.request === 'function') clients.set(source, client);
}

const nothing = (): SyncResult => ({ synced: 0, failed: 0, total: 0 });

async function runPass(pass: SyncPass, kind: keyof typeof running): Promise<SyncResult> {
  running[kind] = true;
  raise('velto:sync-start');
  let complete = false;
  try {
    // Without room for that they stay where they are.
    if (kind === 'small') await takeOverOlderWrites();
    await pass.run();
    complete = pass.result.failed === 0 && !pass.leavesOwn;
    await readRefusedWrites();
    if (pass.result.synced > 0) emitDataChanged('*', 'sync');
    if (complete && pass.result.synced > 0) recordLastSyncTime();
    return pass.result;
  } finally {
    running[kind] = false;
    void prepareIndex();
    // "Last synced" is a promise to the user: a pass that left something behind does not renew it.
    if (complete) storeLastSyncedAt(Date.now());
    const { synced, failed } = pass.result;
    raise('velto:sync-end', { synced, failed, lastSyncedAt: getLastSyncedAt() });
    if (pass.isOutdated()) wantedAgain = true;
    if (wantedAgain && kind === 'small') {
      const force = wantsForce;
      wantedAgain = false;
      wantsForce = false;
      setTimeout(() => (force ? startPass(true) : void startPassIfAnythingWaits().catch(() => {})));
    }
  }
}

/** Runs a pass unless one of its kind runs in this page or another. */
async function startOne(pass: SyncPass, kind: keyof typeof running): Promise<SyncResult> {
  const locks = globalThis.navigator?.locks;
  if (!locks) return runPass(pass, kind);
  const name = kind === 'small' ? LOCK : `${LOCK}-large`;
  return locks.request(name, { mode: 'exclusive', ifAvailable: true }, lock =>
    lock && !running[kind] ? runPass(pass, kind) : nothing(),
  );
}

/**
 * Sends what waits in the queue. Does nothing while a pass runs in this page or another, or, without `force`,
 * while the servers are out of reach. Large bodies follow by themselves: meanwhile others may go again.
 */
export async function processSyncQueue({ force = false }: { force?: boolean } = {}): Promise<SyncResult> {
  if (running.small) {
    wantedAgain = true;
    wantsForce ||= force;
  }
  if (running.small || (!force && !isAnyServerAvailable())) return nothing();
  const pass = new SyncPass(clients, { force, large: false });
  const result = await startOne(pass, 'small');
  if (!pass.leavesOthers || running.large) return result;
  const rest = await startOne(new SyncPass(clients, { force, large: true }), 'large');
  return {
    synced: result.synced + rest.synced,
    failed: result.failed + rest.failed,
    total: result.total + rest.total,
  };
}

/** Something was queued behind others: it goes as soon as the pass that may be sending those has ended. */
export function sendSoon(): void {
  if (running.small) wantedAgain = true;
}

const startPass = (force: boolean) => void processSyncQueue({ force }).catch(() => {});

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
  isSyncing: (): boolean => running.small || running.large,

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
  if (running.small || !isAnyServerAvailable()) return;
  if ((await countWaiting()) > 0) startPass(false);
}

if (typeof window !== 'undefined') {
  onBecameAvailable(() => startPass(true));
  window.addEventListener('online', () => setTimeout(() => startPass(true), AFTER_ONLINE_MS));
  window.addEventListener('focus', () => startPass(false));
  setInterval(() => void startPassIfAnythingWaits().catch(() => {}), POLL_MS);
  setTimeout(() => {
    void prepareIndex();
    void forgetOldNames().catch(() => {});
    startPass(false);
  }, AFTER_LOAD_MS);
}
