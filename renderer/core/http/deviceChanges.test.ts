import 'fake-indexeddb/auto';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { CachedItem } from '#core/cache/localCache';
import { readAllPages } from '#core/kit/allPages';
import { expectPage } from '#core/kit/answers';
import { device, openPage, type Page } from '#core/offline/testing/device';
import { type Held, openWorld, type SignedIn, type TestWorld } from '#servers/kit/testWorld';

type Rows = { data: CachedItem[] };

let world: TestWorld;
let page: Page;
let nurse: SignedIn;
let ana: Held;

beforeEach(async () => {
  world = await openWorld();
  nurse = await world.signIn('nurse');
  page = await openPage(world.settings);
  page.signIn(nurse);
  [ana] = (await put('patients', { firstName: 'Ana', lastName: 'Kila', phone: '1' })) as [Held];
});
afterEach(async () => {
  await vi.waitUntil(() => !page.offlineSyncService.isSyncing());
  page.close();
  await device.clear();
  await world.close();
});

const put = (table: string, ...rows: object[]) =>
  world.put(
    'ehr',
    table,
    rows.map(row => ({ facilityId: nurse.facilityId, ...row })),
  );
const get = async (path: string, query?: object, options?: object): Promise<CachedItem[]> =>
  (await page.apiClient.get<Rows>(path, query, options)).data;
const firstNames = async (query?: object) =>
  (await get('/patients', query)).map(({ firstName }) => firstName).sort();
const goOffline = () => world.fail({ mode: 'down' });
const failWrites = (method = 'POST') => world.fail({ mode: 'down', method });
const sync = async () => {
  await world.heal();
  device.pass(3_600_000);
  return page.apiClient.syncPending({ force: true });
};

describe('an answer', () => {
  test('that is empty means "none": the former record is neither given nor kept', async () => {
    const visit = { data: { _id: 'v1', status: 'active' } };
    const address = `/patients/${ana._id}/current-visit`;
    await world.fail({ mode: 'status', status: 200, body: visit, path: 'current-visit', times: 1 });
    expect(await page.apiClient.get(address)).toEqual(visit);
    await world.fail({ mode: 'status', status: 200, body: '', path: 'current-visit', times: 1 });
    expect(await page.apiClient.get(address)).toBeUndefined();
    await goOffline();
    expect(await page.apiClient.get(address).catch(error => error)).not.toMatchObject(visit);
  });

  test('of a guest network is no answer: the copy is given, and nothing where there is none', async () => {
    await get('/patients');
    await world.fail({ mode: 'nonsense' });
    expect(await page.apiClient.get('/patients')).toMatchObject({
      _offlineCache: true,
      data: [{ phone: '1' }],
    });
    const offline = { isOffline: true };
    await expect(page.apiClient.get('/documents/mine', {}, { noOffline: true })).rejects.toMatchObject(
      offline,
    );
    expect(await page.apiClient.get('/documents/mine')).toMatchObject({ _notCached: true });
  });
});

