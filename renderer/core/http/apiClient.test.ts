/*
 * Drives the HTTP client against a running test server and checks both what the caller gets and
 * what is left on the device. Before each test a fresh world signs in a nurse and stores two
 * patients; a test then makes the server fail in some way, calls the client, and compares the
 * answer with the requests the server saw, the cached lists, the tombstones and the queue of
 * unsent writes. Reads are mostly made once online first, so that there is something to answer
 * from later. World, facility, recorded change events and the listener's stop function are shared
 * variables that each set-up replaces.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { type CachedItem, localCache } from '#core/cache/localCache';
import { applySettings } from '#core/config/settings';
import { listen } from '#core/events/windowEvents';
import { NetworkAvailabilityMonitor } from '#core/offline/availability';
import { db } from '#core/offline/database';
import { offlineSyncService } from '#core/offline/syncEngine';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';
import { isOfflineError } from './ApiError';
import { apiClient, getApiFacilityId } from './apiClient';

type Answer = CachedItem & { data: CachedItem[] };

/**
 * Both identifiers are long on purpose: `Overlay` lets a change to a long identifier apply
 * whatever its collection, while a short one has to match the collection as well. The test with
 * "7" covers that other case.
 */
const ID = '0b7cfa1e-0000-4000-8000-000000000001';
const OTHER_ID = '0b7cfa1e-0000-4000-8000-000000000002';
/**
 * The two differ in status, so a filter on `active` gives Ada alone, and in their letters: "OR" is
 * found in Orr but not in Ada Low.
 */
const ada = { _id: ID, firstName: 'Ada', lastName: 'Low', status: 'active' };
const ben = { _id: OTHER_ID, firstName: 'Ben', lastName: 'Orr', status: 'closed' };

let world: TestWorld;
let facilityId: string;
let changes: unknown[];
let stop: () => void;

const names = (answer: unknown) => (answer as Answer).data.map(item => item.firstName);
/**
 * Only the server changes here; the client finds out by a failing call. Tests that need the
 * absence to be known beforehand run `forceCheck` afterwards.
 */
const goOffline = () => world.fail({ mode: 'down' });

beforeEach(async () => {
  // Without sample data the two patients below are the ones these tests count on, so exact lists
  // and lengths can be expected.
  ({ world, facilityId } = await startWork('nurse', { sample: false }));
  await world.put(
    'ehr',
    'patients',
    [ada, ben].map(patient => ({ ...patient, facilityId })),
  );
  changes = [];
  stop = listen('velto:data-changed', ({ collection, action }) => changes.push(`${collection} ${action}`));
});

afterEach(async () => {
  stop();
  // The test of deleting replaces `setTimeout`; if it broke off half-way, the replacement would
  // otherwise stay in place for the tests after it.
  vi.useRealTimers();
  // A pass that a write has started in the background would keep the next test's from running.
  await vi.waitUntil(() => !offlineSyncService.isSyncing());
});

