import { beforeEach, expect, test } from 'vitest';
import type { Fields } from '#servers/kit/table';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';
import { shiftAround } from '#servers/shared/doseTimes';

let world: TestWorld;
let nurseId: string;
let ask: (path: string, body?: object) => Promise<{ status: number; code?: string; data: unknown }>;

const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString();
const patient = { _id: 'mary', fullName: 'Mary Kila' };
const order = { _id: 'o1', kind: 'medication', medicationName: 'furosemide', patientId: 'mary' };

const give = (minutes: number, more: object = {}) =>
  ask('/medications/orders/o1/administer', { status: 'given', actualTime: minutesAgo(minutes), ...more });
const inShift = async () => {
  const { data } = await ask('/medications/patients/mary/mar');
  const { medications } = data as { medications: { doseSlots: { status: string }[] }[] };
  return medications.flatMap(each => each.doseSlots.filter(({ status }) => status === 'administered'));
};

beforeEach(async () => {
  world = await openWorld();
  const { token, facilityId, user } = await world.signIn('nurse');
  nurseId = String(user.id);
  const put = (fields: object) =>
    world.put('ehr', 'orders', [{ ...order, facilityId, status: 'dispensed', isDispensed: true, ...fields }]);
  await world.put('ehr', 'patients', [{ ...patient, facilityId }]);
  await put({});
  ask = async (path, body) => {
    const response = await fetch(`${world.settings.apiBaseUrl}${path}`, {
      method: body ? 'POST' : 'GET',
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body: body && JSON.stringify(body),
    });
    return { ...((await response.json()) as { data: unknown }), status: response.status };
  };
});

test('a stopped medicine is not given, and what a patient has had of it is recorded and told', async () => {
  const { user } = await world.signIn('doctor');
  const stopped = { status: 'discontinued', discontinuedAt: minutesAgo(10), doctorId: user.id };
  const [row] = await world.records('ehr', 'orders');
  await world.put('ehr', 'orders', [{ ...row, ...stopped }]);
  const told = async () => (await world.records('ehr', 'notifications')).map(each => each.recipientUserId);

  expect(await give(0)).toMatchObject({ status: 409, code: 'ORDER_ENDED' });
  expect((await give(20)).status).toBe(201);
  expect(await told()).toEqual([]);
  // While the device was away: nobody could ask its nurse, who hears of it too.
  expect((await give(5)).status).toBe(201);
  expect(await told()).toEqual([user.id, nurseId]);
  // By a nurse who learns of the stop too late.
  expect((await give(0, { notes: 'Given already: the form was open' })).status).toBe(201);
  expect(await told()).toEqual([user.id, nurseId, user.id]);
});

test('a dose too soon is taken from whoever has confirmed it', async () => {
  const [row] = await world.records('ehr', 'orders');
  await world.put('ehr', 'orders', [{ ...row, frequency: 'prn', minIntervalMinutes: 240 }]);
  expect((await give(60)).status).toBe(201);
  expect(await give(0)).toMatchObject({ status: 422, code: 'DOSE_TOO_EARLY' });
  expect((await give(0, { timeConfirmed: true })).status).toBe(201);
});

test('what two orders make too much of in a day is asked about once, and the doctor hears of it', async () => {
  const { user } = await world.signIn('doctor');
  const [row] = await world.records('ehr', 'orders');
  const paracetamol = {
    ...row,
    medicationName: 'paracetamol',
    dosage: '1 g',
    route: 'oral',
    doctorId: user.id,
  };
  await world.put('ehr', 'orders', [
    { ...paracetamol, frequency: 'every_6_hours' },
    { ...paracetamol, _id: 'o2', frequency: 'prn' },
  ]);
  const giveOther = (minutes: number, notes = '') =>
    ask('/medications/orders/o2/administer', { status: 'given', actualTime: minutesAgo(minutes), notes });
  const agreed = (grams: number) => `Agreed to ${grams}000 mg of paracetamol in 24 hours`;
  for (const hours of [18, 12, 6]) expect((await give(hours * 60)).status).toBe(201);
  expect((await giveOther(9 * 60)).status).toBe(201);
  expect(await world.records('ehr', 'notifications')).toEqual([]);
  // A late dose has its hour confirmed, and no amount.
  expect(await give(0, { timeConfirmed: true })).toMatchObject({ status: 422, code: 'DAY_LIMIT' });
  expect((await give(0, { notes: agreed(5) })).status).toBe(201);
  expect(await world.records('ehr', 'notifications')).toMatchObject([
    { recipientUserId: user.id, title: 'More than usual in a day' },
  ]);
  const { data } = await ask('/medications/patients/mary/mar');
  const { medications } = data as { medications: { dosesOfDay: { agreed?: object }[] }[] };
  expect(medications.flatMap(each => each.dosesOfDay.flatMap(({ agreed }) => agreed ?? []))).toEqual([
    { substance: 'paracetamol', total: 5_000_000 },
  ]);
  // The nurse is asked about still more, the doctor knows.
  expect(await giveOther(0, agreed(5))).toMatchObject({ status: 422 });
  expect((await giveOther(0, agreed(6))).status).toBe(201);
  expect(await world.records('ehr', 'notifications')).toHaveLength(1);
});

