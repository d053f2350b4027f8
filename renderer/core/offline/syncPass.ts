import { raise, type SyncRefusedDetail } from '#core/events/windowEvents';
import { isDepartmentRefusal } from '#core/http/ApiError';
import { db, withRoom } from './database';
import {
  answeredChildId,
  answeredId,
  bodyToSend,
  bodyWithServerIds,
  createdId,
  existingId,
  type Fields,
  isFields,
  namedLocalIds,
  readMappings,
  segmentsOf,
  shownBody,
  temporaryChildOf,
  withServerIds,
} from './localIds';
import { decrementPendingCount } from './pendingCounts';
import { HeldWrites } from './recordOrder';
import { openSecrets, withoutSecrets } from './secretFields';
import { type IdMappingRow, type SyncQueueRow, type SyncSource, syncSourceOf } from './store';
import { applyToCache, type CacheChange, type NewIdentifier } from './syncedRecords';
import { getSyncUser } from './syncUser';

export interface SyncRequestOptions {
  method: string;
  headers: Record<string, string>;
  body?: string;
}

export interface SyncClient {
  /** Sends one call and fails as the REST clients do: `status` and `data` only when the server answered. */
  request: (endpoint: string, options: SyncRequestOptions) => Promise<unknown>;
  /** Called when a replayed write is answered 401. */
  onSessionExpired?: () => void;
}

export interface SyncResult {
  synced: number;
  failed: number;
  total: number;
}

interface Failure {
  status?: number;
  data?: Fields;
  message?: unknown;
}

/** A row that its server keeps failing on is given up at this attempt. */
const MOST_FAILURES = 5;
const LONGEST_WAIT_MS = 300_000;
const LONGEST_SILENCE_MS = 60_000;
/**
 * Outcomes are written together: often enough to lose little with a closed page, and so seldom that rewriting
 * long cached lists takes no more than a small part of the time.
 */
const SETTLE_MS = 250;
const SETTLE_SHARE = 30;
/** After this many rows in a row without an answer, the server is taken to be out of reach. */
const SILENT_ROWS = 2;

const OUT_OF_REACH = [408, 425, 429, 502, 503, 504];
const PARENT_REFUSED = 'This could not be sent, because the record it belongs to was not accepted.';
const CHANGES_KEPT = 'Changes to it that were entered here cannot be sent yet and are kept.';

// A status of success comes with an answer that was broken off: the write is repeated to hear it again.
const isOutOfReach = (status: number | undefined) =>
  status === undefined || status < 400 || OUT_OF_REACH.includes(status);

function isBackingOff(row: SyncQueueRow, force: boolean): boolean {
  if (!row.lastRetryAt) return false;
  const passed = Date.now() - row.lastRetryAt;
  // A clock that was set back must not keep a row waiting for years.
  if (passed < 0) return false;
  if (row.retries > 0) return passed < Math.min(1000 * 2 ** row.retries, LONGEST_WAIT_MS);
  return !force && passed < Math.min(1000 * 2 ** (row.unanswered ?? 0), LONGEST_SILENCE_MS);
}

/** The server's own words; a list of them becomes one text. */
function messageOf(failure: Failure): string {
  const message = failure.data?.message ?? failure.message ?? '';
  if (Array.isArray(message)) return message.join(' ');
  return typeof message === 'string' ? message : JSON.stringify(message);
}

// A conflict with a code of its own ("bed taken") is no sign that the new record exists.
const existsAlready = (failure: Failure) =>
  !isDepartmentRefusal(failure) && /^$|EXIST|DUPLICATE/i.test(String(failure.data?.code ?? ''));

/** One replay of the queue, from a snapshot; what is queued meanwhile waits for the next. */
export class SyncPass {
  readonly result: SyncResult = { synced: 0, failed: 0, total: 0 };

  readonly #ids = new Map<string, string>();
  readonly #lost = new Map<string, 'refused' | 'exists'>();
  readonly #held = new HeldWrites(this.#ids);
  /** Records of this device whose create still waits in the queue. */
  readonly #awaited = new Set<string>();
  readonly #blocked = new Set<SyncSource>();
  readonly #silence = new Map<SyncSource, number>();
  /** How many rows of the snapshot still concern an item. */
  readonly #waiting = new Map<string, number>();

