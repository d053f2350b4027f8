import { expect, test } from 'vitest';
import { apiClient } from '#core/http/apiClient';
import { db } from '#core/offline/database';
import { startWork } from '#ui/testing/startWork';
import { maintenanceService } from './maintenanceService';

test('a count whose answer was lost is known to be booked, and comes back to nobody', async () => {
  const { world } = await startWork('admin');
  const [part] = await maintenanceService.parts();
  const { _id: partId, balance } = part!;
  await world.fail({ mode: 'cut', method: 'POST', path: '/movements' });
  const count = { partId, type: 'adjusted', quantity: 2, reference: null };
  await maintenanceService.move(count, 'Count', balance);
  await world.heal();
  await apiClient.syncPending({ force: true });
  expect(await db.syncQueue.toArray()).toEqual([]);
  const now = (await maintenanceService.parts()).find(({ _id }) => _id === partId);
  expect(now?.balance).toBe(balance + 2);
});
