import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { type Held, openWorld, type TestWorld } from '#servers/kit/testWorld';

let world: TestWorld;
let doctor: Awaited<ReturnType<TestWorld['signIn']>>;
let patientId: string;

beforeAll(async () => {
  world = await openWorld({ sample: false });
  doctor = await world.signIn('doctor');
});
afterAll(() => world.close());
beforeEach(async () => {
  patientId = crypto.randomUUID();
  await world.put('ehr', 'patients', [
    { _id: patientId, fullName: 'Ada Low', facilityId: doctor.facilityId, allergies: [] },
  ]);
});

async function ask(method: string, path: string, body: object = {}, { token } = doctor) {
  const response = await fetch(world.settings.apiBaseUrl + path, {
    method,
    headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
    body: JSON.stringify(body),
  });
  return { status: response.status, data: (await response.json()).data as Held };
}

const inDays = (days: number) => new Date(Date.now() + days * 86_400_000).toISOString();
/** Appointments of the patient, with the doctor unless they say otherwise. */
const book = (rows: Readonly<Record<string, object>>) =>
  world.put(
    'ehr',
    'appointments',
    Object.entries(rows).map(([name, more]) => ({
      _id: `${name} ${patientId}`,
      patientId,
      providerId: doctor.user.id,
      facilityId: doctor.facilityId,
      scheduledDate: inDays(0),
      ...more,
    })),
  );
const statuses = async () =>
  Object.fromEntries(
    (await world.records('ehr', 'appointments'))
      .filter(row => row.patientId === patientId)
      .map(({ _id, status }) => [_id.split(' ')[0], status]),
  );
const visit = (name?: string, more = {}) =>
  ask('POST', '/outpatient/visits/create-visit/new', {
    patientId,
    diagnoses: [{ diagnosisText: 'Scabies' }],
    ...(name && { appointmentId: `${name} ${patientId}` }),
    ...more,
  });

const WAITING = { status: 'checked_in' };
test.each([
  ['the one that it names', { first: WAITING, named: WAITING }, ['checked_in', 'completed']],
  [
    'a colleague’s, if it names that',
    { first: WAITING, named: { ...WAITING, providerId: 'x' } },
    ['checked_in', 'completed'],
  ],
  [
    'none, where that was cancelled meanwhile',
    { first: WAITING, named: { status: 'cancelled' } },
    ['checked_in', 'cancelled'],
  ],
  [
    'none, where the desk gave it another day meanwhile',
    { first: WAITING, named: { status: 'scheduled', scheduledDate: inDays(2) } },
    ['checked_in', 'scheduled'],
  ],
  [
    'that of whom the desk has missed',
    { first: WAITING, named: { status: 'no_show' } },
    ['checked_in', 'completed'],
  ],
])('a visit that ends, also twice, ends %s', async (_, rows, expected) => {
  await book(rows);
  expect((await visit('named')).status).toBe(201);
  await visit('named');
  expect(Object.values(await statuses())).toEqual(expected);
});

test('a visit that is kept open keeps its appointment, which ends with it', async () => {
  await book({ first: WAITING, named: WAITING });
  const { data } = await visit('named', { keepOpen: true });
  expect(await statuses()).toEqual({ first: 'checked_in', named: 'checked_in' });
  await ask('POST', `/outpatient/visits/${data._id}/end`);
  expect(await statuses()).toEqual({ first: 'checked_in', named: 'completed' });
});

test('a visit that names none ends the one that runs, and of nobody only one of the doctor’s department', async () => {
  const me = (await world.records('ehr', 'staff')).find(each => each.userId === doctor.user.id)!;
  await world.put('ehr', 'staff', [{ _id: me._id, departmentId: 'medicine' }]);
  await book({ waits: WAITING, runs: { status: 'in_progress' } });
  await visit();
  expect(await statuses()).toEqual({ waits: 'checked_in', runs: 'completed' });
  await visit();
  const ofNobody = { ...WAITING, providerId: undefined };
  await book({ elsewhere: { ...ofNobody, departmentId: 'physiotherapy' } });
  await visit();
  expect(await statuses()).toMatchObject({ waits: 'completed', elsewhere: 'checked_in' });
  await book({ elsewhere: { ...ofNobody, departmentId: 'medicine' } });
  await visit();
  expect(await statuses()).toMatchObject({ elsewhere: 'completed' });
});

test('who referred a patient whom the desk had missed reads that a doctor has seen them; a late "Start" is done already', async () => {
  const referralId = crypto.randomUUID();
  const { facilityId } = doctor;
  await world.put('ehr', 'referrals', [
    { _id: referralId, patientId, referredToFacility: facilityId, status: 'no_show' },
  ]);
  await book({ missed: { status: 'no_show', referralId } });
  await visit('missed');
  const events = (await world.records('ehr', 'referral-events')).filter(
    each => each.referralId === referralId,
  );
  expect(events).toMatchObject([
    { action: 'arrive', toStatus: 'arrived', metadata: { source: 'doctor_visit' } },
  ]);
  const late = await ask('PATCH', `/appointments/missed ${patientId}/start`);
  expect(late).toMatchObject({ status: 200, data: { status: 'completed' } });
});

test('whoever goes on to the emergency department waits no more for their appointment, though a colleague has taken it over', async () => {
  await book({ came: { status: 'scheduled' }, next: { status: 'scheduled' } });
  await ask('PATCH', `/appointments/came ${patientId}/check-in`);
  await book({ came: { providerId: 'colleague' } });
  const visits = await world.records('ehr', 'encounters');
  const outpatientVisitId = visits.find(each => each.patientId === patientId)!._id;
  const nurse = await world.signIn('headnurse');
  await ask('POST', '/emergency/transfer-from-outpatient', { outpatientVisitId }, nurse);
  expect(await statuses()).toEqual({ came: 'completed', next: 'scheduled' });
});
