import { LIS_API_BASE_URL } from '#core/config/settings';
import { ApiError, statusOf } from '#core/http/ApiError';
import { exchange, markOffline, statusInWords } from '#core/http/exchange';
import { idempotencyHeaders } from '#core/http/pipeline';
import { asText, type Fields, firstOf, idOf, isRecord, recordOf } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { identifierFields } from '#core/session/authCalls';
import {
  clearLisAuth,
  type LabUser,
  persistLisAuth,
  restoreLisAuth,
  sessionIn,
  tokenForCall,
} from './labSession';
import { lisClient } from './lisClient';

export interface LabSession {
  token?: string;
  user?: LabUser;
  requires2FA?: undefined;
}

/** The laboratory wants a code before it opens a session; nothing is stored yet. */
export interface LabCodeNeeded {
  requires2FA: true;
  userId?: string;
  email: string;
  emailOrUsername: string;
}

export interface LabProfileChanges {
  firstName?: string;
  lastName?: string;
  username?: string;
  phoneNumber?: string;
  bio?: string;
}

const TIMED_OUT = 'Request timed out. Please check your connection and try again.';
const PROFILE_FIELDS = ['firstName', 'lastName', 'username', 'phoneNumber', 'bio'] as const;
const LIST_OF_ANOTHER_KIND = { _noMerge: true };

/** A call outside of the session: a refused one must not end whatever session there is. */
async function openPost<T = Fields>(
  address: string,
  body: unknown,
  headers: Record<string, string> = {},
): Promise<T> {
  const init = {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', ...headers },
    body: JSON.stringify(body),
  };
  const answer = await exchange(LIS_API_BASE_URL + address, init, {}).catch(error => {
    throw (error as ApiError).isTimeout ? new ApiError(TIMED_OUT) : markOffline(error);
  });
  const data = isRecord(answer.body) ? answer.body : {};
  if (answer.ok) return data as T;
  const message = Array.isArray(data.message) ? data.message.join(', ') : data.message;
  throw new ApiError(asText(message) || statusInWords(answer.status, answer.statusText), {
    status: answer.status,
    data,
  });
}

async function login(emailOrUsername: string, password: string): Promise<LabSession | LabCodeNeeded> {
  if (!emailOrUsername || !password) throw new ApiError('Email/username and password are required');
  const answer = await openPost('/auth/login', { password, ...identifierFields(emailOrUsername) });
  const data = isRecord(answer.data) ? answer.data : {};
  const needsCode = [answer, data].some(
    part => part.mfaRequired === true || part.requires2FA === true || part.twoFactorRequired === true,
  );
  if (needsCode) {
    return {
      requires2FA: true,
      userId: asText(firstOf(answer.userId, data.userId, idOf(data.user))) || undefined,
      email: asText(firstOf(answer.email, data.email, emailOrUsername)),
      emailOrUsername,
    };
  }
  const { token, refreshToken, user } = sessionIn(answer);
  if (token) persistLisAuth(token, user, refreshToken);
  return { token, user };
}

async function refreshToken(stored: string): Promise<Fields> {
  const answer = await openPost('/auth/refresh', { refreshToken: stored });
  const { token, user, refreshToken: next } = sessionIn(answer);
  // The server takes each refresh token once, so the new one has to take the old one's place.
  if (token) persistLisAuth(token, user, next);
  return answer;
}

/** Then the page opens with the stored session; one that has ended is still refused by its next call. */
const LONGEST_CHECK_MS = 5_000;

async function restoreAuth(): Promise<{ token: string; user: LabUser } | undefined> {
  const session = restoreLisAuth();
  if (!session) return undefined;
  try {
    const late = new Promise<undefined>(done => setTimeout(done, LONGEST_CHECK_MS));
    const user = recordOf(await Promise.race([lisClient.get('/auth/me', null, { noOffline: true }), late]));
    // The call may have renewed the session on its way, so it is read again.
    const { token, user: known } = restoreLisAuth() ?? session;
    return { token, user: { ...known, ...user } };
  } catch (error) {
    if (statusOf(error) !== 401) return restoreLisAuth() ?? session;
    clearLisAuth();
    return undefined;
  }
}

