import { keptItem } from '#core/cache/keptItem';
import { isRecord } from '#core/kit/answers';
import { promptly } from './database';
import { bornWith } from './line';
import {
  looksLikeId,
  namedLocalIds,
  readMappings,
  referencedIds,
  type ServerIds,
  segmentsOf,
} from './localIds';
import { concernedBy, inOneOrder, type OrderedWrite } from './recordOrder';
import { db, type IdMappingRow, REFUSED, type SyncQueueRow } from './store';

/** Something that its server does not have yet, and whose it is. */
export type WaitingEntry = Pick<SyncQueueRow, 'userId' | 'userName' | 'timestamp' | 'source'>;

/** What has to be known of a queued write to tell whether a new one may go before it. */
interface Entry {
  id: number;
  author: string | null;
  waits: WaitingEntry;
  changes: ReadonlySet<string>;
  touches: readonly string[];
  births: readonly string[];
}

/** The queue in the memory of this page: a save must not read thousands of rows. */
const entries = new Map<number, Entry>();
const byRecord = new Map<string, Set<Entry>>();
const births = new Map<string, Entry>();
let refused: ReadonlySet<number> = new Set();
let newest = 0;

function add(row: SyncQueueRow): void {
  // Two saves side by side read the same new rows.
  if (entries.has(row.id)) return;
  const { changes, touches } = concernedBy(row);
  const { id, userId = null, userName, timestamp, source } = row;
  const waits = { userId, userName, timestamp, source };
  const entry = { id, author: userId, waits, changes: new Set(changes), touches, births: bornWith(row) };
  entries.set(id, entry);
  newest = Math.max(newest, id);
  for (const key of touches) {
    const others = byRecord.get(key);
    if (others) others.add(entry);
    else byRecord.set(key, new Set([entry]));
  }
  for (const name of entry.births) births.set(name, entry);
}

function drop(entry: Entry): void {
  entries.delete(entry.id);
  for (const key of entry.touches) {
    const others = byRecord.get(key);
    others?.delete(entry);
    if (others?.size === 0) byRecord.delete(key);
  }
  for (const name of entry.births) if (births.get(name) === entry) births.delete(name);
}

/**
 * Catches up with what this and other pages have written since. Rows get ever higher numbers and their records never
 * change, so only new ones have to be read.
 */
async function catchUp(): Promise<void> {
  const readAt = Date.now();
  const [count, fresh, refusedIds] = await Promise.all([
    db.syncQueue.count(),
    db.syncQueue.where(':id').above(newest).toArray(),
    db.syncQueue.where('retries').equals(REFUSED).primaryKeys(),
  ]);
  for (const row of fresh) add(row);
  if (entries.size !== count) {
    const present = new Set(await db.syncQueue.toCollection().primaryKeys());
    for (const entry of [...entries.values()]) if (!present.has(entry.id)) drop(entry);
    // Numbers that begin anew are those of another store.
    if (entries.size !== count) for (const row of await db.syncQueue.toArray()) add(row);
  }
  refused = new Set(refusedIds);
  noteRecords(readAt);
}

const MOST_NOTED = 500;
const ALL = '*';
/**
 * The records with waiting changes, and when each was noted, in the other storage for a day on which the store cannot
 * be opened. All windows note theirs there.
 */
const noted = keptItem('velto_sync_queue_records', (stored): Record<string, number> => {
  if (Array.isArray(stored)) return Object.fromEntries(stored.map(key => [String(key), 0]));
  return isRecord(stored) ? (stored as Record<string, number>) : {};
});

/** What was noted after the queue was read may be in it by now, and stays. */
function noteRecords(readAt: number): void {
  const before = noted.read();
  const since = Object.entries(before).filter(([, at]) => at >= readAt);
  const keys = byRecord.size > MOST_NOTED ? [ALL] : [...byRecord.keys()];
  const now = Object.fromEntries([...keys.map(key => [key, before[key] ?? 0]), ...since]);
  // Without room for it, nobody knows.
  if (Object.keys(now).sort().join() !== Object.keys(before).sort().join()) noted.write(now);
}

/** Adds a write to the note without asking the store, which may fail in the next moment. */
export function noteQueued(write: OrderedWrite): void {
  const at = Date.now();
  const keys = noted.read();
  const names = ALL in keys ? [ALL] : concernedBy(write).touches;
  noted.write({ ...keys, ...Object.fromEntries(names.map(key => [key, at])) });
}

function isNoted(touches: readonly string[]): boolean {
  const keys = noted.read();
  return ALL in keys || touches.some(key => key in keys);
}

