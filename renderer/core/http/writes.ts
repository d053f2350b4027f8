import { emitDataChanged } from '#core/events/dataChanged';
import { listen, raise } from '#core/events/windowEvents';
import { inside, isRecord, recordOf } from '#core/kit/answers';
import { isServerAvailable } from '#core/offline/availability';
import { isFull, promptly } from '#core/offline/database';
import {
  bodyWithServerIds,
  looksLikeId,
  segmentsOf,
  textToSend,
  withServerIds,
} from '#core/offline/localIds';
import { mergedLists } from '#core/offline/mergedLists';
import {
  createUuid,
  isNetworkError,
  parseEndpoint,
  type QueuedAnswer,
  queueOfflineWrite,
} from '#core/offline/offlineWrites';
import { overtake, restoreOvertaken } from '#core/offline/overtaking';
import { lookAhead, NOTHING_AHEAD, noteQueued, prepareIndex } from '#core/offline/queueIndex';
import type { SyncOperation, SyncSource } from '#core/offline/store';
import { offlineSyncService, processSyncQueue, sendSoon } from '#core/offline/syncEngine';
import { hasReason, timeFor } from '#core/offline/syncRules';
import { ApiError, isOfflineError, isRefusal, isSignedOut, statusOf, unheardNote } from './ApiError';
import { holdsConfidential } from './answerRows';
import { checkDecision, type DecidedOn, forgetSent, mayHaveArrived, newestDecision } from './decisions';
import { earlierAttempt, forgetAttempt, forgetOvertaken, rememberAttempt } from './earlierAttempts';
import { type Origin, originOf } from './origin';
import { idempotencyHeaders, type Request } from './pipeline';
import { whileWindowIsHeld } from './underWay';
import { knownFields, subjectOf } from './writeSubject';

const NEEDS_CONNECTION =
  'This operation requires an internet connection. Please check your network and try again.';
const AUTH_NEEDS_CONNECTION =
  'Authentication requires an internet connection. Please check your network and try again.';
const MAY_HAVE_HAPPENED =
  'The server took too long to respond and the request was cancelled. It may still be completing — refresh to check before trying again.';
const STORE_SILENT =
  'Earlier changes to this record wait on this device, but its store cannot be read at the moment. Please restart the application and try again.';
const NAMES_NOBODY =
  'This belongs to an entry that the server does not have. Look for it under "Not saved" first.';
const NO_ROOM =
  'This was not saved: the server cannot be reached, and this computer has no room left for unsent work. Please write it down, and free some space.';
const NO_ANSWER_NO_ROOM =
  'The server did not answer, and this computer has no room left for unsent work. This may have been saved anyway: write it down, free some space, and look before you enter it again.';
const WAITS_BEHIND_OTHERS =
  'Earlier changes to this record are still waiting to be sent. Please try again when they have been synced.';

export interface Write {
  path: string;
  method: 'POST' | 'PUT' | 'PATCH' | 'DELETE';
  body: unknown;
  collection: string;
  operation: SyncOperation;
  itemId: string | null;
  facilityId: string | null;
  idempotencyKey?: string;
  timeoutMs?: number;
  /** The caller needs the server's word now, so the write never waits in the queue. */
  noOffline?: boolean;
  /** Nothing of it stays on this device: it never waits, and no copy takes the answer. */
  confidential?: boolean;
  /** It may wait here, but no list of this device takes it or its answer. */
  leavesNoCopy?: boolean;
  /** Lists that the body replaces as a whole, as their author knew them: while it waits, others may add to them. */
  lists?: Record<string, unknown[]>;
  /** What lists show of the record while it waits, besides the body. */
  localOnlyFields?: Record<string, unknown>;
  decidedOn?: DecidedOn;
  /** What it says in their place where it had to wait and its server refuses it: it was done meanwhile. */
  doneAlready?: Record<string, unknown>;
}

interface Compared extends Write {
  /** Nobody could read the whole lists that this replaces. */
  isBlind?: boolean;
}

const isOfTexts = (list: unknown): boolean =>
  Array.isArray(list) && list.every(each => typeof each === 'string');

type Outcome<T> = { answer: T; queued?: undefined } | { answer?: undefined; queued: QueuedAnswer };
export type Written<T> = Outcome<T> & Pick<Origin, 'inCopies'>;

