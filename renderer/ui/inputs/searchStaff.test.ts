import { expect, test, vi } from 'vitest';
import { localCache } from '#core/cache/localCache';
import { MemoryStorage } from '#core/cache/memoryStorage';
import { applySettings } from '#core/config/settings';
import { setAuthToken } from '#core/http/request';
import { openWorld } from '#servers/kit/testWorld';
import { searchStaff } from './StaffSearch';

test('without the server, whoever was found lately can still be given work; nobody is called missing', async () => {
  vi.stubGlobal('localStorage', new MemoryStorage());
  const world = await openWorld({ sample: true });
  applySettings(world.settings);
  const { token, facilityId } = await world.signIn('headnurse');
  setAuthToken(token);
  localCache.setFacilityIdGetter(() => facilityId);
  const [found] = await searchStaff('Anna Wari');
  localCache.flushPendingWrites();
  await world.fail({ server: 'ehr', mode: 'down' });
  expect(await searchStaff('wari')).toMatchObject([{ _id: found!._id, userId: found!.userId }]);
  await expect(searchStaff('wari', 'Doctor')).rejects.toThrow();
  await expect(searchStaff('Helen')).rejects.toThrow();
  await world.close();
});
