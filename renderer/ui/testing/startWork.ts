import { localCache } from '#core/cache/localCache';
import { applySettings } from '#core/config/settings';
import { raise } from '#core/events/windowEvents';
import { setApiFacilityIdGetter, setAuthToken } from '#core/http/request';
import { db } from '#core/offline/database';
import { reseed } from '#core/offline/pendingCounts';
import { getFacilityId } from '#core/session/sessionStore';
import { sessionUserOf } from '#core/session/sessionUser';
import { openWorld } from '#servers/kit/testWorld';

/** A fresh world with the sample hospital, and this page as somebody's who has just signed in: "frontdesk". */
export async function startWork(role: string) {
  // Whoever worked in the test before takes along what the page kept for them.
  raise('velto:logout');
  // What was said to them would lie over the screen for seconds.
  globalThis.document?.querySelector('.toast-container')?.replaceChildren();
  // Copies that still wait for an idle moment would be stored in this test.
  localCache.clearAll();
  localStorage.clear();
  sessionStorage.clear();
  // What an earlier test wrote without its server must not reach this one's.
  await db.syncQueue.clear();
  await reseed();
  const world = await openWorld({ sample: true });
  applySettings(world.settings);
  const { token, facilityId, user: account } = await world.signIn(role);
  const user = sessionUserOf(account, role);
  setAuthToken(token);
  localStorage.setItem('velto_auth_user', JSON.stringify(user));
  localStorage.setItem('velto_facility_id', facilityId);
  setApiFacilityIdGetter(getFacilityId);
  localCache.setFacilityIdGetter(getFacilityId);
  return { world, user, facilityId };
}
