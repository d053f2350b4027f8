import 'fake-indexeddb/auto';
import { beforeEach, expect, test } from 'vitest';
import { applySettings } from '#core/config/settings';
import { setAuthToken } from '#core/http/request';
import type { Fields } from '#core/kit/answers';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';
import { loadPatientAlerts } from './alerts/patientAlerts';
import { createPeopleFinder } from './appointments/appointmentPeople';
import { recentRowOf } from './appointments/recentAppointments';
import type { WorklistRow } from './worklist/activePatients';
import { dischargeErrorMessage, dischargeWorklistPatient, EMPTY_DISCHARGE } from './worklist/discharge';

let world: TestWorld;
const asked = async (path: string) =>
  (await world.requests('ehr')).filter(each => `${each.method} ${each.path}`.includes(path));

beforeEach(async () => {
  world = await openWorld({ sample: true });
  applySettings(world.settings);
  setAuthToken((await world.signIn('frontdesk')).token);
});

test('a level that fails hides neither the other one nor itself', async () => {
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/patients/census', times: 1 });
  const alerts = await loadPatientAlerts();
  expect(alerts.failed).toHaveLength(1);
  expect(alerts.list.length).toBeGreaterThan(0);
  expect(alerts.list.every(each => !alerts.failed.includes(each._alertLevel))).toBe(true);
});

test('an appointment never takes on the data of somebody else with its patient’s name', async () => {
  const person = { firstName: 'Ana', lastName: 'Twin', name: 'Ana Twin', fullName: 'Ana Twin' };
  await world.put('ehr', 'patients', [
    { _id: 'twin1', ...person, veltoId: 'VEL-1', dateOfBirth: '1950-01-01', profilePhoto: 'a.png' },
    { _id: 'twin2', ...person, veltoId: 'VEL-2', dateOfBirth: '2001-01-01', profilePhoto: 'b.png' },
  ]);
  const rows = [
    {
      _id: 'a1',
      patientName: 'Ana Twin',
      veltoId: 'VEL-2',
      doctorId: '0b7cfa1e-0000-4000-8000-000000000000',
    },
    { _id: 'a2', patientName: 'Ana Twin' },
    { _id: 'a3', patientName: 'Ana Twin', veltoId: 'VEL-2' },
    { _id: 'a4', patientName: 'Ana Twin', veltoId: 'VEL-999' },
  ];
  const find = createPeopleFinder();
  const people = await find(rows);
  const shown = rows.map(row => recentRowOf(row, people));
  expect(shown.map(row => row._patientDbId)).toEqual(['twin2', '', 'twin2', '']);
  expect(shown.map(row => row.avatar.includes('b.png'))).toEqual([true, false, true, false]);
  expect(shown[0]?.doctor).toBe('Not Assigned');

  const searches = (await asked('GET /patients/search')).length;
  expect(searches).toBe(3);
  await find(rows);
  expect((await asked('GET /patients/search')).length).toBe(searches);
});

const atDesk = { id: 'u1', role: 'receptionist' };
const discharge = (target: WorklistRow, user: Fields = atDesk, form = EMPTY_DISCHARGE) =>
  dischargeWorklistPatient(target, form, user);

test('ends the right stay, with the doctor and the admission that the row lacks', async () => {
  const stays = await world.records('ehr', 'encounters');
  const stay = stays.find(each => each.type === 'IPD' && each.status === 'active')!;
  const visit = stays.find(each => each.type === 'ED' && each.status === 'active')!;
  await discharge({ id: String(stay.patientId), type: 'IPD' }, atDesk, {
    ...EMPTY_DISCHARGE,
    dischargeType: 'regular',
  });
  await discharge({ id: String(visit.patientId), type: 'EMERGENCY', edVisitId: visit._id });
  const after = await world.records('ehr', 'encounters');
  const find = (id: string) => after.find(each => each._id === id);
  expect(find(stay._id)).toMatchObject({
    status: 'discharged',
    dischargingDoctorId: stay.doctorId,
    dischargeOutcome: 'discharged',
  });
  expect(find(stay._id)).not.toHaveProperty('dischargeSummary');
  expect(find(visit._id)).toMatchObject({ status: 'completed', outcome: 'Discharged — recovered/stable' });
});

test('sends nothing where the visit or the doctor is missing', async () => {
  const patientId = 'nobody';
  await expect(discharge({ id: patientId, type: 'ED' })).rejects.toThrow('No open emergency visit');
  await expect(discharge({ id: patientId, type: 'IPD' })).rejects.toThrow('No assigned doctor found');
  await expect(discharge({ type: 'IPD' })).rejects.toThrow('Patient/encounter ID is missing');
  expect(await asked('discharge')).toEqual([]);

  const doctor = { _id: 'd1', role: 'doctor' };
  const refusal = await discharge({ id: patientId, type: 'IPD' }, doctor).catch(dischargeErrorMessage);
  expect(refusal).toContain('This patient has no active admission record');
  expect((await asked('discharge-by-patient'))[0]?.body).toMatchObject({
    patientId,
    dischargingDoctorId: 'd1',
  });
});

test('shows all that the server says', () => {
  const error = Object.assign(new Error('Bad request'), { data: { message: ['One thing', 'another'] } });
  expect(dischargeErrorMessage(error)).toBe('One thing; another');
});
