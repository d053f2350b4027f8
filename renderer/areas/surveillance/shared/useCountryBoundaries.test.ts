/*
 * Checks that `askBoundaries` shares one answer among all who ask for a country, but drops it when
 * it carries an error. The server is made to fail and then healed, and the requests for the list
 * of shapefiles are counted.
 */
import { expect, it } from 'vitest';
import { localCache } from '#core/cache/localCache';
import { startPage } from '#ui/testing/startWork';
import { storeScopeOf } from '../services/surveillanceScope';
import { storeSurveillanceSession } from '../services/surveillanceSession';
import { askBoundaries } from './useCountryBoundaries';

it('asks once for all maps of a page, and again after a failure', async () => {
  const world = await startPage();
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
  // Three asks cost one request: the failed answer had left the map, the first ask began a new
  // one, and the other two came within `AGAIN_AFTER_MS` and got the same.
  expect(await lists()).toBe(before + 1);
});
