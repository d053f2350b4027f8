import { raise } from '#core/events/windowEvents';
import { type Fields, isRecord } from '#core/kit/answers';
import { isServerAvailable } from './availability';
import { db } from './database';
import { bornWith, Line } from './line';
import {
  answeredChildId,
  answeredId,
  bodyToSend,
  bodyWithServerIds,
  createdId,
  existingId,
  namedLocalIds,
  readMappings,
  segmentsOf,
  temporaryChildOf,
  withServerIds,
} from './localIds';
import { overtake } from './overtaking';
import { concernedBy } from './recordOrder';
import { openSecrets, withoutSecrets } from './secretFields';
import { ServerHealth, type State } from './serverHealth';
import { Settlement } from './settlement';
import {
  isRefused,
  type Refusal,
  SYNC_SOURCES,
  type SyncQueueRow,
  type SyncSource,
  syncSourceOf,
} from './store';
import {
  type Failure,
  hasReason,
  isBackingOff,
  isOutOfReach,
  messageOf,
  refusalDetail,
  timeFor,
  verdictOf,
} from './syncRules';
import { getSyncUser } from './syncUser';
import { createUuid } from './uuid';

export interface SyncRequestOptions {
  method: string;
  headers: Record<string, string>;
  body?: string;
  timeoutMs?: number;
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

/** Writes of different records go side by side: on a line of 50 ms that is what takes the time. */
const SIDE_BY_SIDE = 4;
/** Larger bodies go one by one, in a pass of their own that nothing else has to wait for. */
const LARGE = 50_000;
const PARENT_REFUSED = 'This could not be sent, because the record it belongs to was not accepted.';
const PARENT_UNKNOWN =
  'This could not be sent, because the server did not say under which number it has the record that it belongs to.';

export interface PassOptions {
  /** Also what waits a little after it got no answer, and servers that seem to be away. */
  force: boolean;
  large: boolean;
}

/** One replay of the queue, from a snapshot; what is queued meanwhile waits for the next. */
export class SyncPass {
  readonly result: SyncResult = { synced: 0, failed: 0, total: 0 };

  readonly #settlement = new Settlement();
  readonly #ids = new Map<string, string>();
  readonly #lost = new Map<string, 'refused' | 'exists'>();
  readonly #health = new ServerHealth(source => this.#askState(source));
  /** How many rows of the snapshot still concern an item. */
  readonly #waiting = new Map<string, number>();
  /** What colleagues have changed here and not sent yet, by the records that they changed. */
  readonly #ofOthers = new Map<string, SyncQueueRow[]>();
  readonly #onTheWay: Record<SyncSource, number> = { ehr: 0, lis: 0, surveillance: 0 };

  constructor(
    private readonly clients: ReadonlyMap<SyncSource, SyncClient>,
    private readonly options: PassOptions,
  ) {}

  async run(): Promise<void> {
    const rows = await this.#load();
    this.result.total = rows.filter(row => this.#isMine(row)).length;
    try {
      await this.#sendAll(new Line(rows, this.#ids));
    } finally {
      await this.#settlement.complete();
    }
  }

  /** Whether rows are left that only the other kind of pass sends. */
  leavesOthers = false;

  #isMine({ size, data }: SyncQueueRow): boolean {
    return (size ?? JSON.stringify(data)?.length ?? 0) > LARGE === this.options.large;
  }

  async #load(): Promise<SyncQueueRow[]> {
    // In the order of their keys, which no correction of the device's clock can turn round.
    const rows = await db.syncQueue.toArray();
    const waiting = rows.filter(row => !isRefused(row));
    const named = new Set(
      waiting.flatMap(row => [...namedLocalIds(row), ...bornWith(row), row.itemId ?? '']),
    );
    const mappings = await db.idMappings.bulkGet([...named]);
    const known = readMappings(mappings.filter(mapping => mapping !== undefined));
    for (const [localId, serverId] of known.ids) this.#ids.set(localId, serverId);
    for (const [localId, why] of known.lost) this.#lost.set(localId, why);
    for (const row of waiting) {
      this.#settlement.present.add(row.id);
      this.#count(row, 1);
      this.leavesOthers ||= !this.#isMine(row);
      if (this.#isOfSomebodyElse(row)) {
        for (const key of concernedBy(row, this.#ids).changes) {
          this.#ofOthers.set(key, [...(this.#ofOthers.get(key) ?? []), row]);
        }
      }
    }
    return waiting;
  }

  #itemKey(id: string): string {
    return this.#ids.get(id) ?? id;
  }

