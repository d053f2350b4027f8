import Dexie, { mergeRanges, RangeSet } from 'dexie';
import { db, promptly, type SyncQueueRow } from '#core/offline/database';
import { namedLocalIds, readMappings, type ServerIds } from '#core/offline/localIds';
import { changeOf, type WaitingChange } from './waitingChanges';

/** What this device has and its servers don't. */
export interface WaitingWrites {
  changes: readonly WaitingChange[];
  /** Those of each record, the oldest first. */
  byRecord: ReadonlyMap<string, readonly WaitingChange[]>;
  byKey: ReadonlyMap<string, WaitingChange>;
}

interface Entry {
  row: SyncQueueRow;
  /** Records of this device that the write names; what it means depends on what their server calls them. */
  names: readonly string[];
  change?: WaitingChange;
}

export const NOTHING: WaitingWrites = { changes: [], byRecord: new Map(), byKey: new Map() };
const NO_IDS: ServerIds = new Map();

/** The queue in the memory of this page: a list must not read thousands of rows each time. */
const entries = new Map<number, Entry>();
let newest = 0;
let changedRows = new RangeSet();
let known: Promise<WaitingWrites> | undefined;
/** The last that was read, though the queue may have changed since. */
let latest = NOTHING;

/** Taken by their server in the pass that runs: it takes their rows out of the queue a little later. */
const taken = new Set<string>();

export const noteTaken = (key: string): void => void taken.add(key);
export const isTaken = ({ key }: WaitingChange): boolean => taken.has(key);

function keep(row: SyncQueueRow): void {
  const names = [...namedLocalIds(row)];
  entries.set(row.id, { row, names, change: names.length > 0 ? undefined : changeOf(row, NO_IDS) });
  newest = Math.max(newest, row.id);
}

/** Reads what is new in the queue, and again what was changed in place. */
async function catchUp(): Promise<void> {
  const former = changedRows;
  changedRows = new RangeSet();
  const stale = [...entries.keys()].filter(id => former.hasKey(id));
  const [again, fresh, count] = await db.transaction('r', db.syncQueue, () =>
    Promise.all([
      db.syncQueue.bulkGet(stale),
      db.syncQueue.where(':id').above(newest).toArray(),
      db.syncQueue.count(),
    ]),
  );
  for (const id of stale) entries.delete(id);
  for (const row of [...again, ...fresh]) if (row) keep(row);
  if (entries.size === count) return;
  // Numbers that begin anew are those of another store.
  entries.clear();
  for (const row of await db.syncQueue.toArray()) keep(row);
}

async function load(): Promise<WaitingWrites> {
  await catchUp();
  const names = [...new Set([...entries.values()].flatMap(entry => entry.names))];
  const mappings = names.length > 0 ? await db.idMappings.bulkGet(names) : [];
  const { ids } = readMappings(mappings.filter(mapping => mapping !== undefined));
  const changes: WaitingChange[] = [];
  const byRecord = new Map<string, WaitingChange[]>();
  for (const [, entry] of [...entries].sort(([a], [b]) => a - b)) {
    const change = entry.names.length > 0 ? changeOf(entry.row, ids) : entry.change;
    if (!change) continue;
    changes.push(change);
    const others = byRecord.get(change.id);
    if (others) others.push(change);
    else byRecord.set(change.id, [change]);
  }
  const byKey = new Map(changes.map(change => [change.key, change]));
  for (const key of taken) if (!byKey.has(key)) taken.delete(key);
  latest = { changes, byRecord, byKey };
  return latest;
}

let loading: Promise<unknown> = Promise.resolve();

/** Looked up anew only after the queue has changed. A store that does not answer leaves what was known. */
export function waitingWrites(): Promise<WaitingWrites> {
  if (known) return known;
  // One after the other, or an older look would bring back what a newer one found gone.
  const look = loading.then(load, load);
  loading = look;
  known = promptly(look).catch(() => {
    const again = () => {
      known = undefined;
    };
    void look.then(again, () => {});
    return latest;
  });
  return known;
}

/** What the write that waits under a key means; a pass asks for each of its writes, so seldom anew. */
export const waitingChange = async (key: string): Promise<WaitingChange | undefined> =>
  latest.byKey.get(key) ?? (await waitingWrites()).byKey.get(key);

// Also told of what other windows write. A page that comes back from the platform's store hears "all".
Dexie.on('storagemutated', parts => {
  const rows = parts.all ?? parts[`idb://${db.name}/syncQueue/`];
  if (!rows) return;
  mergeRanges(changedRows, rows);
  known = undefined;
});
