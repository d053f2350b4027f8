import 'fake-indexeddb/auto';
import { expect, test, vi } from 'vitest';
import { MemoryStorage } from '#core/cache/memoryStorage';
import { applySettings } from '#core/config/settings';
import { setApiFacilityIdGetter, setAuthToken } from '#core/http/request';
import { getFacilityId } from '#core/session/sessionStore';
import { openWorld } from '#servers/kit/testWorld';
import { hilltop } from '#servers/sample/facilities';
import { researchContext } from './researchContext';
import { researchService } from './researchService';

test('screens share one question, a failed one is asked again, and another facility has its own answer', async () => {
  vi.stubGlobal('localStorage', new MemoryStorage());
  const world = await openWorld({ sample: true });
  applySettings(world.settings);
  setApiFacilityIdGetter(getFacilityId);
  const asked = vi.spyOn(researchService, 'context');
  expect(await researchContext()).toMatchObject({ active: false });
  expect(asked).not.toHaveBeenCalled();

  const doctor = await world.signIn('doctor');
  setAuthToken(doctor.token);
  localStorage.setItem('velto_facility_id', doctor.facilityId);
  localStorage.setItem('velto_auth_user', JSON.stringify(doctor.user));
  await world.fail({ mode: 'status', status: 500, path: '/research', times: 1 });
  expect(await researchContext()).toMatchObject({ active: false });
  const both = await Promise.all([researchContext(), researchContext()]);
  expect(both).toEqual([both[0], { active: true, askAtRegistration: true }]);
  expect(asked).toHaveBeenCalledTimes(2);

  // Hilltop has no research, which its features say before anybody asks for more.
  setAuthToken((await world.signIn('admin2')).token);
  localStorage.setItem('velto_facility_id', hilltop._id);
  localStorage.removeItem('velto_facility_features');
  expect(await researchContext()).toMatchObject({ active: false });
  expect(asked).toHaveBeenCalledTimes(2);
  await world.close();
});
