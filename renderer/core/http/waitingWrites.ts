import Dexie from 'dexie';
import { type Fields, isRecord } from '#core/kit/answers';
import { db, isRefused, type SyncQueueRow } from '#core/offline/database';
import {
  bodyWithServerIds,
  createdId,
  looksLikeId,
  namedLocalIds,
  readMappings,
  segmentsOf,
  withServerIds,
} from '#core/offline/localIds';
import { withoutSecrets } from '#core/offline/secretFields';
import { type SyncSource, syncSourceOf } from '#core/offline/store';
import { camelCase } from './answerRows';

/** What one write that its server does not have yet means for a record. */
export interface WaitingChange {
  source: SyncSource;
  kind: 'new' | 'changed' | 'gone';
  /** The name under which lists know the record: its server's, where there is one. */
  id: string;
  collection: string;
  /** The facility whose lists it belongs to, where it is known. */
  facility: string | null;
  userId: string | null;
  /** What there is to see of it, marked as waiting or as refused. */
  fields: Fields;
  /** A new record as its server gets it, and when it was queued. */
  sent?: { body: Fields; at: number };
  /** Whose it is, as far as its address tells. */
  owners: readonly string[];
  /** The name under which it waits in the queue. */
  key: string;
  /** The server would not have it. */
  refused: boolean;
}

// What is said to an action ("cancel, because ...") is no field of the record that it is done to.
const SAID = /^(reason|notes?|comments?|remarks?|message)$/i;

/** The fields of the record itself among those that were sent. */
export function changedFields(endpoint: string, itemId: string, body: Fields): Fields {
  const last = segmentsOf(endpoint).at(-1) ?? '';
  if (decodeURIComponent(last) === itemId) return body;
  const fields = Object.entries(body).filter(([name]) => !SAID.test(name) || name === camelCase(last));
  return Object.fromEntries(fields);
}

const failure = (row: SyncQueueRow): Fields => ({ _syncFailed: true, _syncError: row.refusal?.message });

function changeOf(row: SyncQueueRow, ids: ReadonlyMap<string, string>): WaitingChange | undefined {
  const { operation, collection, localOnlyFields } = row;
  const endpoint = withServerIds(row.endpoint, ids);
  const segments = segmentsOf(endpoint);
  const body = bodyWithServerIds(
    { ...(isRecord(row.data) && withoutSecrets(row.data)), ...localOnlyFields },
    ids,
  );
  const itemId = row.itemId && (ids.get(row.itemId) ?? row.itemId);
  const refused = isRefused(row);
  const known = {
    source: syncSourceOf(row.source),
    collection,
    facility: row.cacheScope ?? row.facilityId ?? null,
    userId: row.userId ?? null,
    key: row.idempotencyKey,
    refused,
  };
  const owners = segments.slice(0, -1).filter(looksLikeId).map(decodeURIComponent);
  const entered = new Date(row.timestamp).toISOString();

  if (operation === 'create') {
    // Shown beside the record that it repeats, somebody would stand there twice.
    if (row.refusal?.alreadyOnServer) return undefined;
    const id = createdId(row) ?? `local_${row.idempotencyKey}`;
    const marks = refused ? failure(row) : { _offlineQueued: true };
    const fields = { _createdAt: entered, ...body, _id: id, id, _isLocal: true, ...marks };
    const sent = { body: bodyWithServerIds(isRecord(row.data) ? row.data : {}, ids), at: row.timestamp };
    return { ...known, kind: 'new', id, fields, owners, sent };
  }
  if (!itemId || row.refusal?.overtaken) return undefined;
  if (operation === 'delete') {
    const isRecordItself = decodeURIComponent(segments.at(-1) ?? '') === itemId;
    if (refused || !isRecordItself) return undefined;
    return { ...known, kind: 'gone', id: itemId, fields: {}, owners };
  }
  // What the server refused is not so; only that it was tried is worth knowing.
  const fields = refused ? failure(row) : { ...changedFields(endpoint, itemId, body), _isLocal: true };
  return { ...known, kind: 'changed', id: itemId, fields, owners };
}

export interface WaitingWrites {
  changes: readonly WaitingChange[];
  /** Those of each record, the oldest first. */
  byRecord: ReadonlyMap<string, readonly WaitingChange[]>;
  byKey: ReadonlyMap<string, WaitingChange>;
}

/** Taken by their server in the pass that runs: it takes their rows out of the queue a little later. */
const taken = new Set<string>();

export const noteTaken = (key: string): void => void taken.add(key);
export const isTaken = ({ key }: WaitingChange): boolean => taken.has(key);

export const NOTHING: WaitingWrites = { changes: [], byRecord: new Map(), byKey: new Map() };

async function load(): Promise<WaitingWrites> {
  const rows = await db.syncQueue.toArray();
  const keys = new Set(taken.size > 0 ? rows.map(row => row.idempotencyKey) : []);
  for (const key of taken) if (!keys.has(key)) taken.delete(key);
  if (rows.length === 0) return NOTHING;
  const named = [...new Set(rows.flatMap(row => [...namedLocalIds(row)]))];
  const mappings = named.length > 0 ? await db.idMappings.bulkGet(named) : [];
  const { ids } = readMappings(mappings.filter(mapping => mapping !== undefined));
  const changes = rows.flatMap(row => changeOf(row, ids) ?? []);
  const byRecord = new Map<string, WaitingChange[]>();
  for (const change of changes) {
    const others = byRecord.get(change.id);
    if (others) others.push(change);
    else byRecord.set(change.id, [change]);
  }
  return { changes, byRecord, byKey: new Map(changes.map(change => [change.key, change])) };
}

/** No read waits longer for a store that does not answer. */
const PATIENCE_MS = 1_000;

let known: Promise<WaitingWrites> | undefined;
/** The last that was read, though the queue may have changed since. */
let latest = NOTHING;

function begin(): Promise<WaitingWrites> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const late = new Promise<WaitingWrites>(resolve => {
    timer = setTimeout(() => resolve(NOTHING), PATIENCE_MS);
  });
  const loading = load().catch(() => NOTHING);
  const first = Promise.race([loading, late]);
  void loading.then(found => {
    latest = found;
    clearTimeout(timer);
    if (known === first) known = loading;
  });
  return first;
}

/** What this device has and its servers don't; looked up anew only after the queue has changed. */
export function waitingWrites(): Promise<WaitingWrites> {
  known ??= begin();
  return known;
}

/** What the write that waits under a key means; a pass asks for each of its writes, so seldom anew. */
export const waitingChange = async (key: string): Promise<WaitingChange | undefined> =>
  latest.byKey.get(key) ?? (await waitingWrites()).byKey.get(key);

// Also told of what other windows write. A page that comes back from the platform's store hears "all".
Dexie.on('storagemutated', parts => {
  const ofQueue = `${db.name}/syncQueue/`;
  if (Object.keys(parts).some(part => part === 'all' || part.includes(ofQueue))) known = undefined;
});
