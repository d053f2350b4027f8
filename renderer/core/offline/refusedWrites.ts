import { liveQuery } from 'dexie';
import { raise, type SyncRefusedDetail } from '#core/events/windowEvents';
import { isRecord } from '../kit/answers';
import { db, discardQueuedWrites, promptly, tryQueuedWritesAgain } from './database';
import { createdId } from './localIds';
import { withoutSecrets } from './secretFields';
import { isRefused, type SyncQueueRow, type WriteSubject } from './store';
import { applyToCache } from './syncedRecords';
import { NOT_PREPARED, PARENT_UNDECIDED, TOLD_AFTER } from './syncRules';
import { getSyncUser } from './syncUser';
import { createUuid } from './uuid';

/** A write that its server refused, or fails on again and again; kept until its author decides about it. */
export interface RefusedWrite extends SyncRefusedDetail {
  id: string;
  userId: string | null;
  itemId: string | null;
  about: WriteSubject;
  /** What lists of this device show of it besides what is sent. */
  shown?: Readonly<Record<string, unknown>>;
  /** Not refused: it is tried again by itself, ever more rarely. */
  isStillTried: boolean;
  /** The server has said nothing against it: `message` tells why it waits. */
  isHeldHere: boolean;
  /** A colleague has changed the same later, and their word holds. */
  isOvertaken: boolean;
  /** The server's word for its reason. */
  code?: string;
}

/** A place that keeps writes until their server has them: the queue, and the one for files. */
export interface WriteStore {
  /** Those that their authors should know of. */
  troubled: () => Promise<SyncQueueRow[]>;
  tryAgain: (isMeant: (row: SyncQueueRow) => boolean) => Promise<unknown>;
  discard: (isMeant: (row: SyncQueueRow) => boolean) => Promise<unknown>;
}

const stores: WriteStore[] = [
  {
    troubled: () => db.syncQueue.where('retries').aboveOrEqual(TOLD_AFTER).toArray(),
    tryAgain: tryQueuedWritesAgain,
    discard: discardQueuedWrites,
  },
];

export function registerWriteStore(store: WriteStore): void {
  stores.push(store);
}

const nameOf = (row: SyncQueueRow) => row.idempotencyKey || String(row.id);

function refusedWrite(row: SyncQueueRow): RefusedWrite {
  const { collection, endpoint, method, operation, timestamp: queuedAt, itemId, refusal } = row;
  return {
    id: nameOf(row),
    userId: row.userId ?? getSyncUser(row.source),
    itemId,
    about: row.about ?? {},
    shown: row.localOnlyFields,
    collection,
    endpoint,
    method,
    operation,
    data: withoutSecrets(row.data),
    queuedAt,
    status: refusal?.status ?? null,
    message: refusal?.message ?? row.problem ?? '',
    ...(refusal?.alreadyOnServer && { alreadyOnServer: true }),
    ...(refusal?.existingId && { existingId: refusal.existingId }),
    ...(refusal?.otherIds && { otherIds: refusal.otherIds }),
    ...(refusal?.code && { code: refusal.code }),
    isStillTried: !isRefused(row),
    isHeldHere: !isRefused(row) && [NOT_PREPARED, PARENT_UNDECIDED].includes(row.problem ?? ''),
    isOvertaken: refusal?.overtaken === true,
  };
}

const troubledRows = async () => (await Promise.all(stores.map(({ troubled }) => troubled()))).flat();

const read = async (): Promise<RefusedWrite[]> => (await troubledRows()).map(refusedWrite);

/** What only its author can decide about. Where a colleague's later word holds, nothing is missing. */
export async function undecidedRows(): Promise<SyncQueueRow[]> {
  return (await promptly(troubledRows())).filter(row => isRefused(row) && !row.refusal?.overtaken);
}

let known: RefusedWrite[] = [];
const watchers = new Set<() => void>();

function learn(writes: RefusedWrite[]): void {
  if (writes.length === 0 && known.length === 0) return;
  known = writes;
  for (const tell of watchers) tell();
}

