/*
 * Drives the offline queue through a simulated page against a test server and checks where each
 * write ends up. Every test gets a new world, a signed-in nurse and a page, and afterwards the
 * page is closed, the device emptied and the world closed. The usual path is to let the server
 * fail, write through the page's client or straight into its queue, heal the server and run a
 * pass. Results are then read from the server's records and requests, from the page's queue and
 * cache, and from the refusals that an event listener gathers. Waiting times are passed on the
 * device's clock instead of being sat out.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { type Held, openWorld, type SignedIn, type TestWorld } from '#servers/kit/testWorld';
import type { SyncRefusedDetail } from './syncEngine';
import { device, openPage, type Page } from './testing/device';

let world: TestWorld;
let page: Page;
let nurse: SignedIn;
let refused: SyncRefusedDetail[];

beforeEach(async () => {
  world = await openWorld();
  nurse = await world.signIn('nurse');
  page = await openPage(world.settings);
  page.signIn(nurse);
  // Emptied before the page can announce anything, so a test finds only its own refusals here.
  refused = [];
  page.listen('velto:sync-refused', detail => refused.push(detail));
});
afterEach(async () => {
  page.close();
  await device.clear();
  await world.close();
});

const ana = { firstName: 'Ana', lastName: 'Kila', gender: 'female', dateOfBirth: '1990-04-02' };
const patients = () => world.records('ehr', 'patients');
const notes = async () => (await world.records('ehr', 'patient-notes')).map(({ note }) => note);
/**
 * An attempt made while the server was down counts too, but carries no status. That is why some
 * tests expect one request more than the passes sent, or filter by status.
 */
const writes = async () => (await world.requests('ehr')).filter(({ method }) => method !== 'GET');
/**
 * Refused writes can lie in the same table until their author decides, so they are left out: a
 * test may find nothing queued and three refused at once.
 */
const queued = () => page.db.syncQueue.filter(row => !page.isRefused(row)).toArray();
const cached = (collection: string) => page.localCache.getCollection<Held>(collection);
/**
 * Forcing does not lift the wait of a write that has just failed. The test of rarer attempts below
 * relies on that: its forced pass a second too early fails nothing.
 */
const sync = () => page.processSyncQueue({ force: true });

/**
 * Takes only the one server down and waits for the work to settle before healing it, so whatever
 * the work wrote had to be queued. Faults meant for the later pass are therefore set after this
 * call.
 */
async function offline<T>(work: () => Promise<T>): Promise<T> {
  await world.fail({ server: 'ehr', mode: 'down' });
  const result = await work();
  await world.heal();
  return result;
}
/**
 * Gives the server's identifier when the server answers, and a local one starting with "local_"
 * when the write was queued.
 */
const registerAna = async () => (await page.apiClient.post<Held>('/patients', ana))._id;
const addNote = (id: string, note: string) => page.apiClient.post(`/patients/${id}/notes`, { note });

/**
 * Puts the record on the server directly, so it adds nothing to the page's own requests and leaves
 * nothing in its queue.
 */
async function existingPatient(): Promise<string> {
  const [patient] = await world.put('ehr', 'patients', [{ ...ana, facilityId: nurse.facilityId }]);
  return patient!._id;
}

