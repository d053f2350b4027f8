import { listen } from '#core/events/windowEvents';
import { getServerIdForLocalId } from '#core/offline/database';
import { bodyWithServerIds, looksLikeId, namedLocalIds, segmentsOf } from '#core/offline/localIds';
import {
  createUuid,
  isNetworkError,
  parseEndpoint,
  type QueuedAnswer,
  queueOfflineWrite,
} from '#core/offline/offlineWrites';
import { withoutSecrets } from '#core/offline/secretFields';
import type { SyncOperation, SyncSource } from '#core/offline/store';
import { hasWritesAhead, offlineSyncService, processSyncQueue } from '#core/offline/syncEngine';
import { ApiError, isOfflineError, statusOf } from './ApiError';
import { type Origin, originOf } from './origin';
import { idempotencyHeaders, type Request } from './pipeline';
import { subjectOf } from './writeSubject';

const NEEDS_CONNECTION =
  'This operation requires an internet connection. Please check your network and try again.';
const AUTH_NEEDS_CONNECTION =
  'Authentication requires an internet connection. Please check your network and try again.';
const MAY_HAVE_HAPPENED =
  'The server took too long to respond and the request was cancelled. It may still be completing — refresh to check before trying again.';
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
}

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

/** Lets the writes to one record follow each other, or a slow older one would overwrite the newer. */
async function inTurn<T>(record: string | null, task: () => Promise<T>): Promise<T> {
  if (!record) return task();
  const before = inFlight.get(record);
  const turn = before ? before.then(task, task) : task();
  inFlight.set(record, turn);
  try {
    return await turn;
  } finally {
    if (inFlight.get(record) === turn) inFlight.delete(record);
  }
}

/** The body with the server's identifiers in place of those of this device, where they are known. */
async function withKnownIds(write: Parameters<typeof hasWritesAhead>[0]): Promise<unknown> {
  const ids = new Map<string, string>();
  for (const localId of namedLocalIds(write)) {
    const serverId = await getServerIdForLocalId(localId);
    if (serverId) ids.set(localId, serverId);
  }
  return bodyWithServerIds(write.data, ids);
}

/** Sends what waits, or lets a pass that is under way do it. */
async function sendWaiting(): Promise<void> {
  if (!offlineSyncService.isSyncing()) {
    await processSyncQueue().catch(() => {});
    return;
  }
  await new Promise<void>(resolve => {
    const stop = listen('velto:sync-end', () => {
      stop();
      resolve();
    });
  });
}

const SAME_WRITE_MS = 300_000;

/**
 * Keys of writes that failed without anybody knowing whether they took effect. When people try the very same
 * again, it carries the same key, so that nothing is paid, given or booked twice.
 */
const unheard = new Map<string, { key: string; at: number }>();

function keyOfEarlierAttempt(write: string): string | undefined {
  const earlier = unheard.get(write);
  unheard.delete(write);
  return earlier && performance.now() - earlier.at < SAME_WRITE_MS ? earlier.key : undefined;
}

// An answer that was broken off leaves it as open as none does.
const isUnheard = (failure: unknown) => isOfflineError(failure) || (statusOf(failure) ?? 400) < 400;

function refusal(failure: unknown, isAuth: boolean): ApiError {
  const { isTimeout } = failure as ApiError;
  const message = isAuth ? AUTH_NEEDS_CONNECTION : isTimeout ? MAY_HAVE_HAPPENED : NEEDS_CONNECTION;
  return new ApiError(message, { isOffline: true, ...(isTimeout && { isTimeout }) });
}

/** The writing half of a server's client: each write reaches the server, or the queue, or fails. */
export function createWriter(source: SyncSource, request: Request, isSignedIn: () => boolean) {
  async function write<T>(given: Write, body: unknown, origin: Origin): Promise<Outcome<T>> {
    const { user, facility, inCopies } = origin;
    const savedAt = Date.now();
    const { path, method, collection, operation, itemId, facilityId, noOffline, timeoutMs } = given;
    const { isAuth } = parseEndpoint(path, method);
    const row = { endpoint: path, method, source, operation, itemId, data: body, userId: user };
    const same = () => JSON.stringify([source, user, facilityId, method, path, withoutSecrets(body)]);
    // Made before the first attempt: when its answer is lost, the queue repeats the very same write.
    const key = given.idempotencyKey || (unheard.size > 0 && keyOfEarlierAttempt(same())) || createUuid();
    const remember = () => unheard.set(same(), { key, at: performance.now() });
    const queue = () => {
      const target = { source, collection, operation, itemId, facilityId };
      const origin = { userId: user, cacheScope: facility, idempotencyKey: key, timestamp: savedAt };
      const about = inCopies(() => subjectOf({ ...row, collection }));
      return queueOfflineWrite(path, method, body, { ...target, ...origin, about });
    };

    if (!isAuth && (await hasWritesAhead(row))) {
      const queued = noOffline ? undefined : await queue().catch(() => undefined);
      if (queued) return { queued };
      await sendWaiting();
      if (await hasWritesAhead(row)) {
        remember();
        throw new ApiError(isNetworkError() ? NEEDS_CONNECTION : WAITS_BEHIND_OTHERS, { isOffline: true });
      }
    }

    try {
      const sent = body === undefined ? undefined : JSON.stringify(await withKnownIds(row));
      const headers = { ...idempotencyHeaders(key), ...(facilityId && { 'x-facility-id': facilityId }) };
      const options = { method, headers, user, timeoutMs, ...(sent !== undefined && { body: sent }) };
      return { answer: await request<T>(path, options) };
    } catch (failure) {
      // Nobody should have to type again what they saved just as their session ended.
      const isLeftBehind = user !== null && statusOf(failure) === 401 && !isSignedIn();
      if (!isUnheard(failure) && !isLeftBehind) {
        // A gateway's 502, or a server that fell over after it had written: it may have taken effect all the same.
        if ((statusOf(failure) ?? 0) >= 500) remember();
        throw failure;
      }
      if (!isAuth && !noOffline) {
        const queued = await queue().catch(() => undefined);
        if (queued) return { queued };
      }
      if (isLeftBehind) throw failure;
      if (!isAuth) remember();
      throw isAuth || noOffline ? refusal(failure, isAuth) : failure;
    }
  }

  return async <T>(given: Write): Promise<Written<T>> => {
    const origin = originOf(source);
    // As it is now: the caller may go on working with the very object that was given.
    const body = given.body === undefined ? undefined : JSON.parse(JSON.stringify(given.body));
    const outcome = await inTurn(given.itemId && `${source} ${given.itemId}`, () =>
      write<T>(given, body, origin),
    );
    return { ...outcome, inCopies: origin.inCopies };
  };
}
