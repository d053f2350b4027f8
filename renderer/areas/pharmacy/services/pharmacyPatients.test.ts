import { afterEach, beforeEach, expect, test } from 'vitest';
import { applySettings } from '#core/config/settings';
import { apiClient } from '#core/http/apiClient';
import { setAuthToken } from '#core/http/request';
import { listOf } from '#core/kit/answers';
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

test("a pharmacist finds the patients of the pharmacy's hospital, and of no other", async () => {
  setAuthToken((await world.signIn('pharmacist')).token);
  const facilities = await world.records('ehr', 'facilities');
  const foundAt = async (name: string) => {
    const facilityId = facilities.find(each => each.name === name)?._id;
    return listOf(await apiClient.get('/patients/search', { facilityId, limit: 5 }), 'patients').length;
  };
  expect(await foundAt('Harbour General Hospital')).toBe(5);
  expect(await foundAt('Hilltop District Hospital')).toBe(0);
});
