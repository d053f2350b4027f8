import { API_BASE_URL } from '#core/config/settings';
import { ApiError } from '#core/http/ApiError';
import { type Answer, exchange } from '#core/http/exchange';
import { getAuthToken } from '#core/http/request';
import { asText, type Fields, isRecord } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { looksLikeEmail } from '../kit/words';

const SIGN_IN_MS = 20_000;
const USER_AGENT = 'VeltoDesktop/1.0';
const TIMED_OUT = 'Request timed out. Please check your connection and try again.';
const REFUSED = 'Authentication failed. Please try again.';

// A server that fails may answer with its own insides, which help nobody at a sign-in form.
const TECHNICAL = /stack|trace|mongo|sql|econnrefused|at \/|node_modules/i;

function textForPeople(body: unknown): string {
  const { message, errors } = isRecord(body) ? body : {};
  const listed = Array.isArray(errors)
    ? errors.map(error => asText(isRecord(error) ? error.message : error)).filter(Boolean)
    : [];
  const text = apiErrorMessage({ message }, listed.join(', '));
  return text && text.length < 200 && !TECHNICAL.test(text) ? text : REFUSED;
}

/** Whom a typed text names: an e-mail address, or else a user name. */
export function identifierFields(identifier?: string): { email?: string; username?: string } {
  if (!identifier) return {};
  return looksLikeEmail(identifier) ? { email: identifier } : { username: identifier };
}

/** A call before anybody is signed in. It is never queued, cached or repeated: it may carry a password. */
export async function postAuthJson(path: string, body: object): Promise<Fields> {
  const headers = { 'Content-Type': 'application/json', 'User-Agent': USER_AGENT };
  const init = { method: 'POST', headers, body: JSON.stringify(body) };
  const answer = await exchange(API_BASE_URL + path, init, { timeoutMs: SIGN_IN_MS }).catch(error => {
    throw error instanceof ApiError && error.isTimeout
      ? new ApiError(TIMED_OUT, { isOffline: true, isTimeout: true })
      : error;
  });
  const data = isRecord(answer.body) ? answer.body : {};
  if (answer.ok) return data;
  throw new ApiError(textForPeople(answer.body), { status: answer.status, data });
}

interface SessionCall {
  method?: string;
  body?: object;
  timeoutMs?: number;
}

/**
 * A call of the session itself, with nothing but its token. Fails when the session has changed by the time the
 * answer comes, so that one user's answer is never stored in another's session.
 */
export async function callWithSession(path: string, call: SessionCall = {}): Promise<Answer> {
  const token = getAuthToken();
  if (!token) throw new ApiError('Not authenticated');
  const headers: Record<string, string> = { Authorization: `Bearer ${token}` };
  if (call.body) headers['Content-Type'] = 'application/json';
  const init = { method: call.method ?? 'GET', headers, body: call.body && JSON.stringify(call.body) };
  const answer = await exchange(API_BASE_URL + path, init, { timeoutMs: call.timeoutMs ?? 10_000 });
  if (getAuthToken() !== token) throw new ApiError('The session has ended in the meantime.');
  return answer;
}

/** The error for a refused call of the session, in the server's words where it has any. */
export function refusalOf({ status, body }: Answer, what: string): ApiError {
  const data = isRecord(body) ? body : {};
  return new ApiError(apiErrorMessage({ data }, `${what} (${status})`), { status, data });
}

/** Whether the server no longer accepts this session at all; one refused call alone doesn't say so. */
export async function isSessionRefused(): Promise<boolean> {
  if (!getAuthToken()) return true;
  try {
    return (await callWithSession('/auth/me')).status === 401;
  } catch {
    return false;
  }
}
