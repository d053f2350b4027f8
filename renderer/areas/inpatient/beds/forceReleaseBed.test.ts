/*
 * Takes one occupied bed through `forceReleaseBed` three times: two attempts must fail, the last
 * must free it.
 */
import { expect, test } from 'vitest';
import { startWork } from '#ui/testing/startWork';
import { bedManagementService } from '../services/bedManagementService';
import { forceReleaseBed } from './forceReleaseBed';

test('a bed is not emptied when somebody else lies there by now, nor when its patient stays admitted', async () => {
  const { world } = await startWork('frontdesk');
  const taken = (await world.records('ehr', 'beds')).find(({ status }) => status === 'occupied')!;
  const bed = await bedManagementService.getById(taken._id);
  const stateNow = async () => (await bedManagementService.getById(taken._id)).status;

  await expect(forceReleaseBed({ ...bed, patientId: 'former' }, 'discharged')).rejects.toThrow(
    'no longer lies in the bed',
  );
  // A 500 is not among the answers that mean "not admitted", so the release stops before it
  // touches the bed, which stays occupied.
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: 'discharge-by-patient' });
  await expect(forceReleaseBed(bed, 'discharged')).rejects.toThrow();
  expect(await stateNow()).toBe('occupied');

  await world.heal();
  await forceReleaseBed(bed, 'discharged');
  expect(await stateNow()).toBe('available');
});