/** The record that a write under a path like "/patients/<id>/next-of-kin/<id>" concerns: the last one named. */
export function targetOf(path: string, method: string): { collection: string; itemId: string | null } {
  const { collection, itemId } = parseEndpoint(path, method);
  const segments = segmentsOf(path);
  const last = segments.findLastIndex(looksLikeId);
  const parsed = itemId === null ? -1 : segments.indexOf(itemId);
  if (last <= Math.max(parsed, 1)) return { collection, itemId: itemId && decodeURIComponent(itemId) };
  return {
    collection: String(segments[last - 1]).toLowerCase(),
    itemId: decodeURIComponent(segments[last] ?? ''),
  };
}

const inFlight = new Map<string, Promise<unknown>>();

/**
 * Lets the writes to one record follow each other, or a slow older one would overwrite the newer. The platform keeps
 * the line for all windows of this device, in the order in which people have saved.
 */
async function inTurn<T>(record: string | null, task: () => Promise<T>): Promise<T> {
  if (!record) return task();
  const locks = globalThis.navigator?.locks;
  if (locks) return locks.request(`velto-write ${record}`, task);
  const before = inFlight.get(record);
  const turn = before ? before.then(task, task) : task();
  inFlight.set(record, turn);
  try {
    return await turn;
  } finally {
    if (inFlight.get(record) === turn) inFlight.delete(record);
  }
}

/** A pass that has thousands of writes, or a large one, to send is not waited for to its end. */
const PASS_PATIENCE_MS = 30_000;

/** Sends what waits, or lets a pass that is under way do it. */
async function sendWaiting(): Promise<void> {
  let stop = () => {};
  const ended = new Promise<void>(resolve => {
    const timer = setTimeout(resolve, PASS_PATIENCE_MS);
    const unlisten = listen('velto:sync-end', () => resolve());
    stop = () => {
      clearTimeout(timer);
      unlisten();
    };
  });
  const pass = offlineSyncService.isSyncing() ? ended : processSyncQueue().catch(() => {});
  await Promise.race([pass, ended]);
  stop();
}

/** No refusal of the application: a filter on the way may have taken its answer away, and put a page in its place. */
const isWordless = (failure: unknown) =>
  (isRefusal(failure) || statusOf(failure) === 429) &&
  Object.keys((failure as ApiError).data ?? {}).length === 0;

/** The server is still at work on the same write, which was sent before. */
const isUnderWay = (failure: unknown) => statusOf(failure) === 409 && !hasReason(failure as ApiError);

// An answer that was broken off leaves it as open as none does.
const isUnheard = (failure: unknown) =>
  isOfflineError(failure) || (statusOf(failure) ?? 400) < 400 || isUnderWay(failure);

function refusal(failure: unknown, isAuth: boolean, mayHaveArrived: boolean): ApiError {
  const isTimeout = (failure as ApiError).isTimeout || isUnderWay(failure);
  const error = new ApiError(isAuth ? AUTH_NEEDS_CONNECTION : NEEDS_CONNECTION, {
    isOffline: true,
    ...(isTimeout && { isTimeout }),
    ...(mayHaveArrived && { mayHaveArrived }),
  });
  error.message = isTimeout && !isAuth ? MAY_HAVE_HAPPENED : error.message + unheardNote(error);
  return error;
}

/** What a write does to its record: by that later ones are known to repeat it, or to take its place. */
function kindOf(source: SyncSource, { path, method, operation, itemId }: Write, body: unknown) {
  const fields = isRecord(body) ? body : {};
  // The part that was paid by card leaves the one in cash as unclear as it was.
  const isPayment = method === 'POST' && fields.amount !== undefined;
  const place =
    itemId && operation !== 'create' && !isPayment
      ? { record: `${source} ${itemId}`, address: `${method} ${path}` }
      : undefined;
  const isStep = Object.keys(fields).length === 0;
  const isSetting = method !== 'POST';
  // What is created anew under an empty body (an invoice of all charges) is no step of a record.
  return { place, isSetting, isChange: isSetting || (isStep && place !== undefined) };
}

