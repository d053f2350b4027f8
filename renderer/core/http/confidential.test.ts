import { expect, test } from 'vitest';
import { listOf } from '#core/kit/answers';
import { device, openPage } from '#core/offline/testing/device';
import { openWorld } from '#servers/kit/testWorld';

const SECRET = 'reactive';

const stored = () =>
  Array.from({ length: localStorage.length }, (_, at) => localStorage.getItem(localStorage.key(at)!));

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
  const tables = await Promise.all(page.db.tables.map(table => table.toArray()));
  const kept = JSON.stringify([stored(), tables]);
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
    return stored();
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

test('of a list with a confidential record the rest stays on the device, which does not pass for the whole', async () => {
  const world = await openWorld();
  const page = await openPage(world.settings);
  const doctor = await world.signIn('doctor');
  page.signIn(doctor);
  const { apiClient, localCache } = page;
  const { facilityId } = doctor;
  const [patient] = await world.put('ehr', 'patients', [{ firstName: 'Ana', facilityId }]);
  await world.put('ehr', 'departments', [
    { _id: 'eyes', facilityId },
    { _id: 'sti', facilityId, confidential: true },
  ]);
  const mine = { requestingDoctorId: doctor.user.id };
  const about = { ...mine, patientId: patient!._id, status: 'pending' };
  await world.put('ehr', 'consultation-requests', [
    { ...about, _id: 'to-eyes', departmentId: 'eyes', clinicalNotes: 'open' },
    { ...about, _id: 'to-sti', departmentId: 'sti', clinicalNotes: SECRET },
  ]);
  const options = { collection: 'consultation-requests', confidential: 'marked' } as const;
  const read = () => apiClient.get('/consultation-requests', mine, options);
  const kept = async () => {
    localCache.flushPendingWrites();
    const tables = await Promise.all(page.db.tables.map(table => table.toArray()));
    return JSON.stringify([stored(), tables]);
  };
  const one = '/consultation-requests/to-sti';

  const notes = (answer: unknown) => listOf(answer).map(each => each.clinicalNotes);
  expect(notes(await read()).sort()).toEqual(['open', SECRET]);
  await apiClient.get(one, {}, options);
  // Its answer tells all of it.
  await apiClient.patch(`${one}/cancel`, {}, { collection: options.collection, itemId: 'to-sti' });
  expect(await kept()).toContain('open');
  expect(await kept()).not.toContain(SECRET);

  await world.fail({ mode: 'cut' });
  const copy = await read();
  expect(notes(copy)).toEqual(['open']);
  expect(copy).toMatchObject({ _isPart: true });
  page.close();
  await device.clear();
  await world.close();
});