describe('reading', () => {
  it('leaves empty parameters out and adds unsent records to the list', async () => {
    // Cleo has no status and is still expected in the list filtered by `active`: a field that a
    // local record lacks does not shut it out. A search is stricter, so "nobody" must not bring
    // her up while "cle" does.
    localCache.addItem('patients', { _id: 'local_1', firstName: 'Cleo' }, true);
    // Of these four parameters just `status` may reach the server: the empty string, null and
    // undefined are dropped rather than sent as empty filters.
    const query = { status: 'active', search: '', page: null, limit: undefined };
    expect(names(await apiClient.get('/patients', query))).toEqual(['Ada', 'Cleo']);
    expect((await world.requests('ehr')).at(-1)?.query).toEqual({ status: 'active' });
    expect(names(await apiClient.get('/patients', query, { _noMerge: true }))).toEqual(['Ada']);
    expect(names(await apiClient.get('/patients', { search: 'nobody' }))).toEqual([]);
    expect(names(await apiClient.get('/patients', { search: 'cle' }))).toEqual(['Cleo']);
  });

  it('does not wait for a server that is away and takes calls without answering them', async () => {
    await apiClient.get('/patients', { status: 'active' });
    await goOffline();
    // The order matters: the monitor has to learn of the absence while calls fail at once. After
    // that the server hangs instead, and a read that still asked it would wait for its time-out
    // rather than answer from the stored copy.
    await NetworkAvailabilityMonitor.forceCheck();
    await world.failOnly({ mode: 'slow' });
    expect(names(await apiClient.get('/patients', { status: 'active' }))).toEqual(['Ada']);
    await world.heal();
    await NetworkAvailabilityMonitor.forceCheck();
  });

  it('broken off by whoever left the screen, does not pass for a missing connection', async () => {
    await world.fail({ mode: 'slow', ms: 300 });
    const screen = new AbortController();
    const read = apiClient.get('/patients', {}, { signal: screen.signal }).catch((error: unknown) => error);
    // The call must have reached the server before it is aborted, so that a request under way is
    // broken off and not one that was never sent. Taken for a lost connection, the abort would
    // pass for being offline.
    await vi.waitUntil(async () => (await world.requests('ehr')).length > 0);
    screen.abort();
    expect(isOfflineError(await read)).toBe(false);
  });

  it('answers from this device also while a gateway cannot reach the server', async () => {
    await apiClient.get('/patients', { status: 'active' });
    // A 502 is an answer, but the gateway's and not the server's. The read therefore falls back on
    // the stored list, and `_offlineCache` lets a screen tell that it is not fresh.
    await world.fail({ mode: 'status', status: 502 });
    const list = await apiClient.get<Answer>('/patients', { status: 'active' });
    expect(names(list)).toEqual(['Ada']);
    expect(list).toMatchObject({ _offlineCache: true });
  });

  it('offline answers what the same address answered last, with the changes made since', async () => {
    await apiClient.get('/patients', { status: 'active' });
    await apiClient.get(`/patients/${ID}`);
    await goOffline();
    await apiClient.patch(`/patients/${ID}`, { lastName: 'Lowe' });
    await apiClient.post('/patients', { firstName: 'Cleo', lastName: 'Fay' });
    // Cleo comes after Ada because `Overlay` puts additions in front only of lists that run newest
    // first. With one row, the first and last creation times are equal, and no sort order was
    // asked for, so she is appended.
    const list = await apiClient.get<Answer>('/patients', { status: 'active' });
    expect(names(list)).toEqual(['Ada', 'Cleo']);
    expect(list).toMatchObject({ _offlineCache: true, data: [{ lastName: 'Lowe' }, { _isLocal: true }] });
    expect(await apiClient.get(`/patients/${ID}`)).toMatchObject({ data: { lastName: 'Lowe' } });
  });

  it('offline lays a change over its own record only, not over another with the same short number', async () => {
    await world.put('ehr', 'patients', [{ ...ada, _id: '7', facilityId: getApiFacilityId() }]);
    await apiClient.get('/patients/7');
    await goOffline();
    // Laid over the wrong record, this change would turn the patient Ada into Ben. For an
    // identifier as short as "7" the collection of the change must equal that of the read, so only
    // the change of the last name applies.
    await apiClient.patch('/appointments/7', { firstName: 'Ben' });
    await apiClient.patch('/patients/7', { lastName: 'Lowe' });
    expect(await apiClient.get('/patients/7')).toMatchObject({
      data: { firstName: 'Ada', lastName: 'Lowe' },
    });
  });

  it('offline finds in the cached list what it never asked for by itself', async () => {
    await apiClient.get('/patients');
    await apiClient.get('/patients/search', { search: 'ada' });
    // The two appointments name their patient differently, one by `patientId` and one by a nested
    // `patient.id`; both forms have to be found when a patient's appointments are picked from the
    // cached collection.
    localCache.saveCollection('appointments', [
      { _id: 'a1', patientId: ID },
      { _id: 'a2', patient: { id: OTHER_ID } },
    ]);
    localCache.saveCollection('fee-schedule', [{ _id: 'f1', serviceCode: 'XR1' }]);
    await goOffline();
    const one = await apiClient.get(`/patients/${ID}`);
    // The record stands both at the top level and under `data`, so callers that read either form
    // get it offline too.
    expect(one).toMatchObject({ firstName: 'Ada', data: { firstName: 'Ada' }, _offlineCache: true });
    expect(names(await apiClient.get('/patients', { search: 'OR' }))).toEqual(['Ben']);
    // The words may be spread over first and last name, and `limit` must not be taken for a field
    // that a record has to match. In the same way the status `all` below stands for no restriction
    // and gives both patients.
    expect(names(await apiClient.get('/patients/search', { search: 'ben orr', limit: 10 }))).toEqual(['Ben']);
    expect(names(await apiClient.get('/patients', { status: 'all' }))).toHaveLength(2);
    const appointmentsOf = async (address: string, query = {}) =>
      (await apiClient.get<Answer>(address, query)).data.map(item => item._id);
    expect(await appointmentsOf(`/appointments/patient/${ID}`)).toEqual(['a1']);
    expect(await appointmentsOf('/appointments', { patientId: OTHER_ID })).toEqual(['a2']);
    // The code is compared without regard to case: "xr1" finds XR1. An unknown code gives `data:
    // null` instead of an error.
    expect(await apiClient.get('/invoicing/fee-schedule/lookup/xr1')).toMatchObject({ data: { _id: 'f1' } });
    expect(await apiClient.get('/invoicing/fee-schedule/lookup/no')).toMatchObject({ data: null });
  });

  it('offline never passes off one thing for another, or nothing for "there is none"', async () => {
    await apiClient.get('/patients');
    await goOffline();
    const offline = { isOffline: true };
    // A single record that this device does not hold has to fail as offline; an empty answer would
    // read as if it did not exist. `noOffline` refuses the cached list as well, though it is
    // there. The notes, a list never read, come back empty but marked `_notCached`, so that a
    // screen can tell "unknown" from "none".
    await expect(apiClient.get('/patients/0b7cfa1e-0000-4000-8000-000000000009')).rejects.toMatchObject(
      offline,
    );
    await expect(apiClient.get('/patients', {}, { noOffline: true })).rejects.toMatchObject(offline);
    const notes = await apiClient.get(`/patients/${ID}/notes`);
    expect(notes).toEqual({ data: [], _offlineCache: true, _notCached: true });
  });

  it('keeps a list about one record out of the list of records', async () => {
    await apiClient.get('/patients');
    // The note comes from an address that begins with `/patients`. Filed by that beginning, it
    // would stand among the patients as a third row.
    await world.fail({ mode: 'status', status: 200, body: { data: [{ _id: 'n1' }] }, path: '/notes' });
    await apiClient.get(`/patients/${ID}/notes`);
    expect(localCache.getCollection('patients')).toHaveLength(2);
  });

  it('forgets a record that is gone, not the patient whose list is missing', async () => {
    await apiClient.get('/patients');
    await world.fail({ mode: 'status', status: 404, body: {} });
    await apiClient.get(`/patients/${ID}`).catch(() => {});
    // The address ends in the patient's identifier, not an appointment's. A 404 here must leave no
    // tombstone among the appointments, whereas the 404 for the patient's own address removes the
    // record and notes its identifier.
    await apiClient.get(`/appointments/patient/${ID}`).catch(() => {});
    expect(localCache.getDeletedIds('patients')).toEqual([ID]);
    expect(localCache.getDeletedIds('appointments')).toEqual([]);
    expect(localCache.getCollection('patients')).toHaveLength(1);
  });

  it('never serves a number from the cache that is handed out once', async () => {
    await world.fail({ mode: 'status', status: 200, body: { data: { number: 7 } }, times: 1 });
    await apiClient.get('/invoicing/invoices/next-number');
    // Served a second time from the cache, the 7 would end up on two invoices.
    expect(localCache.getCachedResponse('/invoicing/invoices/next-number')).toBeUndefined();
  });
});

