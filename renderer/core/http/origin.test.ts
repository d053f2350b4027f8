import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { device, openPage, type Page, type PageUser } from '#core/offline/testing/device';
import { type Held, openWorld, type TestWorld } from '#servers/kit/testWorld';

/** Calls that are still under way when somebody else signs in, or another facility is chosen. */

let world: TestWorld;
let page: Page;
let nurse: PageUser;
let doctor: PageUser;
let id: string;

const asked = async (method: string) => (await world.requests('ehr')).filter(each => each.method === method);
const reached = (count: number) =>
  vi.waitFor(async () => expect(await world.requests('ehr')).toHaveLength(count));
const sync = () => page.processSyncQueue({ force: true });

beforeEach(async () => {
  world = await openWorld();
  [nurse, doctor] = [await world.signIn('nurse'), await world.signIn('doctor')];
  page = await openPage(world.settings);
  page.signIn(nurse);
  const [patient] = await world.put('ehr', 'patients', [{ firstName: 'Ana', facilityId: nurse.facilityId }]);
  id = patient!._id;
});
afterEach(async () => {
  page.close();
  await device.clear();
  await world.close();
});

test('a write is never sent, queued or counted as the next person’s', async () => {
  await world.fail({ mode: 'slow' });
  const first = page.apiClient.patch(`/patients/${id}`, { phone: '1' });
  const second = page.apiClient.patch(`/patients/${id}`, { phone: '2' });
  await reached(1);
  await world.fail({ mode: 'cut', method: 'POST' });
  const note = page.apiClient.post(`/patients/${id}/notes`, { note: 'by the nurse' });
  page.signIn(doctor);
  await world.heal();
  await Promise.all([first, second, note]);

  await sync();
  expect((await asked('PATCH')).map(({ user }) => user)).toEqual(['nurse']);
  page.signIn(nurse);
  await sync();
  expect(new Set((await world.requests('ehr')).map(({ user }) => user))).toEqual(new Set(['nurse']));
  expect(await world.records('ehr', 'patients')).toMatchObject([{ phone: '2' }]);
  expect(await world.records('ehr', 'patient-notes')).toMatchObject([{ authorId: nurse.user.id }]);
});

test('an answer is kept for the facility that was asked, and for nobody else', async () => {
  const copies = () => page.localCache.getCollection<Held>('patients').map(({ firstName }) => firstName);
  await world.fail({ mode: 'slow' });
  const list = page.apiClient.get('/patients');
  const made = page.apiClient.post('/patients', { firstName: 'Bea', lastName: 'Kila' });
  await reached(2);
  page.signIn({ ...nurse, facilityId: 'another' });
  await world.heal();
  await Promise.all([list, made]);
  expect(copies()).toEqual([]);
  page.signIn(nurse);
  expect(copies()).toContain('Bea');
  expect(copies()).toContain('Ana');

  page.localCache.clearAllCachedData();
  await world.fail({ mode: 'slow' });
  const late = page.apiClient.get('/patients');
  await reached(3);
  page.signIn(doctor);
  await world.heal();
  await late;
  expect(copies()).toEqual([]);
  expect(page.localCache.getCachedResponse('/patients')).toBeUndefined();
});

test('a write that waits for its turn goes to the facility it was made in', async () => {
  await world.fail({ mode: 'slow' });
  const writes = ['1', '2'].map(phone => page.apiClient.patch(`/patients/${id}`, { phone }));
  await reached(1);
  page.signIn({ ...nurse, facilityId: 'another' });
  await world.heal();
  await Promise.all(writes);
  const facilities = (await asked('PATCH')).map(({ headers }) => headers['x-facility-id']);
  expect(facilities).toEqual([nurse.facilityId, nurse.facilityId]);
});

test('what cannot wait and had not left when its author did is told as not sent', async () => {
  const discharge = page.apiClient.post(`/patients/${id}/notes`, { note: 'Home' }, { noOffline: true });
  page.signIn(undefined);
  const failure = await discharge.catch(error => error);
  expect(failure).toMatchObject({
    code: 'SIGNED_OUT',
    message: expect.stringContaining('session has ended'),
  });
  expect(await asked('POST')).toEqual([]);
});

test('what is saved as the session ends waits for its author; a renewed session goes on', async () => {
  await world.expireSessions();
  const note = { note: 'long, and typed once' };
  const needed = page.apiClient.post(`/patients/${id}/notes`, note, { noOffline: true });
  await expect(needed).rejects.toMatchObject({ status: 401 });
  expect(await page.apiClient.post(`/patients/${id}/notes`, note)).toMatchObject({ _offlineQueued: true });
  expect(await page.db.syncQueue.toArray()).toMatchObject([{ userId: nurse.user.id, data: note }]);

  page.signIn(await world.signIn('nurse'));
  await sync();
  expect(await world.records('ehr', 'patient-notes')).toMatchObject([note]);

  await world.fail({ mode: 'slow' });
  const before = (await world.requests('ehr')).length;
  const change = page.apiClient.patch(`/patients/${id}`, { phone: '3' });
  await reached(before + 1);
  await world.expireSessions();
  page.signIn(await world.signIn('nurse'));
  await world.heal();
  expect(await change).toMatchObject({ data: { phone: '3' } });
});
