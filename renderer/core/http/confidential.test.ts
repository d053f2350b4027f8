import { expect, test } from 'vitest';
import { device, openPage } from '#core/offline/testing/device';
import { openWorld } from '#servers/kit/testWorld';

const SECRET = 'reactive';

test('what is confidential leaves nothing on the device, answered or not', async () => {
  const world = await openWorld();
  const page = await openPage(world.settings);
  const nurse = await world.signIn('nurse');
  page.signIn(nurse);
  const { apiClient } = page;
  const { facilityId } = nurse;
  const [patient] = await world.put('ehr', 'patients', [{ firstName: 'Ana', facilityId }]);
  const address = `/patients/${patient!._id}`;
  const options = { confidential: true };
  // The other calls do leave copies: else this would show nothing.
  await apiClient.patch(address, { phone: 'open' });

  await apiClient.patch(address, { result: SECRET }, options);
  await apiClient.put(address, { result: SECRET }, options);
  await apiClient.get(address, {}, options);
  await apiClient.post(`${address}/notes`, { note: SECRET }, options);
  await world.fail({ mode: 'cut' });
  await expect(apiClient.patch(address, { result: SECRET }, options)).rejects.toThrow('may have been saved');
  await expect(apiClient.delete(address, options, { reason: SECRET })).rejects.toThrow();

  page.localCache.flushPendingWrites();
  const stored = Array.from({ length: localStorage.length }, (_, at) =>
    localStorage.getItem(localStorage.key(at)!),
  );
  const tables = await Promise.all(page.db.tables.map(table => table.toArray()));
  const kept = JSON.stringify([stored, tables]);
  expect(kept).toContain('open');
  expect(kept).not.toContain(SECRET);
  page.close();
  await device.clear();
  await world.close();
});

test('what may wait without a copy stands in the queue alone', async () => {
  const world = await openWorld();
  const page = await openPage(world.settings);
  const nurse = await world.signIn('nurse');
  page.signIn(nurse);
  const [patient] = await world.put('ehr', 'patients', [{ firstName: 'Ana', facilityId: nurse.facilityId }]);
  const address = `/patients/${patient!._id}`;
  const copies = () => {
    page.localCache.flushPendingWrites();
    return Array.from({ length: localStorage.length }, (_, at) =>
      localStorage.getItem(localStorage.key(at)!),
    );
  };

  await page.apiClient.patch(address, { wish: SECRET }, { leavesNoCopy: true });
  expect(JSON.stringify(copies())).not.toContain(SECRET);
  await world.fail({ mode: 'cut' });
  const waits = await page.apiClient.patch(address, { wish: `${SECRET} 2` }, { leavesNoCopy: true });
  expect(waits).toMatchObject({ _offlineQueued: true });
  expect(JSON.stringify(copies())).not.toContain(SECRET);
  expect(JSON.stringify(await page.db.syncQueue.toArray())).toContain(`${SECRET} 2`);
  page.close();
  await device.clear();
  await world.close();
});
