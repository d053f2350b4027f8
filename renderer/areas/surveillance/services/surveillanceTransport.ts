import { localCache } from '#core/cache/localCache';
import { settings } from '#core/config/settings';
import { listen, raise } from '#core/events/windowEvents';
import { ApiError, isOfflineError, statusOf } from '#core/http/ApiError';
import type { DecidedOn } from '#core/http/decisions';
import { type Answer, exchange, isAnswering, isWrite, markOffline, refusalOf } from '#core/http/exchange';
import { createRequest, type Request, type RequestOptions } from '#core/http/pipeline';
import { createReader, type GetOptions } from '#core/http/reads';
import { delivering } from '#core/http/savedWrites';
import { noteServerTime } from '#core/http/serverTime';
import { createServerWrites } from '#core/http/serverWrites';
import { asText, type Fields, firstOf, isRecord } from '#core/kit/answers';
import { fillPath } from '#core/kit/paths';
import { registerHeartbeatProbe } from '#core/offline/availability';
import { segmentsOf } from '#core/offline/localIds';
import { isNetworkError } from '#core/offline/offlineWrites';
import { registerSyncClient } from '#core/offline/syncEngine';
import { getSyncUser } from '#core/offline/syncUser';
import { getFacilityId } from '#core/session/facilityContext';
import { routeOf, type SurveillanceCall } from './surveillanceRoutes';
import { readCountryCode, withScope } from './surveillanceScope';
import { onSurveillanceRefusal, surveillanceToken } from './surveillanceSession';

const NEEDS_CONNECTION =
  'This action requires an internet connection. Please check your network and try again.';
/** Added where the request may have left: its server can have acted without anybody here hearing of it. */
const MAY_BE_DONE = ' Look first whether it was done: the server may have heard it.';
const NOT_KEPT = 'You are offline. Please check your network and try again.';
const CALL_MS = 20_000;
const COPIES = 'sv:';

/** Cookies of a single sign-on go along, as the server's own pages send them. */
const across = { mode: 'cors', credentials: 'include' } as const;

/** Some refusals have their words in `error`. */
function inItsWords(error: unknown): unknown {
  const data = error instanceof ApiError ? error.data : undefined;
  const words = data && !data.message ? asText(data.error) : '';
  if (words) (error as ApiError).message = words;
  return error;
}

function noteAnswer({ headers }: Answer): void {
  // These pages ask no other server what day it is.
  noteServerTime(headers);
  if (headers.get('x-password-rotation-required') !== 'true') return;
  const dueAt = headers.get('x-password-rotation-due-at') ?? undefined;
  raise('velto:password-rotation-required', { dueAt });
}

const send = createRequest({
  source: 'surveillance',
  baseUrl: () => settings.surveillanceApiBaseUrl,
  token: surveillanceToken,
  user: () => getSyncUser('surveillance'),
  facilityId: () => null,
  countryCode: () => null,
  onAnswer: noteAnswer,
  onRefusal: async (error, { token, renewed }) => {
    if (error.status !== 401) return undefined;
    error.message = 'Session Expired';
    return renewed ? undefined : onSurveillanceRefusal(token);
  },
});

/** Repeats a read whose answer "has not changed" where this device no longer has that answer. */
export const request: Request = async <T>(address: string, options: RequestOptions = {}) => {
  const call = { timeoutMs: CALL_MS, ...across, ...options };
  try {
    return await send<T>(address, call);
  } catch (error) {
    if (statusOf(error) !== 304 || isWrite(options.method)) throw inItsWords(error);
    const known = localCache.getCachedResponse(COPIES + address);
    if (known !== undefined) return known as T;
    const anew = `${address}${address.includes('?') ? '&' : '?'}_ts=${Date.now()}`;
    return send<T>(anew, { ...call, cache: 'reload' });
  }
};

/** Behind "/surveillance/" stands what the records are; their name here keeps them apart from the hospital's own. */
export function collectionOf(path: string): string {
  const [first = 'unknown', second] = segmentsOf(path);
  return `surveillance-${second ?? first}`;
}

const read = createReader(request, {
  source: 'surveillance',
  collectionOf,
  keyPrefix: COPIES,
  countsLists: true,
  forgetsMissing: false,
});

const writes = createServerWrites({
  source: 'surveillance',
  request,
  isSignedIn: () => surveillanceToken() !== null,
  collectionOf,
  facilityId: () => getFacilityId() ?? null,
});

/** The country stands in the address from the start: a write that waits keeps the one for which it was made. */
function withCountry(path: string): string {
  const country = readCountryCode();
  if (!country) return path;
  return `${path}${path.includes('?') ? '&' : '?'}countryCode=${encodeURIComponent(country)}`;
}

const AHEAD_MS = 10_000;
/** Answers on their way for a screen that is still being drawn. */
const ahead = new Map<string, { answer: Promise<unknown>; at: number }>();
let isAhead = false;
listen('velto:logout', () => ahead.clear());

/** Begins reads before the screen that wants them is there: it then takes over their answers. */
export function readAhead(ask: () => unknown): void {
  isAhead = true;
  try {
    ask();
  } finally {
    isAhead = false;
  }
}

