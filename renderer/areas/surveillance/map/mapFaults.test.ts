/*
 * Checks that a faulty map server makes loading fail instead of giving an empty map. Each fault is
 * set on the paths of /gis/, and loadPoints is asked for three layers while it lasts. Healing
 * comes before the next fault, so that one does not colour another. The setup signs in and stores
 * the scope first.
 */
import { beforeEach, expect, it } from 'vitest';
import { localCache } from '#core/cache/localCache';
import type { TestWorld } from '#servers/kit/testWorld';
import { startPage } from '#ui/testing/startWork';
import { surveillanceApiClient as client } from '../services/surveillanceApiClient';
import { storeScopeOf } from '../services/surveillanceScope';
import { clearSurveillanceSession } from '../services/surveillanceSession';
import { loadPoints, type MapQuestion } from './useMapData';

let world: TestWorld;
beforeEach(async () => {
  world = await startPage();
  clearSurveillanceSession();
  localCache.setFacilityIdGetter(() => 'officer');
  const answer = await client.login('surveillance', 'Hospital1!');
  if (answer.requires2FA) throw new Error('A code was asked for');
  storeScopeOf(answer.user);
});

it('never takes a server that says nothing for a country in which nobody is ill', async () => {
  const question = (layer: MapQuestion['layer']): MapQuestion => ({
    country: 'PG',
    layer,
    tab: '',
    metric: 'Cases',
    from: '2026-01-01',
    to: '2026-12-31',
    district: '',
    village: '',
    districts: { type: 'FeatureCollection', features: [] },
  });
  const faults = [
    { mode: 'down' },
    { mode: 'nonsense' },
    { mode: 'status', status: 403 },
    { mode: 'status', status: 500 },
    { mode: 'status', status: 204 },
    { mode: 'status', status: 200, body: {} },
    { mode: 'status', status: 200, body: { success: true } },
  ] as const;
  for (const fault of faults) {
    await world.fail({ server: 'surveillance', path: '/gis/', ...fault });
    for (const layer of ['Diseases', 'Patients', 'Facilities'] as const) {
      // A rejection becomes the word 'failed', so an answer with no points, which would read as a
      // healthy country, breaks the test.
      const found = await loadPoints(question(layer)).catch(() => 'failed');
      // Away, the reader gives an empty stand-in that says so.
      expect(found, `${layer} ${JSON.stringify(fault)}`).toBe('failed');
    }
    await world.heal();
  }
  // The same question succeeds after healing, which shows that the faults caused the failures
  // above and not a broken question.
  expect((await loadPoints(question('Facilities'))).points.length).toBeGreaterThan(100);
});
