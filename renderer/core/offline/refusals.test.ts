import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Held, openWorld, type SignedIn, type TestWorld } from '#servers/kit/testWorld';
import { device, openPage, type Page } from './testing/device';

let world: TestWorld;
let page: Page;
let nurse: SignedIn;

beforeEach(async () => {
  world = await openWorld();
  nurse = await world.signIn('nurse');
  page = await openPage(world.settings);
  page.signIn(nurse);
});
afterEach(async () => {
  page.close();
  await device.clear();
  await world.close();
});

const ana = { firstName: 'Ana', lastName: 'Kila', gender: 'female', dateOfBirth: '1990-04-02' };
const sync = () => page.processSyncQueue({ force: true });
const notes = async () => (await world.records('ehr', 'patient-notes')).map(({ note }) => note);
const own = () => page.getRefusedWrites().filter(page.isOwnRefusal);

async function existingPatient(): Promise<string> {
  const createdAt = '2020-01-01T08:00:00.000Z';
  const [patient] = await world.put('ehr', 'patients', [{ ...ana, facilityId: nurse.facilityId, createdAt }]);
  return patient!._id;
}

test('a colleague’s note waits until it is decided whether its patient exists already', async () => {
  const doctor = await world.signIn('doctor');
  await world.fail({ mode: 'down' });
  const { _id } = await page.apiClient.post<Held>('/patients', ana);
  page.signIn(doctor);
  await page.apiClient.post(`/patients/${_id}/notes`, { note: 'by the doctor' });
  await world.failOnly({ mode: 'status', status: 409, body: { message: 'Exists already' }, times: 1 });
  page.signIn(nurse);
  await sync();
  page.signIn(doctor);
  await sync();
  expect(own()).toMatchObject([{ isStillTried: true, message: expect.stringContaining('has to decide') }]);

  page.signIn(nurse);
  await page.retryRefusedWrites(own().map(({ id }) => id));
  await sync();
  page.signIn(doctor);
  await sync();
  expect(await notes()).toEqual(['by the doctor']);
  expect(own()).toEqual([]);
});

test('somebody who may be known already is registered when their author says so, with all that waited', async () => {
  const known = await existingPatient();
  await world.fail({ mode: 'down' });
  const { _id } = await page.apiClient.post<Held>('/patients', { ...ana, village: 'Koki' });
  await page.apiClient.post(`/patients/${_id}/notes`, { note: 'of the other Ana' });
  await world.heal();
  await sync();
  const registration = own().find(({ collection }) => collection === 'patients')!;
  expect(registration).toMatchObject({ existingId: known, code: 'POSSIBLE_DUPLICATE' });
  expect(own().find(({ collection }) => collection === 'notes')).toMatchObject({ isStillTried: true });
  // Nobody may look for her in vain meanwhile.
  const { data: listed } = await page.apiClient.get<{ data: Held[] }>('/patients');
  expect(listed.map(patient => patient._id)).toContain(_id);

  // Two windows may think of it at once: only one makes a new request of it.
  const correct = () => page.correctRefusedWrite(registration, { forceCreateNew: true });
  const [id, other] = await Promise.all([correct(), correct()]);
  expect(other).toBe(registration.id);
  await page.retryRefusedWrites([id]);
  await sync();
  const [note] = await world.records('ehr', 'patient-notes');
  expect(note).toMatchObject({ note: 'of the other Ana', patientId: await page.getServerIdForLocalId(_id) });
  expect(note!.patientId).not.toBe(known);
});

test('all that was refused with a patient goes with her when she is tried again, her photo too', async () => {
  await world.fail({ mode: 'down' });
  const { _id } = await page.apiClient.post<Held>('/patients', ana);
  const endpoint = `/patients/${_id}/clinical-photos`;
  const file = new File(['x'], 'wound.png', { type: 'image/png' });
  await page.sendOrKeep(page.fileToSend({ endpoint, purpose: 'photos', patientId: _id, file }));
  await page.apiClient.post(`/patients/${_id}/notes`, { note: 'for her' });
  await world.failOnly({ mode: 'status', status: 422, body: { message: 'No' }, path: '/patients', times: 1 });
  await sync();
  await page.sendWaitingFiles({ force: true });
  expect(own()).toHaveLength(3);

  await page.retryRefusedWrites(
    own().flatMap(({ id, collection }) => (collection === 'patients' ? [id] : [])),
  );
  await page.sendWaitingFiles({ force: true });
  await sync();
  await page.sendWaitingFiles({ force: true });
  expect(own()).toEqual([]);
  expect(await notes()).toEqual(['for her']);
  expect(await world.records('ehr', 'clinical-photos')).toHaveLength(1);
});