describe('what waits to be sent', () => {
  test('is seen online too, in the record and in its rows, with the mark that it waits', async () => {
    await goOffline();
    await page.apiClient.patch(`/patients/${ana._id}`, { phone: '2' });
    await world.heal();
    const waiting = { firstName: 'Ana', phone: '2', _isLocal: true };
    page.signIn(await world.signIn('doctor'));
    expect(await page.apiClient.get(`/patients/${ana._id}`)).toMatchObject({ data: waiting });
    const profile = await page.apiClient.get(`/patients/${ana._id}/with-diagnoses`);
    expect(profile).toMatchObject({ data: waiting });
    expect(await get('/patients')).toMatchObject([waiting]);
    expect(await get('/patients', {}, { _noMerge: true })).toMatchObject([waiting]);
    page.signIn(nurse);
    await sync();
    expect(await get('/patients')).toMatchObject([{ phone: '2' }]);
    expect((await get('/patients'))[0]).not.toHaveProperty('_isLocal');
  });

  const requests = '/blood-bank/transfusion-requests';
  const collection = 'transfusion-requests';
  const ofA = { patientId: 'patient-a-1', encounterId: 'visit-a-1', status: 'pending' };

  test.each([
    [{ encounterId: 'visit-b-1' }, 0],
    [{ status: 'cancelled' }, 0],
    [{ patientId: 'patient-b-1' }, 0],
    [{ priority: 'urgent' }, 0],
    [{ search: 'nobody' }, 0],
    [{ page: 2 }, 0],
    [{ status: 'pending,approved', encounterId: 'visit-a-1', limit: 20, sort: '-createdAt' }, 1],
    [{ patientId: 'patient-a-1', status: 'all' }, 1],
    [{ from: '2020-01-01', to: '2099-01-01' }, 1],
    [{ to: '2020-01-01' }, 0],
  ])('is added to the list that asked for it: %j gets %i', async (query, count) => {
    await failWrites();
    await page.apiClient.post(requests, ofA, { collection });
    expect(await get(requests, query, { collection })).toHaveLength(count);
    expect(await get(requests, query)).toHaveLength(0);
  });

  test('is counted where the server counts', async () => {
    await failWrites();
    await page.apiClient.post('/patients', { firstName: 'Ben', lastName: 'Orr' });
    expect(expectPage(await page.apiClient.get('/patients'))).toMatchObject({ total: 2, rows: [{}, {}] });
    const readPage = (number: number, limit: number) =>
      page.apiClient.get('/patients', { page: number, limit });
    await put('patients', { firstName: 'Cleo' }, { firstName: 'Dan' });
    const all = await readAllPages<CachedItem>(readPage, { limit: 2 });
    expect(all).toMatchObject({ complete: true, total: 4 });
    expect(all.rows.map(({ firstName }) => firstName).sort()).toEqual(['Ana', 'Ben', 'Cleo', 'Dan']);
  });

  test('is added to no list of another kind in the same module, nor where nobody said what it is', async () => {
    await goOffline();
    await page.apiClient.post(
      '/operating-theatres/bookings',
      { procedure: 'Hernia' },
      { collection: 'bookings' },
    );
    await page.apiClient.post('/operating-theatres/bookings', { procedure: 'Unnamed' });
    const read = (path: string, options?: object) => get(`/operating-theatres/${path}`, {}, options);
    expect(await read('bookings', { collection: 'bookings' })).toMatchObject([{ procedure: 'Hernia' }]);
    expect(await read('checklists', { collection: 'checklists' })).toEqual([]);
    expect(await read('checklists')).toEqual([]);
    expect(await read('bookings')).toEqual([]);
  });

  test('belongs to whom its address names, and to whom the list says where filters are no fields', async () => {
    await failWrites();
    const notes = (id: string) => `/patients/${id}/notes`;
    await page.apiClient.post(notes(ana._id), { note: 'Sleeps' }, { collection: 'notes' });
    expect(await get(notes(ana._id), {}, { collection: 'notes' })).toMatchObject([{ note: 'Sleeps' }]);
    const [ben] = await put('patients', { firstName: 'Ben' });
    expect(await get(notes(ben!._id), {}, { collection: 'notes' })).toEqual([]);
    const fits = (note: CachedItem) => note.note === 'Sleeps';
    const asked = { mood: 'calm' };
    expect(await get(notes(ana._id), asked, { collection: 'notes' })).toEqual([]);
    expect(await get(notes(ana._id), asked, { collection: 'notes', fits })).toHaveLength(1);
  });

  test('moves a record from the list that it leaves to the one that it now fits', async () => {
    await put('schedule-events', { status: 'pending', title: 'Rounds' });
    const [event] = await get('/schedule-events');
    await failWrites('PATCH');
    await page.apiClient.patch(`/schedule-events/${event!._id}/status`, { status: 'done', reason: 'Quick' });
    expect(await get('/schedule-events', { status: 'pending' })).toEqual([]);
    const [moved] = await get('/schedule-events', { status: 'done' });
    expect(moved).toMatchObject({ title: 'Rounds', _isLocal: true });
    expect(moved).not.toHaveProperty('reason');
  });

  test('is all that there is of a record that its server cannot know yet', async () => {
    await failWrites();
    const cleo = await page.apiClient.post<CachedItem>('/patients', { firstName: 'Cleo' });
    const address = `/patients/${cleo._id}`;
    await page.apiClient.post(`${address}/notes`, { note: 'New' }, { collection: 'notes' });
    expect(await page.apiClient.get(address)).toMatchObject({ data: { firstName: 'Cleo', _isLocal: true } });
    const notes = () => get(`${address}/notes`, {}, { collection: 'notes' });
    expect(await notes()).toMatchObject([{ note: 'New' }]);
    await sync();
    expect(await notes()).toMatchObject([{ note: 'New' }]);
    expect(await page.apiClient.get(address)).toMatchObject({ data: { firstName: 'Cleo' } });
  });

  test('of somebody in one place changes nothing about them elsewhere', async () => {
    const [ward] = await put('departments', { name: 'Ward 1' });
    await failWrites('DELETE');
    await page.apiClient.delete(`/departments/${ward!._id}/patients/${ana._id}`);
    expect(await firstNames()).toEqual(['Ana']);
    const ofWard = { data: [{ ...ana, role: 'guest' }] };
    await world.fail({ mode: 'status', status: 200, body: ofWard, path: '/departments/' });
    expect(await get(`/departments/${ward!._id}/patients`)).toEqual([]);
  });

  test('leaves the list when its server refuses a change, and says so', async () => {
    await failWrites('PATCH');
    await page.apiClient.patch(`/patients/${ana._id}`, { phone: '2' });
    await world.failOnly({
      mode: 'status',
      status: 422,
      body: { message: 'No such number' },
      method: 'PATCH',
    });
    await page.apiClient.syncPending({ force: true });
    const [row] = await get('/patients');
    expect(row).toMatchObject({ phone: '1' });
    expect(row).not.toHaveProperty('_isLocal');
  });
});

