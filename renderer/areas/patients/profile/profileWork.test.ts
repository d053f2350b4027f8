/*
 * Runs the profile's saving and loading against a test server and then looks at what is stored
 * there. Before each test a new world is started with one patient in it; a test adds its rows, may
 * let certain requests fail, calls the service and reads the collection back. A failure must be
 * set up before the call that it is to hit. Most cases are about partial failure, repeated
 * attempts, or a colleague's changes in between.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { apiClient } from '#core/http/apiClient';
import { eachOnce } from '#core/kit/eachOnce';
import type { Held, TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';
import { allergiesToSave } from '../services/allergyList';
import { namedVisitOf } from '../services/patient';
import { patientService } from '../services/patientService';
import { treatmentLogService } from '../services/treatmentLogService';
import { listedFromRecords } from '../shared/diagnosis/listedDiagnosis';
import { confirmAssignStaff } from './assignStaff';
import { saveConditions, saveRecord } from './edit/saveEditPatient';
import type { EncounterContext } from './encounterId';
import { resolveProfilePatient } from './resolvePatient';

const patientId = 'a0b7cfa1-0000-4000-8000-000000000001';
let world: TestWorld;
let facilityId: string;

beforeEach(async () => {
  ({ world, facilityId } = await startWork('doctor', { sample: false }));
  // Tests below compare whole collections, so no other rows may be there at the start.
  await world.put('ehr', 'patients', [{ _id: patientId, firstName: 'Ada', lastName: 'Low', facilityId }]);
});

const context = (more: Partial<EncounterContext> = {}): EncounterContext => ({
  patientId,
  named: namedVisitOf({ doctorId: 'd1' }),
  encounter: {},
  visits: [],
  ...more,
});

test('the identifier that is a patient’s is found among several; "none" is said only when all were asked', async () => {
  expect(await resolveProfilePatient(['visit-7', patientId])).toMatchObject({ patientId });
  // An empty identifier is an answer: all candidates were asked and none is a patient.
  expect(await resolveProfilePatient(['visit-7'])).toEqual({ patientId: '' });
  await world.fail({ server: 'ehr', mode: 'status', status: 500 });
  // A server error leaves the question open. Were it answered with an empty identifier, an outage
  // would look like a patient who does not exist.
  await expect(resolveProfilePatient(['visit-7'])).rejects.toThrow();
});

test('editing conditions touches only the entries that were added or removed, whatever commas they hold', async () => {
  await world.put('ehr', 'conditions', [
    { _id: 'c1', patientId, facilityId, condition: 'Asthma, unspecified', status: 'active' },
    { _id: 'c2', patientId, facilityId, condition: 'Hypertension', status: 'active' },
  ]);
  const stored = async () => world.records<Held>('ehr', 'conditions');
  const before = listedFromRecords(await stored());
  // The first entry is handed on as it was read, so it counts as untouched. Hypertension is
  // missing and is to be removed, and Diabetes is new.
  const after = [before[0]!, { name: 'Diabetes', code: 'E11' }];

  await world.fail({ mode: 'status', status: 500, path: '/conditions/c2', times: 1 });
  // The names that could not be saved are returned rather than thrown, so one failure does not
  // hold up the others: Diabetes is stored although removing Hypertension failed.
  expect(await saveConditions(patientId, { before, after })).toEqual(['Hypertension']);
  const rows = await stored();
  expect(rows.map(each => each.condition)).toEqual(['Asthma, unspecified', 'Hypertension', 'Diabetes']);
  expect(rows.at(-1)).toMatchObject({ icdCode: 'E11' });
});

test('a nurse who could not be assigned at first is assigned alone the second time', async () => {
  const account = async (role: string) => ({
    userId: String((await world.signIn(role)).user.id),
    name: 'Ada',
  });
  const decision = {
    doctor: await account('doctor'),
    nurse: await account('nurse'),
    departmentId: 'd1',
    mode: 'coManage' as const,
    transferFromDepartmentId: null,
  };
  // All three calls share these steps, which remember what has succeeded. With new steps for the
  // last call, the doctor would be assigned twice.
  const steps = eachOnce();
  await world.fail({ mode: 'status', status: 500, path: '/care-team', method: 'POST', times: 1 });
  // Only the nurse is sent here, and the one failure hits that request. A failed step must not
  // count as done.
  await expect(confirmAssignStaff({ ...decision, doctor: undefined }, context(), steps)).rejects.toThrow();
  await confirmAssignStaff({ ...decision, nurse: undefined }, context(), steps);
  await confirmAssignStaff(decision, context(), steps);
  const roles = (await world.records('ehr', 'care-assignments')).map(each => each.role);
  // The third call names both, but adds the nurse alone: two assignments, not three.
  expect(roles).toEqual(['primary', 'nurse']);
});

test('allergies are saved as the patient’s own list, which keeps what is known of those that stay', async () => {
  await world.put('ehr', 'allergies', [
    { _id: 'a1', patientId, facilityId, allergen: 'Latex', reaction: 'rash', status: 'active' },
    { _id: 'a2', patientId, facilityId, allergen: 'Dust', status: 'active' },
  ]);
  // What the dialog showed when it was opened. It is compared with the edited list to learn what
  // the user did, apart from what others did meanwhile.
  const before = ['Latex', 'Dust', 'Egg'];
  // A colleague finds another one while the dialog is open, and takes out one that was wrong.
  await world.put('ehr', 'allergies', [
    { _id: 'a3', patientId, facilityId, allergen: 'Penicillin', status: 'active' },
    { _id: 'a4', patientId, facilityId, allergen: 'Egg', status: 'ended' },
  ]);
  const after = ['Latex', 'Egg', 'Aspirin'];
  await saveRecord(patientId, { allergies: await allergiesToSave(patientId, { before, after }) });

  const rows = await world.records('ehr', 'allergies');
  const current = rows.filter(each => each.status === 'active').map(each => each.allergen);
  // Penicillin was never in the dialog, so its absence from the edited list does not remove it.
  // Egg is in both lists, which is no change by the user, so the colleague's ending of it stands.
  expect(current).toEqual(['Latex', 'Penicillin', 'Aspirin']);
  expect(rows[0]).toMatchObject({ reaction: 'rash' });
  // A removed allergy is ended and its entry kept.
  expect(rows[1]).toMatchObject({ allergen: 'Dust', status: 'ended' });
  const [record] = await world.records('ehr', 'patients');
  // The patient's record has to name the current allergies as well, in whatever order.
  expect(record?.allergies).toEqual(expect.arrayContaining(current));
});

test('what was done without the server is stored with the time at which it was saved', async () => {
  const savedAt = Date.now() - 3_600_000;
  // Only the date is faked. Timers must go on working, or requests that wait for one would hang.
  vi.useFakeTimers({ now: savedAt, toFake: ['Date'] });
  await world.fail({ server: 'ehr', mode: 'down' });
  await treatmentLogService.create(patientId, { treatmentProvided: 'Adrenaline 1 mg' });
  await patientService.createMedicalNote(patientId, { note: 'Collapsed' });
  await saveRecord(patientId, { allergies: ['Latex'] });
  // The real time is back before anything is sent. A time taken at sending would be an hour off
  // and fail the checks below.
  vi.useRealTimers();
  await world.heal();
  await apiClient.syncPending({ force: true });
  // Another pass must not store anything a second time; the single Latex at the end shows it.
  await apiClient.syncPending({ force: true });
  // The first 19 characters end with the seconds, so the fraction and the zone mark play no part
  // in the comparison.
  const at = new Date(savedAt).toISOString().slice(0, 19);
  const [treatment] = await world.records('ehr', 'treatment-log');
  expect(treatment?.dateTime).toContain(at);
  const [note] = await world.records('ehr', 'patient-notes');
  expect(note?.createdAt).toContain(at);
  expect((await world.records('ehr', 'allergies')).map(each => each.allergen)).toEqual(['Latex']);
});

test('what was given weeks ago in a long stay is listed, too', async () => {
  // One entry per hour, newest first, reaching back 129 hours.
  const given = Array.from({ length: 130 }, (_, at) => ({
    _id: `t${at}`,
    patientId,
    facilityId,
    treatmentProvided: `Dressing ${at}`,
    dateTime: new Date(Date.now() - at * 3_600_000).toISOString(),
  }));
  await world.put('ehr', 'treatment-log', given);
  const listed = await treatmentLogService.getByPatient(patientId);
  // Comparing the whole list checks number and order together, so a list cut off before the 130th
  // entry would fail.
  expect(listed.map(each => each.treatmentProvided)).toEqual(given.map(each => each.treatmentProvided));
});