test('a refusal inside an answer of success reaches the author', async () => {
  const id = await existingPatient();
  const change = () => page.apiClient.patch(`/patients/${id}`, { phone: '1' });
  const refuse = () =>
    world.fail({ mode: 'nonsense', body: { success: false, message: 'Locked' }, times: 1 });
  await refuse();
  await expect(change()).rejects.toThrow('Locked');

  await world.fail({ mode: 'down', times: 1 });
  await change();
  await refuse();
  await sync();
  expect(own()).toMatchObject([{ message: 'Locked', isStillTried: false }]);
});

test('of several things refused in part, one made on this device is recognised by its server’s name', async () => {
  await world.fail({ mode: 'down' });
  const { _id } = await page.apiClient.post<Held>('/patients', ana);
  await page.apiClient.patch('/tasks/bulk', { taskIds: ['a', _id] });
  await world.heal();
  const fetched = globalThis.fetch;
  globalThis.fetch = async (url, init) => {
    if (!String(url).endsWith('/tasks/bulk')) return fetched(url, init);
    const errors = [{ id: JSON.parse(String(init?.body)).taskIds[1], error: 'Has ended' }];
    return Response.json({ success: false, requested: 2, failed: 1, errors });
  };
  await sync();
  globalThis.fetch = fetched;
  const id = await page.getServerIdForLocalId(_id);
  expect(own()).toMatchObject([{ message: '1 of 2: Has ended', data: { taskIds: [id] } }]);
});

const OUTCOMES = {
  'each by itself': {
    results: [{ success: true }, { success: false, message: 'Has ended' }, { success: true }],
  },
  'by itself, as doses are': {
    results: [{ ok: true }, { ok: false, error: ['Has', 'ended'] }, { ok: true }],
  },
  'by name': { requested: 3, failed: 1, errors: [{ id: 'b', error: 'Has ended' }] },
};
test.each(Object.entries(OUTCOMES))(
  'of several things written at once, answered %s, only the refused ones are left to the author',
  async (_, data) => {
    const { facilityId } = nurse;
    const body = { taskIds: ['a', 'b', 'c'], done: true };
    await page.queueOfflineWrite('/tasks/bulk', 'POST', body, { facilityId });
    await world.fail({ mode: 'nonsense', body: { data }, times: 1 });
    await sync();
    expect(own()).toMatchObject([{ message: '1 of 3: Has ended', data: { taskIds: ['b'], done: true } }]);
  },
);

test('one write that this device can no longer read holds up no other', async () => {
  const id = await existingPatient();
  const { facilityId } = nurse;
  const broken = { password: { _sealed: 'nothing that could be opened' } };
  await page.queueOfflineWrite('/staff', 'POST', {}, { facilityId });
  const [row] = await page.db.syncQueue.toArray();
  await page.db.syncQueue.update(row!.id, { data: broken });
  await page.queueOfflineWrite(`/patients/${id}/notes`, 'POST', { note: 'behind it' }, { facilityId });
  await sync();
  expect(await notes()).toEqual(['behind it']);
});

test('a full device goes on sending, and each thing is done once', async () => {
  await world.fail({ mode: 'down' });
  const { _id } = await page.apiClient.post<Held>('/patients', ana);
  await page.apiClient.post(`/patients/${_id}/notes`, { note: 'first' });
  await page.apiClient.post('/patients', { ...ana, firstName: 'Ben' });
  await world.heal();
  device.fill('none');
  await sync();
  device.fill('enough');
  await sync();
  expect(await page.db.syncQueue.count()).toBe(0);
  expect(await world.records('ehr', 'patients')).toHaveLength(2);
  expect(await notes()).toEqual(['first']);
});

