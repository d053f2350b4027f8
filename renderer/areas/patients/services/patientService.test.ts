/*
 * Runs the patient service against a test world that keeps the records it stores and the requests
 * it gets. Each test starts with two patients, Ada and Ben, calls the service as a screen would,
 * and then checks the answer, the stored records or the requests sent. Many tests cut the
 * connection with `world.fail` and some restore it with `world.heal`. The order matters there: a
 * list read before the cut leaves a copy on the device, and one never read has none.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { apiClient } from '#core/http/apiClient';
import { type Fields, listOf, recordOf } from '#core/kit/answers';
import type { TestWorld } from '#servers/kit/testWorld';
import { readWithOrigin } from '#ui/data/readWithOrigin';
import { startWork } from '#ui/testing/startWork';
import { latestBodyMetrics } from './latestWeight';
import { patientOf } from './patient';
import { PLATFORM_PATIENT_ID_PATTERN, patientService } from './patientService';

const ADA = '0b7cfa1e-0000-4000-8000-000000000001';
/**
 * Ben is mostly the counterpart: what is written for Ada must not show up in his lists.
 */
const BEN = '0b7cfa1e-0000-4000-8000-000000000002';

let world: TestWorld;
let facilityId: string;

beforeEach(async () => {
  // Later tests count visits and readings exactly, so records that they did not make themselves
  // would break them.
  ({ world, facilityId } = await startWork('doctor', { sample: false }));
  const here = { facilityId, currentFacilityIds: [facilityId], isActive: true };
  await world.put('ehr', 'patients', [
    { _id: ADA, firstName: 'Ada', lastName: 'Low', ...here },
    { _id: BEN, firstName: 'Ben', lastName: 'Orr', ...here },
  ]);
});

/**
 * The part may stand anywhere in the path, so '/patients' also matches
 * '/patients/find-duplicates'. Callers take the first hit, which holds while nothing earlier in
 * the test used the same method below that address.
 */
const asked = async (method: string, part: string) =>
  (await world.requests('ehr')).filter(each => each.method === method && each.path.includes(part));
const readings = () => world.records<Fields>('ehr', 'patient-vitals');
const visits = () => world.records<Fields>('ehr', 'encounters');
/**
 * For tests about failing readings: with an active visit in place, opening one is not part of what
 * they check. Await it before the first reading is written.
 */
const openVisit = (patientId = ADA) =>
  world.put('ehr', 'encounters', [{ _id: 'v1', patientId, status: 'active', type: 'OPD' }]);

describe('identifiers', () => {
  test('platform IDs are told from record identifiers', () => {
    const test = (text: string) => PLATFORM_PATIENT_ID_PATTERN.test(text);
    // Case does not matter, but something must follow the prefix: 'vel-1042' passes, while 'VEL'
    // and 'VEL ' do not.
    expect(['vel-1042', 'TEMP-8F', 'VEL', 'VEL ', ADA].map(test)).toEqual([true, true, false, false, false]);
    // Here `id` carries the platform ID, so the record identifier has to come from `patientId`.
    // Taking `id` would put VEL-7 where ADA belongs.
    const { _id, veltoId } = patientOf({ id: 'VEL-7', patientId: ADA, mrn: 'MRN7', veltoId: 'VEL-7' });
    expect([_id, veltoId]).toEqual([ADA, 'VEL-7']);
  });
});