describe('offline, a list', () => {
  test('holds what was saved here after it was read, and spoils nothing that is known besides', async () => {
    expect(await firstNames()).toEqual(['Ana']);
    const ben = await page.apiClient.post<{ data: Held }>('/patients', { firstName: 'Ben', lastName: 'Orr' });
    await page.apiClient.patch(`/patients/${ana._id}`, { phone: '2' });
    await goOffline();
    const openBen = () => page.apiClient.get(`/patients/${ben.data._id}`);
    expect(await openBen()).toMatchObject({ data: { firstName: 'Ben' } });
    const list = await get('/patients');
    expect(list).toMatchObject([{ firstName: 'Ana', phone: '2' }, { firstName: 'Ben' }]);
    expect(await openBen()).toMatchObject({ data: { firstName: 'Ben' } });
  });

  test('holds what was saved after it was read, also when the clock was set back in between', async () => {
    await firstNames();
    device.pass(-60_000);
    await page.apiClient.post('/patients', { firstName: 'Ben', lastName: 'Orr' });
    await goOffline();
    expect(await firstNames()).toEqual(['Ana', 'Ben']);
  });

  test('holds what was sent from the queue after it was read', async () => {
    await firstNames();
    await goOffline();
    await page.apiClient.post('/patients', { firstName: 'Ben', lastName: 'Orr' });
    await page.apiClient.patch(`/patients/${ana._id}`, { phone: '2' });
    await sync();
    await goOffline();
    expect(await get('/patients')).toMatchObject([{ phone: '2' }, { firstName: 'Ben' }]);
    expect((await get('/patients')).some(({ _isLocal }) => _isLocal)).toBe(false);
  });

  test('lacks what was removed here after it was read', async () => {
    await firstNames();
    await page.apiClient.get(`/patients/${ana._id}`);
    page.signIn(await world.signIn('admin'));
    await page.apiClient.delete(`/patients/${ana._id}`);
    device.pass(60_000);
    await goOffline();
    expect(await firstNames()).toEqual([]);
    await expect(page.apiClient.get(`/patients/${ana._id}`)).rejects.toMatchObject({ isOffline: true });
  });

  test('of one patient that was never read is not empty because others have entries', async () => {
    await put('allergies', { patientId: 'patient-b-1', name: 'Latex' });
    await get('/allergies', { patientId: 'patient-b-1' }).catch(() => {});
    page.localCache.saveCollection('allergies', [{ _id: 'x1', patientId: 'patient-b-1' }]);
    await goOffline();
    const answer = await page.apiClient.get('/allergies', { patientId: ana._id });
    expect(answer).toMatchObject({ data: [], _notCached: true });
  });
});

test('whoever was registered with a lost answer stands in the list once, for good', async () => {
  await firstNames();
  await world.fail({ mode: 'cut', method: 'POST', times: 1 });
  await page.apiClient.post('/patients', { firstName: 'Ben', lastName: 'Orr' });
  expect(await firstNames()).toEqual(['Ana', 'Ben']);
  // Asked for otherwise, so that this device makes the list up.
  await goOffline();
  expect(await firstNames({ limit: 500 })).toEqual(['Ana', 'Ben']);
  await sync();
  expect(await firstNames()).toEqual(['Ana', 'Ben']);
  await goOffline();
  expect(await firstNames()).toEqual(['Ana', 'Ben']);
  expect(await firstNames({ search: 'ben' })).toEqual(['Ben']);
});

test('an answer that was asked for before a save does not take it back', async () => {
  await firstNames();
  await world.fail({ mode: 'slow', method: 'GET', path: '/patients' });
  const late = get('/patients');
  await vi.waitFor(async () => expect(await world.requests('ehr')).toHaveLength(2));
  const answered = { data: [{ ...ana }], total: 1 };
  await world.fail({ mode: 'status', status: 200, body: answered, method: 'GET' });
  await page.apiClient.patch(`/patients/${ana._id}`, { phone: '2' });
  await world.heal();
  expect(await late).toMatchObject([{ phone: '2' }]);
});

test('the same noted twice are two notes, whether the first was saved or its answer lost', async () => {
  const address = `/patients/${ana._id}/notes`;
  const note = () => page.apiClient.post(address, { note: 'Slept well' });
  const shown = async () => (await get(address, undefined, { collection: 'notes' })).length;
  await note();
  await failWrites();
  await note();
  expect(await shown()).toBe(2);

  await world.failOnly({ mode: 'cut', method: 'POST', times: 1 });
  await note();
  await failWrites();
  await note();
  expect(await shown()).toBe(4);
});