export interface Ahead {
  /** Sent now, the write would be overwritten when older ones follow, or name a record that no server knows yet. */
  mustWait: boolean;
  /** Queued writes of colleagues that change the same record. */
  passed: number[];
  /** The servers' identifiers of the records that the write names. */
  ids: ServerIds;
  /** A record that it names and that no server will know. */
  lost?: string;
  /** The store does not answer, and something that it holds may have to go first. */
  isUnreadable?: true;
}

const READING_MS = 10_000;
const NO_IDS: ServerIds = new Map();
export const NOTHING_AHEAD: Ahead = { mustWait: false, passed: [], ids: NO_IDS };

function judge(write: OrderedWrite, ids: ServerIds, aliases: readonly ServerIds[]): Ahead {
  const author = write.userId;
  const own = [NO_IDS, ids, ...aliases].map(names => concernedBy(write, names));
  const isWaiting = (entry: Entry) => !refused.has(entry.id);
  const touching = new Set(
    own.flatMap(({ touches }) => touches.flatMap(key => [...(byRecord.get(key) ?? [])])),
  );
  const changes = own.flatMap(each => each.changes);
  const waiting = [...touching].filter(isWaiting);
  const unknown = [...namedLocalIds(write)].filter(name => !ids.has(name));
  const passed = waiting.filter(entry => !inOneOrder(author, entry.author));
  return {
    mustWait:
      passed.length < waiting.length ||
      unknown.some(name => births.has(name) && isWaiting(births.get(name) as Entry)),
    passed: passed.filter(entry => changes.some(key => entry.changes.has(key))).map(({ id }) => id),
    ids,
    lost: unknown.find(name => births.has(name) && !isWaiting(births.get(name) as Entry)),
  };
}

/** Names of this device under which waiting rows may know records that have one of their server's by now. */
async function formerNamesOf(ids: Iterable<string | null>): Promise<IdMappingRow[]> {
  const wanted = [...new Set(ids)].filter(id => id !== null);
  // One after the other, by a cursor, they would take several turns of the store.
  const found = await Promise.all(wanted.map(id => db.idMappings.where('serverId').equals(id).toArray()));
  return found.flat();
}

async function ask(write: OrderedWrite): Promise<Ahead> {
  return db.transaction('r', db.syncQueue, db.idMappings, async () => {
    const names = [...namedLocalIds(write)];
    const references = referencedIds(write);
    const [found, known] = await Promise.all([
      db.idMappings.bulkGet(names),
      formerNamesOf([...segmentsOf(write.endpoint).filter(looksLikeId), write.itemId]),
      catchUp(),
    ]);
    const { ids, lost } = readMappings(found.filter(mapping => mapping !== undefined));
    // Parts of a body have names of this device too; only a reference to a record needs one that its server knows.
    const isLost = (name: string) =>
      !births.has(name) && !ids.has(name) && (lost.has(name) || references.has(name));
    if (entries.size === 0) return { mustWait: false, passed: [], ids, lost: names.find(isLost) };

    if (ids.size > 0) known.push(...(await formerNamesOf(ids.values())));
    const aliases = known.map(({ localId, serverId }) => new Map([[serverId, localId]]));
    const ahead = judge(write, ids, aliases);
    return { ...ahead, lost: ahead.lost ?? names.find(isLost) };
  });
}

/** What waits in the queue and has to do with a new write. */
export async function lookAhead(write: OrderedWrite): Promise<Ahead> {
  try {
    // One that answers may still need a while to read thousands of rows for the first time.
    const [, ahead] = await Promise.all([promptly(db.syncQueue.count()), promptly(ask(write), READING_MS)]);
    return ahead;
  } catch {
    const { touches } = concernedBy(write);
    // The server is there all the same, and most records have nothing waiting.
    const isUnreadable = namedLocalIds(write).size > 0 || isNoted(touches);
    if (isUnreadable) return { mustWait: true, passed: [], ids: NO_IDS, isUnreadable };
    return { ...judge(write, NO_IDS, []), passed: [] };
  }
}

/** Looks into the queue before somebody has to wait for that; after changes, so that they are noted at once. */
export const prepareIndex = (): Promise<void> =>
  promptly(db.transaction('r', db.syncQueue, catchUp), READING_MS).catch(() => {});

/** What waits in the queue, without reading thousands of rows each time. */
export async function queuedEntries(): Promise<WaitingEntry[]> {
  await promptly(db.transaction('r', db.syncQueue, catchUp), READING_MS);
  return [...entries.values()].filter(({ id }) => !refused.has(id)).map(({ waits }) => waits);
}