describe('a patient registered offline', () => {
  test('reaches the server with everything entered for it, in order, under its new identifier', async () => {
    const local = await offline(async () => {
      const id = await registerAna();
      await page.apiClient.put(`/patients/${id}`, { phone: '1' });
      await addNote(id, 'first');
      // The foreign facility must not get through: the record is expected under the nurse's
      // facility, while the phone number of the same write does arrive.
      await page.apiClient.put(`/patients/${id}`, { phone: '2', facilityId: 'elsewhere' });
      await addNote(id, 'second');
      // A cached record of another collection that names the patient in two ways. Both have to be
      // rewritten once the real identifier is known, or the appointment would point at nobody.
      page.localCache.saveCollection('appointments', [{ _id: 'a', patientId: id, patient: { id } }]);
      return id;
    });
    expect(local).toMatch(/^local_/);
    // One registration, two changes and two notes make five.
    expect(page.getPendingCount('ehr')).toBe(5);

    expect(await sync()).toEqual({ synced: 5, failed: 0, total: 5 });
    const [patient, ...others] = await patients();
    const { _id } = patient!;
    expect(others).toEqual([]);
    expect(patient).toMatchObject({ phone: '2', createdBy: nurse.user.id, facilityId: nurse.facilityId });
    expect(await notes()).toEqual(['first', 'second']);
    // Of the five sent, the create goes to the bare collection; the other four must already carry
    // the server's identifier, although they were queued with the local one.
    expect((await writes()).slice(-4).every(({ path }) => path.startsWith(`/patients/${_id}`))).toBe(true);

    expect(await page.getServerIdForLocalId(local)).toBe(_id);
    expect(page.getPendingCount('ehr')).toBe(0);
    expect(cached('patients')).toMatchObject([{ _id, id: _id, phone: '2', _isLocal: false }]);
    expect(cached('appointments')).toMatchObject([{ patientId: _id, patient: { _id, id: _id } }]);
  });

  test('takes its notes along when the server refuses it, and the user is told of each', async () => {
    await offline(async () => {
      const id = await registerAna();
      await addNote(id, 'first');
      await addNote(id, 'second');
    });
    const body = { message: ['gender must be known', 'phone is missing'] };
    // Only the first request, the registration, meets this fault. The notes would be accepted if
    // they were sent, so their absence shows that the engine held them back.
    await world.fail({ mode: 'status', status: 422, body, times: 1 });

    expect(await sync()).toEqual({ synced: 0, failed: 3, total: 3 });
    // The notes have no status because no server ever answered them; they fall with the patient
    // they belong to.
    expect(refused.map(({ status, data }) => [status, data])).toEqual([
      [422, ana],
      [null, { note: 'first' }],
      [null, { note: 'second' }],
    ]);
    // A message that comes as a list is joined with spaces into one line for the user.
    const message = 'gender must be known phone is missing';
    expect(refused[0]!.message).toBe(message);
    expect(cached('patients')).toMatchObject([{ _syncFailed: true, _syncError: message, _isLocal: true }]);
    expect(await notes()).toEqual([]);
    expect(await queued()).toEqual([]);

    // Nothing is lost: on its author's word all of it goes once more.
    const [patient] = page.getRefusedWrites();
    expect(page.getRefusedWrites()).toHaveLength(3);
    // Only the patient's row is named, yet all three writes wait again, since the notes were
    // refused on her account.
    await page.retryRefusedWrites([patient!.id]);
    expect(page.getPendingCount('ehr')).toBe(3);
    expect(await sync()).toEqual({ synced: 3, failed: 0, total: 3 });
    expect(await notes()).toEqual(['first', 'second']);
    expect(page.getRefusedWrites()).toEqual([]);
  });

  // The two cases differ in whether the answer says which record is already there. Without that
  // there is nothing to accept, and the second case ends early.
  test.each([
    ['with its identifier', { code: 'DUPLICATE', existingId: 'known' }],
    ['without one', { message: 'Exists already' }],
  ])('that the server has already, %s, is left to its author', async (_, body) => {
    await world.put('ehr', 'patients', [{ ...ana, _id: 'known', facilityId: nurse.facilityId }]);
    await offline(async () => addNote(await registerAna(), 'for her'));
    // Strikes once, so a note sent after the refused registration would be stored and would show
    // up below.
    await world.fail({ mode: 'status', status: 409, body, times: 1 });

    await sync();
    expect(refused[0]).toMatchObject({ alreadyOnServer: true, status: 409 });
    // It may be the mother, whose number the child was registered with.
    expect(await notes()).toEqual([]);
    // The registration and the note that hangs on it.
    expect(page.getRefusedWrites()).toHaveLength(2);
    if (!('existingId' in body)) return;

    // Accepting gives up the registration and turns its note towards the known record: the server
    // still has one patient afterwards, and the note names that one.
    await page.acceptExistingPatient(page.getRefusedWrites().find(({ existingId }) => existingId)!);
    await sync();
    expect(await world.records('ehr', 'patient-notes')).toMatchObject([
      { note: 'for her', patientId: 'known' },
    ]);
    expect(await patients()).toHaveLength(1);
    expect(page.getRefusedWrites()).toEqual([]);
  });
});

