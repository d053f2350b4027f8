import { localCache } from '#core/cache/localCache';
import { isOfflineError, statusOf } from '#core/http/ApiError';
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

async function takeUpFacility(): Promise<void> {
  const facilityId = getFacilityId();
  if (!facilityId) return pickFirstFacility();
  try {
    await selectFacility(facilityId);
  } catch (error) {
    if (!/not a member/i.test(apiErrorMessage(error, ''))) throw error;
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
