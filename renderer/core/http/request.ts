import { API_BASE_URL } from '#core/config/settings';
import { emitDataChanged } from '#core/events/dataChanged';
import { raise } from '#core/events/windowEvents';
import { registerHeartbeatProbe } from '#core/offline/availability';
import { getSyncUser } from '#core/offline/syncUser';
import { ApiError, isDepartmentRefusal } from './ApiError';
import { type Answer, exchange, isAnswering } from './exchange';
import { ask, createRequest, type RefusedCall, type Request } from './pipeline';
import { noteServerTime } from './serverTime';

export { API_BASE_URL } from '#core/config/settings';
export type { RequestOptions } from './pipeline';
export { getBrowserTz } from './timeZone';

type Getter = () => string | null | undefined;

const FORBIDDEN = 'You do not have permission to view this. Ask an administrator if you think you should.';
const EXPIRED = 'Session expired. Please log in again.';
const CONFIRM_MS = 5_000;

let authToken: string | null = null;
let expiryRaised = false;
/** A token that the server has refused for good; the copy that a page still stores must not come back. */
let refusedToken: string | null = null;
let restorer: (() => void) | null = null;
let restoring = false;
let facilityIdGetter: Getter | null = null;
let countryCodeGetter: Getter | null = null;
let hasRecordAccess = () => true;
let featuresVersion: string | null = null;
let syncPassRunning = false;
let guest: GuestSession | null = null;

/** The session of another server, to which the health records answer some calls, as they do the laboratory's. */
export interface GuestSession {
  mayAsk: (path: string) => boolean;
  token: () => string | null;
  /** Renews the session behind a refused call, or ends it. */
  onRefused: (token: string | null, renewed: boolean) => Promise<'again' | undefined>;
}

/** For pages whose people have no session here; null ends it. */
export function setGuestSession(session: GuestSession | null): void {
  guest = session;
}

/** Holds the bearer token of all calls; none clears it. */
export function setAuthToken(token?: string | null): void {
  if (restoring && token && token === refusedToken) return;
  authToken = token || null;
  if (!authToken) return;
  expiryRaised = false;
  refusedToken = null;
}

export function getAuthToken(): string | null {
  return authToken;
}

/** Takes the page's stored token up again when none is held. */
export function ensureToken(): void {
  if (authToken || !restorer) return;
  restoring = true;
  try {
    restorer();
  } finally {
    restoring = false;
  }
}

export function setTokenRestorer(callback: () => void): void {
  if (typeof callback === 'function') restorer = callback;
}

export function setApiFacilityIdGetter(getter: Getter): void {
  if (typeof getter === 'function') facilityIdGetter = getter;
}

export function setApiCountryCodeGetter(getter: Getter | null): void {
  countryCodeGetter = typeof getter === 'function' ? getter : null;
}

/** Tells whether this page works with the health records at all; without it, every page does. */
export function setRecordAccess(callback: () => boolean): void {
  hasRecordAccess = callback;
}

/** Fails on pages of other servers: this one would refuse their session, and end it in the eyes of the page. */
export function expectRecordAccess(): void {
  if (!hasRecordAccess()) throw new ApiError('This page does not work with the health records.');
}

/** The facility that new calls and records belong to, or null. */
export function getApiFacilityId(): string | null {
  return ask(facilityIdGetter);
}

/** While a sync pass that a screen asked for runs, an expired session waits with its message. */
export async function duringSyncPass<T>(pass: () => Promise<T>): Promise<T> {
  syncPassRunning = true;
  try {
    return await pass();
  } finally {
    syncPassRunning = false;
  }
}

function noteFeaturesVersion({ headers }: Answer): void {
  const version = headers.get('x-features-version');
  if (!version || version === featuresVersion) return;
  featuresVersion = version;
  quietly(() => raise('velto:features-version', { version }));
}

/** A listener that fails must not change what the caller of a request is told. */
function quietly(tell: () => void): void {
  try {
    tell();
  } catch (error) {
    console.error(error);
  }
}

