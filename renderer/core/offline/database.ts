import type { Table } from 'dexie';
import { createdId, namedLocalIds } from './localIds';
import { reseed } from './pendingCounts';
import {
  db,
  isRefused,
  OFFLINE_DATA_TABLES,
  type OfflineDataTable,
  type OfflineTable,
  type SyncQueueRow,
  syncSourceOf,
} from './store';
import { getSyncUser } from './syncUser';

export {
  type CachedRow,
  db,
  type IdMappingRow,
  isRefused,
  type NewSyncQueueRow,
  OFFLINE_DATA_TABLES,
  type OfflineDataTable,
  type OfflineTable,
  type SyncOperation,
  type SyncQueueRow,
} from './store';

const aliasesOfTable: Partial<Record<OfflineDataTable, string>> = {
  patients: 'patients patient mpi',
  invoices:
    'invoices invoice invoicing billing payments fee-schedules fee-schedule advance-deposits advancedeposits ' +
    'charge-items chargeitems charges credit-notes creditnotes write-offs writeoffs payment-plans paymentplans ' +
    'invoice-payers invoicepayers payers',
  prescriptions: 'prescriptions prescription orders medications',
  labRequests: 'lab-requests labrequests lab-specimens lab-observations lab-results lab-samples laboratory',
  vitals: 'vitals patient-vitals',
  inventory: 'inventory stock-inventory batches replenishment',
  controlledLogs: 'controlled-logs controlledlogs controlled-drugs',
  radiologyReports: 'radiology radiologyreports imaging pacs',
  surveillanceEvents: 'surveillance surveillanceevents outbreaks',
};

/** The table of each collection name, in lower case. */
export const OFFLINE_TABLE_ALIASES: ReadonlyMap<string, OfflineDataTable> = new Map(
  OFFLINE_DATA_TABLES.flatMap(table =>
    (aliasesOfTable[table]?.split(' ') ?? []).map(alias => [alias, table] as const),
  ),
);

/** The table that holds a collection; collections without one of their own share `genericCache`. */
export function resolveOfflineTable(collection?: string | null): OfflineTable {
  const name = String(collection ?? '').toLowerCase();
  const aliased = OFFLINE_TABLE_ALIASES.get(name);
  if (aliased) return aliased;
  const table = db.tables.find(({ name: own }) => own === name);
  return table ? (table.name as OfflineTable) : 'genericCache';
}

/** Whether a write found no room on the device. */
export function isFull(error: unknown): boolean {
  if (typeof error !== 'object' || error === null) return false;
  const { name, inner, failures } = error as { name?: string; inner?: unknown; failures?: unknown[] };
  return name === 'QuotaExceededError' || isFull(inner) || (failures?.some(isFull) ?? false);
}

const PATIENCE_MS = 2_000;

/** Fails when the store does not answer: nobody's save may hang on it, while the server is there. */
export async function promptly<T>(work: PromiseLike<T>, patienceMs = PATIENCE_MS): Promise<T> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const late = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error('The store of this device does not answer')), patienceMs);
  });
  try {
    return await Promise.race([work, late]);
  } finally {
    clearTimeout(timer);
  }
}

/** Runs a write of unsent work. When the device is full, cached copies make room for it. */
export async function withRoom<T>(write: () => PromiseLike<T>): Promise<T> {
  try {
    return await write();
  } catch (error) {
    if (!isFull(error)) throw error;
    for (const table of OFFLINE_DATA_TABLES) await db[table].clear();
    return await write();
  }
}

/** Making room on a full device takes a moment. */
const KEEPING_MS = 5_000;

/**
 * Adds unsent work to a store, or fails in time. Once its author was told that it could not be kept, it must not turn
 * up after all: they enter it again.
 */
export async function keepInTime<Row, Inserted>(
  table: Table<Row, number, Inserted>,
  row: Inserted,
): Promise<void> {
  let isGivenUp = false;
  const add = async () => {
    const id = await table.add(row);
    if (isGivenUp) throw new Error('The store was too slow');
    return id;
  };
  const kept = withRoom(() => table.db.transaction('rw', table, add));
  try {
    await promptly(kept, KEEPING_MS);
  } catch (error) {
    isGivenUp = true;
    void kept.then(id => table.delete(id)).catch(() => {});
    throw error;
  }
}

/** Empties the cached copies. Writes that still wait, and the identifiers they may name, always stay. */
export async function clearOfflineDatabase(): Promise<void> {
  for (const table of OFFLINE_DATA_TABLES) await db[table].clear();
  await reseed();
}

