/*
 * Runs a page against a test world of servers to see what a change that had to wait does to a
 * record altered meanwhile. Each test makes requests fail, saves as the nurse, lets somebody else
 * change the same patient, and then syncs and compares the server's record and the queue.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type Held, openWorld, type SignedIn, type TestWorld } from '#servers/kit/testWorld';
import { device, openPage, type Page } from './testing/device';

let world: TestWorld;
let page: Page;
let nurse: SignedIn;
let address: string;
const form = { phone: '1', village: 'Kila', email: 'a@velto.example' };

beforeEach(async () => {
  world = await openWorld();
  nurse = await world.signIn('nurse');
  page = await openPage(world.settings);
  page.signIn(nurse);
  const [patient] = await world.put('ehr', 'patients', [{ ...form, facilityId: nurse.facilityId }]);
  address = `/patients/${patient!._id}`;
  await page.apiClient.get(address);
  page.localCache.flushPendingWrites();
});
afterEach(async () => {
  page.close();
  await device.clear();
  await world.close();
});

const patient = async () => (await world.records<Held>('ehr', 'patients'))[0]!;
/** As somebody at another computer does it. */
const change = async (fields: object) => world.put('ehr', 'patients', [{ ...(await patient()), ...fields }]);
const sync = () => page.processSyncQueue({ force: true });

test.each(['put', 'patch'] as const)(
  'a form that waited (%s) sets only what its author changed',
  async how => {
    // The form has to wait, and the village becomes "Koki" before it is sent. Only the phone is
    // the nurse's own change, so "Kila" must not come back.
    await world.fail({ mode: 'down' });
    await page.apiClient[how](address, { ...form, phone: '2' });
    await world.heal();
    await change({ village: 'Koki' });
    await sync();
    expect(await patient()).toMatchObject({ ...form, phone: '2', village: 'Koki' });
    expect(await page.db.syncQueue.count()).toBe(0);
  },
);

test.each([
  ['was saved without an answer, does not undo what came after it', 'cut', 'Koki'],
  ['never arrived, is sent', 'down', 'Lae'],
] as const)('the rest of an overtaken change that %s', async (_, mode, village) => {
  // Only one request fails, so the doctor's change finds a server that answers.
  await world.fail({ mode, times: 1 });
  await page.apiClient.patch(address, { phone: 'nurse', village: 'Lae' });
  page.signIn(await world.signIn('doctor'));
  await page.apiClient.patch(address, { phone: 'doctor' });
  // The village is now neither the "Kila" known before nor the "Lae" entered, so sending the rest
  // would undo somebody's change.
  if (mode === 'cut') await change({ village: 'Koki' });
  page.signIn(nurse);
  await sync();
  expect(await patient()).toMatchObject({ phone: 'doctor', village });
  // The nurse's overtaken phone stays in the queue as refused, so only other rows must be gone.
  expect(await page.db.syncQueue.filter(row => !page.isRefused(row)).count()).toBe(0);
});
