/*
 * Runs dischargePatient against a test server world and checks what it leaves behind in the
 * encounters, the beds and the local sync queue. Before each test the world is filled anew with
 * one patient who has both an inpatient and an emergency encounter, and the tests then alter
 * records or make the server fail. They cover who is named as discharging, refused and unanswered
 * requests, a bed that has passed to somebody else, and working without a connection.
 */
import { beforeEach, expect, test } from 'vitest';
import { setAuthToken } from '#core/http/request';
import { db } from '#core/offline/database';
import { storeSession } from '#core/session/sessionStore';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';
import { dischargePatient } from '../shared/dischargePatient';
import type { DischargeForm, StayToEnd } from '../shared/dischargeTypes';

let world: TestWorld;
/**
 * Token and stored session are both replaced, so that requests and code reading the current user
 * agree on who is signed in. The returned id is what a test can expect to find on the stay.
 */
const signIn = async (role: string) => {
  const { token, user } = await world.signIn(role);
  setAuthToken(token);
  storeSession(token, { ...user, name: user.firstName, role: user.roles[0]! });
  return user.id;
};

beforeEach(async () => {
  const work = await startWork('frontdesk', { sample: false });
  world = work.world;
  const { facilityId } = work;
  const here = { facilityId, startedAt: '2026-01-01' };
  await world.put('ehr', 'patients', [{ _id: 'p1', firstName: 'Ada', lastName: 'Low', facilityId }]);
  await world.put('ehr', 'beds', [{ _id: 'b1', bedNumber: 'A1', status: 'occupied', ...here }]);
  // Both encounters are active and belong to the same patient, so the right one can only be found
  // by its type. Only the inpatient one has a bed and a doctor.
  await world.put('ehr', 'encounters', [
    { _id: 'a1', type: 'IPD', status: 'active', patientId: 'p1', bedId: 'b1', doctorId: 'd1', ...here },
    { _id: 'e1', type: 'ED', status: 'active', patientId: 'p1', ...here },
  ]);
});

/**
 * The spaces around the summary and the empty follow-up are deliberate input: the first is
 * expected back trimmed, the second not stored at all.
 */
const form: DischargeForm = {
  dischargeOutcome: 'regular',
  dischargeSummary: ' Well again ',
  followUpInstructions: '',
};
/**
 * Carries no admission id and no doctor, so both have to come from the patient's active encounter.
 */
const ada: StayToEnd = { patient: { name: 'Ada Low' }, patientId: 'p1' };
const held = async (table: string, id: string) =>
  (await world.records('ehr', table)).find(each => each._id === id);

test('ends the stay with the doctor who treats the patient; older words become the present ones', async () => {
  expect(await dischargePatient(ada, form)).toEqual({ admissionId: 'a1', waits: false });
  const stay = await held('encounters', 'a1');
  expect(stay).toMatchObject({
    status: 'discharged',
    dischargingDoctorId: 'd1',
    dischargeOutcome: 'discharged',
    dischargeSummary: 'Well again',
  });
  expect(stay).not.toHaveProperty('followUpInstructions');
  // Ending the inpatient stay sends its bed to cleaning but must leave the emergency encounter of
  // the same patient open.
  expect([(await held('beds', 'b1'))?.status, (await held('encounters', 'e1'))?.status]).toEqual([
    'cleaning',
    'active',
  ]);
  // The stay has ended by now, so the same call finds nothing to end. Naming the admission and the
  // doctor outright gets no further, only a different message.
  await expect(dischargePatient(ada, form)).rejects.toThrow('No active inpatient admission found');
  await expect(dischargePatient({ ...ada, admissionId: 'a1', doctorId: 'd1' }, form)).rejects.toThrow(
    'This patient has no active admission record',
  );

  // The type leads to the emergency encounter, which ends as 'completed' with outcome and summary
  // joined into one text.
  await dischargePatient({ ...ada, type: 'EMERGENCY' }, form);
  expect(await held('encounters', 'e1')).toMatchObject({
    status: 'completed',
    outcome: 'Discharged — recovered/stable — Well again',
  });
});

