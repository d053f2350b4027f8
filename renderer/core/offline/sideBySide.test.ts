/*
 * Lets one or two windows of a device work against a test server and checks what is left when
 * their writes overlap. Each test starts with a signed-in page and one patient who is already on
 * the server, and opens a second page where it needs one. Failures are switched on around single
 * steps, in the server through `world.fail` and in the store through `device.breakStore`, so the
 * order of the awaits decides what a test proves.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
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
/**
 * Reads what the server holds, not what a page has cached, so a change shows here only once it has
 * arrived.
 */
const patients = () => world.records<Held>('ehr', 'patients');

test('two saves side by side leave nothing behind that holds the record up for ever', async () => {
  await world.fail({ mode: 'down' });
  await page.queueOfflineWrite(`/patients/${id}/notes`, 'POST', { note: 'first' }, { userId: nurse.user.id });
  // Both start before either is awaited, while 'first' is already queued for the same patient.
  await Promise.all([addNote('second'), addNote('third')]);
  await world.heal();
  await sync();
  const facilityId = nurse.facilityId;
  // A colleague's row waits until its author signs in, so the queue is not empty when the next
  // change goes out; that row concerns another record and must not hold this one up.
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
  // The slowness is for one PATCH only. Waiting until the server has seen one makes sure that
  // 'first' takes it, and not a later change.
  await vi.waitFor(async () => expect(await asked()).toHaveLength(1));
  const next = page.in(() => page.apiClient.patch(`/patients/${id}`, { phone: 'next' }));
  const second = other.in(() => other.apiClient.patch(`/patients/${id}`, { phone: 'second' }));
  // Sent at once, it would be answered by now.
  await Promise.race([second, new Promise(done => setTimeout(done, 100))]);
  await world.heal();
  await Promise.all([first, next, second]);
  expect(await patients()).toMatchObject([{ phone: 'second' }]);
  other.close();
});

test('what a slow store has not taken in time does not turn up after its author was told so', async () => {
  device.breakStore('silent');
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const saving = page.queueOfflineWrite(`/patients/${id}/notes`, 'POST', { note: 'once' });
  // The expectation is attached before the clock moves; otherwise the rejection could come while
  // nobody handles it.
  const told = expect(saving).rejects.toThrow('does not answer');
  await vi.advanceTimersByTimeAsync(10_000);
  vi.useRealTimers();
  await told;
  device.breakStore('works');
  // Counted only after the store works again, since a late write could not show before that.
  expect(await page.db.syncQueue.count()).toBe(0);
});

test('a window that has not seen the queue lately does not forget what another one has noted of it', async () => {
  const other = await openPage(world.settings);
  other.signIn(nurse);
  const { lookAhead, noteQueued } = await page.in(() => import('./queueIndex'));
  // The three places differ in endpoint and `itemId` alone, so different answers can only come
  // from what is known of each record.
  const change = (place: string) => ({
    endpoint: `/patients/${place}`,
    method: 'PATCH',
    operation: 'update' as const,
    itemId: place,
    source: 'ehr' as const,
    data: {},
    userId: nurse.user.id,
  });
  await world.fail({ mode: 'down' });
  await page.apiClient.patch(`/patients/${id}`, { phone: '1' });
  // Queued by another window just after this one has read.
  device.pass(60_000);
  // Noted with the clock a minute ahead, so that the read below, made at the earlier time, counts
  // as older than this note and must not wipe it out.
  noteQueued(change('another-patient-000008'));
  device.pass(-60_000);
  await lookAhead(change('another-patient-000007'));
  device.breakStore('fails');
  expect(await lookAhead(change(id))).toMatchObject({ isUnreadable: true });
  expect(await lookAhead(change('another-patient-000008'))).toMatchObject({ isUnreadable: true });
  // Nothing was queued for this one, so it may go out even though the store cannot be read.
  expect(await lookAhead(change('another-patient-000007'))).toMatchObject({ mustWait: false });
  other.close();
});

test('what two windows have saved at the same moment is known to both afterwards', async () => {
  const here = await import('#core/cache/savedHere');
  const other = await openPage(world.settings);
  other.signIn(nurse);
  const there = await import('#core/cache/savedHere');
  here.noteSaved({ collection: 'patients', id, kind: 'changed', fields: { phone: '2' } });
  there.noteSaved({ collection: 'patients', id, kind: 'changed', fields: { village: 'Koki' } });
  for (const window of [page, other]) window.localCache.flushPendingWrites();
  // Two each: a window's own change and the other's. One would mean that the later flush had
  // overwritten the earlier.
  for (const window of [here, there]) expect(window.savedSince(0)).toHaveLength(2);
  other.close();
});

describe('somebody registered here, whom another window sends,', () => {
  let other: Page;
  let ben: Held;
  const names = async () => {
    const { data } = await page.apiClient.get<{ data: Held[] }>('/patients');
    return data.map(({ firstName }) => firstName).sort();
  };
  beforeEach(async () => {
    // The other window is busy.
    vi.stubGlobal('requestIdleCallback', () => {});
    other = await openPage(world.settings);
    other.signIn(nurse);
    // With the server down, Ben is only registered on this device, and his row is left for the
    // other window to send.
    await world.fail({ mode: 'down' });
    ben = await page.apiClient.post('/patients', { firstName: 'Ben', lastName: 'Orr' });
    await world.heal();
  });
  afterEach(() => {
    vi.unstubAllGlobals();
    other.close();
  });

  test('stands in a list that was asked for before', async () => {
    const { fetch } = globalThis;
    vi.stubGlobal('fetch', async (...call: Parameters<typeof fetch>) => {
      const answer = await fetch(...call);
      // The real `fetch` is put back before the sync, whose own requests would otherwise land in
      // this stub again. The list was answered before Ben was sent, so he is missing from it and
      // the page has to add him.
      vi.stubGlobal('fetch', fetch);
      await other.processSyncQueue({ force: true });
      return answer;
    });
    expect(await names()).toEqual(['Ana', 'Ben']);
  });

  test('stands there once, also where the cached list still has the former name and the store fails', async () => {
    await other.processSyncQueue({ force: true });
    other.localCache.flushPendingWrites();
    // Puts Ben back under the identifier he got on this device, while the server now lists him
    // under its own. With the store failing next, the page must match the two without reading it.
    page.localCache.addItem('patients', { firstName: 'Ben', lastName: 'Orr', _id: ben._id }, true);
    device.breakStore('fails');
    expect(await names()).toEqual(['Ana', 'Ben']);
  });
});