describe('what the server answers to a queued write', () => {
  // Answers that speak of a busy server or of a gateway that cannot reach it, not of the write
  // itself.
  const outOfReach = [408, 429, 502, 503, 504].map(status => ({ mode: 'status' as const, status }));

  test.each([
    ...outOfReach,
    { mode: 'status' as const, status: 500 },
    { mode: 'down' as const },
    { mode: 'cut' as const },
    { mode: 'nonsense' as const },
  ])('a server in trouble ($mode $status) never costs a write', async fault => {
    const id = await existingPatient();
    await offline(() => page.apiClient.patch(`/patients/${id}`, { phone: '1' }));
    await world.fail(fault);
    // Eight rounds of 400 seconds are about 53 minutes. Each step is long enough for a waiting
    // write to be tried again, so a limit on attempts would show here as a lost write.
    for (let attempt = 0; attempt < 8; attempt++) {
      await sync();
      device.pass(400_000);
    }
    // Not one pass got anything through, so no time of a successful sync may be shown.
    expect(page.getLastSyncedAt()).toBeNull();
    await world.heal();
    expect(await sync()).toEqual({ synced: 1, failed: 0, total: 1 });
    expect(await patients()).toMatchObject([{ phone: '1' }]);
    expect(refused).toEqual([]);
  });

  test('one write that a working server fails on stays, is tried ever more rarely and told to its author', async () => {
    const id = await existingPatient();
    await offline(() => page.apiClient.patch(`/patients/${id}`, { phone: '1' }));
    await world.fail({ mode: 'status', status: 500, path: '/patients' });
    // The wait doubles after each failure. For the first one, a pass at 1,000 ms must leave the
    // write alone and the pass at 2,100 ms must try it; for the last, the same holds at 15,000 and
    // 16,100 ms.
    for (const wait of [2_000, 4_000, 8_000, 16_000]) {
      expect(await sync()).toMatchObject({ failed: 1 });
      device.pass(wait - 1_000);
      expect(await sync()).toMatchObject({ failed: 0 });
      device.pass(1_100);
    }
    // Four failures are not yet worth telling anybody.
    expect(page.getRefusedWrites()).toEqual([]);
    // The fifth failure puts the write on the author's list, marked as still being tried. It is
    // not a refusal, so no refusal event may be raised for it.
    await sync();
    expect(page.getRefusedWrites()).toMatchObject([{ isStillTried: true, message: 'Made to fail with 500' }]);
    for (let hour = 0; hour < 24; hour++) {
      device.pass(3_600_000);
      await page.processSyncQueue();
    }
    expect(refused).toEqual([]);
    const attempts = (await writes()).filter(({ status }) => status === 500);
    // Five attempts were made above, so 24 hourly passes may add at most fourteen: the wait has to
    // grow well beyond an hour's quarter and the passes must often leave the write alone.
    expect(attempts.length).toBeLessThan(20);
    // Every attempt carries the same key, so a server that had stored one of them could recognise
    // the rest.
    expect(new Set(attempts.map(({ headers }) => headers['idempotency-key'])).size).toBe(1);

    // Once the service takes others again, it is tried with them.
    await world.heal();
    const other = await existingPatient();
    await offline(() => page.apiClient.patch(`/patients/${other}`, { phone: '2' }));
    // Five minutes are enough here, although the write has failed many times: a success for
    // another patient shows that the service works again.
    device.pass(300_000);
    await page.processSyncQueue();
    expect((await patients()).map(({ phone }) => phone)).toEqual(['1', '2']);
    expect(page.getRefusedWrites()).toEqual([]);
  });

  test('a night of 300 notes survives eight minutes of errors', async () => {
    const rows = await world.put(
      'ehr',
      'patients',
      Array.from({ length: 60 }, () => ({ ...ana, facilityId: nurse.facilityId })),
    );
    const { facilityId } = nurse;
    // Five notes for each of the 60 patients, put into the queue without trying the server first.
    for (let n = 0; n < 300; n++) {
      const endpoint = `/patients/${rows[n % 60]!._id}/notes`;
      await page.queueOfflineWrite(endpoint, 'POST', { note: `note ${n}` }, { facilityId });
    }
    await world.fail({ mode: 'status', status: 500, path: '/notes' });
    // 480 seconds in steps of 15 make 32 passes, all of them met by errors.
    for (let second = 0; second < 480; second += 15) {
      device.pass(15_000);
      await page.processSyncQueue();
    }
    expect(await queued()).toHaveLength(300);
    await world.heal();
    // At most 20 more passes, or five minutes, may be needed to empty the queue. A wait that had
    // grown too long during the errors would fail this.
    for (let pass = 0; pass < 20 && (await queued()).length > 0; pass++) {
      device.pass(15_000);
      await page.processSyncQueue();
    }
    // Counting distinct texts ignores the order in which the patients had their turn; 300 means
    // that none was lost.
    expect(new Set(await notes()).size).toBe(300);
    expect(refused).toEqual([]);
  });

  // One case answers quickly with an error for one method, the other lets large bodies get stuck.
  // Both must leave the way free for an unrelated note.
  test.each([
    { name: 'of a service that is down', fault: { mode: 'status' as const, status: 503, method: 'PATCH' } },
    { name: 'that never arrive', fault: { mode: 'thin' as const, bytes: 5_000 } },
  ])('writes $name hold up no others, and have all the time they need', async ({ fault }) => {
    const id = await existingPatient();
    // Twice the 5,000 bytes of the thin connection, while the note stays far below them, so in
    // that case only the changes get stuck.
    const text = 'x'.repeat(10_000);
    // Twelve patients rather than one, so that the changes do not simply wait for each other but
    // could take up every place a pass has for sending.
    const others = await Promise.all(Array.from({ length: 12 }, existingPatient));
    await offline(async () => {
      for (const other of others) await page.apiClient.patch(`/patients/${other}`, { text });
      // Queued last and for a patient whom none of the changes concerns, so nothing but a blocked
      // pass could keep it back.
      await addNote(id, 'behind them');
    });
    await world.fail(fault);
    await sync();
    expect(await notes()).toEqual(['behind them']);
    await world.heal();
    // Six rounds a minute apart give the delayed changes time to come due again, and none may be
    // given up.
    for (let pass = 0; pass < 6; pass++) {
      device.pass(60_000);
      await sync();
    }
    expect(await queued()).toEqual([]);
  });

  test('a large body takes its time, while others come and go', async () => {
    const [a, b] = [await existingPatient(), await existingPatient()];
    const add = (id: string, note: string) =>
      page.queueOfflineWrite(`/patients/${id}/notes`, 'POST', { note }, { facilityId: nurse.facilityId });
    const drawn = 'x'.repeat(60_000);
    await add(a, drawn);
    // The identifier serves as the path, so only requests for the first patient are slowed.
    await world.fail({ mode: 'slow', path: a });
    const slow = sync();
    // Until the large note is really on its way, the second call could take both notes into one
    // pass and prove nothing.
    await vi.waitFor(async () => expect((await writes()).length).toBe(1));
    await add(b, 'small');
    // This pass ends with its one write while the first request is still open.
    expect(await sync()).toMatchObject({ synced: 1 });
    expect(await notes()).toEqual(['small']);
    await world.heal();
    // Healing lets the held request finish; only then does the large note appear, behind the small
    // one.
    await slow;
    expect(await notes()).toEqual(['small', drawn]);
  });

  // Each row expects its write either done or told to its author, and in neither case still
  // queued. A 409 on a create can mean a closed department or a taken bed as well as a duplicate,
  // by code or by words alone.
  test.each([
    { name: 'a delete of what is gone counts as done', method: 'delete', status: 404, synced: 1, told: 0 },
    { name: 'a change of what is gone is refused', method: 'put', status: 404, synced: 0, told: 1 },
    { name: 'a conflict of a change is refused', method: 'put', status: 409, synced: 0, told: 1 },
    {
      name: 'a create in a closed department is refused',
      method: 'post',
      status: 409,
      code: 'DEPARTMENT_READ_ONLY',
      synced: 0,
      told: 1,
    },
    {
      name: 'a create that finds no bed is refused',
      method: 'post',
      status: 409,
      code: 'BED_TAKEN',
      synced: 0,
      told: 1,
    },
    {
      name: 'so it is when the server only says it in words',
      method: 'post',
      status: 409,
      message: 'The bed is taken',
      synced: 0,
      told: 1,
    },
  ] as const)('$name', async ({ method, status, synced, told, ...more }) => {
    const { apiClient } = page;
    await offline(async () => {
      if (method === 'delete') await apiClient.delete('/patients/77');
      else if (method === 'put') await apiClient.put('/patients/77', { phone: '1' });
      else await apiClient.post('/patients', ana);
    });
    // What the row brings is spread last, so "The bed is taken" replaces the plain "No".
    await world.fail({ mode: 'status', status, body: { message: 'No', ...more } });
    expect(await sync()).toEqual({ synced, failed: 1 - synced, total: 1 });
    expect(refused).toHaveLength(told);
    expect(await queued()).toEqual([]);
  });

  test('a wrong PIN, which is answered like an expired session, holds nothing else up', async () => {
    const id = await existingPatient();
    // The session can be restored, here with the very same token. A 401 that comes back even then
    // must be about the write, not about the session.
    page.setTokenRestorer(() => page.setAuthToken(nurse.token));
    await offline(() => page.apiClient.patch(`/patients/${id}`, { coSignerPin: '0000' }));
    await offline(() => page.apiClient.post('/patients', { ...ana, firstName: 'Ruth' }));
    await world.fail({ mode: 'status', status: 401, method: 'PATCH', body: { message: 'Wrong PIN' } });
    await sync();
    // The existing patient and Ruth, whose registration was queued behind the change with the
    // wrong PIN.
    expect(await patients()).toHaveLength(2);
    expect(refused).toMatchObject([{ message: 'Wrong PIN' }]);
    expect(await queued()).toEqual([]);
  });

  test('a deletion that is refused, or met by something that is not the server, hides nothing', async () => {
    const id = await existingPatient();
    const list = async () => (await page.apiClient.get<{ data: Held[] }>('/patients')).data;
    await list();
    await offline(() => page.apiClient.delete(`/patients/${id}`));
    // A 404 with an empty body does not come from the application, so the deletion stays queued.
    // The same status with a message counts as done in the table of answers above.
    await world.fail({ mode: 'status', status: 404, method: 'DELETE', body: '', times: 1 });
    await sync();
    expect(await queued()).toHaveLength(1);
    // As long as the deletion waits, the patient stays hidden, although the server still lists
    // her.
    expect(await list()).toEqual([]);
    // Lets the wait after the failed attempt run out, or the next pass would skip the deletion.
    device.pass(20_000);
    await world.fail({ mode: 'status', status: 422, method: 'DELETE', body: { message: 'Has invoices' } });
    await sync();
    expect(refused).toMatchObject([{ message: 'Has invoices' }]);
    // Once the server has refused the deletion, she has to be visible again.
    expect(await list()).toMatchObject([{ _id: id }]);
  });

  test('an expired session keeps everything waiting until somebody signs in again', async () => {
    const id = await existingPatient();
    await offline(() => page.apiClient.patch(`/patients/${id}`, { phone: '1' }));
    await offline(() => page.apiClient.post('/patients', { ...ana, firstName: 'Ruth' }));
    await world.expireSessions();
    // One failure out of two: the first answer shows that the session is over, and the second
    // write is not even tried.
    expect(await sync()).toEqual({ synced: 0, failed: 1, total: 2 });
    // An expired session is not the fault of a write, so it costs none of them an attempt.
    expect((await queued()).map(({ retries }) => retries)).toEqual([0, 0]);
    page.signIn(await world.signIn('nurse'));
    expect(await sync()).toEqual({ synced: 2, failed: 0, total: 2 });
    expect(refused).toEqual([]);
  });
});