test.each([
  ['paracetamol', '1 g', 'oral', 'every_6_hours', [18, 12, 6]],
  // Its limits depend on the route.
  ['metronidazole', '500 mg', 'intravenous', 'every_8_hours', [16, 8]],
])(
  '%s that was given in theatre counts towards the total of a day',
  async (drug, dosage, route, frequency, before) => {
    const [row] = await world.records('ehr', 'orders');
    const facilityId = row?.facilityId;
    await world.put('ehr', 'orders', [{ ...row, medicationName: drug, dosage, route, frequency }]);
    const ended = { status: 'completed', actualStartTime: minutesAgo(300), actualEndTime: minutesAgo(240) };
    await world.put('ehr', 'theatre-bookings', [{ _id: 'b1', patientId: 'mary', facilityId, ...ended }]);
    const agents = [{ drug, dose: dosage, route: 'IV', time: '' }];
    await world.put('ehr', 'theatre-anaesthesia', [{ _id: 'a1', bookingId: 'b1', facilityId, agents }]);
    for (const hours of before) expect((await give(hours * 60)).status).toBe(201);
    expect(await give(0)).toMatchObject({ status: 422, code: 'DAY_LIMIT' });
  },
);

test('an interaction is asked about at a dose until a prescriber has said why both are given', async () => {
  const [row] = await world.records('ehr', 'orders');
  const [earlier, later] = ['2026-01-01T08:00:00Z', '2026-01-02T08:00:00Z'];
  const other = { ...row, _id: 'o2', medicationName: 'metronidazole', createdAt: later };
  await world.put('ehr', 'orders', [{ ...row, medicationName: 'warfarin', createdAt: earlier }, other]);
  expect(await give(0)).toMatchObject({ status: 422, code: 'INTERACTION_WARNING' });
  const answered = { ...other, interactionOverrideReason: 'INR is watched' };
  for (const createdAt of [later, earlier]) {
    await world.put('ehr', 'orders', [{ ...answered, createdAt }]);
    expect((await give(0)).status, `ordered ${createdAt}`).toBe(201);
  }
});

test('a nurse who has answered an interaction answers for both medicines, until one has another dose', async () => {
  const { user } = await world.signIn('doctor');
  const [row] = await world.records('ehr', 'orders');
  const warfarin = { ...row, medicationName: 'warfarin', dosage: '3 mg', doctorId: user.id };
  const other = { ...row, _id: 'o2', medicationName: 'metronidazole', doseTimes: [minutesAgo(0)] };
  await world.put('ehr', 'orders', [warfarin, other]);
  expect((await give(0, { interactionOverrideReason: 'Agreed with Dr Ravu' })).status).toBe(201);
  expect(await world.records('ehr', 'notifications')).toMatchObject([
    { recipientUserId: user.id, message: expect.stringMatching(/strengthens warfarin.*Agreed with Dr Ravu/) },
  ]);
  expect((await give(0)).status).toBe(201);
  const { data } = await ask('/medications/patients/mary/mar');
  const { medications } = data as { medications: { medicationOrderId: string }[] };
  expect(medications.find(each => each.medicationOrderId === 'o2')).toMatchObject({
    interactions: [{ answer: { reason: 'Agreed with Dr Ravu', byName: expect.any(String) } }],
  });
  await world.put('ehr', 'orders', [{ ...warfarin, dosage: '5 mg' }]);
  expect(await give(0)).toMatchObject({ status: 422, code: 'INTERACTION_WARNING' });
});