/** Looks again; a store that cannot be read leaves what was known. */
export const readRefusedWrites = (): Promise<void> => read().then(learn, () => {});

/** All that this device keeps, as of the last look; the same list until it changes. */
export const getRefusedWrites = (): RefusedWrite[] => known;

/** Whoever is signed in: only they may see what they had entered. */
export const isOwnRefusal = ({ userId }: RefusedWrite): boolean =>
  userId !== null && [getSyncUser('ehr'), getSyncUser('lis'), getSyncUser('surveillance')].includes(userId);

async function decide(ids: readonly string[], act: keyof Omit<WriteStore, 'troubled'>): Promise<void> {
  for (const store of stores) await store[act](row => ids.includes(nameOf(row)));
  await readRefusedWrites();
}

/** Their author needs them no more. */
export async function dismissRefusedWrites(ids: readonly string[]): Promise<void> {
  const givenUp = known.filter(({ id, isStillTried }) => isStillTried && ids.includes(id));
  await decide(ids, 'discard');
  for (const { collection, endpoint, method, operation, data, queuedAt, status, message } of givenUp) {
    const detail = { collection, endpoint, method, operation, data, queuedAt, status, message };
    raise('velto:sync-refused', { ...detail, gaveUp: true });
  }
}

/** Puts them back in line, with what was refused only because it belongs to them. */
export const retryRefusedWrites = (ids: readonly string[]): Promise<void> => decide(ids, 'tryAgain');

/**
 * The author says that a patient registered here is one whom the server found: what was entered for them goes into
 * that record.
 */
export async function acceptExistingPatient(
  { id, existingId = '' }: Pick<RefusedWrite, 'id' | 'existingId'>,
  serverId = existingId,
): Promise<void> {
  const row = await db.syncQueue.filter(each => isRefused(each) && nameOf(each) === id).first();
  const localId = row && createdId(row);
  if (!row || !localId || !serverId) return;
  const { collection, source, operation, itemId, cacheScope, facilityId } = row;
  await db.transaction('rw', db.syncQueue, db.idMappings, async () => {
    await db.idMappings.put({ localId, serverId, collection, source, mappedAt: Date.now() });
    await db.syncQueue.delete(row.id);
  });
  const scope = cacheScope ?? facilityId;
  applyToCache(
    [{ collection, scope, operation, kind: 'deleted', itemId }],
    [{ localId, serverId, collection, scope }],
  );
  await readRefusedWrites();
}

/**
 * Its author puts right what spoke against it, such as a telephone number that is somebody else's. It becomes a request of
 * its own, whose name this answers: under the old key servers repeat their refusal.
 */
export async function correctRefusedWrite(
  { id }: Pick<RefusedWrite, 'id'>,
  fields: Readonly<Record<string, unknown>>,
): Promise<string> {
  const idempotencyKey = createUuid();
  // Each window may think of it: the one that comes second finds no such refusal any more.
  const isCorrected = await db.transaction('rw', db.syncQueue, async () => {
    const row = await db.syncQueue.filter(each => isRefused(each) && nameOf(each) === id).first();
    if (!row || !isRecord(row.data)) return false;
    const data = { ...row.data, ...fields };
    await db.syncQueue.update(row.id, {
      data,
      idempotencyKey,
      size: JSON.stringify(data).length,
      isVerbatim: undefined,
      mayHaveArrived: undefined,
    });
    return true;
  });
  if (!isCorrected) return id;
  await readRefusedWrites();
  return idempotencyKey;
}

let live: { unsubscribe: () => void } | undefined;

/** Also tells of what other windows find out. */
export function watchRefusedWrites(tell: () => void): () => void {
  watchers.add(tell);
  live ??= liveQuery(read).subscribe({ next: learn, error: () => {} });
  return () => {
    watchers.delete(tell);
    if (watchers.size > 0) return;
    live?.unsubscribe();
    live = undefined;
  };
}

if (typeof indexedDB !== 'undefined') void readRefusedWrites();