describe('registration', () => {
  test('sends what a registration may say and nothing else', async () => {
    const patient = {
      firstName: 'Cleo',
      lastName: 'May',
      chronicConditions: 'Asthma',
      bornInFacility: false,
    };
    // `name`, `age` and `avatar` are what a list row adds for display. The filter goes by field
    // name and not by value, so `bornInFacility: false` is still sent.
    const row = { ...patient, name: 'Cleo May', age: '30', avatar: 'x' };
    const created = await patientService.create(row);
    expect((await asked('POST', '/patients'))[0]?.body).toEqual(patient);

    await patientService.update(created._id, { ...row, village: 'Hanuabada' });
    // Both fields count only at registration, so the update drops them although the row still
    // holds them. What remains is the first and last name, plus the new village.
    const { bornInFacility, chronicConditions, ...changes } = patient;
    expect((await asked('PATCH', '/patients'))[0]?.body).toEqual({ ...changes, village: 'Hanuabada' });
  });

  test('a patient registered offline has an empty record, not an unknown one', async () => {
    await world.fail({ mode: 'down' });
    const created = await patientService.create({ firstName: 'Cleo', lastName: 'May' });
    expect(created).toMatchObject({ _isLocal: true, firstName: 'Cleo' });
    const id = created._id;
    expect(listOf(await patientService.getAllergies(id))).toEqual([]);
    await patientService.createMedicalNote(id, { note: 'Came alone' });
    expect(listOf(await patientService.getPatientNotes(id))).toMatchObject([{ note: 'Came alone' }]);
    await patientService.recordVitals(id, { type: 'heartRate', value: 71 });
    expect(recordOf(await patientService.getVitalsHistory(id))).toMatchObject({ heartRate: [{ rate: 71 }] });
    // Ada is known to the server but was never read here. An empty list would claim that she has
    // no allergies, so the read must fail.
    await expect(patientService.getAllergies(ADA)).rejects.toThrow('no copy');

    // The server is back, but the registration was not sent yet.
    await world.heal();
    // No server ID exists for this patient yet, so the record comes from the device's own
    // collection. Asking the server would use an identifier that it does not know.
    expect(await patientService.getById(id)).toMatchObject({ firstName: 'Cleo' });
  });
});

test('what this device knows of somebody stays known beside what it lacks', async () => {
  // The methods are taken off the service and called bare, so neither may rely on `this`.
  const known = [patientService.getLatestVitals, patientService.getConditions];
  const read = () => Promise.all(known.map(get => readWithOrigin<unknown>(() => get(ADA))));
  // This read, made while the server answers, leaves the copies that the offline read below
  // depends on.
  await read();
  await world.fail({ mode: 'down' });
  // Started without waiting, so that it overlaps the reads that succeed: its failure must not
  // spill over into their origin.
  const lacking = readWithOrigin(() => patientService.getMedicalNotes(ADA));
  const [answers] = await Promise.all([read(), expect(lacking).rejects.toThrow('no copy')]);
  expect(answers.map(each => each.fromCache)).toEqual([true, true]);
});

test('what was only written here is no copy of the list, and one beside a real copy is', async () => {
  const notes = () => readWithOrigin(async () => listOf(await patientService.getPatientNotes(ADA)));
  await world.fail({ mode: 'down' });
  await patientService.createMedicalNote(ADA, { note: 'Feels better' });
  expect(await notes()).toMatchObject({ value: [{ note: 'Feels better' }], onlyOwn: true });
  await world.heal();
  // Only this read brings the server's list onto the device. Without it the last answer would
  // again be `onlyOwn`.
  await notes();
  await world.fail({ mode: 'down' });
  expect(await notes()).toMatchObject({ fromCache: true, onlyOwn: false });
});

test('a reading that waits here is known also where nothing else of the patient is', async () => {
  await world.fail({ mode: 'down' });
  // Nothing of Ada was read before, so 84 in the summary and '84/50' in the history can come only
  // from this waiting reading.
  await patientService.addBloodPressure(ADA, { systolic: 84, diastolic: 50 });
  const { value: summary } = await readWithOrigin(() => patientService.getLatestVitals(ADA));
  expect(summary).toMatchObject({ clinicalSummary: { latestVitals: { systolicBP: 84 } } });
  const { value: history, fromCache } = await readWithOrigin(() => patientService.getVitalsHistory(ADA));
  expect(history).toMatchObject({ bloodPressure: [{ value: '84/50' }] });
  expect(fromCache).toBe(true);
  // Ben has neither a copy nor a waiting reading, so his history fails instead of looking empty.
  await expect(readWithOrigin(() => patientService.getVitalsHistory(BEN))).rejects.toMatchObject({
    isOffline: true,
  });
});