/** The writing half of a server's client: each write reaches the server, or the queue, or fails. */
export function createWriter(source: SyncSource, request: Request, isSignedIn: () => boolean) {
  /**
   * What others have added to a list of names since its author read it, perhaps from an old copy, stays in it. The queue does
   * the same with what waits. Lists of records are joined by their screens, which read them in words of their own: as its
   * server keeps it, each would pass for another one here.
   */
  async function withOthers(given: Write, user: Origin['user']): Promise<Compared> {
    const { path, body, lists = {}, facilityId } = given;
    if (!isServerAvailable(source)) return { ...given, isBlind: true };
    const names = Object.keys(lists).filter(name => [lists[name], inside(body)[name]].every(isOfTexts));
    if (names.length === 0) return given;
    try {
      const headers = facilityId ? { 'x-facility-id': facilityId } : undefined;
      const answer = await request(path, { headers, user });
      const now = recordOf(answer) ?? {};
      const known = names.flatMap(name => (isOfTexts(now[name]) ? [[name, lists[name]!] as const] : []));
      const merged = mergedLists({ data: body, lists: Object.fromEntries(known) }, answer);
      return merged ? { ...given, body: merged.data, lists: { ...lists, ...merged.lists } } : given;
    } catch (error) {
      // Where the record may not be read, or is gone, the server has its own word on the write.
      if (isRefusal(error)) return given;
      if (!isOfflineError(error) && statusOf(error) !== 401) throw error;
      return { ...given, isBlind: true };
    }
  }

  async function write<T>(given: Compared, origin: Origin, savedAt: number): Promise<Outcome<T>> {
    const { user, userName, facility, inCopies } = origin;
    const entered = given.body;
    const { path, method, collection, operation, itemId, facilityId, timeoutMs, localOnlyFields } = given;
    const noOffline = given.noOffline || given.confidential;
    const { isAuth } = parseEndpoint(path, method);
    const same = [source, user, facilityId, method, path];
    const earlier = given.idempotencyKey ? undefined : await earlierAttempt(same, entered, savedAt);
    // The key is made before the first attempt: when its answer is lost, the queue repeats the very same write.
    const first = earlier ?? { key: given.idempotencyKey || createUuid(), savedAt, body: entered };
    const { key } = first;
    const row = { endpoint: path, method, source, operation, itemId, data: first.body, userId: user };
    const ofCopy = () => inCopies(() => knownFields({ ...row, collection }));
    const { place, isSetting, isChange } = kindOf(source, given, first.body);
    /** It may have taken effect: whoever gives up now has to see on the lists what became of it. */
    const leaveOpen = async () => {
      if (place) forgetOvertaken(key, place, false);
      await rememberAttempt(same, first, { isUrgent: noOffline, isSetting, isChange, place });
      emitDataChanged(collection, operation);
    };
    let { decidedOn } = given;
    let hasLeft = mayHaveArrived(key);
    /** It was tried although the line was known to be dead: then nobody has heard it. */
    let hadNoLine = false;
    const settle = () => {
      forgetSent(key);
      if (place) forgetOvertaken(key, place, true);
      forgetAttempt(key);
    };
    /** Rows of colleagues that count again if this comes to nothing. */
    const overtook: number[] = [];
    const queue = async () => {
      const target = { source, collection, operation, itemId, facilityId };
      const author = { userId: user, userName, cacheScope: facility };
      const when = { idempotencyKey: key, timestamp: first.savedAt };
      const about = inCopies(() => subjectOf({ ...row, collection, decidedOn, shown: localOnlyFields }));
      const content = {
        about,
        localOnlyFields,
        ...ofCopy(),
        isVerbatim: true,
        overtook,
        lists: given.lists,
        decidedOn,
        doneAlready: given.doneAlready,
        mayHaveArrived: hasLeft,
      };
      const options = { ...target, ...author, ...when, ...content };
      // The queue takes undefined for an empty body, which is another request than none.
      const queued = await queueOfflineWrite(row.endpoint, method, row.data ?? null, options);
      settle();
      noteQueued(row);
      await prepareIndex();
      sendSoon();
      return queued;
    };

    /** Goes past what colleagues have not sent yet, unless something has to go first. */
    const findPlace = async () => {
      const ahead = isAuth ? NOTHING_AHEAD : await lookAhead(row);
      if (ahead.mustWait || ahead.lost) return { ahead };
      // From here on address and body name records as their server does, at this attempt and in the queue.
      row.data = bodyWithServerIds(row.data, ahead.ids);
      row.endpoint = withServerIds(path, ahead.ids);
      const passing = { ...row, unchanged: ahead.passed.length > 0 ? ofCopy()?.unchanged : [] };
      const passage = overtake(passing, ahead.passed);
      const passed = await promptly(passage).catch(() => {
        // What it still sets aside would wait for a change that nobody sends.
        void passage.then(rows => restoreOvertaken(rows ?? [])).catch(() => {});
        throw new ApiError(STORE_SILENT);
      });
      overtook.push(...(passed ?? []));
      return { ahead: { ...ahead, mustWait: !passed }, isFree: passed !== undefined };
    };

    let { ahead, isFree } = await findPlace();
    // The queue compares a list that nobody could read right before it sends it.
    if ((ahead.mustWait || (given.isBlind && !ahead.lost)) && !ahead.isUnreadable) {
      const queued = noOffline ? undefined : await queue().catch(() => undefined);
      if (queued) return { queued };
      await sendWaiting();
      ({ ahead, isFree } = await findPlace());
    }
    if (ahead.isUnreadable) throw new ApiError(STORE_SILENT);
    if (ahead.lost) throw new ApiError(NAMES_NOBODY);
    if (!isFree)
      throw new ApiError(isNetworkError() ? NEEDS_CONNECTION : WAITS_BEHIND_OTHERS, { isOffline: true });
    const ofFacility = facilityId ? { 'x-facility-id': facilityId } : undefined;
    decidedOn &&= newestDecision(bodyWithServerIds(decidedOn, ahead.ids));
    try {
      if (decidedOn && !decidedOn.isLookedAt) {
        await checkDecision(decidedOn, key, address => request(address, { headers: ofFacility, user }));
      }
      const body = textToSend(row.data, operation);
      const headers = { ...idempotencyHeaders(key), ...ofFacility };
      // What cannot wait in the queue, to be sent with more patience, gets all the time that it may need now.
      const patience = noOffline && body ? timeFor(body.length) : undefined;
      const options = { method, headers, user, timeoutMs: timeoutMs ?? patience, ...(body && { body }) };
      hadNoLine =
        !hasLeft && !earlier && (globalThis.navigator?.onLine === false || !isServerAvailable(source));
      hasLeft = true;
      const answer = await request<T>(path, options);
      settle();
      // It may have been meant as a further one: only its author can tell.
      if (earlier && noOffline && !isChange) raise('velto:write-repeated', { savedAt: earlier.savedAt });
      return { answer };
    } catch (failure) {
      const status = statusOf(failure) ?? 0;
      // Nobody should have to type again what they saved just as their session ended.
      const isLeftBehind = user !== null && status === 401 && !isSignedIn();
      if (!isUnheard(failure) && !isLeftBehind) {
        // A gateway's 502, or a server that fell over after it had written: it may have taken effect all the same.
        // Where nothing has left, only the look at the record has failed.
        if ((status >= 500 || isWordless(failure)) && hasLeft) await leaveOpen();
        else {
          if (isRefusal(failure)) {
            forgetAttempt(key);
            forgetSent(key);
          }
          await restoreOvertaken(overtook).catch(() => {});
        }
        throw failure;
      }
      let isDeviceFull = false;
      if (!isAuth && !noOffline) {
        const queued = await queue().catch(error => {
          isDeviceFull = isFull(error);
        });
        if (queued) return { queued };
      }
      if (isSignedOut(failure)) {
        await restoreOvertaken(overtook).catch(() => {});
        throw failure;
      }
      if (!hasLeft) {
        await restoreOvertaken(overtook).catch(() => {});
        throw new ApiError(NEEDS_CONNECTION, { isOffline: true });
      }
      if (!isAuth) await leaveOpen();
      if (isDeviceFull)
        throw new ApiError(hadNoLine ? NO_ROOM : NO_ANSWER_NO_ROOM, {
          isOffline: true,
          mayHaveArrived: !hadNoLine,
        });
      throw refusal(failure, isAuth, !hadNoLine);
    }
  }

  return async <T>(given: Write): Promise<Written<T>> => {
    const origin = originOf(source);
    const savedAt = Date.now();
    // As it is now: the caller may go on working with the very object that was given.
    const body = given.body === undefined ? undefined : JSON.parse(JSON.stringify(given.body));
    const entered = { ...given, body };
    const running = inTurn(given.itemId && `${source} ${given.itemId}`, async () =>
      write<T>(given.lists ? await withOthers(entered, origin.user) : entered, origin, savedAt),
    );
    const outcome = await whileWindowIsHeld(running);
    const leavesNothing = given.confidential || given.leavesNoCopy || holdsConfidential(outcome.answer);
    return { ...outcome, inCopies: leavesNothing ? () => undefined : origin.inCopies };
  };
}
