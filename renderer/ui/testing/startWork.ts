import { onTestFinished, TestRunner } from 'vitest';
import { localCache } from '#core/cache/localCache';
import { applySettings } from '#core/config/settings';
import { raise } from '#core/events/windowEvents';
import { setApiFacilityIdGetter, setAuthToken } from '#core/http/request';
import { db } from '#core/offline/database';
import { reseed } from '#core/offline/pendingCounts';
import { getFacilityId } from '#core/session/sessionStore';
import { sessionUserOf } from '#core/session/sessionUser';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';

interface Wishes {
  /** The sample hospital with its laboratory; without it there are only people who can sign in. */
  sample?: boolean;
}

/** A fresh world, closed at the end of the test, and this page with nobody signed in and nothing on its device. */
export async function startPage({ sample = true }: Wishes = {}): Promise<TestWorld> {
  // Whoever worked in the test before takes along what the page kept for them.
  raise('velto:logout');
  setAuthToken(null);
  // What was said to them would lie over the screen for seconds.
  globalThis.document?.querySelector('.toast-container')?.replaceChildren();
  // Copies that still wait for an idle moment would be stored in this test.
  localCache.clearAll();
  localStorage.clear();
  sessionStorage.clear();
  // What an earlier test wrote without its server must not reach this one's.
  await Promise.all([db.syncQueue.clear(), db.idMappings.clear()]);
  await reseed();
  const world = await openWorld({ sample });
  // One that several tests share is closed by whoever opened it for them.
  if (TestRunner.getCurrentTest()) onTestFinished(async () => void (await world.close()));
  applySettings(world.settings);
  return world;
}

/** A fresh world, and this page as somebody's who has just signed in there: "frontdesk". */
export async function startWork(role: string, wishes?: Wishes) {
  const world = await startPage(wishes);
  const { user, facilityId, token } = await workAs(world, role);
  return { world, user, facilityId, token };
}

/** The next person takes this page over, in the same world. */
export async function workAs(world: TestWorld, role: string) {
  const { token, facilityId, user: account } = await world.signIn(role);
  const user = sessionUserOf(account, role);
  setAuthToken(token);
  localStorage.setItem('velto_auth_user', JSON.stringify(user));
  localStorage.setItem('velto_facility_id', facilityId);
  setApiFacilityIdGetter(getFacilityId);
  localCache.setFacilityIdGetter(getFacilityId);
  return { user, facilityId, token };
}