test('"Sync now" pressed while a pass leaves something waiting sends it after that pass', async () => {
  await offline(async () => {
    await registerAna();
    // Leaves the registration with a fresh failure, so the ordinary pass below passes over it.
    await sync();
  });
  // Deliberately not awaited: the forced call has to arrive while this pass is still running.
  const usual = page.processSyncQueue();
  await sync();
  expect(await usual).toMatchObject({ synced: 0, total: 1 });
  // The write is sent by a pass that follows, which the forced call need not have waited for.
  await vi.waitFor(async () => expect(await patients()).toHaveLength(1));
});

describe('several people on one device', () => {
  let doctor: SignedIn;
  beforeEach(async () => {
    doctor = await world.signIn('doctor');
  });

  test('a colleague who is away holds nobody up; of the same field the later change wins, and they are told', async () => {
    const id = await existingPatient();
    await offline(() => page.apiClient.patch(`/patients/${id}`, { phone: 'nurse', village: 'Kila' }));
    await offline(() => addNote(id, 'by the nurse'));

    page.signIn(doctor);
    await addNote(id, 'by the doctor');
    // Overlaps with the nurse's waiting change in the phone number alone. The village is hers only
    // and the email the doctor's only, so both must survive.
    await page.apiClient.patch(`/patients/${id}`, { phone: 'doctor', email: 'ana@velto.example' });
    expect(await notes()).toEqual(['by the doctor']);
    expect(await patients()).toMatchObject([{ phone: 'doctor' }]);
    await sync();
    // The nurse's change and note: under the doctor's name they may not be sent.
    expect(await queued()).toHaveLength(2);

    page.signIn(nurse);
    await sync();
    expect(await notes()).toEqual(['by the doctor', 'by the nurse']);
    expect(await patients()).toMatchObject([
      { phone: 'doctor', email: 'ana@velto.example', village: 'Kila' },
    ]);
    const told = page.getRefusedWrites().filter(page.isOwnRefusal);
    // Only the field that lost is reported; the village of the same write went through.
    expect(told).toMatchObject([
      { data: { phone: 'nurse' }, message: expect.stringContaining('changed this later') },
    ]);
    const authors = (await writes()).filter(({ status }) => status === 200).map(({ user }) => user);
    // The doctor's note and change come first, then the nurse's note and what was left of her
    // change.
    expect(authors).toEqual(['doctor', 'doctor', 'nurse', 'nurse']);
  });

  test('a later change wins over one that a pass was about to send when its author left', async () => {
    const [ben, id] = [await existingPatient(), await existingPatient()];
    // Four writes wait: the nurse's for two patients, then the doctor's note and change for the
    // second. The nurse is signed in again at the end, so the pass starts with her writes.
    await offline(async () => {
      await page.apiClient.patch(`/patients/${ben}`, { phone: 'nurse' });
      await page.apiClient.patch(`/patients/${id}`, { phone: 'nurse' });
      page.signIn(doctor);
      await addNote(id, 'by the doctor');
      await page.apiClient.patch(`/patients/${id}`, { phone: 'doctor' });
      page.signIn(nurse);
    });
    // Holds the nurse's pass at the first patient. Her change for the second has been read by then
    // but not sent.
    await world.fail({ mode: 'slow', path: ben });
    const pass = sync();
    await vi.waitFor(async () => expect((await writes()).at(-1)).toMatchObject({ path: `/patients/${ben}` }));
    page.signIn(doctor);
    await world.heal();
    await pass;
    // The second patient is the contested one. The doctor's writes follow once the held pass has
    // ended, so the test waits for their effect.
    await vi.waitFor(async () => expect((await patients())[1]).toMatchObject({ phone: 'doctor' }));
    page.signIn(nurse);
    await sync();
    // The first patient keeps the nurse's number, as that request was already under way and nobody
    // changed it later.
    expect(await patients()).toMatchObject([{ phone: 'nurse' }, { phone: 'doctor' }]);
  });

  test('so it does for a patient who was registered offline too', async () => {
    await offline(async () => {
      page.signIn(doctor);
      const id = await registerAna();
      // Both changes use the local identifier. The doctor signs in last, so the first pass sends
      // the registration with the doctor's number, and the nurse's earlier one comes after it and
      // must yield.
      for (const person of [nurse, doctor]) {
        page.signIn(person);
        await page.apiClient.patch(`/patients/${id}`, { phone: person.user.username });
      }
    });
    await sync();
    page.signIn(nurse);
    await sync();
    expect(await patients()).toMatchObject([{ phone: 'doctor' }]);
  });

  test('a later change waits while the earlier one is on its way', async () => {
    const id = await existingPatient();
    await offline(() => page.apiClient.patch(`/patients/${id}`, { phone: 'nurse' }));
    await world.fail({ mode: 'slow', times: 1 });
    const pass = sync();
    // The first request is the attempt made offline, the second is the one now held by the server.
    await vi.waitFor(async () => expect((await writes()).length).toBe(2));
    page.signIn(doctor);
    // Resolves although the earlier request is still open, so it must have been queued. Sent at
    // once, it could be overtaken by the nurse's older number.
    await page.apiClient.patch(`/patients/${id}`, { phone: 'doctor' });
    await world.heal();
    await pass;
    await vi.waitFor(async () => expect(await queued()).toHaveLength(0));
    expect(await patients()).toMatchObject([{ phone: 'doctor' }]);
    expect(page.getRefusedWrites()).toEqual([]);
  });

  test('whole forms of two people set only what each of them changed', async () => {
    const id = await existingPatient();
    const form = { phone: '1', village: 'Kila', email: 'a@velto.example' };
    await page.apiClient.put(`/patients/${id}`, form);
    // Reading the record leaves a copy on the device against which a whole form can be compared;
    // flushing makes sure that copy is written before the form is saved.
    await page.apiClient.get(`/patients/${id}`);
    page.localCache.flushPendingWrites();
    await offline(() => page.apiClient.put(`/patients/${id}`, { ...form, phone: '2' }));
    // Somebody else signs in while the record is looked at: what waits is not sent under their name.
    const asked = async () => (await world.requests('ehr')).length;
    const before = await asked();
    // Slows the reading of the record, which the pass does before it sends a whole form. That
    // opens the gap in which the user changes.
    await world.fail({ mode: 'slow', method: 'GET', path: id });
    const pass = sync();
    await vi.waitFor(async () => expect(await asked()).toBeGreaterThan(before));
    page.signIn(doctor);
    await world.heal();
    await pass;
    // Still the form as first saved: the nurse's "2" has not gone out under the doctor's name.
    expect(await patients()).toMatchObject([form]);
    // This form still carries phone "1", which the doctor never touched. It must not count as a
    // later change, or the nurse's "2" would lose to it.
    await page.apiClient.put(`/patients/${id}`, { ...form, email: 'b@velto.example' });
    page.signIn(nurse);
    await sync();
    expect(await patients()).toMatchObject([{ ...form, phone: '2', email: 'b@velto.example' }]);
    expect(page.getRefusedWrites()).toEqual([]);
  });

  test('a later change that the server refuses leaves the earlier one as it was', async () => {
    const id = await existingPatient();
    await offline(() => page.apiClient.patch(`/patients/${id}`, { phone: 'nurse', village: 'Kila' }));
    page.signIn(doctor);
    await world.fail({ mode: 'status', status: 422, body: { message: 'No' }, times: 1 });
    // The server is reachable and says no, so the error goes straight to the caller and nothing is
    // queued.
    await expect(page.apiClient.patch(`/patients/${id}`, { phone: 'doctor' })).rejects.toThrow('No');
    page.signIn(nurse);
    await sync();
    // A refused change never took effect, so it is no later change before which the nurse's would
    // have to step back.
    expect(await patients()).toMatchObject([{ phone: 'nurse', village: 'Kila' }]);
  });

  test('signing out with "discard" drops only the own writes of that facility and server', async () => {
    const { queueOfflineWrite, clearFacilityOfflineData, clearOfflineDatabase } = page;
    const facilityId = nurse.facilityId;
    // Four writes that differ in one thing each from the nurse's first: another facility, another
    // server, another author.
    await queueOfflineWrite('/patients/1', 'PUT', {}, { facilityId });
    await queueOfflineWrite('/patients/2', 'PUT', {}, { facilityId: 'other' });
    await queueOfflineWrite('/samples/3', 'PUT', {}, { facilityId, source: 'lis' });
    page.signIn(doctor);
    await queueOfflineWrite('/patients/4', 'PUT', {}, { facilityId });
    await page.db.patients.bulkAdd([
      { id: 'a', facilityId },
      { id: 'b', facilityId: 'other' },
    ]);
    const left = async () => (await queued()).map(({ endpoint }) => endpoint);

    // Without a facility even a forced call drops no write, and without force a call for a
    // facility clears only that facility's cached records.
    await clearFacilityOfflineData({ force: true });
    await clearFacilityOfflineData({ facilityId });
    expect(await left()).toHaveLength(4);
    expect(await page.db.patients.toCollection().primaryKeys()).toEqual(['b']);

    // The doctor is signed in now, so only the last of the four writes matches author, facility
    // and server together.
    await clearFacilityOfflineData({ facilityId, source: 'ehr', force: true });
    expect(await left()).toEqual(['/patients/1', '/patients/2', '/samples/3']);
    expect([page.getPendingCount('ehr'), page.getPendingCount('lis')]).toEqual([2, 1]);

    // Clearing the whole database empties the cached records and still keeps the three waiting
    // writes.
    await clearOfflineDatabase();
    expect(await left()).toHaveLength(3);
    expect(await page.db.patients.count()).toBe(0);
  });
});