describe('writing', () => {
  it('online keeps the cached list in step and tells the screens', async () => {
    const made = await apiClient.post<{ data: CachedItem }>(
      '/patients',
      { firstName: 'Cleo', lastName: 'Fay' },
      { localOnlyFields: { status: 'new' } },
    );
    expect(localCache.getCollection('patients')).toMatchObject([{ _id: made.data._id, _isLocal: false }]);
    await apiClient.patch(`/patients/${made.data._id}`, { lastName: 'Fey' });
    expect(localCache.getCollection('patients')).toMatchObject([{ lastName: 'Fay' }]);
    // The fake has to be in place before the delete, whose tombstone is cleared by a timer. Only
    // `setTimeout` is replaced, and moving it on by five seconds shows the tombstone first kept
    // and then dropped.
    vi.useFakeTimers({ toFake: ['setTimeout'] });
    await apiClient.delete(`/patients/${made.data._id}`);
    expect(localCache.getCollection('patients')).toEqual([]);
    expect(localCache.getDeletedIds('patients')).toEqual([made.data._id]);
    vi.advanceTimersByTime(5_000);
    expect(localCache.getDeletedIds('patients')).toEqual([]);
    expect(changes).toEqual(['patients create', 'patients update', 'patients delete']);
  });

  it('whose answer was lost is repeated with the same key and takes effect once', async () => {
    // The server carries out the write, and only its answer is lost. The client cannot tell this
    // from a write that never arrived, so it queues it and names the local record after the key:
    // `local_` followed by `idempotencyKey`. Because the repeat bears that same key, the server
    // ends up with one Cleo, not two.
    await world.fail({ mode: 'cut', method: 'POST', times: 1 });
    const body = { firstName: 'Cleo', lastName: 'Fay' };
    const made = await apiClient.post<CachedItem>('/patients', body, { localOnlyFields: { status: 'new' } });
    expect(made).toMatchObject({ firstName: 'Cleo', status: 'new', _isLocal: true, _offlineQueued: true });
    expect(made._id).toBe(`local_${made.idempotencyKey}`);
    expect(await apiClient.syncPending({ force: true })).toMatchObject({ synced: 1 });
    const keys = (await world.requests('ehr'))
      .filter(({ method }) => method === 'POST')
      .map(({ headers }) => headers['idempotency-key']);
    expect(keys).toEqual([made.idempotencyKey, made.idempotencyKey]);
    const patients = await world.records('ehr', 'patients');
    expect(patients.filter(patient => patient.firstName === 'Cleo')).toHaveLength(1);
    // `status: 'new'` was given as a local-only field: the device's own copy shows it, but it must
    // not be part of what is sent, at first or on the repeat.
    expect(patients.every(patient => patient.status !== 'new')).toBe(true);
  });

  it('that needs the server now takes effect once, though its answer was lost and it is tried again', async () => {
    const cleo = { firstName: 'Cleo', lastName: 'Fay' };
    // Such a write is never queued, so the person repeats it by hand. The second call counts as
    // the same attempt, since the first got no answer: one Cleo. The third follows an answered one
    // and is a new registration: two.
    const register = () => apiClient.post('/patients', cleo, { noOffline: true });
    const count = async () =>
      (await world.records('ehr', 'patients')).filter(({ firstName }) => firstName === 'Cleo').length;
    await world.fail({ mode: 'cut', method: 'POST', times: 1 });
    await expect(register()).rejects.toMatchObject({ isOffline: true });
    await register();
    expect(await count()).toBe(1);
    await register();
    expect(await count()).toBe(2);
  });

  it('whose answer breaks off unnoticed is repeated with the same key too', async () => {
    const keys: unknown[] = [];
    const server = createServer((request, response) => {
      keys.push(request.headers['idempotency-key']);
      // For HTTP this reply is complete, with a status of success; only its JSON stops in the
      // middle. The client has to treat it like a lost answer and queue the write under the key it
      // has already sent.
      response.setHeader('Content-Type', 'application/json').end('{"data":{"_id":');
    }).listen(0, '127.0.0.1');
    await once(server, 'listening');
    applySettings({ apiBaseUrl: `http://127.0.0.1:${(server.address() as AddressInfo).port}` });
    const made = await apiClient.post<CachedItem>('/patients', { firstName: 'Cleo' });
    expect(made).toMatchObject({ _offlineQueued: true, idempotencyKey: keys[0] });
    server.close();
  });

  it.each(['put', 'patch'] as const)('a %s that times out is repeated with the same key', async verb => {
    await world.fail({ mode: 'cut', times: 1 });
    const answer = await apiClient[verb]<CachedItem>(`/patients/${ID}`, { firstName: 'Eva' });
    expect(answer).toMatchObject({ _id: ID, _isLocal: true });
    const sent = (await world.requests('ehr')).at(-1)?.headers['idempotency-key'];
    // The queued entry must carry the very key that the server has seen; with a fresh one the
    // server could not recognise the repeat.
    expect(await db.syncQueue.toArray()).toMatchObject([{ idempotencyKey: sent, itemId: ID }]);
  });

  it('goes behind older writes to the same record, even when the server is back', async () => {
    await goOffline();
    await apiClient.patch(`/patients/${ID}`, { lastName: 'Older' });
    await world.heal();
    // Sent straight away, "Newer" would arrive before the waiting "Older" and be overwritten by it
    // later. So it joins the queue, while a write to another record may go directly. The
    // `noOffline` write further down cannot wait, so the queue is emptied ahead of it: the patient
    // ends with "Newer" and "seen", and nothing is left over.
    expect(await apiClient.patch(`/patients/${ID}`, { lastName: 'Newer' })).toMatchObject({ _isLocal: true });
    expect(await apiClient.patch(`/patients/${OTHER_ID}`, { lastName: 'Direct' })).not.toMatchObject({
      _isLocal: true,
    });
    await apiClient.patch(`/patients/${ID}`, { status: 'seen' }, { noOffline: true });
    const patient = (await world.records('ehr', 'patients')).find(({ _id }) => _id === ID);
    expect(patient).toMatchObject({ lastName: 'Newer', status: 'seen' });
    expect(await db.syncQueue.count()).toBe(0);
  });

  it('waits for an older write to the same record that is still under way', async () => {
    await world.fail({ mode: 'slow', times: 1 });
    const older = apiClient.patch(`/patients/${ID}`, { lastName: 'Older' });
    const newer = apiClient.patch(`/patients/${ID}`, { lastName: 'Newer' });
    // While the first write hangs, the server may have seen just one request. The second is sent
    // after the first is done, which the order of the bodies then confirms.
    await vi.waitFor(async () => expect(await world.requests('ehr')).toHaveLength(1));
    await world.heal();
    await Promise.all([older, newer]);
    expect((await world.requests('ehr')).map(({ body }) => body)).toEqual([
      { lastName: 'Older' },
      { lastName: 'Newer' },
    ]);
  });

  it('names records by the identifiers that the server has given them', async () => {
    const mapping = { collection: 'patients', source: 'ehr' as const, mappedAt: 0 };
    await db.idMappings.put({ ...mapping, localId: 'local_m', serverId: ID });
    const body = { motherId: 'local_m', seenAt: new Date(0) };
    const write = apiClient.patch(`/patients/${OTHER_ID}`, body);
    // The caller changes its object while the write is under way. The server must still get what
    // was passed in: `local_m` replaced by the mapped identifier, and the date as its JSON text.
    body.motherId = 'changed since';
    await write;
    expect((await world.requests('ehr')).at(-1)?.body).toEqual({
      motherId: ID,
      seenAt: new Date(0).toJSON(),
    });
  });

  it('that finds the session expired during a sync waits, and says nothing before the next call', async () => {
    await goOffline();
    await apiClient.patch(`/patients/${ID}`, { lastName: 'Older' });
    await world.heal();
    await world.expireSessions();
    const expired: string[] = [];
    const stopListening = listen('velto:session-expired', ({ message }) => expired.push(message));
    expect(await apiClient.syncPending({ force: true })).toMatchObject({ synced: 0, failed: 1 });
    // A background pass that meets an expired session raises no event and keeps the write, which
    // still counts as pending. The read that follows fails with 401 and tells the screens, once.
    expect([expired.length, await db.syncQueue.count(), apiClient.getPendingSyncCount()]).toEqual([0, 1, 1]);
    await expect(apiClient.get('/patients')).rejects.toMatchObject({ status: 401 });
    expect(expired).toHaveLength(1);
    stopListening();
  });

  it('offline removes a record at once, and only that record', async () => {
    await apiClient.get('/patients');
    localCache.saveCollection('next-of-kin', [
      { _id: 'k1', patientId: ID },
      { _id: 'k2', patientId: ID },
    ]);
    await goOffline();
    expect(await apiClient.delete(`/patients/${OTHER_ID}`)).toBeUndefined();
    // This address holds two identifiers, and the record meant is the last one. Ada has to stay in
    // the list of patients, and so does her other relative, k2.
    await apiClient.delete(`/patients/${ID}/next-of-kin/k1`);
    expect(names(await apiClient.get('/patients'))).toEqual(['Ada']);
    // The rows are passed in as a server would still list them, k1 included; the merge has to
    // leave out what was removed here.
    const kin = localCache.mergeWithLocal<CachedItem>('next-of-kin', [
      { _id: 'k1', patientId: ID },
      { _id: 'k2', patientId: ID },
    ]);
    expect(kin.map(({ _id }) => _id)).toEqual(['k2']);
  });

  it.each([
    [
      '/auth/login',
      {},
      'Authentication requires an internet connection. Please check your network and try again.',
    ],
    [
      '/patients',
      { noOffline: true },
      'This operation requires an internet connection. Please check your network and try again.',
    ],
  ])(
    'to %s that needs the server now fails offline and leaves nothing behind',
    async (path, options, message) => {
      // Nobody knows yet that the line is dead: the answer may be all that was lost.
      await world.fail({ mode: 'cut' });
      await expect(apiClient.post(path, { name: 'Cut' }, options)).rejects.toMatchObject({
        message: expect.stringContaining('It may have been saved anyway'),
        mayHaveArrived: true,
      });
      await goOffline();
      await NetworkAvailabilityMonitor.forceCheck();
      // Now the monitor knows that the server is away, so nothing is sent and the message can say
      // plainly that a connection is needed, without the warning that something may have been
      // saved.
      await expect(apiClient.post(path, {}, options)).rejects.toMatchObject({ message, isOffline: true });
      expect(await db.syncQueue.count()).toBe(0);
      expect(localCache.getCollection('patients')).toEqual([]);
      await world.heal();
      await NetworkAvailabilityMonitor.forceCheck();
    },
  );

  it('that the server may still complete says so', async () => {
    await world.fail({ mode: 'slow' });
    await expect(apiClient.post('/patients', {}, { noOffline: true, timeoutMs: 30 })).rejects.toMatchObject({
      isTimeout: true,
      message: expect.stringMatching(/refresh to check before trying again/),
    });
  });

  it('fails when it could be neither sent nor stored', async () => {
    await goOffline();
    // With the server away and the queue refusing the entry, the write exists nowhere. The call
    // has to fail, and no row may stay in the cached list, since nothing would ever send it.
    const add = vi.spyOn(db.syncQueue, 'add').mockRejectedValue(new Error('The disk is full'));
    const write = apiClient.post('/patients', { firstName: 'Cleo' });
    await expect(write).rejects.toMatchObject({ isOffline: true });
    add.mockRestore();
    expect(localCache.getCollection('patients')).toEqual([]);
  });

  it('that the server refuses is neither queued nor cached', async () => {
    await expect(apiClient.post('/patients', {})).rejects.toMatchObject({ status: 400 });
    // A refusal is the server's decision, so the write is not kept for a later repeat, and the
    // list shows no record that the server does not have.
    expect(await db.syncQueue.count()).toBe(0);
    expect(localCache.getCollection('patients')).toEqual([]);
  });
});

