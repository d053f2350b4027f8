import 'fake-indexeddb/auto';
import { expect, onTestFinished, test, vi } from 'vitest';
import { localCache } from '#core/cache/localCache';
import { MemoryStorage } from '#core/cache/memoryStorage';
import { applySettings } from '#core/config/settings';
import { setApiFacilityIdGetter, setAuthToken } from '#core/http/request';
import { db } from '#core/offline/database';
import { openWorld } from '#servers/kit/testWorld';
import { filterOf, requestsIn } from '../administration/requestRules';
import { operatingTheatresService as theatres } from '../services/operatingTheatresService';

test('what was confirmed or declined without a connection is not asked for again', async () => {
  vi.stubGlobal('localStorage', new MemoryStorage());
  const world = await openWorld({ sample: true });
  onTestFinished(async () => {
    await world.close();
    await db.syncQueue.clear();
  });
  applySettings(world.settings);
  const { token, facilityId } = await world.signIn('admin');
  localStorage.setItem('velto_facility_id', facilityId);
  setApiFacilityIdGetter(() => facilityId);
  localCache.setFacilityIdGetter(() => facilityId);
  setAuthToken(token);

  const scheduled = () => theatres.getBookings({ status: 'scheduled' });
  const pending = async () => {
    const { rows } = await theatres.getBookingsPaged({ status: 'requested', page: 1, limit: 100 });
    return requestsIn(filterOf('pending'), rows).map(each => each._id);
  };
  const operation = (await scheduled()).find(each => !each.nursePreOpReady)!;
  const [declined, reviewed, ...others] = await pending();
  await world.fail({ server: 'ehr', mode: 'down' });
  await theatres.setPreOpReadiness(operation._id, { ready: true, checks: { fasting: true } });
  await theatres.rejectBooking(declined!, { reason: 'No anaesthetist' });
  await theatres.reviewBooking(reviewed!);
  expect((await scheduled()).find(each => each._id === operation._id)).toMatchObject({
    nursePreOpReady: true,
  });
  expect(await pending()).toEqual(others);
});
