/*
 * Turns a password or a one-time code into a stored session. Both ways in drop the former session
 * before they ask the server, so a refused sign-in leaves nobody signed in. A password answer can
 * be a challenge instead: then nothing is stored, and the caller takes its userId and
 * emailOrUsername on to verifyTwoFactor. Either way ends in openSession, which stores token and
 * user first and settles the facility afterwards.
 */
import { localCache } from '#core/cache/localCache';
import { ApiError } from '#core/http/ApiError';
import { getAuthToken, setAuthToken } from '#core/http/request';
import { asText, type Fields, firstOf, isRecord, listOf } from '#core/kit/answers';
import { normalizeUserRoles } from '#core/kit/roles';
import { identifierFields, postAuthJson } from './authCalls';
import { getFacilityId } from './facilityContext';
import type { FacilityRecord } from './facilityRecord';
import {
  applyFacilityRecord,
  ensureFacilityName,
  facilityOfAnswer,
  pickFirstFacility,
  selectFacility,
} from './facilitySelection';
import { withFullName } from './profile';
import { clearEverySession } from './sessionEnd';
import { keySets, removeKeys, touchLastActive } from './sessionKeys';
import { type StoredSessionUser, sessionUserOf, setSessionOwner, storeSession } from './sessionUser';

export interface Credentials {
  emailOrUsername: string;
  password: string;
}

/** The server asks for a code before it opens the session. */
export interface TwoStepChallenge {
  requires2FA: true;
  userId?: string;
  email: string;
  emailOrUsername: string;
}

export interface Session {
  token: string;
  user: StoredSessionUser;
}

export interface SignedIn extends Session {
  /**
   * Lets a check of requires2FA tell the two results of loginWithPassword apart, for the type
   * checker too.
   */
  requires2FA?: undefined;
  facilities: FacilityRecord[];
}

/**
 * Answers carry their fields at the top or under `data`; without a record there, lookups find
 * undefined instead of throwing.
 */
const dataOf = (answer: Fields): Fields => (isRecord(answer.data) ? answer.data : {});

/**
 * One truthy flag on either level is enough. With "ann" typed, { data: { requires2FA: true,
 * userId: 'u7' } } gives userId 'u7' and, as no email came, "ann" as the email.
 */
function challengeOf(answer: Fields, emailOrUsername: string): TwoStepChallenge | undefined {
  const data = dataOf(answer);
  const asked = [answer, data].some(part => part.mfaRequired || part.requires2FA || part.twoFactorRequired);
  if (!asked) return undefined;
  const user = isRecord(data.user) ? data.user : {};
  return {
    requires2FA: true,
    userId: asText(firstOf(answer.userId, data.userId, user.id, user._id)) || undefined,
    email: asText(firstOf(answer.email, data.email)) || emailOrUsername,
    emailOrUsername,
  };
}

/** Leaves nothing of a former session for the next person, whatever becomes of their sign-in. */
function dropFormerSession(): void {
  setAuthToken(null);
  setSessionOwner(undefined);
  clearEverySession();
}

/** Makes room for a new session: cached copies and the former facility's facts go, unsent work stays. */
function clearForNewSession(): void {
  localCache.clearAllCachedData();
  localCache.clearUnscopedOrphans();
  removeKeys(keySets.all);
}

async function openSession(answer: Fields, token: string, identifier: string): Promise<SignedIn> {
  const data = dataOf(answer);
  // The last candidate is `data` itself, for user fields that lie beside the token.
  const server = [data.user, answer.user, data].find(isRecord) ?? {};
  const signedIn = sessionUserOf(server, identifier);
  // Has to come before the token and user are stored, or it could remove what was just written.
  clearForNewSession();
  setAuthToken(token);
  storeSession(token, signedIn);

  const lists = [server.facilities, data.facilities, answer.facilities];
  // The first array wins even when empty: [] on the user hides a filled list in `data`.
  const facilities = listOf<FacilityRecord>(lists.find(Array.isArray));
  const { facilityId, recordFor } = facilityOfAnswer(server, data, facilities);
  try {
    if (facilityId) {
      await selectFacility(facilityId);
    } else if (!normalizeUserRoles(signedIn).includes('platform admin')) {
      await pickFirstFacility();
    }
  } catch {
    // The session goes on without a facility; the page sends the user to choose one.
  }
  // Asks for the facility in force now, which need not be facilityId if selecting it failed.
  applyFacilityRecord(recordFor(getFacilityId()));
  const user = await withFullName(signedIn);
  await ensureFacilityName();
  // Selecting the facility may have renewed the token.
  return { token: getAuthToken() ?? token, user, facilities };
}

export async function loginWithPassword({
  emailOrUsername,
  password,
}: Credentials): Promise<TwoStepChallenge | SignedIn> {
  // Checked before anything is dropped, so an empty field leaves the running session alone.
  if (!emailOrUsername || !password) throw new ApiError('Email/username and password are required');
  dropFormerSession();
  const answer = await postAuthJson('/auth/login', { ...identifierFields(emailOrUsername), password });
  const challenge = challengeOf(answer, emailOrUsername);
  // Comes before the token is looked for: an answer that asks for a code opens no session even if
  // it holds a token.
  if (challenge) return challenge;
  const token = asText(firstOf(dataOf(answer).accessToken, answer.accessToken));
  if (!token) throw new ApiError('No access token received from server');
  const session = await openSession(answer, token, emailOrUsername);
  touchLastActive();
  return session;
}

export interface TwoStepCode {
  otpCode: string;
  userId?: string;
  emailOrUsername: string;
}

export async function verifyTwoFactor({ otpCode, userId, emailOrUsername }: TwoStepCode): Promise<Session> {
  if (!otpCode) throw new ApiError('Verification code is required');
  dropFormerSession();
  // The code travels as `token`; an empty or missing userId adds no field.
  const answer = await postAuthJson('/auth/2fa/verify', { token: otpCode, ...(userId && { userId }) });
  const data = dataOf(answer);
  const token = asText(firstOf(data.accessToken, answer.accessToken, data.access_token, answer.access_token));
  if (!token) throw new ApiError('Verification failed. Please try again.');
  // Takes the token that openSession returns, not the one from the answer, because choosing a
  // facility may have replaced it.
  const { user, token: current } = await openSession(answer, token, emailOrUsername);
  return { token: current, user };
}

/** Asks the server to send a new code. */
export function resendTwoFactorCode({
  userId,
  emailOrUsername,
}: {
  userId?: string;
  emailOrUsername?: string;
}): Promise<Fields> {
  // Touches no stored session state here and hands back the server's answer as it came.
  return postAuthJson('/auth/2fa/enable', {
    ...identifierFields(emailOrUsername),
    ...(userId && { userId }),
  });
}