test('what belongs to a discarded patient is not sent without her, and its author is told', async () => {
  const facilityId = nurse.facilityId;
  const id = await offline(registerAna);
  page.signIn(await world.signIn('doctor'));
  await offline(() => addNote(id, 'by the doctor'));
  page.signIn(nurse);
  // Drops the nurse's registration but not the doctor's note, which now names a local patient who
  // will never get a server identifier.
  await page.clearFacilityOfflineData({ facilityId, source: 'ehr', force: true });
  expect(await queued()).toHaveLength(1);

  page.signIn(await world.signIn('doctor'));
  await sync();
  // No status, as the note was refused on the device without asking the server.
  expect(refused).toMatchObject([{ data: { note: 'by the doctor' }, status: null }]);
  // Attempts made while the server was down have no status and are left out; any answered write
  // would show here.
  expect((await writes()).filter(({ status }) => status)).toEqual([]);
});

test('nothing is saved for a patient whom the server did not take', async () => {
  const id = await offline(registerAna);
  await world.fail({ mode: 'status', status: 422, body: { message: 'No' }, times: 1 });
  await sync();
  const booking = page.apiClient.post('/appointments', { patientId: id });
  // The local identifier in the body is known to lead nowhere, so the call is rejected before a
  // request leaves the page.
  await expect(booking).rejects.toThrow('the server does not have');
  expect((await writes()).map(({ path }) => path)).not.toContain('/appointments');
});

