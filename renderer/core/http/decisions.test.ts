import { afterEach, beforeEach, expect, test } from 'vitest';
import { device, openPage, type Page } from '#core/offline/testing/device';
import { type Held, openWorld, type SignedIn, type TestWorld } from '#servers/kit/testWorld';

let world: TestWorld;
let page: Page;
let nurse: SignedIn;
let id: string;

beforeEach(async () => {
  world = await openWorld();
  nurse = await world.signIn('nurse');
  page = await openPage(world.settings);
  page.signIn(nurse);
  const ana = { firstName: 'Ana', lastName: 'Kila', facilityId: nurse.facilityId, room: { number: 'MW-01' } };
  const [patient] = await world.put('ehr', 'patients', [ana]);
  id = patient!._id;
});
afterEach(async () => {
  page.close();
  await device.clear();
  await world.close();
});

const patient = async () => (await world.records<Held>('ehr', 'patients'))[0]!;
const move = async (number: string) =>
  world.put('ehr', 'patients', [{ ...(await patient()), room: { number }, updatedByName: 'Ben Orr' }]);
const sync = () => page.processSyncQueue({ force: true });
const sent = async () => (await world.requests('ehr')).filter(({ method }) => method === 'PATCH').length;
const own = () => page.getRefusedWrites().filter(page.isOwnRefusal);
/** Sends somebody home from the bed in which the nurse saw them. */
const sendHome = (options: object = {}) =>
  page.apiClient.patch(
    `/patients/${id}`,
    { state: 'home', summary: 'Feeds well' },
    {
      decidedOn: {
        read: `/patients/${id}`,
        facts: { bed: ['MW-01', 'roomNumber', 'room.number'] },
        done: { summary: ['Feeds well', 'summary'] },
      },
      ...options,
    },
  );

test('an act goes out as long as the record is as its author knew it', async () => {
  await sendHome();
  expect(await patient()).toMatchObject({ state: 'home' });
  expect((await world.requests('ehr')).at(-1)?.body).toEqual({ state: 'home', summary: 'Feeds well' });
});

test('else its author is told who changed what, and pressing again is their answer to that', async () => {
  await move('ICU-11');
  await expect(sendHome()).rejects.toMatchObject({
    code: 'CHANGED_MEANWHILE',
    message: expect.stringMatching(/bed ICU-11 \(before: MW-01\).*Ben Orr.*Press again/),
  });
  expect(await sent()).toBe(0);
  await move('ICU-12');
  await expect(sendHome()).rejects.toThrow('bed ICU-12 (before: ICU-11)');
  await sendHome();
  expect(await patient()).toMatchObject({ state: 'home' });
});

test('what had waited comes back to its author, who may have it sent all the same', async () => {
  await world.fail({ mode: 'down' });
  await sendHome();
  await world.heal();
  await move('ICU-11');
  await sync();
  expect(await sent()).toBe(0);
  expect(own()).toMatchObject([{ isStillTried: false, message: expect.stringContaining('was not sent') }]);

  await page.retryRefusedWrites(own().map(write => write.id));
  await sync();
  expect(await patient()).toMatchObject({ state: 'home' });
  expect(own()).toEqual([]);
});

test.each([
  ['shows this very act, is done', 'cut', 0],
  ['does not, comes back as one that may have been saved', 'working', 1],
] as const)('an act without an answer whose record has changed since and %s', async (_, mode, left) => {
  // The server takes the one; of the other nobody knows whether it ever did.
  if (mode === 'cut') await world.fail({ mode, method: 'PATCH', times: 1 });
  else await world.fail({ mode: 'status', status: 503, method: 'PATCH', times: 1 });
  await sendHome();
  await move('ICU-11');
  const before = await sent();
  await sync();
  expect(await sent()).toBe(before);
  expect(own().map(({ message }) => message)).toEqual(
    Array(left).fill(expect.stringContaining('This may have been saved')),
  );
  expect(await page.db.syncQueue.count()).toBe(left);
});

test('an act that never waits fails without a trace where the record cannot be looked at', async () => {
  await world.fail({ mode: 'down' });
  await expect(sendHome({ noOffline: true })).rejects.toThrow('requires an internet connection');
  await world.failOnly({ mode: 'status', status: 500, method: 'GET', times: 1 });
  await expect(sendHome()).rejects.toMatchObject({ status: 500 });
  expect(await sent()).toBe(0);
  expect(await page.db.syncQueue.count()).toBe(0);
});