test.each(['refused', 'discarded'])(
  'a colleague’s later change that waited and is then %s leaves the earlier one valid',
  async outcome => {
    const id = await existingPatient();
    const doctor = await world.signIn('doctor');
    const patch = (fields: object) => page.apiClient.patch(`/patients/${id}`, fields);
    const form = { phone: 'nurse', village: 'Kila' };
    await world.fail({ mode: 'down' });
    await patch(form);
    await patch({ email: 'nurse@velto.example' });
    page.signIn(doctor);
    await patch({ phone: 'doctor', email: 'doctor@velto.example' });
    await world.heal();
    if (outcome === 'refused') {
      await world.fail({ mode: 'status', status: 422, body: { message: 'No' }, times: 1 });
      await sync();
    }
    await page.readRefusedWrites();
    const rows = await page.db.syncQueue.toArray();
    const last = rows.find(({ userId }) => userId === doctor.user.id);
    if (outcome === 'refused') await page.dismissRefusedWrites(own().map(each => each.id));
    else await page.discardQueuedWrites(({ id: row }) => row === last?.id);

    page.signIn(nurse);
    await sync();
    expect(own()).toEqual([]);
    expect(await world.records('ehr', 'patients')).toMatchObject([{ ...form, email: 'nurse@velto.example' }]);
  },
);

test('a form that was overtaken in part is whole again when the later change is refused', async () => {
  const id = await existingPatient();
  const form = { ...ana, phone: 'nurse', village: 'Kila' };
  await world.fail({ mode: 'down' });
  await page.apiClient.put(`/patients/${id}`, form);
  page.signIn(await world.signIn('doctor'));
  await page.apiClient.patch(`/patients/${id}`, { phone: 'doctor' });
  await world.failOnly({ mode: 'status', status: 422, body: { message: 'No' }, times: 1 });
  await sync();
  page.signIn(nurse);
  await sync();
  expect(own()).toEqual([]);
  expect(await world.records('ehr', 'patients')).toMatchObject([form]);
});

test('an earlier change does not come back over one that a third person has saved since', async () => {
  const id = await existingPatient();
  const patch = (phone: string) => page.apiClient.patch(`/patients/${id}`, { phone });
  await world.fail({ mode: 'down' });
  await patch('nurse');
  page.signIn(await world.signIn('doctor'));
  await patch('doctor');
  await world.heal();
  page.signIn(await world.signIn('frontdesk'));
  await patch('front desk');
  page.signIn(await world.signIn('doctor'));
  await page.readRefusedWrites();
  await page.dismissRefusedWrites(own().map(each => each.id));
  await sync();
  page.signIn(nurse);
  await sync();
  expect(await world.records('ehr', 'patients')).toMatchObject([{ phone: 'front desk' }]);
});

test('allergies that two people have added without knowing of each other are both kept', async () => {
  const facilityId = nurse.facilityId;
  const [patient] = await world.put('ehr', 'patients', [
    { ...ana, facilityId, allergies: ['Latex', 'Dust'] },
  ]);
  const address = `/patients/${patient!._id}`;
  const known = ['Latex', 'Dust'];
  await world.fail({ mode: 'down' });
  const list = ['Latex', 'Penicillin'];
  await page.apiClient.patch(address, { allergies: list, phone: '1' }, { lists: { allergies: known } });
  await world.heal();
  await world.put('ehr', 'patients', [{ ...patient, allergies: [...known, 'Peanut'] }]);
  const { data: shown } = await page.apiClient.get<{ data: Held }>(address);
  expect(shown).toMatchObject({ allergies: ['Latex', 'Peanut', 'Penicillin'] });
  // The first attempt takes effect unheard: the second must not undo or double anything.
  await world.fail({ mode: 'cut', method: 'PATCH', times: 1 });
  await sync();
  device.pass(60_000);
  await sync();
  expect(await page.db.syncQueue.count()).toBe(0);
  const [now] = await world.records<Held>('ehr', 'patients');
  expect(now).toMatchObject({ phone: '1', allergies: ['Latex', 'Peanut', 'Penicillin'] });
});

test('a whole list is not replaced unseen when the line comes back just as it is saved', async () => {
  const facilityId = nurse.facilityId;
  const [patient] = await world.put('ehr', 'patients', [{ ...ana, facilityId, allergies: ['Latex'] }]);
  const { NetworkAvailabilityMonitor } = await page.in(() => import('./availability'));
  await world.fail({ mode: 'down' });
  await page.in(NetworkAvailabilityMonitor.forceCheck);
  await world.put('ehr', 'patients', [{ ...patient, allergies: ['Latex', 'Peanut'] }]);
  await world.heal();
  const allergies = ['Latex', 'Penicillin'];
  const lists = { allergies: ['Latex'] };
  await page.apiClient.patch(`/patients/${patient!._id}`, { allergies }, { lists });
  await sync();
  expect(await world.records('ehr', 'patients')).toMatchObject([
    { allergies: ['Latex', 'Peanut', 'Penicillin'] },
  ]);
});