test('a copy that still carries the original’s name takes no changes of the original', async () => {
  const id = await existingPatient();
  await offline(async () => {
    // The copy is registered with the original's identifier both in its data and as its item, as
    // if it were a local name still to be replaced.
    await page.apiClient.post('/patients', { ...ana, _id: id, lastName: 'Copy' }, { itemId: id });
    await page.apiClient.patch(`/patients/${id}`, { phone: '1' });
  });
  // The server gives the copy another identifier. Taken as a new name for the original, it would
  // lead the waiting phone number to the copy.
  const answer = { data: { _id: 'b7b7a365-0000-4000-8000-00000000c0de' } };
  await world.fail({ mode: 'nonsense', method: 'POST', body: answer, times: 1 });
  await sync();
  expect(await patients()).toMatchObject([{ _id: id, lastName: 'Kila', phone: '1' }]);
});

test('an action that answers with another record changes only the copy of its own', async () => {
  const own = { _id: 'v1', patientId: 'ana' };
  // Reads the target only when called, so its declaration may follow below.
  const discharge = () =>
    page.apiClient.post('/visits/v1/discharge', { status: 'left' }, { ...target, operation: 'update' });
  const target = { collection: 'visits', itemId: 'v1' };
  page.localCache.saveCollection('visits', [own]);
  await offline(discharge);
  // The answer describes a bill of another patient. Merged into the cached visit, it would replace
  // both the visit's identifier and its patient.
  await world.fail({ mode: 'nonsense', path: '/visits', body: { data: { _id: 'bill', patientId: 'ben' } } });
  // Once as a queued write and once as a direct request, since each takes its answer into the
  // cache.
  for (const send of [sync, discharge]) {
    await send();
    expect(cached('visits')).toMatchObject([{ ...own, status: 'left' }]);
  }
});