describe('downloads', () => {
  it("give bytes, or the server's reason with its code", async () => {
    expect(await (await apiClient.getBlob(`/patients/${ID}`)).text()).toContain('Ada');
    // Even though a file was asked for, the error body is read as JSON: a list of messages is
    // joined with commas, "No" and "paper" giving "No, paper", and status and code are passed on.
    await world.fail({ mode: 'status', status: 409, body: { message: ['No', 'paper'], code: 'EMPTY' } });
    const refused = { message: 'No, paper', status: 409, code: 'EMPTY' };
    await expect(apiClient.getBlob('/documents/1')).rejects.toMatchObject(refused);
    await expect(apiClient.postBlob('/documents', { a: 1 })).rejects.toMatchObject({ message: 'No, paper' });
    await world.failOnly({ mode: 'down' });
    await expect(apiClient.getBlob('/documents/1')).rejects.toMatchObject({ isOffline: true });
  });

  // A PDF counts as whole by what follows its last `%%EOF`: padding with zero bytes is accepted,
  // but the beginning of another object means that the rest is missing. Merely finding the marker
  // would let that half file through. A web page in place of a file is turned down as well, while
  // a table has no end mark to look for.
  it.each([
    ["a guest network's page", 'text/html', '<html>Sign in', false],
    ['half a paper', 'application/pdf', '%PDF-1.7 half', false],
    ['a whole paper', 'application/pdf', '%PDF-1.7 all\n%%EOF\n', true],
    ['one that is filled up', 'application/pdf', `%PDF-1.7 all\n%%EOF\n${'\0'.repeat(4_000)}`, true],
    ['half of one with additions', 'application/pdf', `%PDF-1.7\n%%EOF\n9 0 obj${' '.repeat(4_000)}`, false],
    ['a table', 'text/csv', 'a,b', true],
  ])('of %s, only what is whole is a file', async (_, type, body, isWhole) => {
    // Each body arrives complete as far as HTTP can tell, so only the type and the content can
    // show that a file is cut short or is none.
    const gate = createServer((_request, answer) => answer.setHeader('Content-Type', type).end(body));
    gate.listen(0, '127.0.0.1');
    await once(gate, 'listening');
    applySettings({ apiBaseUrl: `http://127.0.0.1:${(gate.address() as AddressInfo).port}` });
    const file = apiClient.getBlob('/documents/1').finally(() => gate.close());
    // What is not whole fails as offline, like a call that never reached its server, and not as a
    // refusal.
    if (isWhole) expect(await (await file).text()).toBe(body);
    else await expect(file).rejects.toMatchObject({ isOffline: true });
  });
});