test('a pressure that is too low for a dose, and no alarm yet, is told with the doses', async () => {
  const [row] = await world.records('ehr', 'orders');
  const told = async (value: string) => {
    const [systolic, diastolic] = value.split('/').map(Number);
    const reading = { patientId: 'mary', facilityId: row?.facilityId, kind: 'blood-pressure', value };
    await world.put('ehr', 'patient-vitals', [
      { ...reading, _id: 'bp', systolic, diastolic, recordedAt: minutesAgo(5) },
    ]);
    return ((await ask('/medications/patients/mary/mar')).data as { lowPressure: string }).lowPressure;
  };
  expect([await told('84/50'), await told('110/50'), await told('74/40')]).toEqual([
    'Blood pressure 84/50 mmHg',
    '',
    '',
  ]);
});

test('a single dose that was held is not due again in the next shift, which reads that it was', async () => {
  const [row] = await world.records('ehr', 'orders');
  await world.put('ehr', 'orders', [{ ...row, frequency: 'stat', createdAt: minutesAgo(600) }]);
  const held = { status: 'held', actualTime: minutesAgo(590), reasonCode: 'safety_warning' };
  expect((await ask('/medications/orders/o1/administer', held)).status).toBe(201);
  const { data } = await ask('/medications/patients/mary/mar');
  expect(data).toMatchObject({ medications: [{ doseSlots: [{ slotId: 'o1.once', status: 'held' }] }] });
});

test('a dose that two nurses gave names both, for everybody, and the doctor hears of it', async () => {
  const { user } = await world.signIn('doctor');
  const [row] = await world.records('ehr', 'orders');
  await world.put('ehr', 'orders', [{ ...row, doctorId: user.id, doseTimes: [minutesAgo(0)] }]);
  // Minutes ago may have been in the shift before.
  expect((await give(0, { slotId: 'o1.1' })).status).toBe(201);
  // A stale form can still hold it back, a device that was away can't.
  const now = await give(0, { slotId: 'o1.1' });
  expect(now).toMatchObject({ status: 409, code: 'DOSE_ALREADY_RECORDED' });
  expect((await inShift())[0]).not.toHaveProperty('secondEntry');
  expect((await give(20, { slotId: 'o1.1' })).status).toBe(201);
  expect(await inShift()).toMatchObject([{ secondEntry: { byName: expect.any(String) } }]);
  expect(await world.records('ehr', 'notifications')).toMatchObject([
    { recipientUserId: user.id, title: 'Given twice?' },
    { recipientUserId: nurseId, title: 'Given twice?' },
  ]);
});

test('what a patient has had is recorded whatever speaks against it, and the doctor and its nurse hear of it', async () => {
  const { user, facilityId } = await world.signIn('doctor');
  const [row] = await world.records('ehr', 'orders');
  const asNeeded = { frequency: 'prn', minIntervalMinutes: 240, medicationName: 'amoxicillin' };
  await world.put('ehr', 'orders', [{ ...row, ...asNeeded, doctorId: user.id }]);
  await world.put('ehr', 'patients', [{ ...patient, facilityId, allergies: ['Penicillin'] }]);
  expect(await give(0)).toMatchObject({ status: 422, code: 'ALLERGY_WARNING' });
  expect((await give(60)).status).toBe(201);
  expect((await give(30, { allergyOverrideReason: 'tolerated before' })).status).toBe(201);
  const told = await world.records('ehr', 'notifications');
  for (const id of [user.id, nurseId])
    expect(told.filter(each => each.recipientUserId === id).map(({ title }) => title)).toEqual([
      'Given against an allergy',
      'Given too soon',
    ]);
});

test('why a nurse gave a medicine against an allergy is read by its doctor once, and stays with the dose', async () => {
  const { user, facilityId } = await world.signIn('doctor');
  const [row] = await world.records('ehr', 'orders');
  await world.put('ehr', 'orders', [{ ...row, medicationName: 'amoxicillin', doctorId: user.id }]);
  await world.put('ehr', 'patients', [{ ...patient, facilityId, allergies: ['Penicillin'] }]);
  const answered = { allergyOverrideReason: 'Had it at home' };
  expect((await give(0, answered)).status).toBe(201);
  expect((await give(0, { ...answered, timeConfirmed: true })).status).toBe(201);
  expect(await world.records('ehr', 'notifications')).toMatchObject([
    { title: 'Given against an allergy', message: expect.stringMatching(/Had it at home$/) },
  ]);
  expect((await inShift())[0]).toMatchObject(answered);
});