test('a birth registered offline gives the newborn its identifier everywhere', async () => {
  await offline(async () => {
    // The newborn has no record yet, so the birth carries a temporary name, and the note queued
    // next uses that name in its path.
    const birth = { weight: 3100, _tempChildPatientId: 'TEMP-1' };
    await page.queueOfflineWrite('/registry/births', 'POST', birth, { collection: 'births' });
    await page.queueOfflineWrite('/patients/TEMP-1/notes', 'POST', { note: 'Cried at once' });
  });
  const [child] = await world.put('ehr', 'patients', [{ ...ana, facilityId: nurse.facilityId }]);
  // The child's real identifier sits inside the birth record, while the outer one is that of the
  // birth. The note must follow the inner one.
  const answer = { data: { _id: 'b1', birthRegistry: { childPatientId: child!._id } } };
  await world.fail({ mode: 'nonsense', path: '/registry/births', body: answer, times: 1 });
  expect(await sync()).toEqual({ synced: 2, failed: 0, total: 2 });
  expect(await world.records('ehr', 'patient-notes')).toMatchObject([{ patientId: child!._id }]);
  const [birth] = cached('births');
  // An empty cache passes as well; what may not remain is a birth that still carries the temporary
  // name.
  expect(birth ?? {}).not.toHaveProperty('_tempChildPatientId');
});

test('a password in a queued write is unreadable on the device, reaches its server and no event', async () => {
  const account = { email: 'new@velto.example', password: 'Correct1!' };
  await offline(() => page.apiClient.post('/staff', account));
  expect(JSON.stringify(await queued())).not.toContain('Correct1!');
  await world.fail({ mode: 'status', status: 400, body: { message: 'Taken' } });
  await sync();
  // The server gets the password in full, so the stored form must be turned back before sending.
  expect((await writes()).at(-1)!.body).toEqual(account);
  // The refusal still names the account by its email, so the author can tell which write it was.
  expect(refused).toMatchObject([{ data: { email: account.email } }]);
  expect(JSON.stringify(refused)).not.toContain('Correct1!');
});

describe('a store that fails', () => {
  test('delays no save, and what it holds is overtaken by nothing', async () => {
    const [a, b] = [await existingPatient(), await existingPatient()];
    const dose = (id: string, mg: number) => page.apiClient.patch(`/patients/${id}`, { dose: mg });
    await offline(() => dose(a, 5));
    for (const how of ['fails', 'silent'] as const) {
      // Another start of the application, which has never read the store.
      page.close();
      // The store works while the page opens and fails only afterwards, so the page starts
      // normally but has not yet read what waits.
      device.breakStore('works');
      page = await openPage(world.settings);
      page.signIn(nurse);
      device.breakStore(how);
      const begun = performance.now();
      // A dose of 5 mg waits for this patient and cannot be read. Sending 10 mg now would let the
      // older 5 mg overwrite it later, so the save is rejected instead.
      await expect(dose(a, 10)).rejects.toThrow('cannot be read');
      await dose(b, 10);
      // Measured on the real clock and for both saves together: a store that does not answer must
      // not hold the user up for longer.
      expect(performance.now() - begun).toBeLessThan(10_000);
    }
    device.breakStore('works');
    // The waiting 5 mg goes out first, and the 10 mg saved after it is what remains.
    await sync();
    await dose(a, 10);
    expect((await patients()).map(patient => patient.dose)).toEqual([10, 10]);
  });
});

test('pressing again after a gateway’s error pays once, with the time of the first press', async () => {
  const id = await existingPatient();
  // The server has it, and then the gateway fails.
  await world.fail({ mode: 'cut', method: 'POST', times: 1 });
  await expect(
    page.apiClient.post(
      `/patients/${id}/notes`,
      { note: '5', at: new Date(Date.now()).toISOString() },
      { noOffline: true },
    ),
  ).rejects.toThrow();
  // The second press meets a gateway error before the third succeeds, so the key has to outlast
  // two failures.
  await world.fail({ mode: 'status', status: 502, method: 'POST', times: 1 });
  for (const outcome of [false, true]) {
    device.pass(20_000);
    // Each press brings a time 20 seconds later, so its body differs from the one the server has.
    // It must nevertheless count as the same request, or a second note would be stored.
    const at = new Date(Date.now()).toISOString();
    const press = page.apiClient.post(`/patients/${id}/notes`, { note: '5', at }, { noOffline: true });
    expect(
      await press.then(
        () => true,
        () => false,
      ),
    ).toBe(outcome);
  }
  expect(await notes()).toEqual(['5']);
});

test('the same with another password is another request', async () => {
  const reset = (password: string) =>
    page.apiClient.post('/staff/7/reset', { password }, { noOffline: true }).catch(() => {});
  await world.fail({ mode: 'cut' });
  // Two equal passwords and then a new one: the key is kept for the repetition and changed for the
  // new content, so the server does not take the last reset for the first.
  for (const password of ['Correct1!', 'Correct1!', 'Better2!']) await reset(password);
  const keys = (await writes()).map(({ headers }) => headers['idempotency-key']);
  expect(keys[0]).toBe(keys[1]);
  expect(keys[2]).not.toBe(keys[0]);
});