test('a doctor who discharges is the one who did; without any doctor nothing is sent', async () => {
  // Putting a record under an existing id changes just the given fields; a1 stays an active
  // inpatient stay, now without a doctor.
  await world.put('ehr', 'encounters', [{ _id: 'a1', doctorId: '' }]);
  await expect(dischargePatient(ada, form)).rejects.toThrow('No assigned doctor found');
  const doctor = await signIn('doctor');
  await dischargePatient(ada, form);
  expect(await held('encounters', 'a1')).toMatchObject({ dischargingDoctorId: doctor });
});

test('releasing a bed: where the discharge is refused, the patient keeps the bed', async () => {
  const release = { ...ada, allocationId: 'a1', bedId: 'b1' };
  // The same object goes into both attempts, as when somebody presses the button again after an
  // error.
  const steps = {};
  const body = { message: 'A discharge letter is missing' };
  // Refuses one request only, so the second attempt gets through.
  await world.fail({ server: 'ehr', mode: 'status', status: 422, body, path: '/a1/discharge', times: 1 });
  await expect(dischargePatient(release, form, steps)).rejects.toThrow('A discharge letter is missing');
  expect([(await held('beds', 'b1'))?.status, (await held('encounters', 'a1'))?.bedId]).toEqual([
    'occupied',
    'b1',
  ]);
  await dischargePatient(release, form, steps);
  expect([(await held('beds', 'b1'))?.status, (await held('encounters', 'a1'))?.status]).toEqual([
    'cleaning',
    'discharged',
  ]);
  // The bed went to cleaning through the discharge itself; no separate release request may be
  // sent.
  const asked = await world.requests('ehr');
  expect(asked.filter(({ path }) => path.endsWith('/release'))).toEqual([]);
});

test('releasing a bed without an answer: pressed again, it counts once', async () => {
  const release = { ...ada, allocationId: 'a1', bedId: 'b1' };
  const steps = {};
  await world.fail({ server: 'ehr', mode: 'cut', path: '/discharge' });
  await expect(dischargePatient(release, form, steps)).rejects.toThrow('the bed free already');
  await world.heal();
  // Read before the second attempt: the server had carried out the discharge and only its answer
  // was lost. The repeat below must therefore succeed with the same steps, not fail for want of an
  // active stay.
  expect([(await held('beds', 'b1'))?.status, (await held('encounters', 'a1'))?.status]).toEqual([
    'cleaning',
    'discharged',
  ]);
  expect(await dischargePatient(release, form, steps)).toMatchObject({ admissionId: 'a1' });
});

test('a hold that has moved on with its patient frees neither bed', async () => {
  const release = { ...ada, allocationId: 'a1', bedId: 'b1' };
  const { facilityId } = await world.signIn('frontdesk');
  await world.put('ehr', 'beds', [{ _id: 'b2', bedNumber: 'A2', status: 'occupied', facilityId }]);
  const next = { type: 'IPD', status: 'active', patientId: 'p2', bedId: 'b1', startedAt: '', facilityId };
  await world.put('ehr', 'patients', [{ _id: 'p2', firstName: 'Eva', lastName: 'Ren', facilityId }]);
  // The first patient moves to b2 and a second one now lies in b1, while the release still names
  // a1 with b1. Going by the bed alone would hit the wrong patient.
  await world.put('ehr', 'encounters', [
    { _id: 'a1', bedId: 'b2' },
    { _id: 'a2', ...next },
  ]);
  await expect(dischargePatient(release, form)).rejects.toThrow('no longer lies in the bed');
  expect(await held('encounters', 'a1')).toMatchObject({ status: 'active', bedId: 'b2' });
});

test('without a connection a discharge waits here, but no bed is released', async () => {
  await world.fail({ server: 'ehr', mode: 'cut' });
  await expect(dischargePatient({ ...ada, allocationId: 'a1' }, form)).rejects.toThrow(
    'tell the ward yourself',
  );
  // The refused release must leave nothing queued, or it would be sent later after all.
  expect(await db.syncQueue.count()).toBe(0);
  // The admission cannot be looked up now, so its id comes back empty and the queued request goes
  // by the patient.
  expect(await dischargePatient({ ...ada, doctorId: 'd1' }, form)).toEqual({ admissionId: '', waits: true });
  expect((await db.syncQueue.toArray())[0]).toMatchObject({
    endpoint: expect.stringContaining('by-patient'),
  });
});