test.each([
  ['the server answers', 0],
  ['its record cannot be read just then', 1],
])('a list from an old copy takes nothing out that a colleague has entered, where %s', async (_, times) => {
  const { facilityId } = nurse;
  const [patient] = await world.put('ehr', 'patients', [
    { ...ana, facilityId, allergies: ['Latex', 'Peanut'] },
  ]);
  const found = { patientId: patient!._id, allergen: 'Penicillin', status: 'active', facilityId };
  await world.put('ehr', 'allergies', [found]);
  const address = `/patients/${patient!._id}`;
  if (times) await world.fail({ mode: 'down', method: 'GET', path: address, times });
  const allergies = ['Latex', 'Egg'];
  await page.apiClient.patch(address, { allergies }, { lists: { allergies: ['Latex'] } });
  await sync();
  expect(await world.records('ehr', 'patients')).toMatchObject([
    { allergies: ['Latex', 'Peanut', 'Penicillin', 'Egg'] },
  ]);
  expect(await world.records('ehr', 'allergies')).toContainEqual(expect.objectContaining(found));
});

test('a record that is corrected in a list is not there twice, however its server keeps it', async () => {
  const { facilityId } = nurse;
  const kept = { fullName: 'Mere Vuli', phone: '70001', relation: 'mother' };
  const [patient] = await world.put('ehr', 'patients', [{ ...ana, facilityId, nextOfKin: [kept] }]);
  const [shown, corrected] = ['70001', '70002'].map(phone => ({ name: 'Mere Vuli', phone }));
  const lists = { nextOfKin: [shown] };
  await page.apiClient.patch(`/patients/${patient!._id}`, { nextOfKin: [corrected] }, { lists });
  expect(await world.records('ehr', 'patients')).toMatchObject([{ nextOfKin: [corrected] }]);
});

test('a removal whose answer was lost is recognised, and what comes after it goes on', async () => {
  const id = await existingPatient();
  const [entry] = await world.put('ehr', 'treatment-log', [{ patientId: id, officerId: nurse.user.id }]);
  await world.fail({ mode: 'cut', method: 'DELETE', times: 1 });
  await page.apiClient.delete(`/patients/${id}/treatment-log/${entry!._id}`);
  await page.apiClient.post(`/patients/${id}/notes`, { note: 'after it' });
  await sync();
  expect(await notes()).toEqual(['after it']);
  expect(await page.db.syncQueue.count()).toBe(0);
});

test.each(['doctor', 'nurse'])(
  'an order to the laboratory is not refused by the end of its author’s session, though the %s signs in then',
  async role => {
    const { lisClient, setLisTokenProvider } = await page.in(() => import('#core/lab/lisClient'));
    setLisTokenProvider(page.getAuthToken);
    const next = await world.signIn(role);
    await world.fail({ mode: 'down' });
    await lisClient.post('/laboratory/requests', { patientName: 'Ana Kila', tests: ['FBC'] });
    await world.failOnly({
      server: 'lis',
      mode: 'status',
      status: 401,
      body: { message: 'Unauthorized' },
      times: 1,
    });
    await world.fail({ server: 'lis', method: 'POST', mode: 'nonsense', body: { data: { _id: 'taken' } } });
    const { fetch } = globalThis;
    globalThis.fetch = async (...call) => {
      const answer = await fetch(...call);
      if (answer.status === 401) page.signIn(next);
      return answer;
    };
    await sync();
    globalThis.fetch = fetch;
    expect(await page.db.syncQueue.filter(page.isRefused).count()).toBe(0);
    page.signIn(nurse);
    // A pass that met a change of person is followed by another.
    await vi.waitFor(async () => {
      await sync();
      expect(await page.db.syncQueue.count()).toBe(0);
    });
  },
);

test.each([
  ['Such a clinic exists already', true],
  ['This clinic does not exist any more', false],
  ['CLINIC_NO_LONGER_EXISTS', false],
  ['The number is registered already', true],
])('"%s" is read as it is meant', async (message, alreadyOnServer) => {
  await world.fail({ mode: 'down' });
  await page.apiClient.post('/appointments', { at: 'noon' });
  await world.failOnly({ mode: 'status', status: 409, body: { message }, times: 1 });
  await sync();
  expect(own().map(write => write.alreadyOnServer ?? false)).toEqual([alreadyOnServer]);
});
