import { raise } from '#core/events/windowEvents';
import { CHANGED_MEANWHILE, isRefusal } from '#core/http/ApiError';
import { type RefusedPart, refusedPart } from '#core/http/answerRefusal';
import { isRecord } from '#core/kit/answers';
import { whileSending } from './authorsAtWork';
import { isServerAvailable } from './availability';
import { db } from './database';
import { compareDecision, type DecidedOn, readDecided } from './decidedOn';
import { bornWith, Line } from './line';
import {
  bodyToSend,
  bodyWithServerIds,
  namedLocalIds,
  readMappings,
  type ServerIds,
  withServerIds,
} from './localIds';
import { mergedLists } from './mergedLists';
import { Outcomes, type SyncResult } from './outcomes';
import { overtake } from './overtaking';
import { hasContent, isDoubtful, isOfFormerDay, presentFields } from './presentFields';
import { concernedBy, inOneOrder } from './recordOrder';
import { openSecrets } from './secretFields';
import { ServerHealth, type State } from './serverHealth';
import { isRefused, SYNC_SOURCES, type SyncQueueRow, type SyncSource, syncSourceOf } from './store';
import {
  type Failure,
  hasReason,
  isBackingOff,
  isOutOfReach,
  messageOf,
  NOT_PREPARED,
  PARENT_REFUSED,
  PARENT_UNDECIDED,
  PARENT_UNKNOWN,
  TOLD_AFTER,
  timeFor,
  verdictOf,
} from './syncRules';
import { getSyncUser } from './syncUser';
import { createUuid } from './uuid';

export type { SyncResult } from './outcomes';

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

/** Writes of different records go side by side: on a line of 50 ms that is what takes the time. */
const SIDE_BY_SIDE = 4;
/** Larger bodies go one by one, in a pass of their own that nothing else has to wait for. */
const LARGE = 50_000;

const notSent = (changed: string) => `${changed} So it was not sent. Try it again if it still holds.`;
const mayBeSaved = (changed: string) =>
  `This may have been saved, but no answer came. ${changed} Check whether it was: tried again, it counts only once.`;

const MAY_BE_OLD =
  'This may have been saved when you entered it, but no answer came, and somebody has changed it since. Look at the record before you try it again.';

/** The record that a row changes; one that it makes has no other name yet. */
const changedId = ({ operation, itemId }: SyncQueueRow): string[] =>
  operation !== 'create' && itemId ? [itemId] : [];

export interface PassOptions {
  /** Also what waits a little after it got no answer, and servers that seem to be away. */
  force: boolean;
  large: boolean;
}