/** One read, narrowed to where its reader works. */
export function surveillanceGet<T = unknown>(
  call: SurveillanceCall,
  query: object = {},
  options: GetOptions = {},
  ...ids: string[]
): Promise<T> {
  const path = fillPath(routeOf(call).path, ...ids);
  const scoped = withScope(query);
  if (!isAhead && ahead.size === 0) return read<T>(path, scoped, options);
  const given = Object.entries(scoped).filter(([, value]) => firstOf(value) !== undefined);
  const key = JSON.stringify([surveillanceToken(), path, given.sort(([a], [b]) => (a < b ? -1 : 1))]);
  if (isAhead) {
    const answer = read<T>(path, scoped, options);
    answer.catch(() => {});
    ahead.set(key, { answer, at: Date.now() });
    return answer;
  }
  const begun = ahead.get(key);
  ahead.delete(key);
  if (!begun || Date.now() - begun.at > AHEAD_MS) return read<T>(path, scoped, options);
  return (begun.answer as Promise<T>).catch(() => read<T>(path, scoped, options));
}

interface WriteRules {
  /** What the address names; the last one is the record that the write is about. */
  ids?: string[];
  /** The server's word is needed now, so it never waits here. */
  online?: boolean;
  /** What lists show of the record until the server has answered. */
  shows?: Fields;
  /** What its author knew of the record: where that no longer holds they are asked, and nothing is sent. */
  decidedOn?: DecidedOn;
  idempotencyKey?: string;
}

/** One write. Without a connection it waits on this device, unless its author has to know at once. */
export async function surveillanceWrite<T = unknown>(
  call: SurveillanceCall,
  body: unknown = {},
  { ids = [], online, shows, decidedOn, idempotencyKey }: WriteRules = {},
): Promise<T> {
  const route = routeOf(call);
  const path = withCountry(fillPath(route.path, ...ids));
  const itemId = ids.at(-1);
  try {
    if (route.method === 'DELETE')
      return (await writes.delete<T>(path, undefined, { noOffline: online, keeps: shows })) as T;
    if (route.method === 'PATCH')
      return await writes.patch<T>(path, body, {
        itemId,
        noOffline: online,
        localOnlyFields: shows,
        decidedOn,
      });
    return await writes.post<T>(path, body, {
      itemId,
      operation: itemId ? 'update' : 'create',
      noOffline: online,
      localOnlyFields: shows,
      idempotencyKey,
    });
  } catch (error) {
    throw inItsWords(wordsWhenOffline(error, online ? NEEDS_CONNECTION : NOT_KEPT));
  }
}

/** Where a write could neither be sent nor kept; what may have arrived all the same says so. */
function wordsWhenOffline(error: unknown, words: string, hadLine = false): unknown {
  if (!isOfflineError(error) || error.isTimeout || /room/.test(error.message)) return error;
  const mayHaveArrived = error.mayHaveArrived || hadLine;
  return new ApiError(words + (mayHaveArrived ? MAY_BE_DONE : ''), { isOffline: true, mayHaveArrived });
}

/** What concerns accounts may hold a secret: it goes at once or not at all, and leaves nothing on this device. */
export async function accountCall<T = unknown>(
  call: SurveillanceCall,
  body: object = {},
  ...ids: string[]
): Promise<T> {
  const { method, path } = routeOf(call);
  const options = { method, ...(method !== 'DELETE' && { body: JSON.stringify(body) }) };
  const hadLine = !isNetworkError();
  return request<T>(withCountry(fillPath(path, ...ids)), options).catch(error => {
    throw wordsWhenOffline(error, NEEDS_CONNECTION, hadLine);
  });
}

/** Before somebody is signed in: no token, no country, and nothing that could wait, since it holds secrets. */
export async function surveillanceAuthPost<T = unknown>(
  call: SurveillanceCall,
  body: object,
  token: string | null = null,
): Promise<T> {
  const headers = {
    'Content-Type': 'application/json',
    Accept: '*/*',
    ...(token && { Authorization: `Bearer ${token}` }),
  };
  const init = { method: 'POST', headers, body: JSON.stringify(body), ...across };
  const address = settings.surveillanceApiBaseUrl + routeOf(call).path;
  const answer = await exchange(address, init, { timeoutMs: CALL_MS }).catch(error => {
    throw markOffline(error);
  });
  if (answer.ok) return answer.body as T;
  throw inItsWords(refusalOf(answer));
}

export async function surveillanceUpload<T = unknown>(
  call: SurveillanceCall,
  file: File,
  fields: Record<string, string | undefined> = {},
  timeoutMs = 60_000,
): Promise<T> {
  const body = new FormData();
  body.set('file', file);
  for (const [name, value] of Object.entries(fields)) if (value) body.set(name, value);
  return request<T>(routeOf(call).path, { method: 'POST', body, timeoutMs });
}

/** A call of one's own, for what has no method here. */
export const anyCall = <T = unknown>(
  path: string,
  {
    method = 'GET',
    headers,
    body,
  }: { method?: string; headers?: Record<string, string>; body?: string } = {},
): Promise<T> => request<T>(withCountry(path), { method, headers, body });

const profile = routeOf('getProfile').path;
// The queue asks every server alike whether it is there and still knows who sends.
registerSyncClient('surveillance', {
  request: (endpoint, options) => delivering(request)(endpoint === '/auth/me' ? profile : endpoint, options),
});
registerHeartbeatProbe('surveillance', () => {
  const token = surveillanceToken();
  return !token || isAnswering(settings.surveillanceApiBaseUrl + profile, token);
});

/** The record of an answer that servers put into `data` or into the answer itself. */
export const unwrapped = (answer: unknown): Record<string, unknown> => {
  const root = isRecord(answer) ? answer : {};
  return isRecord(root.data) ? root.data : root;
};
