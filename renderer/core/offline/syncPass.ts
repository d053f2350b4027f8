import { raise } from '#core/events/windowEvents';
import { type Fields, isRecord } from '#core/kit/answers';
import { db } from './database';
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
import { HeldWrites } from './recordOrder';
import { openSecrets, withoutSecrets } from './secretFields';
import { Settlement } from './settlement';
import { isRefused, type Refusal, type SyncQueueRow, type SyncSource, syncSourceOf } from './store';
import {
  type Failure,
  hasReason,
  isBackingOff,
  isOutOfReach,
  messageOf,
  refusalDetail,
  verdictOf,
} from './syncRules';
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

/** After this many rows in a row without an answer, the server is taken to be out of reach. */
const SILENT_ROWS = 2;
const PARENT_REFUSED = 'This could not be sent, because the record it belongs to was not accepted.';
const PARENT_UNKNOWN =
  'This could not be sent, because the server did not say under which number it has the record that it belongs to.';

/** One replay of the queue, from a snapshot; what is queued meanwhile waits for the next. */
export class SyncPass {
  readonly result: SyncResult = { synced: 0, failed: 0, total: 0 };

  readonly #settlement = new Settlement();
  readonly #ids = new Map<string, string>();
  readonly #lost = new Map<string, 'refused' | 'exists'>();
  readonly #held = new HeldWrites(this.#ids);
  /** Records of this device whose create still waits in the queue. */
  readonly #awaited = new Set<string>();
  readonly #blocked = new Set<SyncSource>();
  readonly #silence = new Map<SyncSource, number>();
  /** How many rows of the snapshot still concern an item. */
  readonly #waiting = new Map<string, number>();

  constructor(
    private readonly clients: ReadonlyMap<SyncSource, SyncClient>,
    private readonly force: boolean,
  ) {}

  async run(): Promise<void> {
    const rows = await this.#load();
    this.result.total = rows.length;
    try {
      for (const row of rows) {
        if (!this.#settlement.present.has(row.id)) continue;
        if (this.#mayGo(row)) await this.#send(row);
        else this.#held.add(row);
        this.#count(row, -1);
        this.#settlement.writeMeanwhile();
      }
    } finally {
      await this.#settlement.complete();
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
    const waiting = rows.filter(row => !isRefused(row));
    for (const row of waiting) {
      this.#settlement.present.add(row.id);
      this.#count(row, 1);
      for (const id of [createdId(row), temporaryChildOf(row.data)]) if (id) this.#awaited.add(id);
    }
    return waiting;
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
    return ![...namedLocalIds(row)].some(id => !this.#ids.has(id) && this.#awaited.has(id));
  }

  /** How the server does with anything but the write that it just failed on. */
  #stateOf(source: SyncSource): Promise<'fine' | 'signed out' | 'in trouble'> {
    const probe = this.clients.get(source)!.request('/auth/me', { method: 'GET', headers: {} });
    return probe.then(
      () => 'fine',
      (failure: Failure) => {
        if (failure.status === 401) return 'signed out';
        return isOutOfReach(failure) || failure.status! >= 500 ? 'in trouble' : 'fine';
      },
    );
  }

  async #send(row: SyncQueueRow): Promise<void> {
    const source = syncSourceOf(row.source);
    const lost = [...namedLocalIds(row)].find(id => !this.#ids.has(id) && this.#lost.has(id));
    if (lost) {
      const message = this.#lost.get(lost) === 'exists' ? PARENT_UNKNOWN : PARENT_REFUSED;
      return this.#refuse(row, { message });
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
      return this.#fail(row, (error ?? {}) as Failure);
    }
    this.#silence.delete(source);
    this.#accept(row, body, answer);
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
    this.#awaited.delete(localId);
    this.#settlement.addIdentifier(row, localId, serverId);
  }

  /** Remembers that no identifier will come, so that what refers to the record is not sent without one. */
  #lose(row: SyncQueueRow, why: 'refused' | 'exists'): void {
    for (const localId of [createdId(row), temporaryChildOf(row.data)]) {
      if (!localId || this.#ids.has(localId)) continue;
      this.#lost.set(localId, why);
      this.#awaited.delete(localId);
      this.#settlement.addIdentifier(row, localId, '', why);
    }
  }

  async #fail(row: SyncQueueRow, failure: Failure): Promise<void> {
    const source = syncSourceOf(row.source);
    const verdict = verdictOf(row, failure);
    // What meets everything that is sent now says nothing about this write; a wrong PIN does, also as a 401.
    const state = verdict === 'failed' ? await this.#stateOf(source) : 'fine';
    if (state === 'signed out') return this.#waitForSignIn(row, source);
    if (verdict === 'silent' || state === 'in trouble') return this.#noteSilence(row, source);
    this.#silence.delete(source);
    if (verdict === 'under way') return this.#retryLater(row, { unanswered: (row.unanswered ?? 0) + 1 });
    if (verdict === 'gone already') return this.#accept(row, null, null);
    if (verdict === 'exists already') return this.#refuseExisting(row, failure);
    // The session is fine, so the server means what came with the write, as a wrong PIN.
    const isItsFault = verdict === 'refused' || (failure.status === 401 && hasReason(failure));
    if (isItsFault) return this.#refuse(row, failure);
    return this.#retryLater(row, { retries: row.retries + 1, problem: messageOf(failure) });
  }

  #waitForSignIn(row: SyncQueueRow, source: SyncSource): void {
    this.#blocked.add(source);
    this.#held.add(row);
    this.result.failed += 1;
    try {
      this.clients.get(source)?.onSessionExpired?.();
    } catch (error) {
      console.error(error);
    }
  }

  async #noteSilence(row: SyncQueueRow, source: SyncSource): Promise<void> {
    const silent = (this.#silence.get(source) ?? 0) + 1;
    this.#silence.set(source, silent);
    if (silent >= SILENT_ROWS) {
      // One of its services may be away, or the line too thin for these two: others need not wait for that.
      if ((await this.#stateOf(source)) === 'fine') this.#silence.delete(source);
      else this.#blocked.add(source);
    }
    return this.#retryLater(row, { unanswered: (row.unanswered ?? 0) + 1 });
  }

  async #retryLater(row: SyncQueueRow, changes: Partial<SyncQueueRow>): Promise<void> {
    this.result.failed += 1;
    this.#held.add(row);
    const attempt = { unanswered: 0, ...changes, lastRetryAt: Date.now() };
    // A device without room for that only tries again sooner.
    await db.syncQueue.update(row.id, attempt).catch(() => {});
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