  #present = new Set<number>();
  #done: SyncQueueRow[] = [];
  #mappings: IdMappingRow[] = [];
  #changes: CacheChange[] = [];
  #created: NewIdentifier[] = [];
  #settleNext = performance.now() + SETTLE_MS;
  #settling: Promise<void> | undefined;
  #storeFailure: unknown;

  constructor(
    private readonly clients: ReadonlyMap<SyncSource, SyncClient>,
    private readonly force: boolean,
  ) {}

  async run(): Promise<void> {
    const rows = await this.#load();
    this.result.total = rows.length;
    try {
      for (const [place, row] of rows.entries()) {
        if (!this.#present.has(row.id)) continue;
        if (!this.#mayGo(row)) this.#held.add(row);
        else await this.#send(row, () => rows.slice(place + 1));
        this.#count(row, -1);
        if (performance.now() > this.#settleNext) this.#settleMeanwhile();
        if (this.#storeFailure) throw this.#storeFailure;
      }
    } finally {
      await this.#settling;
      await this.#settle();
    }
  }

  async #load(): Promise<SyncQueueRow[]> {
    // In the order of their keys, which no correction of the device's clock can turn round.
    const [rows, mappings] = await db.transaction('r', db.syncQueue, db.idMappings, () =>
      Promise.all([db.syncQueue.toArray(), db.idMappings.toArray()]),
    );
    const known = readMappings(mappings);
    for (const [localId, serverId] of known.ids) this.#ids.set(localId, serverId);
    for (const [localId, why] of known.lost) this.#lost.set(localId, why);
    for (const row of rows) {
      this.#present.add(row.id);
      this.#count(row, 1);
      for (const id of [createdId(row), temporaryChildOf(row.data)]) if (id) this.#awaited.add(id);
    }
    return rows;
  }

  #itemKey(id: string): string {
    return this.#ids.get(id) ?? id;
  }

  #count({ itemId }: SyncQueueRow, change: number): void {
    if (itemId) this.#waiting.set(itemId, (this.#waiting.get(itemId) ?? 0) + change);
  }

  /** Whether the row can be sent now; a row whose record can never exist is refused here. */
  #mayGo(row: SyncQueueRow): boolean {
    const source = syncSourceOf(row.source);
    if (!this.clients.has(source) || this.#blocked.has(source)) return false;
    if (row.userId && row.userId !== getSyncUser(source)) return false;
    if (isBackingOff(row, this.force) || this.#held.blocks(row)) return false;
    for (const id of namedLocalIds(row)) {
      if (this.#ids.has(id)) continue;
      if (this.#awaited.has(id) || this.#lost.get(id) === 'exists') return false;
    }
    return true;
  }

  /** Whether the server works for anything but the write that it just failed on. */
  #worksOtherwise(source: SyncSource): Promise<boolean> {
    return this.clients
      .get(source)!
      .request('/auth/me', { method: 'GET', headers: {} })
      .then(
        () => true,
        ({ status }: Failure) => !isOutOfReach(status) && status! < 500,
      );
  }

  async #send(row: SyncQueueRow, later: () => readonly SyncQueueRow[]): Promise<void> {
    const source = syncSourceOf(row.source);
    const orphaned = [...namedLocalIds(row)].some(id => !this.#ids.has(id) && this.#lost.has(id));
    if (orphaned) return this.#refuse(row, { message: PARENT_REFUSED });

    const client = this.clients.get(source)!;
    const body = bodyWithServerIds(await openSecrets(row.data), this.#ids);
    const key = row.idempotencyKey || `ik_${row.id}_${row.timestamp}`;
    const headers: Record<string, string> = {
      'Content-Type': 'application/json',
      'X-Idempotency-Key': key,
      'Idempotency-Key': key,
    };
    if (row.facilityId) headers['x-facility-id'] = row.facilityId;
    // Opening the body took a moment, in which somebody else may have signed in.
    if (row.userId && row.userId !== getSyncUser(source)) {
      this.#held.add(row);
      return;
    }
    const options = { method: row.method, headers, body: bodyToSend(row, body) };
    let answer: unknown;
    try {
      answer = await client.request(withServerIds(row.endpoint, this.#ids), options);
    } catch (error) {
      return this.#fail(row, (error ?? {}) as Failure, later);
    }
    this.#silence.delete(source);
    this.#accept(row, body, answer);
  }

  #accept(row: SyncQueueRow, body: unknown, answer: unknown): void {
    const { collection, operation, itemId } = row;
    const scope = row.cacheScope ?? null;
    const localId = createdId(row);
    let serverId = answeredId(answer);
    // Some servers answer a new part with the whole that it belongs to.
    const namesParent =
      operation === 'create' && segmentsOf(withServerIds(row.endpoint, this.#ids)).includes(serverId ?? '');
    if (namesParent) serverId = null;
    if (localId && serverId && localId !== serverId) this.#learn(row, localId, serverId);

    const temporaryChild = temporaryChildOf(row.data);
    const childId = temporaryChild && answeredChildId(answer);
    if (temporaryChild && childId && childId !== temporaryChild) this.#learn(row, temporaryChild, childId);
    // Taken, but under a name that only the server knows: what was entered for it can only wait.
    if (localId && !serverId) this.#lose(row, 'exists');
    if (localId) this.#awaited.delete(localId);
    if (temporaryChild) this.#awaited.delete(temporaryChild);

    this.result.synced += 1;
    this.#done.push(row);
    if (!collection) return;
    if (operation === 'delete') {
      const deletedId = itemId && this.#itemKey(itemId);
      this.#changes.push({ collection, scope, kind: 'deleted', itemId, serverId: deletedId });
      return;
    }
    const answered = isFields(answer) && isFields(answer.data) ? answer.data : answer;
    const ownAnswer = serverId && isFields(answered) ? answered : undefined;
    const entered = isFields(body) ? body : undefined;
    const record: Fields = withoutSecrets(
      operation === 'create' ? { ...entered, ...ownAnswer } : { ...(ownAnswer ?? entered) },
    );
    if (childId) {
      record.childPatientId = childId;
      delete record._tempChildPatientId;
    }
    this.#changes.push({
      collection,
      scope,
      kind: 'saved',
      itemId,
      serverId: serverId ?? (itemId && this.#itemKey(itemId)),
      record,
      keepsLocalFields: itemId !== null && (this.#waiting.get(itemId) ?? 0) > 1,
    });
  }

  #learn(row: SyncQueueRow, localId: string, serverId: string): void {
    const { collection } = row;
    this.#ids.set(localId, serverId);
    const source = syncSourceOf(row.source);
    this.#mappings.push({ localId, serverId, collection, source, mappedAt: Date.now() });
    this.#created.push({ localId, serverId, collection, scope: row.cacheScope ?? null });
  }

  /** Remembers that no identifier will come, so that what refers to the record is not sent without one. */
  #lose(row: SyncQueueRow, why: 'refused' | 'exists'): void {
    const source = syncSourceOf(row.source);
    for (const localId of [createdId(row), temporaryChildOf(row.data)]) {
      if (!localId || this.#ids.has(localId)) continue;
      this.#awaited.delete(localId);
      this.#lost.set(localId, why);
      const { collection } = row;
      this.#mappings.push({ localId, serverId: '', lost: why, collection, source, mappedAt: Date.now() });
    }
  }

  async #fail(row: SyncQueueRow, failure: Failure, later: () => readonly SyncQueueRow[]): Promise<void> {
    const source = syncSourceOf(row.source);
    const { status } = failure;
    if (isOutOfReach(status)) return this.#noteSilence(row, source);
    this.#silence.delete(source);
    if (status === 401) {
      try {
        this.clients.get(source)?.onSessionExpired?.();
      } catch (error) {
        console.error(error);
      }
      this.#blocked.add(source);
      this.#held.add(row);
      this.result.failed += 1;
      return;
    }
    if (status === 404 && row.operation === 'delete') return this.#accept(row, null, null);
    if (status === 409 && row.operation === 'create' && existsAlready(failure)) {
      return this.#acceptExisting(row, failure, later);
    }
    // A refusal without the server's words is some machine's on the way there, e.g. while it is being updated.
    const isFinal = status! < 500 && Object.keys(failure.data ?? {}).length > 0;
    if (isFinal) return this.#refuse(row, failure);
    // A server in trouble fails on everything, which says nothing about this write.
    if (!(await this.#worksOtherwise(source))) return this.#noteSilence(row, source);
    if (row.retries + 1 < MOST_FAILURES) return this.#retryLater(row, { retries: row.retries + 1 });
    return this.#refuse(row, failure, { gaveUp: true });
  }

  #noteSilence(row: SyncQueueRow, source: SyncSource): Promise<void> {
    const silent = (this.#silence.get(source) ?? 0) + 1;
    this.#silence.set(source, silent);
    if (silent >= SILENT_ROWS) this.#blocked.add(source);
    return this.#retryLater(row, { unanswered: (row.unanswered ?? 0) + 1 });
  }

  async #retryLater(row: SyncQueueRow, changes: Partial<SyncQueueRow>): Promise<void> {
    this.result.failed += 1;
    this.#held.add(row);
    await db.syncQueue.update(row.id, { unanswered: 0, ...changes, lastRetryAt: Date.now() });
  }

  #acceptExisting(row: SyncQueueRow, failure: Failure, later: () => readonly SyncQueueRow[]): void {
    const { collection, itemId } = row;
    const localId = createdId(row);
    const serverId = existingId(failure.data);
    let message = messageOf(failure);
    if (localId && serverId) {
      this.#learn(row, localId, serverId);
      this.#awaited.delete(localId);
    } else if (localId) {
      this.#lose(row, 'exists');
      if (later().some(other => namedLocalIds(other).has(localId)))
        message = `${message} ${CHANGES_KEPT}`.trim();
    }
    if (itemId && collection) {
      const scope = row.cacheScope ?? null;
      this.#changes.push({ collection, scope, kind: 'saved', itemId, serverId: serverId ?? itemId });
    }
    this.#tell(row, failure, message, { alreadyOnServer: true });
    this.#done.push(row);
    this.result.synced += 1;
  }

  #refuse(row: SyncQueueRow, failure: Failure, flags: Partial<SyncRefusedDetail> = {}): void {
    const { collection, itemId } = row;
    const message = messageOf(failure);
    this.#lose(row, 'refused');
    if (itemId && collection) {
      const scope = row.cacheScope ?? null;
      const error = message || `Server rejected (${failure.status})`;
      const serverId = this.#itemKey(itemId);
      this.#changes.push({ collection, scope, kind: 'refused', itemId, serverId, error });
    }
    this.#tell(row, failure, message, flags);
    this.#done.push(row);
    this.result.failed += 1;
  }

  // Told before the row is deleted: a page that is closed in between tells it again rather than never.
  #tell(row: SyncQueueRow, failure: Failure, message: string, flags: Partial<SyncRefusedDetail>): void {
    const { collection, endpoint, method, operation, timestamp } = row;
    raise('velto:sync-refused', {
      collection,
      endpoint,
      method,
      operation,
      data: shownBody(row),
      queuedAt: timestamp,
      status: failure.status ?? null,
      message,
      ...flags,
    });
  }

  /** The store works while the next rows are on their way. */
  #settleMeanwhile(): void {
    this.#settling ??= this.#settle()
      .catch(error => {
        this.#storeFailure = error;
      })
      .finally(() => {
        this.#settling = undefined;
      });
  }

  /**
   * Writes the outcomes so far: first the cached lists, then identifiers and rows together. A page closed
   * before that leaves the rows, and their keys let the servers recognise what they have already.
   */
  async #settle(): Promise<void> {
    const [done, mappings] = [this.#done, this.#mappings];
    const start = performance.now();
    applyToCache(this.#changes, this.#created);
    const end = performance.now();
    this.#settleNext = end + Math.max(SETTLE_MS, SETTLE_SHARE * (end - start));
    [this.#done, this.#mappings, this.#changes, this.#created] = [[], [], [], []];
    await withRoom(() =>
      db.transaction('rw', db.syncQueue, db.idMappings, async () => {
        if (done.length > 0) await db.syncQueue.bulkDelete(done.map(({ id }) => id));
        if (mappings.length > 0) await db.idMappings.bulkPut(mappings);
        this.#present = new Set(await db.syncQueue.toCollection().primaryKeys());
      }),
    );
    for (const { source } of done) decrementPendingCount(source);
  }
}
