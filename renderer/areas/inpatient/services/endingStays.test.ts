/*
 * Lets two discharges wait on the device while the ehr server is cut off, one from the newborn
 * unit and one from intensive care, then asks `withoutEnding` about the same two stays under each
 * collection.
 */
import { beforeEach, expect, test } from 'vitest';
import { registryService } from '#areas/registries/services/registryService';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';
import { withoutEnding } from './endingStays';
import { icuAdmissionsService } from './icuAdmissionsService';

let world: TestWorld;

beforeEach(async () => {
  ({ world } = await startWork('doctor', { sample: false }));
});

test('whose discharge waits on this device is not offered for another one', async () => {
  await world.fail({ server: 'ehr', mode: 'cut' });
  await registryService.dischargeNicuAdmission({ _id: 'n1' }, { dischargeSummary: 'Feeds well' });
  await icuAdmissionsService.dischargePatient({ _id: 's1' }, { dischargeSummary: 'Stable' });
  const stays = [{ _id: 'n1' }, { _id: 's1' }];
  // Waiting changes count by collection: s1 stays listed here although its own discharge waits
  // too.
  expect(await withoutEnding('nicu-admissions', stays)).toEqual([{ _id: 's1' }]);
  expect(await withoutEnding('icuAdmissions', stays)).toEqual([{ _id: 'n1' }]);
});
