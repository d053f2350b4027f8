/*
 * Saves a wide scope for a nurse through the service, then a narrow one, and reads back what
 * remains after each.
 */
import { expect, test } from 'vitest';
import { startWork } from '#ui/testing/startWork';
import { nurseScopeService } from './nurseScopeService';

test('whoever loses a view loses its wards and its end date too', async () => {
  const { world } = await startWork('headnurse');
  const nurse = (await world.records<Record<string, string>>('ehr', 'staff')).find(
    each => each.role === 'Nurse',
  )!;
  const userId = nurse.userId!;
  const wide = { wardIds: ['w1'], reason: 'Nights', expiresAt: '2099-01-01' };
  await nurseScopeService.decide(userId, { ...wide, levels: ['assigned', 'ward', 'facility'] });
  expect(await nurseScopeService.get(userId)).toMatchObject(wide);
  // The old wards, reason and end date are passed in again on purpose: decide itself has to leave
  // them out.
  await nurseScopeService.decide(userId, { ...wide, levels: ['assigned'] });
  const left = await nurseScopeService.get(userId);
  expect(left).toMatchObject({ levels: ['assigned'], wardIds: [] });
  expect(left.expiresAt).toBeUndefined();
});