async function logout(): Promise<void> {
  const token = tokenForCall();
  // The server may take its time, and whoever closes the window meanwhile has left all the same.
  clearLisAuth();
  if (token) await openPost('/auth/logout', {}, { Authorization: `Bearer ${token}` }).catch(() => {});
}

function uploadAvatar(file: File): Promise<unknown> {
  const body = new FormData();
  body.set('file', file);
  return lisClient.request('/auth/profile/avatar', { method: 'POST', body });
}

async function lookUp(address: string): Promise<unknown> {
  const response = await fetch(LIS_API_BASE_URL + address);
  return response.ok ? response.json() : [];
}

/** Every call about accounts of the laboratory server, and about setting up a laboratory there. */
export const lisAuthService = {
  login,
  register: (registration: Fields) => openPost('/auth/register', registration),
  refreshToken,
  forgotPassword: (email: string) => openPost('/auth/forgot-password', { email }),
  resetPassword: (
    otpCode: string,
    token: string | null | undefined,
    newPassword: string,
    confirmPassword: string,
  ) => openPost('/auth/reset-password', { token: token || otpCode, newPassword, confirmPassword }),
  /** Opens no session by itself: the caller stores what the answer brings. */
  verify2FA: (otpCode: string, userId?: string) =>
    openPost('/auth/2fa/verify', { token: otpCode, ...(userId && { userId }) }),
  resend2FA: (userId?: string, emailOrUsername?: string) =>
    openPost('/auth/2fa/enable', {
      ...(userId && { userId }),
      ...identifierFields(emailOrUsername),
    }),
  /** The same key again doesn't set up a second laboratory, should the first answer be lost. */
  setupLaboratory: (setup: Fields, key: string) =>
    openPost('/laboratory/setup', setup, idempotencyHeaders(key)),

  logout,
  getProfile: () => lisClient.get('/auth/me'),
  updateProfile(changes: LabProfileChanges) {
    const given = PROFILE_FIELDS.filter(field => changes[field] !== undefined);
    return lisClient.patch('/auth/profile', Object.fromEntries(given.map(field => [field, changes[field]])));
  },
  uploadAvatar,
  deleteAvatar: () => lisClient.delete('/auth/profile/avatar'),
  changePassword: (oldPassword: string, newPassword: string, confirmPassword: string) =>
    lisClient.post('/auth/change-password', { oldPassword, newPassword, confirmPassword }),
  getSessions: () => lisClient.get('/auth/sessions', LIST_OF_ANOTHER_KIND),
  revokeSession: (sessionId: string) => lisClient.delete(path`/auth/sessions/${sessionId}`),
  updateSecurity: (fields: Fields) => lisClient.patch('/auth/profile', fields),
  updateNotifications: (fields: Fields) => lisClient.patch('/auth/profile', fields),
  getNotificationPreferences: () => lisClient.get('/auth/notifications/preferences'),
  updateNotificationPreferences: (preferences: Fields) =>
    lisClient.patch('/auth/notifications/preferences', preferences),
  enable2FA: () => lisClient.post('/auth/2fa/enable', {}),
  disable2FA: () => lisClient.post('/auth/2fa/disable', {}),
  completeSetup: (laboratoryId: string, setup: Fields) =>
    lisClient.post(path`/laboratory/setup/${laboratoryId}/complete`, setup),
  getLaboratoryInfo: () => lisClient.get('/laboratory/info'),
  updateLaboratory: (laboratoryId: string, changes: Fields) =>
    lisClient.patch(path`/laboratory/info/${laboratoryId}`, changes),
  restoreAuth,

  getRegions: (countryCode?: string) =>
    lookUp(`/laboratory/lookups/regions${countryCode ? `?countryCode=${countryCode}` : ''}`),
  getDistricts: (regionCode?: string) =>
    lookUp(
      `/laboratory/lookups/districts${regionCode ? `?regionCode=${encodeURIComponent(regionCode)}` : ''}`,
    ),
};
