import { localCache } from '#core/cache/localCache';
import { removeKey } from '#core/cache/scopedStorage';
import { raise } from '#core/events/windowEvents';
import { ApiError } from '#core/http/ApiError';
import { getAuthToken, setAuthToken } from '#core/http/request';
import { idOf } from '#core/kit/answers';
import { clearFacilityOfflineData } from '#core/offline/database';
import { callWithSession } from './authCalls';
import { getFacilityId } from './facilityContext';
import { clearSessionKeys, dropStoredTokens } from './sessionEnd';
import { getCurrentUser, getSessionOwner, setSessionOwner } from './sessionUser';
import { countUnsentWrites, discardUnsentWrites } from './unsentWrites';

export interface SignOutOptions {
  /** Sign out although writes still wait; they stay queued for this user. */
  force?: boolean;
  /** The user has chosen to lose what was not sent. */
  discardOfflineData?: boolean;
}

/** Whoever signs out is asked about these first. */
export function unsentRefusal(count: number): ApiError {
  const changes = `${count} unsaved offline change${count > 1 ? 's' : ''}`;
  return new ApiError(
    `You have ${changes} that haven't been synced to the server. Connect to the internet to save them first, or proceed to discard them.`,
    { code: 'PENDING_SYNC_DATA', pendingSyncCount: count },
  );
}

/** Ends the session; fails with the code "PENDING_SYNC_DATA" while writes wait, unless told to go on. */
export async function logoutSession({
  force = false,
  discardOfflineData = false,
}: SignOutOptions = {}): Promise<void> {
  const token = getAuthToken();
  const pending = await countUnsentWrites();
  if (!force && token && pending > 0) throw unsentRefusal(pending);
  const failed = localCache.getFailedSyncCount();

  if (discardOfflineData) await discardUnsentWrites();
  // The server may take its time, and whoever closes the window meanwhile has left all the same.
  dropStoredTokens(getSessionOwner());
  if (token) await callWithSession('/auth/logout', { method: 'POST' }).catch(() => {});
  // Nothing is waited for until the session is gone, or some call would take the stored session up again.
  const facilityId = getFacilityId();
  setAuthToken(null);
  localCache.flushPendingWrites();
  if (discardOfflineData || (pending === 0 && failed === 0)) localCache.clearAllCachedData();
  localCache.clearUnscopedOrphans();
  const emptied = clearFacilityOfflineData({ facilityId, source: 'ehr' }).catch(() => {});

  // After a sign-in in another window the stored session is already the next person's.
  const stored = idOf(getCurrentUser());
  if (!stored || stored === getSessionOwner()) clearSessionKeys();
  else setSessionOwner(undefined);
  // Written by a page that may be gone by now, so nothing here would hear the event below.
  removeKey('velto_lastAddedPatient');
  // What other modules remember of this user goes with them: live sockets, grants, the last patient added.
  raise('velto:logout');
  // A page that is left before keeps what it has not removed yet; but a store that hangs holds nobody here.
  await Promise.race([emptied, new Promise(done => setTimeout(done, 3_000))]);
}