export interface ClearFacilityOptions {
  facilityId?: string | null;
  source?: string | null;
  /** The user has chosen to discard what they have not sent yet. */
  force?: boolean;
}

/** Forgets one facility's copies and, with `force`, the signed-in user's own queued writes for it. */
export async function clearFacilityOfflineData({
  facilityId,
  source,
  force = false,
}: ClearFacilityOptions = {}): Promise<void> {
  if (!facilityId) return;
  // Read before the first wait: signing out forgets the user while this is still running.
  const users = {
    ehr: getSyncUser('ehr'),
    lis: getSyncUser('lis'),
    surveillance: getSyncUser('surveillance'),
  };
  for (const table of OFFLINE_DATA_TABLES) {
    try {
      await db[table].where('facilityId').equals(facilityId).delete();
    } catch {
      // The next table may still be cleared.
    }
  }
  if (!force) return;
  try {
    await discardQueuedWrites(row => {
      const rowSource = syncSourceOf(row.source);
      const isOwn = Boolean(row.userId) && row.userId === users[rowSource];
      const isMeant = row.facilityId === facilityId && (!source || rowSource === source);
      return isOwn && isMeant && !isRefused(row);
    });
  } catch {
    // What could not be deleted stays queued and counted.
  }
}

type Discarded = (rows: readonly SyncQueueRow[]) => Promise<unknown>;
let whenDiscarded: Discarded = async () => {};

/** Has somebody look after what discarded writes leave behind. */
export function onDiscarded(callback: Discarded): void {
  whenDiscarded = callback;
}

const givenUp = new Set<number>();
/** Whether a write has left the queue because somebody gave it up on this page, not because it was sent. */
export const wasGivenUp = (id: number): boolean => givenUp.has(id);

/**
 * Drops queued writes that their author gives up. What somebody else has entered under a record that was to
 * be created is then not sent without it, and its author is told.
 */
export async function discardQueuedWrites(isMeant: (row: SyncQueueRow) => boolean): Promise<void> {
  const discarded = await db.transaction('rw', db.syncQueue, db.idMappings, async () => {
    const rows = await db.syncQueue.filter(isMeant).toArray();
    const lost = rows.flatMap(row => {
      const localId = createdId(row);
      const { collection, source } = row;
      const mapping = { serverId: '', lost: 'refused' as const, collection, source, mappedAt: Date.now() };
      return localId ? [{ localId, ...mapping }] : [];
    });
    await db.idMappings.bulkPut(lost);
    await db.syncQueue.bulkDelete(rows.map(({ id }) => id));
    for (const { id } of rows) givenUp.add(id);
    return rows;
  });
  if (discarded.length === 0) return;
  await whenDiscarded(discarded);
  await reseed();
}

/**
 * Lets refused writes go once more, as new requests, with everything that was refused only because the record it
 * belongs to was. What the server merely failed on goes at once, as the same request.
 */
export async function tryQueuedWritesAgain(isMeant: (row: SyncQueueRow) => boolean): Promise<void> {
  await db.transaction('rw', db.syncQueue, db.idMappings, async () => {
    const left = new Set(await db.syncQueue.where('retries').above(0).toArray());
    const wanted = [...left].filter(isMeant);
    for (const row of wanted) {
      left.delete(row);
      const localId = createdId(row);
      if (!localId) continue;
      for (const other of left) {
        const wasSent = other.refusal?.status !== null || other.refusal.overtaken;
        if (!wasSent && namedLocalIds(other).has(localId)) wanted.push(other);
      }
    }
    // Their records are no longer given up: files that belong to them wait again.
    const hoped = new Set(wanted.map(createdId));
    await db.idMappings.filter(({ localId, lost }) => lost === 'refused' && hoped.has(localId)).delete();
    for (const row of new Set(wanted)) {
      const { refusal: _, problem: __, lastRetryAt: ___, ...fresh } = row;
      await db.syncQueue.put({ ...fresh, isRepeated: true, retries: 0, unanswered: 0 });
    }
  });
  await reseed();
}

const HALF_A_YEAR_MS = 183 * 86_400_000;

/** Drops names that nothing uses any more: pages are closed by then, and no queued write can hold them. */
export async function forgetOldNames(): Promise<void> {
  if ((await db.syncQueue.count()) > 0) return;
  await db.idMappings
    .where('mappedAt')
    .below(Date.now() - HALF_A_YEAR_MS)
    .delete();
}

/** The identifier that a server gave to a record made on this device, or null. */
export async function getServerIdForLocalId(localId?: string | null): Promise<string | null> {
  if (!localId) return null;
  try {
    return (await promptly(db.idMappings.get(localId)))?.serverId || null;
  } catch {
    return null;
  }
}