test('an allergy in a restricted form is named to whoever wrote it there, and to nobody who hears of the dose', async () => {
  const { user, facilityId } = await world.signIn('doctor');
  const [row] = await world.records('ehr', 'orders');
  await world.put('ehr', 'orders', [{ ...row, medicationName: 'co-trimoxazole', doctorId: user.id }]);
  const fields = [{ code: 'allergies', label: 'Allergies', type: 'textarea', section: 'history' }];
  const form = { formCode: 'CF_CLINIC', restrictedToDepartment: 'clinic', placements: [] };
  const sections = [{ key: 'history', title: 'History' }];
  await world.put('ehr', 'custom-forms', [
    { _id: 'form', ...form, versions: [{ version: 1, sections, fields }] },
  ]);
  const written = { submittedAt: minutesAgo(90), submittedById: nurseId, data: { allergies: 'Septrin' } };
  await world.put('ehr', 'custom-form-entries', [
    { _id: 'e', formCode: form.formCode, version: 1, patientId: 'mary', facilityId, ...written },
  ]);
  expect(await give(0)).toMatchObject({ status: 422, message: expect.stringContaining('Septrin') });
  expect((await give(0, { allergyOverrideReason: 'Had it at home' })).status).toBe(201);
  const [told] = await world.records('ehr', 'notifications');
  expect(told).toMatchObject({ recipientUserId: user.id, title: 'Given against an allergy' });
  expect(JSON.stringify([told, await world.records('ehr', 'orders')])).not.toContain('Septrin');
  expect(JSON.stringify(await world.records('ehr', 'medication-administrations'))).not.toContain('Septrin');
});

test('against an allergy its prescriber and whoever gives the first dose answer, until another one speaks against it', async () => {
  const [row] = await world.records('ehr', 'orders');
  const known = { patientId: 'mary', status: 'active', createdAt: minutesAgo(90), updatedAt: minutesAgo(90) };
  await world.put('ehr', 'allergies', [{ ...known, _id: 'a1', allergen: 'Penicillin', reaction: 'rash' }]);
  const answered = { allergyOverrideReason: 'Took it last month', doctorName: 'Paul Ravu' };
  const order = { ...row, ...answered, medicationName: 'amoxicillin', createdAt: minutesAgo(60) };
  await world.put('ehr', 'orders', [order]);
  const since = { createdAt: minutesAgo(30), updatedAt: minutesAgo(30) };
  await world.put('ehr', 'allergies', [{ ...known, ...since, _id: 'a2', allergen: 'Latex' }]);
  expect(await give(0)).toMatchObject({ status: 422, code: 'ALLERGY_WARNING' });
  expect((await give(0, { allergyOverrideReason: 'She had it at home' })).status).toBe(201);
  expect((await give(0)).status).toBe(201);
  const { data } = await ask('/medications/patients/mary/mar');
  expect(data).toMatchObject({
    medications: [{ allergyAnswer: { reason: 'Took it last month', byName: 'Paul Ravu' } }],
  });
  await world.put('ehr', 'allergies', [{ ...known, ...since, _id: 'a1', reaction: 'anaphylaxis' }]);
  expect(await give(0)).toMatchObject({ status: 422, code: 'ALLERGY_WARNING' });
});

test('a medicine of a former stay is not due before a doctor has confirmed it', async () => {
  const [row] = await world.records('ehr', 'orders');
  await world.put('ehr', 'orders', [{ ...row, status: 'paused', doseTimes: [minutesAgo(0)] }]);
  const { data } = await ask('/medications/patients/mary/mar');
  expect(data).toMatchObject({ medications: [] });
  expect(await give(0)).toMatchObject({ status: 409, code: 'ORDER_ENDED' });
});

test('a recorded dose stays in sight when its order gets other times', async () => {
  const [row] = await world.records('ehr', 'orders');
  await world.put('ehr', 'orders', [{ ...row, doseTimes: [minutesAgo(0)] }]);
  await give(0, { slotId: 'o1.1' });
  expect(await inShift()).toHaveLength(1);
  await world.put('ehr', 'orders', [{ ...row, status: 'discontinued', doseTimes: [] }]);
  expect(await inShift()).toHaveLength(1);
});

