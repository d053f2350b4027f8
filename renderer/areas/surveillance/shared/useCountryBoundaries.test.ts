import 'fake-indexeddb/auto';
import { expect, it, vi } from 'vitest';
import { localCache } from '#core/cache/localCache';
import { MemoryStorage } from '#core/cache/memoryStorage';
import { applySettings } from '#core/config/settings';
import { openWorld } from '#servers/kit/testWorld';
import { storeScopeOf } from '../services/surveillanceScope';
import { storeSurveillanceSession } from '../services/surveillanceSession';
import { askBoundaries } from './useCountryBoundaries';

it('asks once for all maps of a page, and again after a failure', async () => {
  vi.stubGlobal('localStorage', new MemoryStorage());
  const world = await openWorld({ sample: true });
  applySettings(world.settings);
  localCache.setFacilityIdGetter(() => 'officer');
  const { token, user } = await world.signIn('epidemiologist', 'surveillance');
  storeSurveillanceSession(token, { ...user });
  storeScopeOf({ ...user, countryCode: 'PG' });
  const lists = async () =>
    (await world.requests('surveillance')).filter(({ path }) => path.endsWith('/shapefiles')).length;

  await world.fail({ mode: 'status', status: 500 });
  // The districts that come with the application stand in meanwhile.
  expect(await askBoundaries('PG')).toMatchObject({ error: expect.any(String), geoJson: expect.any(Object) });
  await world.heal();
  const before = await lists();
  const [one, other] = await Promise.all([askBoundaries('PG'), askBoundaries('PG')]);
  expect(one).toBe(other);
  expect(one).toMatchObject({ error: null, geoJson: { type: 'FeatureCollection' } });
  expect(await askBoundaries('PG')).toBe(one);
  expect(await lists()).toBe(before + 1);
  await world.close();
});
