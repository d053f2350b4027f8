/*
 * Checks the patient search against a test server: no duplicates, no more than the limit, an empty
 * result when servers fail, and results kept to the right hospital. Each test starts with a fresh
 * world and a signed-in doctor; the last one changes to a pharmacist.
 */
import { beforeEach, expect, test } from 'vitest';
import { apiClient } from '#core/http/apiClient';
import { listOf } from '#core/kit/answers';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork, workAs } from '#ui/testing/startWork';
import { searchPharmacyPatients } from './pharmacyPatients';

let world: TestWorld;
beforeEach(async () => {
  ({ world } = await startWork('doctor'));
});

test('a patient is found once, and no more than were asked for', async () => {
  const [patient] = await world.records('ehr', 'patients');
  const search = String(patient?.mrn);
  // The limit is given as text on purpose, since the query accepts both forms.
  const { data } = await searchPharmacyPatients({ search, limit: '3' });
  expect(data.patients.filter(({ mrn }) => mrn === patient?.mrn)).toHaveLength(1);
  expect(data.patients.length).toBeLessThanOrEqual(3);
});

test('servers that fail find nobody, and break nothing', async () => {
  // With a search term and nothing found, the later steps run as well, so their failures are
  // covered too.
  await world.fail({ mode: 'down' });
  expect(await searchPharmacyPatients({ search: 'Kila' })).toEqual({ data: { patients: [] } });
});

test("a pharmacist finds the patients of the pharmacy's hospital, and of no other", async () => {
  await workAs(world, 'pharmacist');
  const facilities = await world.records('ehr', 'facilities');
  const foundAt = async (name: string) => {
    const facilityId = facilities.find(each => each.name === name)?._id;
    // Asks the server directly, without the fallbacks of `searchPharmacyPatients`, which could
    // hide whose patients came back.
    return listOf(await apiClient.get('/patients/search', { facilityId, limit: 5 }), 'patients').length;
  };
  expect(await foundAt('Harbour General Hospital')).toBe(5);
  expect(await foundAt('Hilltop District Hospital')).toBe(0);
});