test('a dose that nobody has recorded stays open in later shifts, until the next one of its order has come', async () => {
  const [row] = await world.records('ehr', 'orders');
  const left = new Date(shiftAround(Date.now()).from - 10 * 3_600_000).toISOString();
  const open = async (...doseTimes: string[]) => {
    await world.put('ehr', 'orders', [{ ...row, doseTimes }]);
    const { data } = await ask('/medications/patients/mary/mar');
    const { medications } = data as { medications: { doseSlots: { scheduledTime: string }[] }[] };
    return medications.flatMap(each => each.doseSlots.map(slot => slot.scheduledTime));
  };
  expect(await open(left)).toEqual([left]);
  const next = minutesAgo(1);
  expect(await open(left, next)).toEqual([next]);
  // Who was admitted since has had it at home.
  const stay = { _id: 's1', type: 'IPD', status: 'active', facilityId: row!.facilityId };
  await world.put('ehr', 'encounters', [{ ...stay, patientId: 'mary', startedAt: next }]);
  expect(await open(left)).toEqual([]);
  await world.put('ehr', 'encounters', [{ _id: 's1', status: 'completed' }]);
  expect(await open(left)).toEqual([left]);
  // The next one was given a little before its time.
  await give(1, { slotId: 'o1.1' });
  expect(await open(left)).not.toContain(left);
});

test('a weekly dose that nobody has recorded is still open days later, until somebody says what became of it', async () => {
  const [row] = await world.records('ehr', 'orders');
  const day = new Date(Date.now() - 3 * 86_400_000).toLocaleDateString('en', { weekday: 'long' });
  const slots = async () => {
    const { data } = await ask('/medications/patients/mary/mar');
    const { medications } = data as { medications: { doseSlots: { slotId: string; status: string }[] }[] };
    return medications.flatMap(({ doseSlots }) => doseSlots);
  };
  const ordered = { createdAt: minutesAgo(30 * 24 * 60), frequency: `once a week, on ${day}` };
  await world.put('ehr', 'orders', [{ ...row, ...ordered }]);
  const [missed, ...more] = await slots();
  expect([missed?.status, more]).toEqual(['overdue', []]);
  expect((await give(0, { slotId: missed?.slotId })).status).toBe(201);
  expect(await slots()).toMatchObject([{ slotId: missed?.slotId, status: 'administered' }]);
});

test('a patch of every three days is due three days after the last one, and not before', async () => {
  const [row] = await world.records('ehr', 'orders');
  const patch = { medicationName: 'fentanyl', route: 'transdermal', frequency: 'every 72 hours' };
  await world.put('ehr', 'orders', [{ ...row, ...patch, createdAt: minutesAgo(30 * 24 * 60) }]);
  const slots = async () => {
    const { data } = await ask('/medications/patients/mary/mar');
    const { medications } = data as { medications: { isPlanned: boolean; doseSlots: Fields[] }[] };
    expect(medications).toMatchObject([{ isPlanned: false }]);
    return medications[0]!.doseSlots;
  };
  expect(await slots()).toEqual([]);
  expect((await give(5 * 24 * 60)).status).toBe(201);
  const [late, ...more] = await slots();
  expect([late?.status, more]).toEqual(['overdue', []]);
  expect((await give(30 * 60, { status: 'held', reasonCode: 'fasting' })).status).toBe(201);
  expect(await slots()).toMatchObject([{ status: 'overdue' }]);
  expect((await give(2 * 24 * 60)).status).toBe(201);
  expect(await slots()).toEqual([]);
  // Once it was given it is still read when it was due.
  expect((await give(0, { slotId: late?.slotId })).status).toBe(201);
  expect(await slots()).toMatchObject([{ status: 'administered', scheduledTime: late?.scheduledTime }]);
});