describe('one vital sign', () => {
  test('opens a visit when there is none, once for readings that are saved together', async () => {
    // All three start before any visit exists. They have to share one opening, or each could open
    // a visit of its own.
    await Promise.all([
      patientService.recordVitals(ADA, { type: 'heartRate', value: '72', encounterType: 'outpatient' }),
      patientService.recordVitals(ADA, { type: 'temperature', value: 37.2, unit: '°C' }),
      patientService.recordVitals(ADA, { type: 'pain', value: 3 }),
    ]);
    expect(await visits()).toHaveLength(1);
    const stored = await readings();
    expect(stored.map(each => each.kind).sort()).toEqual(['heart-rate', 'pain-score', 'temperature']);
    // Input is brought into stored form: '°C' becomes 'C', and the text '72' becomes the number
    // 72.
    expect(stored.find(each => each.kind === 'temperature')).toMatchObject({ temperature: 37.2, unit: 'C' });
    expect(stored.find(each => each.kind === 'heart-rate')).toMatchObject({
      rate: 72,
      encounterType: 'outpatient',
    });
  });

  test('the visit carries the reading that it was opened for', async () => {
    await patientService.recordVitals(ADA, { type: 'heartRate', value: 72 });
    expect(await visits()).toMatchObject([{ vitals: { heartRate: 72 } }]);
    await patientService.recordVitals(BEN, { type: 'pain', value: 2 });
    // A pain score is not among the vitals that the visit takes over, so the visit opened for it
    // carries an empty set.
    expect((await visits())[1]?.vitals).toEqual({});
  });

  test('other failures reach the caller, and open no visit', async () => {
    await world.fail({ mode: 'status', status: 500, path: '/patient-vitals' });
    await expect(patientService.recordVitals(ADA, { type: 'spo2', value: 97 })).rejects.toMatchObject({
      status: 500,
    });
    // Only a missing visit may lead to opening one; a 500 must not leave a stray visit behind.
    expect(await visits()).toEqual([]);
    // The cast gets past the type check, so that the check at run time is what answers.
    await expect(patientService.recordVitals(ADA, { type: 'mood' as 'bp', value: 1 })).rejects.toThrow(
      'Unknown vital type: mood',
    );
  });
});

describe('several vital signs at once', () => {
  // Six fields give three readings: the two pressures become one, the blank `spo2` is skipped, and
  // `weight` is not stored among these vitals, yet does not count as unsaved.
  const value = {
    systolicBP: '120',
    diastolicBP: 80,
    heartRate: 70,
    temperature: 98.6,
    weight: 70,
    spo2: '',
  };

  test('are sent one by one, after the missing visit was opened', async () => {
    const saved = await patientService.recordVitals(ADA, { type: 'multiVitals', value });
    expect(saved).toMatchObject({ success: true, notSaved: [] });
    expect((await readings()).map(each => each.kind).sort()).toEqual([
      'blood-pressure',
      'heart-rate',
      'temperature',
    ]);
    expect(await visits()).toMatchObject([{ vitals: { systolicBP: 120, heartRate: 70, temperature: 98.6 } }]);
  });

  test('what was not saved is named', async () => {
    await openVisit();
    await world.fail({ mode: 'status', status: 500, path: '/heart-rate' });
    const saved = await patientService.recordVitals(ADA, { type: 'multiVitals', value });
    expect(saved).toMatchObject({ success: false, notSaved: ['Heart rate'] });
    // Blood pressure and temperature stay stored: one failure among the three does not undo the
    // others.
    expect(await readings()).toHaveLength(2);
  });
});