  #count({ itemId }: SyncQueueRow, change: number): void {
    if (itemId) this.#waiting.set(itemId, (this.#waiting.get(itemId) ?? 0) + change);
  }

  #isOfSomebodyElse({ userId, source }: SyncQueueRow): boolean {
    return Boolean(userId) && userId !== getSyncUser(source);
  }

  #mayGo(row: SyncQueueRow): boolean {
    const source = syncSourceOf(row.source);
    const isThere = this.options.force || isServerAvailable(source);
    if (!isThere || !this.clients.has(source) || this.#health.isClosed(row)) return false;
    return this.#isMine(row) && !this.#isOfSomebodyElse(row) && !isBackingOff(row, this.options.force);
  }

  /** Until a server has answered, one row at a time is enough to find out whether it is there. */
  #width(source: SyncSource): number {
    return this.#health.hasAnswered(source) && !this.options.large ? SIDE_BY_SIDE : 1;
  }

  #sendAll(line: Line): Promise<void> {
    let isOver = false;
    return new Promise((resolve, reject) => {
      const end = (error: unknown) => {
        isOver = true;
        reject(error);
      };
      const goOn = () => {
        if (isOver) return;
        for (const source of SYNC_SOURCES) {
          while (this.#onTheWay[source] < this.#width(source)) {
            const next = line.next(source);
            if (!next) break;
            const { row } = next;
            // Its author may have discarded it meanwhile.
            const isPresent = this.#settlement.present.has(row.id);
            if (!isPresent || next.isHeld || !this.#mayGo(row)) {
              line.done(row, isPresent);
              continue;
            }
            this.#onTheWay[source] += 1;
            this.#send(row)
              .then(isThrough => {
                this.#onTheWay[source] -= 1;
                this.#count(row, -1);
                line.done(row, !isThrough);
                this.#settlement.writeMeanwhile();
                goOn();
              })
              .catch(end);
          }
        }
        if (SYNC_SOURCES.every(source => this.#onTheWay[source] === 0)) resolve();
      };
      goOn();
    });
  }

  async #askState(source: SyncSource): Promise<State> {
    const probe = this.clients.get(source)!.request('/auth/me', { method: 'GET', headers: {} });
    return probe.then(
      () => 'fine',
      (failure: Failure) => {
        if (failure.status === 401) return 'signed out';
        return isOutOfReach(failure) || failure.status! >= 500 ? 'in trouble' : 'fine';
      },
    );
  }

  /** Lets a later change win over what a colleague has entered before it and not sent yet. */
  #overtake(row: SyncQueueRow): Promise<() => Promise<void>> {
    if (this.#ofOthers.size === 0) return Promise.resolve(async () => {});
    const earlier = concernedBy(row, this.#ids).changes.flatMap(key => this.#ofOthers.get(key) ?? []);
    return overtake(
      row,
      [...new Set(earlier)].map(({ id }) => id).filter(id => id < row.id),
    );
  }

  /** Sends one row; false when it stays in the queue for a later pass. */
  async #send(row: SyncQueueRow): Promise<boolean> {
    const source = syncSourceOf(row.source);
    const lost = [...namedLocalIds(row)].find(id => !this.#ids.has(id) && this.#lost.has(id));
    if (lost) {
      this.#refuse(row, { message: this.#lost.get(lost) === 'exists' ? PARENT_UNKNOWN : PARENT_REFUSED });
      return true;
    }

    const client = this.clients.get(source)!;
    const body = bodyWithServerIds(await openSecrets(row.data), this.#ids);
    const key = row.idempotencyKey || `ik_${row.id}_${row.timestamp}`;
    const headers: Record<string, string> = {
      'Content-Type': 'application/json',
      'X-Idempotency-Key': key,
      'Idempotency-Key': key,
    };
    if (row.facilityId) headers['x-facility-id'] = row.facilityId;
    const giveWay = await this.#overtake(row);
    // All that took a moment, in which somebody else may have signed in.
    if (this.#isOfSomebodyElse(row)) return false;
    const text = bodyToSend(row, body);
    const options = {
      method: row.method,
      headers,
      body: text,
      timeoutMs: timeFor(text?.length ?? 0, row.unanswered),
    };
    try {
      const answer = await client.request(withServerIds(row.endpoint, this.#ids), options);
      this.#health.noteAnswer(row);
      this.#accept(row, body, answer);
      return true;
    } catch (error) {
      const isThrough = await this.#fail(row, (error ?? {}) as Failure);
      if (isThrough) await giveWay();
      return isThrough;
    }
  }

  #accept(row: SyncQueueRow, body: unknown, answer: unknown): void {
    const { operation, itemId } = row;
    const localId = createdId(row);
    let serverId = answeredId(answer);
    // Some servers answer a new part with the whole that it belongs to.
    const namesParent =
      operation === 'create' && segmentsOf(withServerIds(row.endpoint, this.#ids)).includes(serverId ?? '');
    // And an action may answer with another record than the one it was done to.
    const namesOther = operation !== 'create' && itemId !== null && serverId !== this.#itemKey(itemId);
    if (namesParent || namesOther) serverId = null;
    if (localId && serverId && localId !== serverId) this.#learn(row, localId, serverId);

    const temporaryChild = temporaryChildOf(row.data);
    const childId = temporaryChild && answeredChildId(answer);
    if (temporaryChild && childId && childId !== temporaryChild) this.#learn(row, temporaryChild, childId);
    // Taken, but under a name that only the server knows.
    if (localId && !serverId) this.#lose(row, 'exists');

    this.result.synced += 1;
    const knownId = serverId ?? (itemId && this.#itemKey(itemId));
    if (operation === 'delete') {
      this.#settlement.add(row, { kind: 'deleted', serverId: knownId });
      return;
    }
    const answered = isRecord(answer) && isRecord(answer.data) ? answer.data : answer;
    const ownAnswer = serverId && isRecord(answered) ? answered : undefined;
    const entered = isRecord(body) ? body : undefined;
    const record: Fields = withoutSecrets(
      operation === 'create' ? { ...entered, ...ownAnswer } : { ...(ownAnswer ?? entered) },
    );
    if (childId) {
      record.childPatientId = childId;
      delete record._tempChildPatientId;
    }
    const keepsLocalFields = itemId !== null && (this.#waiting.get(itemId) ?? 0) > 1;
    const isNew = operation === 'create';
    this.#settlement.add(row, { kind: 'saved', serverId: knownId, record, isNew, keepsLocalFields });
  }

  #learn(row: SyncQueueRow, localId: string, serverId: string): void {
    this.#ids.set(localId, serverId);
    this.#settlement.addIdentifier(row, localId, serverId);
  }

  /** Remembers that no identifier will come, so that what refers to the record is not sent without one. */
  #lose(row: SyncQueueRow, why: 'refused' | 'exists'): void {
    for (const localId of [createdId(row), temporaryChildOf(row.data)]) {
      if (!localId || this.#ids.has(localId)) continue;
      this.#lost.set(localId, why);
      this.#settlement.addIdentifier(row, localId, '', why);
    }
  }

  async #fail(row: SyncQueueRow, failure: Failure): Promise<boolean> {
    const source = syncSourceOf(row.source);
    const verdict = verdictOf(row, failure);
    // What meets everything that is sent now says nothing about this write; a wrong PIN does, also as a 401.
    const state = verdict === 'failed' ? await this.#health.stateOf(source) : 'fine';
    if (state === 'signed out') return this.#waitForSignIn(source);
    const unanswered = (row.unanswered ?? 0) + 1;
    if (verdict === 'silent' || state === 'in trouble') {
      await this.#health.noteSilence(row);
      return this.#retryLater(row, { unanswered });
    }
    if (verdict === 'under way') return this.#retryLater(row, { unanswered });
    // Earlier versions sent another text first: that one the server knows.
    if (failure.status === 422 && !hasReason(failure) && !row.isVerbatim) {
      return this.#sendAnew(row, { isVerbatim: true });
    }
    // The session is fine, so the server means what came with the write, as a wrong PIN.
    const isItsFault = verdict !== 'failed' || (failure.status === 401 && hasReason(failure));
    if (!isItsFault) {
      this.#health.noteFailure(row);
      return this.#retryLater(row, { retries: row.retries + 1, problem: messageOf(failure) });
    }
    this.#health.noteAnswer(row);
    if (row.isRepeated && verdict !== 'gone already') {
      // The refusal may be the old one, which servers repeat for a key.
      return this.#sendAnew(row, { idempotencyKey: createUuid(), isRepeated: undefined });
    }
    if (verdict === 'gone already') this.#accept(row, null, null);
    else if (verdict === 'exists already') this.#refuseExisting(row, failure);
    else this.#refuse(row, failure);
    return true;
  }

  async #sendAnew(row: SyncQueueRow, changes: Partial<SyncQueueRow>): Promise<boolean> {
    await db.syncQueue.update(row.id, changes);
    return this.#send({ ...row, ...changes });
  }

  #waitForSignIn(source: SyncSource): false {
    this.#health.close(source);
    this.result.failed += 1;
    try {
      this.clients.get(source)?.onSessionExpired?.();
    } catch (error) {
      console.error(error);
    }
    return false;
  }

  async #retryLater(row: SyncQueueRow, changes: Partial<SyncQueueRow>): Promise<false> {
    this.result.failed += 1;
    const attempt = { unanswered: 0, ...changes, lastRetryAt: Date.now() };
    // A device without room for that only tries again sooner.
    await db.syncQueue.update(row.id, attempt).catch(() => {});
    return false;
  }

  /** Repetitions get the answer to the first attempt, so this is about another record: its author must decide. */
  #refuseExisting(row: SyncQueueRow, failure: Failure): void {
    const localId = createdId(row);
    const serverId = existingId(failure.data);
    if (localId && serverId) this.#learn(row, localId, serverId);
    this.#refuse(row, failure, { alreadyOnServer: true });
  }

  #refuse(row: SyncQueueRow, failure: Failure, flags: Pick<Refusal, 'alreadyOnServer'> = {}): void {
    this.#lose(row, 'refused');
    const message = messageOf(failure);
    const serverId = row.itemId && this.#itemKey(row.itemId);
    const error = message || `Server rejected (${failure.status})`;
    const refusal = { at: Date.now(), status: failure.status ?? null, message, ...flags };
    this.#settlement.refuse(row, refusal, { kind: 'refused', serverId, error });
    this.result.failed += 1;
    raise('velto:sync-refused', { ...refusalDetail(row, failure, withoutSecrets(row.data)), ...flags });
  }
}
