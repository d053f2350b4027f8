import { afterEach, beforeEach, expect, test } from 'vitest';
import { applySettings } from '#core/config/settings';
import { setAuthToken } from '#core/http/request';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';
import { searchPharmacyPatients } from './pharmacyPatients';

let world: TestWorld;
beforeEach(async () => {
  world = await openWorld({ sample: true });
  applySettings(world.settings);
  setAuthToken((await world.signIn('doctor')).token);
});
afterEach(async () => {
  setAuthToken(null);
  await world.close();
});

test('a patient is found once, and no more than were asked for', async () => {
  const [patient] = await world.records('ehr', 'patients');
  const search = String(patient?.mrn);
  const { data } = await searchPharmacyPatients({ search, limit: '3' });
  expect(data.patients.filter(({ mrn }) => mrn === patient?.mrn)).toHaveLength(1);
  expect(data.patients.length).toBeLessThanOrEqual(3);
});

test('servers that fail find nobody, and break nothing', async () => {
  await world.fail({ mode: 'down' });
  expect(await searchPharmacyPatients({ search: 'Kila' })).toEqual({ data: { patients: [] } });
});
