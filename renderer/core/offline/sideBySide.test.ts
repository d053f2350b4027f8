import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Held, openWorld, type SignedIn, type TestWorld } from '#servers/kit/testWorld';
import { device, openPage, type Page } from './testing/device';

let world: TestWorld;
let page: Page;
let nurse: SignedIn;
let id: string;

beforeEach(async () => {
  world = await openWorld();
  nurse = await world.signIn('nurse');
  page = await openPage(world.settings);
  page.signIn(nurse);
  const ana = { firstName: 'Ana', lastName: 'Kila', facilityId: nurse.facilityId };
  const [patient] = await world.put('ehr', 'patients', [ana]);
  id = patient!._id;
});
afterEach(async () => {
  page.close();
  await device.clear();
  await world.close();
});

const addNote = (note: string) => page.apiClient.post(`/patients/${id}/notes`, { note });
const sync = () => page.processSyncQueue({ force: true });
const patients = () => world.records<Held>('ehr', 'patients');

test('two saves side by side leave nothing behind that holds the record up for ever', async () => {
  await world.fail({ mode: 'down' });
  await page.queueOfflineWrite(`/patients/${id}/notes`, 'POST', { note: 'first' }, { userId: nurse.user.id });
  await Promise.all([addNote('second'), addNote('third')]);
  await world.heal();
  await sync();
  const facilityId = nurse.facilityId;
  await page.queueOfflineWrite('/patients/7', 'PATCH', {}, { facilityId, userId: 'a colleague' });
  await page.apiClient.patch(`/patients/${id}`, { phone: '1' }, { noOffline: true });
  expect(await patients()).toMatchObject([{ phone: '1' }]);
});

test('a slow change of one window does not come after a later one of another', async () => {
  const other = await openPage(world.settings);
  other.signIn(nurse);
  await world.fail({ mode: 'slow', method: 'PATCH', times: 1 });
  const first = page.in(() => page.apiClient.patch(`/patients/${id}`, { phone: 'first' }));
  const asked = async () => (await world.requests('ehr')).filter(({ method }) => method === 'PATCH');
  await vi.waitFor(async () => expect(await asked()).toHaveLength(1));
  const second = other.in(() => other.apiClient.patch(`/patients/${id}`, { phone: 'second' }));
  // Sent at once, it would be answered by now.
  await Promise.race([second, new Promise(done => setTimeout(done, 100))]);
  await world.heal();
  await Promise.all([first, second]);
  expect(await patients()).toMatchObject([{ phone: 'second' }]);
  other.close();
});

test('what a slow store has not taken in time does not turn up after its author was told so', async () => {
  device.breakStore('silent');
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const saving = page.queueOfflineWrite(`/patients/${id}/notes`, 'POST', { note: 'once' });
  const told = expect(saving).rejects.toThrow('does not answer');
  await vi.advanceTimersByTimeAsync(10_000);
  vi.useRealTimers();
  await told;
  device.breakStore('works');
  expect(await page.db.syncQueue.count()).toBe(0);
});
