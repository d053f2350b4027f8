import { expect, test } from 'vitest';
import { apiClient } from '#core/http/apiClient';
import { db } from '#core/offline/database';
import { startPage, startWork, workAs } from '#ui/testing/startWork';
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

test('whoever goes to look has the pictures of whoever reported it, and knows whom to ask', async () => {
  const world = await startPage();
  await workAs(world, 'nurse');
  const photo = { key: 'files/leak.jpg', name: 'leak.jpg', kind: 'photo' };
  const { _id } = await maintenanceService.createRequest(
    { location: 'Ward 3', description: 'Tap drips', priority: 'routine', attachments: [photo] },
    'Tap drips',
  );
  await workAs(world, 'maintenance');
  const { workers } = await maintenanceService.bootstrap();
  const request = await maintenanceService.getRequest(_id);
  await maintenanceService.triage(request, { priority: 'routine', inspectorId: workers[0]!._id });
  const [inspection] = (await maintenanceService.getRequest(_id)).inspections;
  const { request: reported } = await maintenanceService.getInspection(inspection!._id);
  expect(reported).toMatchObject({ requestedByName: 'Anna Wari', attachments: [photo] });
});