describe('weight and height', () => {
  test('need one of them, and name the half that failed', async () => {
    await openVisit();
    await expect(patientService.recordBodyMetrics(ADA, { weight: '' })).rejects.toThrow(
      'Provide a weight and/or height value.',
    );
    await world.fail({ mode: 'status', status: 500, path: '/height' });
    expect(await patientService.recordBodyMetrics(ADA, { weight: 70, height: 170 })).toMatchObject({
      success: false,
      notSaved: ['Height'],
    });
    // With height alone nothing at all was saved, so the call rejects with the server's status
    // instead of naming a failed half.
    await expect(patientService.recordBodyMetrics(ADA, { height: 170 })).rejects.toMatchObject({
      status: 500,
    });
    await world.heal();
    // The 70 kg come from the half that was saved above. Height failed both times and is null, but
    // its unit is still given.
    expect(await latestBodyMetrics(ADA)).toMatchObject({
      weight: 70,
      weightUnit: 'kg',
      height: null,
      heightUnit: 'cm',
    });
  });
});

test('conditions change one by one, offline too', async () => {
  await patientService.createCondition(ADA, 'Asthma, unspecified', 'J45.9');
  await patientService.createCondition(ADA, 'Gout');
  // Removed ones stay in the list, marked: the patient's own record may still name them.
  const names = async (id = ADA) =>
    listOf(await patientService.getConditions(id))
      .filter(each => !each.deletedAt)
      .map(each => each.condition);
  expect((await names()).sort()).toEqual(['Asthma, unspecified', 'Gout']);
  expect(await names(BEN)).toEqual([]);

  await world.fail({ mode: 'down' });
  // Works offline because `names()` has already read Ada's list above.
  const [first] = listOf(await patientService.getConditions(ADA)).filter(each => each.condition === 'Gout');
  await patientService.deleteCondition(String(first!._id));
  await patientService.createCondition(ADA, 'Anaemia');
  expect((await names()).sort()).toEqual(['Anaemia', 'Asthma, unspecified']);
  // Ben's empty list was also read before the cut; Ada's waiting 'Anaemia' must not be merged into
  // it.
  expect(await names(BEN)).toEqual([]);
});

test('an illness named at the registration can be taken back, and the record follows', async () => {
  const { _id } = await patientService.create({
    firstName: 'Cleo',
    lastName: 'May',
    chronicConditions: 'Asthma / unspecified, Gout, None known',
    acuteConditions: 'Asthma / unspecified, Malaria',
  });
  // Whoever reads it must not take one illness for two.
  expect((await patientService.getById(_id)).acuteConditions).toBe('Asthma / unspecified, Malaria');
  // Commas separate illnesses, so a comma within a name is written as a slash: 'Asthma /
  // unspecified' is listed as 'Asthma, unspecified'. 'None known' makes no entry, and asthma,
  // named in both texts, appears once.
  const listed = listOf(await patientService.getConditions(_id));
  expect(listed.map(each => [each.condition, each.icdCode]).sort()).toEqual([
    ['Asthma, unspecified', 'J45.9'],
    ['Gout', undefined],
  ]);
  await patientService.deleteCondition(String(listed.find(each => each.condition !== 'Gout')?._id));
  await patientService.createCondition(_id, 'Anaemia');
  const { chronicConditions } = await patientService.getById(_id);
  // Split and sorted because the order within the text does not matter. Asthma has gone and
  // Anaemia has joined, so the text follows the list.
  expect(chronicConditions.split(', ').sort()).toEqual(['Anaemia', 'Gout']);
  const gout = listed.find(each => each.condition === 'Gout')?._id;
  // A rename has to reach the patient's own text as well, or the old name would live on there.
  await apiClient.patch(`/patient-medical-history/conditions/${gout}`, { condition: 'Pseudogout' });
  expect((await patientService.getById(_id)).chronicConditions).not.toMatch(/\bGout/);
});
