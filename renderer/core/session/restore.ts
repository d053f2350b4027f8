import { localCache } from '#core/cache/localCache';
import { raise } from '#core/events/windowEvents';
import { ApiError, isOfflineError, statusOf } from '#core/http/ApiError';
import { getAuthToken, setAuthToken } from '#core/http/request';
import { idOf } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { isSessionRefused } from './authCalls';
import { getFacilityId } from './facilityContext';
import { ensureFacilityName, forgetFacility, pickFirstFacility, selectFacility } from './facilitySelection';
import { withFullName } from './profile';
import { clearSessionKeys } from './sessionEnd';
import { readKey } from './sessionKeys';
import { getCurrentUser, setSessionOwner } from './sessionUser';
import type { Session } from './signIn';

const saysExpired = (error: unknown) =>
  statusOf(error) === 401 || /unauthorized|401|not authenticated/i.test(apiErrorMessage(error, ''));

const saysNoMember = (error: unknown) => /not a member/i.test(apiErrorMessage(error, ''));

const NO_LONGER_THERE = 'You no longer work in the facility that was open here. Please sign in again.';

/** The page stands by then: what has to end there ends as any session does. */
async function obeyLate(error: unknown): Promise<void> {
  if (saysNoMember(error)) raise('velto:session-expired', { message: NO_LONGER_THERE });
  else if (saysExpired(error) && (await isSessionRefused())) raise('velto:session-expired', { message: '' });
}

const PATIENCE_MS = 2_500;

/**
 * Goes back to the facility in which this person works. Where all is known of it, nobody stands before an empty page for a server
 * that says nothing: they go on as without a connection, with the rights that they have had, and its answer counts when it comes.
 */
async function goBackTo(facilityId: string): Promise<void> {
  const selecting = selectFacility(facilityId);
  let timer: ReturnType<typeof setTimeout> | undefined;
  const silence = new Promise<'silent'>(done => {
    if (readKey('velto_facility_features')) timer = setTimeout(() => done('silent'), PATIENCE_MS);
  });
  const first = await Promise.race([selecting, silence]).finally(() => clearTimeout(timer));
  if (first !== 'silent') return;
  selecting.catch(obeyLate);
  throw new ApiError('The server does not answer.', { isOffline: true });
}

async function takeUpFacility(): Promise<void> {
  const facilityId = getFacilityId();
  if (!facilityId) return pickFirstFacility();
  try {
    await goBackTo(facilityId);
  } catch (error) {
    if (!saysNoMember(error)) throw error;
    forgetFacility();
    await pickFirstFacility();
  }
}

/** Takes up the session that this page's scope holds; gives nothing when there is none that still counts. */
export async function restoreSession(): Promise<Session | undefined> {
  const token = readKey('velto_auth_token')?.trim();
  const user = getCurrentUser();
  if (!token || !user) {
    // A user that cannot be read will not be readable next time either.
    if (token && readKey('velto_auth_user')) clearSessionKeys();
    return undefined;
  }
  setAuthToken(token);
  setSessionOwner(idOf(user));

  let offline = false;
  try {
    await takeUpFacility();
  } catch (error) {
    if (saysExpired(error) && (await isSessionRefused())) {
      setAuthToken(null);
      localCache.flushPendingWrites();
      localCache.clearAllCachedData();
      localCache.clearUnscopedOrphans();
      clearSessionKeys();
      return undefined;
    }
    offline = isOfflineError(error);
  }
  // Nobody waits for further time-outs when the server has just been out of reach.
  const restored = offline ? user : await withFullName(user);
  if (!offline) await ensureFacilityName();
  const current = getAuthToken();
  return current ? { token: current, user: restored } : undefined;
}