/** One replay of the queue, from a snapshot; what is queued meanwhile waits for the next. */
export class SyncPass {
  readonly #outcomes = new Outcomes();
  readonly #ids = this.#outcomes.ids;
  readonly #health = new ServerHealth(source => this.#askState(source));
  /** What colleagues have changed here and not sent yet, by the records that they changed as these were known then. */
  readonly #ofOthers = new Map<string, SyncQueueRow[]>();
  #idsAtStart: ServerIds = this.#ids;
  /** Records of this device of which the server says that it has them already, without telling under which name. */
  readonly #undecided = new Set<string>();
  readonly #sentUnderNewSession = new Set<number>();
  readonly #onTheWay: Record<SyncSource, number> = { ehr: 0, lis: 0, surveillance: 0 };
  /** Whose writes it sends. Whoever signs in meanwhile has theirs sent by the next: only one knows whom they pass. */
  readonly #users = {
    ehr: getSyncUser('ehr'),
    lis: getSyncUser('lis'),
    surveillance: getSyncUser('surveillance'),
  };

  constructor(
    private readonly clients: ReadonlyMap<SyncSource, SyncClient>,
    private readonly options: PassOptions,
  ) {}

  get result(): SyncResult {
    return this.#outcomes.result;
  }

  run(): Promise<void> {
    const users = Object.values(this.#users).filter(user => user !== null);
    return whileSending([...new Set(users)], () => this.#run());
  }

  async #run(): Promise<void> {
    const rows = await this.#load();
    this.#outcomes.result.total = rows.filter(row => this.#isMine(row)).length;
    try {
      await this.#sendAll(new Line(rows, this.#ids));
    } finally {
      await this.#outcomes.settlement.complete();
    }
  }

  /** Something that this person has entered still waits: nothing is in step yet. */
  leavesOwn = false;

  /** Whether rows are left that only the other kind of pass sends. */
  leavesOthers = false;

  #isMine({ size = 0 }: SyncQueueRow): boolean {
    return size > LARGE === this.options.large;
  }

  async #load(): Promise<SyncQueueRow[]> {
    // In the order of their keys, which no correction of the device's clock can turn round.
    const rows = await db.syncQueue.toArray();
    const waiting = rows.filter(row => !isRefused(row));
    const named = new Set(waiting.flatMap(row => [...namedLocalIds(row), ...changedId(row)]));
    const mappings = await db.idMappings.bulkGet([...named]);
    const known = readMappings(mappings.filter(mapping => mapping !== undefined));
    for (const [localId, serverId] of known.ids) this.#ids.set(localId, serverId);
    for (const [localId, why] of known.lost) this.#outcomes.lost.set(localId, why);
    this.#idsAtStart = new Map(this.#ids);
    for (const row of rows) if (isRefused(row) && row.refusal?.alreadyOnServer) this.#noteUndecided(row);
    for (const row of waiting) {
      // Rows of earlier versions don't tell.
      row.size ??= JSON.stringify(row.data)?.length ?? 0;
      this.#outcomes.settlement.present.add(row.id);
      this.#outcomes.count(row, 1);
      this.leavesOthers ||= !this.#isMine(row);
      if (this.#isOfSomebodyElse(row)) {
        for (const key of concernedBy(row, this.#ids).changes) {
          this.#ofOthers.set(key, [...(this.#ofOthers.get(key) ?? []), row]);
        }
      }
    }
    return waiting;
  }

  #noteUndecided(row: SyncQueueRow): void {
    for (const name of bornWith(row)) if (!this.#ids.has(name)) this.#undecided.add(name);
  }

  #isOfSomebodyElse({ userId, source }: SyncQueueRow): boolean {
    return (
      Boolean(userId) && (userId !== this.#users[syncSourceOf(source)] || userId !== getSyncUser(source))
    );
  }

  /** Somebody has signed in since it began, whose writes it left. */
  isOutdated(): boolean {
    return SYNC_SOURCES.some(source => this.#users[source] !== getSyncUser(source));
  }

  #mayGo(row: SyncQueueRow): boolean {
    const source = syncSourceOf(row.source);
    const isThere = this.options.force || isServerAvailable(source);
    if (!isThere || !this.clients.has(source) || this.#health.isClosed(row)) return false;
    const isWanted = this.options.force || this.#health.isServing(row);
    return this.#isMine(row) && !this.#isOfSomebodyElse(row) && !isBackingOff(row, isWanted);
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
      const start = (source: SyncSource) => {
        while (this.#onTheWay[source] < this.#width(source)) {
          const next = line.next(source);
          if (!next) return;
          const { row } = next;
          // Its author may have discarded it meanwhile.
          const isPresent = this.#outcomes.settlement.present.has(row.id);
          if (!isPresent || next.isHeld || !this.#mayGo(row)) {
            if (isPresent && !this.#isOfSomebodyElse(row)) this.leavesOwn = true;
            line.done(row, isPresent);
            continue;
          }
          this.#onTheWay[source] += 1;
          this.#send(row)
            .catch(error => this.#failHere(row, error))
            .then(isThrough => {
              this.#onTheWay[source] -= 1;
              this.#outcomes.count(row, -1);
              line.done(row, !isThrough);
              this.#outcomes.settlement.writeMeanwhile();
              goOn();
            })
            .catch(end);
        }
      };
      const goOn = () => {
        if (isOver) return;
        // What one server's rows leave free may be another's.
        for (const source of [...SYNC_SOURCES, ...SYNC_SOURCES]) start(source);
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
  async #overtake(row: SyncQueueRow): Promise<boolean> {
    if (this.#ofOthers.size === 0) return true;
    // The record may have been made in this very pass.
    const keys = [this.#idsAtStart, this.#ids].flatMap(ids => concernedBy(row, ids).changes);
    const sameRecord = keys.flatMap(key => this.#ofOthers.get(key) ?? []);
    const earlier = sameRecord.filter(({ id, userId }) => id < row.id && !inOneOrder(userId, row.userId));
    const overtook = await overtake(row, [...new Set(earlier.map(({ id }) => id))]);
    row.overtook = [...(row.overtook ?? []), ...(overtook ?? [])];
    return overtook !== undefined;
  }

  /** Sends one row; false when it stays in the queue for a later pass. */
  async #send(row: SyncQueueRow): Promise<boolean> {
    const source = syncSourceOf(row.source);
    const unknown = [...namedLocalIds(row)].filter(id => !this.#ids.has(id));
    if (unknown.some(id => this.#undecided.has(id))) return this.#waitForDecision(row);
    const lost = unknown.find(id => this.#outcomes.lost.has(id));
    if (lost) {
      this.#outcomes.refuse(row, {
        message: this.#outcomes.lost.get(lost) === 'exists' ? PARENT_UNKNOWN : PARENT_REFUSED,
      });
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
    const isPast = await this.#overtake(row);
    // All that took a moment, in which somebody else may have signed in.
    if (!isPast || this.#isOfSomebodyElse(row)) return false;
    const decided = row.decidedOn && (await this.#compare(row, row.decidedOn, body));
    if (decided !== undefined) return decided;
    const text = bodyToSend(row, body);
    const options = {
      method: row.method,
      headers,
      body: text,
      timeoutMs: timeFor(text?.length ?? 0, row.unanswered),
    };
    try {
      if (row.lists || isOfFormerDay(row)) {
        const record = await this.#read(row);
        if (isDoubtful(row, record)) {
          await db.syncQueue.update(row.id, { isRest: undefined });
          this.#outcomes.refuse(row, { message: MAY_BE_OLD, data: { code: CHANGED_MEANWHILE } });
          return true;
        }
        const fields = presentFields(row, record);
        if (fields && !hasContent(fields)) {
          this.#outcomes.accept(row, null, null);
          return true;
        }
        const current = fields ? { ...row, data: fields } : row;
        const merged = (current.lists && mergedLists(current, record)) ?? (fields && { data: fields });
        if (merged) {
          return await this.#sendAnew(row, {
            ...merged,
            idempotencyKey: createUuid(),
            mayHaveArrived: undefined,
          });
        }
      }
      // It would go out under the name of whoever has signed in while the record was looked at.
      if (this.#isOfSomebodyElse(row)) return false;
      const answer = await client.request(withServerIds(row.endpoint, this.#ids), options);
      this.#health.noteAnswer(row);
      // The server names what it refused by its own names.
      const refused = refusedPart(bodyWithServerIds(row.data, this.#ids), answer);
      if (refused) await this.#refusePart(row, refused);
      else this.#outcomes.accept(row, body, answer);
      return true;
    } catch (error) {
      return this.#fail(row, (error ?? {}) as Failure);
    }
  }

  /** Nothing where the record may not be read, or is gone: its server then has a word of its own on the write. */
  async #read(row: SyncQueueRow, address = row.endpoint): Promise<unknown> {
    const headers: Record<string, string> = row.facilityId ? { 'x-facility-id': row.facilityId } : {};
    const client = this.clients.get(syncSourceOf(row.source))!;
    try {
      return await client.request(withServerIds(address, this.#ids), { method: 'GET', headers });
    } catch (error) {
      if (isRefusal(error)) return undefined;
      throw error;
    }
  }

  /**
   * Looks whether what the write was decided on still holds. Undefined when it may go; else what became of it, as
   * `#send` tells that.
   */
  async #compare(row: SyncQueueRow, decidedOn: DecidedOn, body: unknown): Promise<boolean | undefined> {
    const decision = bodyWithServerIds(decidedOn, this.#ids);
    let answer: unknown;
    try {
      answer = await readDecided(decision, address => this.#read(row, address));
    } catch (error) {
      return this.#fail(row, (error ?? {}) as Failure);
    }
    if (this.#isOfSomebodyElse(row)) return false;
    const { changed, isDone, now } = compareDecision(decision, answer);
    if (!changed) {
      // Written down first: a page that is closed while it is on its way tells nobody.
      if (!row.mayHaveArrived) await db.syncQueue.update(row.id, { mayHaveArrived: true });
      row.mayHaveArrived = true;
      return undefined;
    }
    if (row.mayHaveArrived && isDone) this.#outcomes.accept(row, body, null);
    else {
      // Whoever has it tried again has read what holds now.
      await db.syncQueue.update(row.id, { decidedOn: now });
      this.#outcomes.refuse(row, {
        message: row.mayHaveArrived ? mayBeSaved(changed) : notSent(changed),
        data: { code: CHANGED_MEANWHILE },
      });
    }
    return true;
  }

  async #fail(row: SyncQueueRow, failure: Failure): Promise<boolean> {
    const source = syncSourceOf(row.source);
    const verdict = verdictOf(row, failure);
    // What meets everything that is sent now says nothing about this write; a wrong PIN does, also as a 401.
    const state = verdict === 'failed' ? await this.#health.stateOf(source) : 'fine';
    // Somebody else has signed in since: that all is well with them says nothing about this write.
    if (this.#isOfSomebodyElse(row)) return false;
    if (state === 'signed out') return this.#waitForSignIn(source);
    // So may its author have, after a session that ended just as it was sent.
    if (failure.status === 401 && state === 'fine' && !this.#sentUnderNewSession.has(row.id)) {
      this.#sentUnderNewSession.add(row.id);
      return this.#send(row);
    }
    const unanswered = (row.unanswered ?? 0) + 1;
    if (verdict === 'silent' || state === 'in trouble') {
      await this.#health.noteSilence(row);
      return this.#retryLater(row, { unanswered });
    }
    if (verdict === 'under way') return this.#retryLater(row, { unanswered });
    // Earlier versions sent another text first: that one the server knows.
    if (failure.status === 422 && !hasReason(failure)) {
      if (!row.isVerbatim) return this.#sendAnew(row, { isVerbatim: true });
      if (isRecord(row.data) && Object.keys(row.data).length === 0)
        return this.#sendAnew(row, { data: null });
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
    if (verdict === 'refused' && row.doneAlready && isRecord(row.data)) {
      // Nobody can hold it back any more: the server has to hear of it as something that was done. Its author has not
      // heard what speaks against it, and may just be in time.
      raise('velto:done-against', { ...row.about, message: messageOf(failure) });
      const data = { ...row.data, ...row.doneAlready };
      return this.#sendAnew(row, {
        data,
        idempotencyKey: createUuid(),
        doneAlready: undefined,
        mayHaveArrived: undefined,
      });
    }
    if (verdict === 'gone already') this.#outcomes.accept(row, null, null);
    else if (verdict === 'exists already') {
      this.#outcomes.refuseExisting(row, failure);
      this.#noteUndecided(row);
    } else this.#outcomes.refuse(row, failure);
    return true;
  }

  /** What the server took is done; only the rest is left to the author, as a request of its own. */
  async #refusePart(row: SyncQueueRow, { body, failure }: RefusedPart): Promise<void> {
    const rest = { data: body, idempotencyKey: createUuid() };
    await db.syncQueue.update(row.id, rest);
    this.#outcomes.refuse({ ...row, ...rest }, failure);
  }

  /** This device could not prepare it or write down what became of it; that must not keep all others from going. */
  #failHere(row: SyncQueueRow, error: unknown): Promise<false> {
    console.error('A queued write could not be sent', error);
    return this.#retryLater(row, { retries: row.retries + 1, problem: NOT_PREPARED });
  }

  async #sendAnew(row: SyncQueueRow, changes: Partial<SyncQueueRow>): Promise<boolean> {
    await db.syncQueue.update(row.id, changes);
    return this.#send({ ...row, ...changes });
  }

  /** Its author hears of it, but it goes by itself once the other one has decided. */
  async #waitForDecision(row: SyncQueueRow): Promise<false> {
    this.#outcomes.result.failed += 1;
    const isTold = row.problem === PARENT_UNDECIDED;
    if (!isTold) await db.syncQueue.update(row.id, { retries: TOLD_AFTER, problem: PARENT_UNDECIDED });
    return false;
  }

  #waitForSignIn(source: SyncSource): false {
    this.#health.close(source);
    this.#outcomes.result.failed += 1;
    try {
      this.clients.get(source)?.onSessionExpired?.();
    } catch (error) {
      console.error(error);
    }
    return false;
  }

  async #retryLater(row: SyncQueueRow, changes: Partial<SyncQueueRow>): Promise<false> {
    this.#outcomes.result.failed += 1;
    const isOpen = changes.unanswered ? { mayHaveArrived: true as const } : {};
    const attempt = { unanswered: 0, ...isOpen, ...changes, lastRetryAt: Date.now() };
    // A device without room for that only tries again sooner.
    await db.syncQueue.update(row.id, attempt).catch(() => {});
    return false;
  }
}
