import { noteCall } from '#core/offline/availability';
import { getServerIdForLocalId } from '#core/offline/database';
import { withServerIds } from '#core/offline/localIds';
import { createUuid } from '#core/offline/offlineWrites';
import { type ApiError, isOfflineError, userGone } from './ApiError';
import { refusalIn } from './answerRefusal';
import { type Answer, type ExchangeOptions, exchange, isWrite, markOffline, refusalOf } from './exchange';
import { getBrowserTz } from './timeZone';

export interface RequestOptions extends Omit<RequestInit, 'headers' | 'signal'>, ExchangeOptions {
  headers?: Record<string, string>;
  /** Whose call it is, where that is not whoever is signed in now. */
  user?: string | null;
}

export type Request = <T = unknown>(path: string, options?: RequestOptions) => Promise<T>;

export interface RefusedCall {
  path: string;
  method: string;
  /** The token that the call carried, or null. */
  token: string | null;
  /** The call was already repeated with a new token. */
  renewed: boolean;
}

/** What distinguishes one server's calls from another's. */
export interface ServerProfile {
  /** Its name among the probes of the availability monitor. */
  source: string;
  baseUrl: () => string;
  token: () => string | null;
  /** Who is signed in, as far as the page knows. */
  user: () => string | null;
  facilityId: () => string | null | undefined;
  countryCode: () => string | null | undefined;
  onAnswer?: (answer: Answer) => void;
  /** Acts on a refusal before the caller hears of it; "again" repeats the call once with the new token. */
  onRefusal: (error: ApiError, call: RefusedCall) => Promise<'again' | undefined> | undefined;
}

const LOCAL_IDS = /(?:local_|TEMP-)[\w-]+/g;

/** A getter that other modules provide; a failing one counts as having nothing to say. */
export function ask(getter: (() => string | null | undefined) | null): string | null {
  try {
    return getter?.() || null;
  } catch {
    return null;
  }
}

/** The headers that carry one write's key, the same on each of its attempts. */
export function idempotencyHeaders(key: string): Record<string, string> {
  return { 'X-Idempotency-Key': key, 'Idempotency-Key': key };
}

function headersOf(server: ServerProfile, options: RequestOptions, token: string | null): Headers {
  const headers = new Headers();
  if (!(options.body instanceof FormData)) headers.set('Content-Type', 'application/json');
  headers.set('x-timezone', getBrowserTz() || 'UTC');
  for (const [name, value] of Object.entries(options.headers ?? {})) headers.set(name, value);
  if (token) headers.set('Authorization', `Bearer ${token}`);

  const context = { 'x-facility-id': server.facilityId, 'x-country-code': server.countryCode };
  for (const [name, getter] of Object.entries(context)) {
    const value = headers.has(name) ? null : ask(getter);
    if (value) headers.set(name, value);
  }
  return headers;
}

/** Gives a write without a key one of its own, so that its repetitions are recognised too. */
function withKey(options: RequestOptions): RequestOptions {
  if (!isWrite(options.method)) return options;
  const names = Object.keys(options.headers ?? {}).map(name => name.toLowerCase());
  if (names.includes('idempotency-key') || names.includes('x-idempotency-key')) return options;
  return { ...options, headers: { ...options.headers, ...idempotencyHeaders(createUuid()) } };
}

/** The same path on the identifiers that the server has since given to records made on this device. */
async function remapped(path: string): Promise<string | undefined> {
  const names = path.match(LOCAL_IDS) ?? [];
  const ids = new Map<string, string>();
  for (const name of names) {
    const serverId = await getServerIdForLocalId(name);
    if (serverId && serverId !== name) ids.set(name, serverId);
  }
  return ids.size > 0 ? withServerIds(path, ids) : undefined;
}

export function createRequest(server: ServerProfile): Request {
  async function attempt(
    path: string,
    options: RequestOptions,
    repeated = { renewed: false, remapped: false },
  ) {
    const { headers: _, user, timeoutMs, signal, ...init } = options;
    // Whatever was waited for until now, somebody else may have signed in meanwhile.
    if (server.user() !== user) throw userGone();
    const method = (options.method ?? 'GET').toUpperCase();
    const token = server.token();
    const headers = headersOf(server, options, token);
    const answer = await exchange(
      server.baseUrl() + path,
      { ...init, method, headers },
      { timeoutMs, signal },
    );
    noteCall(true, server.source);
    server.onAnswer?.(answer);
    const refused = answer.ok && isWrite(method) ? refusalIn(answer.body) : undefined;
    if (refused) throw refused;
    if (answer.ok) return answer.body;

    const error = refusalOf(answer);
    const next = await server.onRefusal(error, { path, method, token, renewed: repeated.renewed });
    if (next === 'again' && !repeated.renewed) {
      return attempt(path, options, { ...repeated, renewed: true });
    }
    const newPath = error.status === 404 && !repeated.remapped ? await remapped(path) : undefined;
    if (newPath) return attempt(newPath, options, { ...repeated, remapped: true });
    throw error;
  }

  return async <T>(path: string, { user = server.user(), ...options }: RequestOptions = {}) => {
    try {
      // Not every server refuses an identifier that it cannot know, so a known one is replaced beforehand.
      const known = path.search(LOCAL_IDS) < 0 ? undefined : await remapped(path);
      return (await attempt(known ?? path, { ...withKey(options), user })) as T;
    } catch (error) {
      const marked = markOffline(error);
      // A call that its caller gave up says nothing about the server.
      if (isOfflineError(marked) && !options.signal?.aborted) noteCall(false, server.source);
      throw marked;
    }
  };
}
