import { localCache } from '#core/cache/localCache';
import { clearLisAuth, persistLisAuth, setLisFacilityIdGetter } from '#core/lab/lisClient';
import { getFacilityId } from '#core/session/sessionStore';
import { sessionUserOf } from '#core/session/sessionUser';
import { startPage } from './startWork';

/** A fresh world with the sample laboratory, and this page as that of somebody who works there: "scientist". */
export async function startLabWork(role: string) {
  const world = await startPage();
  clearLisAuth();
  const { token, refreshToken, facilityId, user } = await world.signIn(role, 'lis');
  persistLisAuth(token, user, refreshToken);
  localStorage.setItem('velto_facility_id', facilityId);
  localStorage.setItem('velto_laboratory_id', facilityId);
  setLisFacilityIdGetter(getFacilityId);
  localCache.setFacilityIdGetter(getFacilityId);
  return { world, user: sessionUserOf(user, role), facilityId };
}