test('a full device gives up cached copies for a new write, and never says "saved" without room', async () => {
  await page.db.patients.add({ id: 'copy' });
  await world.fail({ mode: 'down' });
  // Room can be made only by giving up cached records, so the copy added above disappears and the
  // write is queued.
  device.fill('cached copies');
  await page.apiClient.post('/patients', ana);
  expect(await queued()).toHaveLength(1);
  expect(await page.db.patients.count()).toBe(0);
  device.fill('none');
  // Now no room can be made, so the caller gets an error marked as offline rather than a local
  // record that was never stored.
  await expect(page.apiClient.post('/patients', ana)).rejects.toMatchObject({ isOffline: true });
});

test('a store of an older version is sent with what its key-value queue still held', async () => {
  const id = await existingPatient();
  const { facilityId } = nurse;
  const [endpoint, collection] = [`/patients/${id}`, 'patients'];
  // This row has neither a key nor an author nor a server, which newer rows carry; hence the cast
  // when it is added.
  const row = { endpoint, collection, facilityId, method: 'PUT', operation: 'update' as const, itemId: id };
  await page.db.syncQueue.add({ ...row, timestamp: 5, retries: 0, data: { phone: '1' } } as never);
  // The later change lies in the other queue, so "2" has to be sent after "1" although the two
  // come from different stores.
  page.localCache.addToSyncQueue(collection, 'update', endpoint, 'PUT', { phone: '2' }, id);
  page.signIn({ ...nurse, facilityId: 'another' });
  await sync();
  expect(page.localCache.getCollection('patients')).toEqual([]);
  page.signIn(nurse);
  // Two requests are expected below but this pass counts one, so the other left during the pass
  // under the other facility, with its own facility in the header.
  expect(await sync()).toEqual({ synced: 1, failed: 0, total: 1 });
  expect(await patients()).toMatchObject([{ phone: '2' }]);
  expect([await queued(), page.localCache.getSyncQueue()]).toEqual([[], []]);
  const sent = await writes();
  expect(sent.map(({ headers }) => headers['x-facility-id'])).toEqual([facilityId, facilityId]);
  // Neither write was stored with a key here, so both must have been given one before they were
  // sent.
  expect(sent.every(({ headers }) => headers['idempotency-key'])).toBe(true);
});

test('a write whose first text an older version sent otherwise is recognised by its server', async () => {
  const id = await existingPatient();
  const { token, facilityId } = nurse;
  const body = { note: 'Slept well', facilityId };
  const headers = {
    authorization: `Bearer ${token}`,
    'content-type': 'application/json',
    'idempotency-key': 'k1',
  };
  const url = `${world.settings.apiBaseUrl}/patients/${id}/notes`;
  // Plays the earlier attempt: the server stores the note under this key with the facility in the
  // body. The queued write then repeats the key, even if its text is put together differently.
  await fetch(url, { method: 'POST', headers, body: JSON.stringify(body) });
  await page.queueOfflineWrite(`/patients/${id}/notes`, 'POST', body, { facilityId, idempotencyKey: 'k1' });
  // Recognised by its key, the repeated write counts as sent, and the server still has a single
  // note.
  expect(await sync()).toMatchObject({ synced: 1 });
  expect(await notes()).toEqual(['Slept well']);
});

test('while an own write waits, nothing is in step: a pass that leaves it renews no time', async () => {
  const id = await existingPatient();
  await sync();
  const before = page.getLastSyncedAt();
  await world.fail({ server: 'ehr', mode: 'down' });
  await addNote(id, 'Slept well');
  const ends: unknown[] = [];
  page.listen('velto:sync-end', detail => ends.push(detail));
  // The first finds out that nobody answers; the next leaves the note where it is, and fails in nothing.
  await sync();
  await page.processSyncQueue();
  // The second pass skips the note because it has just failed, so it reports no failure. That
  // alone must not pass for being in step, and the old time stays.
  expect(ends.at(-1)).toEqual({ synced: 0, failed: 0, lastSyncedAt: before });
  await world.heal();
  // Removes the mark of the last attempt, so the note is due at once without moving the clock.
  await page.db.syncQueue.toCollection().modify({ lastRetryAt: undefined });
  await sync();
  expect(page.getLastSyncedAt()).toBeGreaterThan(before ?? 0);
});

test('only one pass runs at a time, and none while the servers are known to be out of reach', async () => {
  // A second page on the same device shares the stored queue, so the pass has to be exclusive
  // across pages and not just within one.
  const other = await openPage(world.settings);
  other.signIn(nurse);
  const events: unknown[] = [];
  for (const name of ['velto:sync-start', 'velto:sync-end'] as const) {
    page.listen(name, detail => events.push(detail ?? 'start'));
  }
  await offline(() => page.apiClient.post('/patients', ana));
  const results = await Promise.all([sync(), sync(), other.processSyncQueue()]);
  // The first call sends the write; the other two find a pass running and return with nothing
  // counted.
  expect(results.map(({ total }) => total)).toEqual([1, 0, 0]);
  // One start and one end for three calls. A start event brings no detail and is noted as a word
  // instead.
  expect(events).toEqual(['start', { synced: 1, failed: 0, lastSyncedAt: page.getLastSyncedAt() }]);
  expect(await patients()).toHaveLength(1);
  other.close();
});