test('the first patch is due from the start of its order, but for whoever may have one on already', async () => {
  const [row] = await world.records('ehr', 'orders');
  const stay = { patientId: 'mary', facilityId: row!.facilityId, type: 'IPD', status: 'active' };
  await world.put('ehr', 'encounters', [{ ...stay, _id: 'stay', startedAt: minutesAgo(3 * 24 * 60) }]);
  const statesOf = async (more: object) => {
    const patch = { medicationName: 'fentanyl 25', route: 'transdermal', frequency: 'every 72 hours' };
    await world.put('ehr', 'orders', [{ ...row, ...patch, goesOnSince: null, startDate: null, ...more }]);
    const { data } = await ask('/medications/patients/mary/mar');
    const { medications } = data as { medications: { medicationOrderId: string; doseSlots: Fields[] }[] };
    const own = medications.find(each => each.medicationOrderId === 'o1');
    return own?.doseSlots.map(({ status }) => status);
  };
  const ordered = { createdAt: minutesAgo(2 * 24 * 60) };
  expect(await statesOf({ createdAt: minutesAgo(5) })).toEqual(['due']);
  expect(await statesOf(ordered)).toEqual(['overdue']);
  expect(await statesOf({ ...ordered, startDate: minutesAgo(-2 * 24 * 60) })).toEqual([]);
  expect(await statesOf({ createdAt: minutesAgo(30 * 24 * 60) })).toEqual([]);
  expect(await statesOf({ ...ordered, goesOnSince: minutesAgo(5) })).toEqual([]);
  const former = { ...row, _id: 'former', medicationName: 'Fentanyl 12', status: 'discontinued' };
  await world.put('ehr', 'orders', [former]);
  const given = { patientId: 'mary', medicationOrderId: 'former', status: 'given' };
  await world.put('ehr', 'medication-administrations', [
    { ...given, _id: 'g', actualTime: minutesAgo(3 * 24 * 60) },
  ]);
  expect(await statesOf(ordered)).toEqual([]);
});

test('a single dose stands in the round until it was given, and then its order is over', async () => {
  const [row] = await world.records('ehr', 'orders');
  const put = (more: object) => world.put('ehr', 'orders', [{ ...row, frequency: 'stat', ...more }]);
  const slots = async () => {
    const { data } = await ask('/medications/patients/mary/mar');
    return (
      data as { medications: { doseSlots: { slotId: string; status: string }[] }[] }
    ).medications.flatMap(({ doseSlots }) => doseSlots.map(({ status }) => status));
  };
  await put({ createdAt: minutesAgo(20 * 60) });
  expect(await slots()).toEqual(['overdue']);
  expect((await give(0)).status).toBe(201);
  expect(await slots()).toEqual(['administered']);
  // Also for a colleague whose list is older.
  expect(await give(0)).toMatchObject({ status: 409, code: 'DOSE_ALREADY_RECORDED' });
  const [order] = await world.records('ehr', 'orders');
  expect(order).toHaveProperty('administeredAt');
});

test('a medicine as needed without an interval is asked about, and given all the same', async () => {
  const [row] = await world.records('ehr', 'orders');
  const order = { ...row, frequency: 'prn', medicationName: 'codeine', route: 'oral' };
  await world.put('ehr', 'orders', [order]);
  expect((await give(2)).status).toBe(201);
  expect(await give(0)).toMatchObject({ status: 422, code: 'DOSE_TOO_EARLY' });
  expect((await give(0, { timeConfirmed: true })).status).toBe(201);
  await world.put('ehr', 'orders', [{ ...order, route: 'inhalation' }]);
  expect((await give(0)).status).toBe(201);
});

test('of two nurses who give the same weekly tablet one is stopped, or its doctor hears of it', async () => {
  const { user } = await world.signIn('doctor');
  const [row] = await world.records('ehr', 'orders');
  const weekly = { medicationName: 'methotrexate', frequency: 'weekly', doctorId: user.id };
  await world.put('ehr', 'orders', [{ ...row, ...weekly }]);
  // Both have agreed to "by the order: weekly" before either dose was on record.
  const agreed = { timeConfirmed: true };
  const pressed = { ...agreed, actualTime: minutesAgo(0) };
  expect((await give(2 * 24 * 60, agreed)).status).toBe(201);
  expect(await give(0, pressed)).toMatchObject({ status: 422, code: 'DOSE_TOO_EARLY' });
  expect(await world.records('ehr', 'notifications')).toEqual([]);
  expect((await give(0, { ...agreed, notes: 'Given already: without a connection' })).status).toBe(201);
  const message = expect.stringMatching(/given at \d\d:\d\d on \d+ \w+ and at /);
  const told = [user.id, nurseId].map(recipientUserId => ({
    recipientUserId,
    title: 'Given too soon',
    message,
  }));
  expect(await world.records('ehr', 'notifications')).toMatchObject(told);
  // Whoever has read when the last one was given may have a reason.
  expect((await give(0, agreed)).status).toBe(201);
  expect(await world.records('ehr', 'notifications')).toHaveLength(2);
});
