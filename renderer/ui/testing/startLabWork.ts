import { localCache } from '#core/cache/localCache';
import { applySettings } from '#core/config/settings';
import { clearLisAuth, persistLisAuth, setLisFacilityIdGetter } from '#core/lab/lisClient';
import { db } from '#core/offline/database';
import { getFacilityId } from '#core/session/sessionStore';
import { sessionUserOf } from '#core/session/sessionUser';
import { openWorld } from '#servers/kit/testWorld';

/** A fresh world with the sample laboratory, and this page as that of somebody who works there: "scientist". */
export async function startLabWork(role: string) {
  localStorage.clear();
  clearLisAuth();
  await db.syncQueue.clear();
  const world = await openWorld({ sample: true });
  applySettings(world.settings);
  const { token, refreshToken, facilityId, user } = await world.signIn(role, 'lis');
  persistLisAuth(token, user, refreshToken);
  localStorage.setItem('velto_facility_id', facilityId);
  localStorage.setItem('velto_laboratory_id', facilityId);
  setLisFacilityIdGetter(getFacilityId);
  localCache.setFacilityIdGetter(getFacilityId);
  return { world, user: sessionUserOf(user, role), facilityId };
}
