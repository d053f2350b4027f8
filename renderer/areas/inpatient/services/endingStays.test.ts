import 'fake-indexeddb/auto';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { registryService } from '#areas/registries/services/registryService';
import { MemoryStorage } from '#core/cache/memoryStorage';
import { applySettings } from '#core/config/settings';
import { setAuthToken } from '#core/http/request';
import { db } from '#core/offline/database';
import { storeSession } from '#core/session/sessionStore';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';
import { withoutEnding } from './endingStays';
import { icuAdmissionsService } from './icuAdmissionsService';

let world: TestWorld;

beforeEach(async () => {
  vi.stubGlobal('localStorage', new MemoryStorage());
  await db.syncQueue.clear();
  world = await openWorld();
  applySettings(world.settings);
  const { token, user } = await world.signIn('doctor');
  setAuthToken(token);
  storeSession(token, { ...user, name: user.firstName, role: user.roles[0]! });
});
afterEach(() => world.close());

test('whose discharge waits on this device is not offered for another one', async () => {
  await world.fail({ server: 'ehr', mode: 'cut' });
  await registryService.dischargeNicuAdmission({ _id: 'n1' }, { dischargeSummary: 'Feeds well' });
  await icuAdmissionsService.dischargePatient({ _id: 's1' }, { dischargeSummary: 'Stable' });
  const stays = [{ _id: 'n1' }, { _id: 's1' }];
  expect(await withoutEnding('nicu-admissions', stays)).toEqual([{ _id: 's1' }]);
  expect(await withoutEnding('icuAdmissions', stays)).toEqual([{ _id: 'n1' }]);
});