const confirmations = new Map<string, Promise<boolean>>();

/** Whether the server refuses this token everywhere, and not only for one call. */
function isRefused(token: string): Promise<boolean> {
  const asked = confirmations.get(token);
  if (asked) return asked;
  const headers = { Authorization: `Bearer ${token}` };
  const answer = exchange(`${API_BASE_URL}/auth/me`, { headers }, { timeoutMs: CONFIRM_MS })
    .then(
      ({ status }) => status === 401,
      () => false,
    )
    .finally(() => confirmations.delete(token));
  confirmations.set(token, answer);
  return answer;
}

/** A wrong password at sign-in says nothing about a session. */
const isSignInAttempt = ({ path, method, token }: RefusedCall) =>
  !token && method === 'POST' && path.startsWith('/auth/');

async function onUnauthorized(error: ApiError, call: RefusedCall): Promise<'again' | undefined> {
  if (isSignInAttempt(call)) return undefined;
  // The session has been renewed, or somebody has signed in, since this call was sent.
  if (authToken !== call.token) return authToken ? 'again' : undefined;
  authToken = null;
  if (!expiryRaised) ensureToken();
  if (syncPassRunning || expiryRaised) return undefined;
  if (authToken) {
    const restored = authToken;
    if (restored !== call.token) return 'again';
    const refused = (call.method === 'GET' && call.path === '/auth/me') || (await isRefused(restored));
    if (!refused || authToken !== restored) return undefined;
    authToken = null;
    refusedToken = restored;
  }
  if (expiryRaised) return undefined;
  expiryRaised = true;
  quietly(() => raise('velto:session-expired', { message: String(error.data?.message || EXPIRED) }));
  return undefined;
}

async function onRefusal(error: ApiError, call: RefusedCall): Promise<'again' | undefined> {
  tellRefusal(error);
  return error.status === 401 ? onUnauthorized(error, call) : undefined;
}

function tellRefusal(error: ApiError): void {
  const { status, data = {} } = error;
  const code = typeof data.code === 'string' ? data.code : '';
  if (status === 409 && isDepartmentRefusal(error)) quietly(() => emitDataChanged('departments', 'update'));
  if (status === 409 && code === 'NO_PHARMACY_LINKED') quietly(() => raise('velto:no-pharmacy-linked'));
  if (status === 403) {
    const featureKey = data.featureKey as string | undefined;
    if (code.startsWith('FEATURE_')) quietly(() => raise('velto:feature-denied', { code, featureKey }));
    error.isForbidden = true;
    error.forbiddenMessage = data.message ? String(data.message) : FORBIDDEN;
  }
}

const server = {
  source: 'ehr',
  baseUrl: () => API_BASE_URL,
  user: () => getSyncUser('ehr'),
  facilityId: () => facilityIdGetter?.(),
  countryCode: () => countryCodeGetter?.(),
};
const send = createRequest({
  ...server,
  token: () => {
    ensureToken();
    return authToken;
  },
  onAnswer(answer) {
    noteServerTime(answer.headers);
    noteFeaturesVersion(answer);
  },
  onRefusal,
});
const sendAsGuest = createRequest({
  ...server,
  token: () => guest?.token() ?? null,
  onAnswer: ({ headers }) => noteServerTime(headers),
  onRefusal: async (error, { token, renewed }) => {
    tellRefusal(error);
    return error.status === 401 ? guest?.onRefused(token, renewed) : undefined;
  },
});

/** Sends one call to the health-record server; resolves with its parsed answer, fails with an `ApiError`. */
export const request: Request = async (path, options) => {
  if (guest?.mayAsk(path)) return sendAsGuest(path, options);
  expectRecordAccess();
  return send(path, options);
};

registerHeartbeatProbe('ehr', () => !authToken || isAnswering(`${API_BASE_URL}/auth/me`, authToken));
