import { writeText } from '#core/cache/roomyStorage';
import { LIS_API_BASE_URL } from '#core/config/settings';
import { getUserDisplayName } from '#core/display/names';
import { raise } from '#core/events/windowEvents';
import { isOfflineError } from '#core/http/ApiError';
import { type Answer, exchange, markOffline } from '#core/http/exchange';
import { asText, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';
import { getSyncUser, getSyncUserName, setSyncUserGetter } from '#core/offline/syncUser';

/** The laboratory's session is one for all pages of this device, so its keys carry no scope. */
const TOKEN_KEY = 'velto_lis_auth_token';
const USER_KEY = 'velto_lis_auth_user';
const REFRESH_KEY = 'velto_lis_refresh_token';
const REFRESH_LOCK = 'velto-lis-refresh';
const EXPIRED = 'LIS session expired. Please log in again.';

export type LabUser = Fields;

/** The session of this page; the stored one may by now be that of somebody in another window. */
let held: { token: string; userId: string } | null = null;
let expiryRaised = false;
let provider: (() => string | null | undefined) | null = null;
let refreshing: Promise<string | null> | null = null;

function read(key: string): string | null {
  try {
    return localStorage.getItem(key) || null;
  } catch {
    return null;
  }
}

let parsed = { text: '', id: '' };

function storedUserId(): string {
  const text = read(USER_KEY) ?? '';
  if (text === parsed.text) return parsed.id;
  try {
    parsed = { text, id: idOf(JSON.parse(text)) };
  } catch {
    parsed = { text, id: '' };
  }
  return parsed.id;
}

function hold(token: string): void {
  held = { token, userId: storedUserId() };
  expiryRaised = false;
}

/** Stores a session for all pages and goes on with it; a storage that refuses it leaves everything as it was. */
export function persistLisAuth(token: string, user?: LabUser | null, refreshToken?: string | null): void {
  if (!writeText(TOKEN_KEY, token)) return;
  if (user && !writeText(USER_KEY, JSON.stringify(user))) return;
  if (refreshToken && !writeText(REFRESH_KEY, refreshToken)) return;
  hold(token);
}

export function restoreLisAuth(): { token: string; user: LabUser } | undefined {
  const token = read(TOKEN_KEY);
  const text = read(USER_KEY);
  if (!token || !text) return undefined;
  try {
    const user = JSON.parse(text) as LabUser;
    hold(token);
    return { token, user };
  } catch {
    clearLisAuth();
    return undefined;
  }
}

export function clearLisAuth(): void {
  held = null;
  for (const key of [TOKEN_KEY, USER_KEY, REFRESH_KEY]) {
    try {
      localStorage.removeItem(key);
    } catch {
      // A storage that cannot be changed cannot be read either.
    }
  }
}

/** Lets another session's token speak for this page, as panels of the hospital's pages do; null ends that. */
export function setLisTokenProvider(given: (() => string | null | undefined) | null): void {
  provider = given;
}

function provided(): string | null {
  try {
    return provider?.() || null;
  } catch {
    return null;
  }
}

export function getLisAuthToken(): string | null {
  return provider ? provided() : (held?.token ?? null);
}

/** The token for the next call; a page that holds none takes up the stored session. */
export function tokenForCall(): string | null {
  const stored = provider || held ? null : read(TOKEN_KEY);
  if (stored) held = { token: stored, userId: storedUserId() };
  return getLisAuthToken();
}

/** The laboratory's own session, whoever else speaks for this page. */
export const ownLabToken = (): string | null => held?.token ?? read(TOKEN_KEY);
/** Whether the laboratory's server knows who calls from this page. */
export const hasLabSession = (): boolean => (provider ? provided() : ownLabToken()) !== null;
export const ownLabUser = (): string => held?.userId ?? storedUserId();

/** Nothing where the stored session is somebody else's by now. */
export function ownLabUserName(): string {
  try {
    const user = JSON.parse(read(USER_KEY) ?? '{}');
    return idOf(user) === ownLabUser() ? getUserDisplayName(user) : '';
  } catch {
    return '';
  }
}

setSyncUserGetter(
  'lis',
  () => (provider ? getSyncUser('ehr') : ownLabUser()),
  () => (provider ? getSyncUserName('ehr') : ownLabUserName()),
);

/** What an answer about signing in brings: the servers put it into the answer itself or into its `data`. */
export function sessionIn(answer: unknown) {
  const root = isRecord(answer) ? answer : {};
  const data = isRecord(root.data) ? root.data : {};
  const given = (...names: string[]) =>
    asText(firstOf(...[root, data].flatMap(part => names.map(name => part[name])))) || undefined;
  return {
    token: given('access_token', 'token', 'accessToken'),
    refreshToken: given('refresh_token', 'refreshToken'),
    user: [root.user, data.user].find(isRecord) ?? (idOf(data) ? data : undefined),
  };
}

async function askForToken(refused: string): Promise<string | null> {
  const stored = read(TOKEN_KEY);
  if (stored !== refused) {
    // Another page has renewed the session, since a refresh token works only once; or it is somebody else's.
    if (stored && held?.userId === storedUserId()) hold(stored);
    return held && held.token !== refused ? held.token : null;
  }
  const refreshToken = read(REFRESH_KEY);
  if (!refreshToken) return null;
  const init = {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ refreshToken }),
  };
  const answer: Answer = await exchange(`${LIS_API_BASE_URL}/auth/refresh`, init, {}).catch(error => {
    throw markOffline(error);
  });
  const { token, user, refreshToken: next } = sessionIn(answer.ok ? answer.body : undefined);
  // Signed out, or somebody else signed in, while the server was asked.
  if (!token || read(TOKEN_KEY) !== refused) return null;
  persistLisAuth(token, user, next);
  return token;
}

/**
 * A new token in place of a refused one, asked for once however many calls need it; null when the session is
 * over. Fails when nobody could be asked: that ends no session.
 */
function renewedToken(refused: string): Promise<string | null> {
  const ask = () => askForToken(refused);
  const locks = globalThis.navigator?.locks;
  refreshing ??= (locks ? locks.request(REFRESH_LOCK, ask) : ask()).finally(() => {
    refreshing = null;
  });
  return refreshing;
}

/** Renews the session behind a refused call, or ends it. */
export async function onLabTokenRefused(
  token: string | null,
  renewed: boolean,
): Promise<'again' | undefined> {
  if (!token || renewed || provider) return undefined;
  if (held && held.token !== token) return 'again';
  try {
    if (await renewedToken(token)) return 'again';
  } catch (error) {
    if (isOfflineError(error)) throw error;
  }
  held = null;
  if (expiryRaised) return undefined;
  expiryRaised = true;
  raise('velto:lis-session-expired', { message: EXPIRED });
  return undefined;
}
