import { tellSaved } from '#core/cache/savedHere';
import { db, isFull, withRoom } from './database';
import { restoreOvertaken } from './overtaking';
import { decrementPendingCount } from './pendingCounts';
import { type IdMappingRow, REFUSED, type Refusal, type SyncQueueRow, syncSourceOf } from './store';
import { applyToCache, type CacheChange, type NewIdentifier } from './syncedRecords';

/**
 * Outcomes are written together: often enough to lose little with a closed page, and so seldom that rewriting
 * long cached lists takes no more than a small part of the time.
 */
const INTERVAL_MS = 250;
const LEAST_SHARE = 30;

/** Rows of older versions only name their facility. */
const scopeOf = ({ cacheScope, facilityId }: SyncQueueRow) => cacheScope ?? facilityId ?? null;

/** Numbers that follow each other, as the first and last of each run: rows mostly leave the queue as they came. */
function runsOf(ids: number[]): [first: number, last: number][] {
  const runs: [number, number][] = [];
  for (const id of ids.toSorted((a, b) => a - b)) {
    const run = runs.at(-1);
    if (run && id === run[1] + 1) run[1] = id;
    else runs.push([id, id]);
  }
  return runs;
}

type Outcome = Omit<CacheChange, 'collection' | 'scope' | 'itemId' | 'operation'>;

interface WrittenOutcomes {
  done: SyncQueueRow[];
  refused: { row: SyncQueueRow; refusal: Refusal }[];
  /** What their servers call the records that rows have made. */
  names: { rowId: number; mapping: IdMappingRow }[];
}

/** What a pass has achieved and has still to write down. */
export class Settlement {
  /** Rows that are still in the queue; their authors may discard them while a pass runs. */
  present = new Set<number>();

  #done: WrittenOutcomes['done'] = [];
  #refused: WrittenOutcomes['refused'] = [];
  #names: WrittenOutcomes['names'] = [];
  #changes: CacheChange[] = [];
  #created: NewIdentifier[] = [];
  #next = performance.now() + INTERVAL_MS;
  #running: Promise<void> | undefined;
  #failure: unknown;

  /** The row can leave the queue, with what that means for the cached lists. */
  add(row: SyncQueueRow, change: Outcome): void {
    this.#done.push(row);
    this.#show(row, change);
  }

  /** The row stays, for its author to decide about. */
  refuse(row: SyncQueueRow, refusal: Refusal, change: Outcome): void {
    this.#refused.push({ row, refusal });
    this.#show(row, change);
  }

  #show(row: SyncQueueRow, change: Outcome): void {
    const { collection, itemId, operation } = row;
    if (collection) this.#changes.push({ collection, scope: scopeOf(row), itemId, operation, ...change });
  }

  addIdentifier(row: SyncQueueRow, localId: string, serverId: string, lost?: IdMappingRow['lost']): void {
    const { collection } = row;
    const source = syncSourceOf(row.source);
    const mapping = { localId, serverId, collection, source, mappedAt: Date.now() };
    this.#names.push({ rowId: row.id, mapping: lost ? { ...mapping, lost } : mapping });
    if (serverId) this.#created.push({ localId, serverId, collection, scope: scopeOf(row) });
  }

  /** When it is time, lets the store work while the next rows are on their way. */
  writeMeanwhile(): void {
    if (this.#failure) throw this.#failure;
    if (performance.now() < this.#next) return;
    this.#running ??= this.#write()
      .catch(error => {
        this.#failure = error;
      })
      .finally(() => {
        this.#running = undefined;
      });
  }

  async complete(): Promise<void> {
    await this.#running;
    await this.#write();
  }

  /**
   * First the cached lists, then identifiers and rows together. A page closed before that leaves the rows, and
   * their keys let the servers recognise what they have already.
   */
  async #write(): Promise<void> {
    const outcomes = { done: this.#done, refused: this.#refused, names: this.#names };
    const start = performance.now();
    applyToCache(this.#changes, this.#created);
    tellSaved();
    const end = performance.now();
    this.#next = end + Math.max(INTERVAL_MS, LEAST_SHARE * (end - start));
    [this.#done, this.#refused, this.#names, this.#changes, this.#created] = [[], [], [], [], []];
    try {
      await withRoom(() => this.#store(outcomes));
    } catch (error) {
      if (!isFull(error)) throw error;
      await this.#storeWithoutRoom(outcomes);
    }
  }

  /** Rows can always leave the queue. What has to be written down is tried again, or sent once more under its key. */
  async #storeWithoutRoom({ done, refused, names }: WrittenOutcomes): Promise<void> {
    const named = new Set(names.map(({ rowId }) => rowId));
    this.#done.unshift(...done.filter(({ id }) => named.has(id)));
    this.#refused.unshift(...refused);
    this.#names.unshift(...names);
    await this.#store({ done: done.filter(({ id }) => !named.has(id)), refused: [], names: [] });
  }

  async #store({ done, refused, names }: WrittenOutcomes): Promise<void> {
    await db.transaction('rw', db.syncQueue, db.idMappings, async () => {
      for (const [first, last] of runsOf(done.map(({ id }) => id))) {
        await db.syncQueue.where(':id').between(first, last, true, true).delete();
      }
      if (refused.length > 0) {
        // Only rows that are still there: their authors may have discarded them meanwhile.
        const marks = refused.map(({ row, refusal }) => ({
          key: row.id,
          changes: { retries: REFUSED, refusal },
        }));
        await db.syncQueue.bulkUpdate(marks);
      }
      if (names.length > 0) await db.idMappings.bulkPut(names.map(({ mapping }) => mapping));
      this.present = new Set(await db.syncQueue.toCollection().primaryKeys());
    });
    for (const { source } of [...done, ...refused.map(({ row }) => row)]) decrementPendingCount(source);
    await restoreOvertaken(refused.flatMap(({ row }) => row.overtook ?? []));
  }
}
