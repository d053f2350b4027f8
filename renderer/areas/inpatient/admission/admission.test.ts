/*
 * Checks admissions below the screen: the rules that decide what may be sent, the lookup of an
 * open visit or stay, the sending itself, and the care that is set up afterwards. Before each test
 * a new world gets one patient, one ward and two free beds, A1 and A2. The rule tests call plain
 * functions on a state object, while the others build a request, send it through submitAdmission
 * and compare the stored rows or the bed tiles. Several cut the connection first, so that work
 * waits on the device, and then heal it and run the sync queue by hand. In those tests the order
 * of reading, cutting, healing and syncing is what is being tested.
 */
import { beforeEach, expect, test } from 'vitest';
import { type Fields, idOf } from '#core/kit/answers';
import { processSyncQueue } from '#core/offline/syncEngine';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';
import { loadStays } from '../icu/loadStays';
import { isUnsentStay } from '../icu/unsentStays';
import { bedManagementService } from '../services/bedManagementService';
import { icuAdmissionsService } from '../services/icuAdmissionsService';
import { takeBackPlacement } from '../services/waitingPlacements';
import type { InpatientPerson } from '../shared/admissionTypes';
import { loadAvailableBeds } from '../shared/loadAvailableBeds';
import { wardGenderWarning } from '../shared/wardGenderWarning';
import { type AdmissionForm, type AdmissionState, admitModeOptions, problemWith } from './admissionRules';
import { STARTER_TASK_TEMPLATES } from './careSetupRules';
import { lookupOpenEncounter } from './lookupOpenEncounter';
import { saveCareSetup } from './saveCareSetup';
import { submitAdmission } from './submitAdmission';

let world: TestWorld;
let facilityId: string;
const ada: InpatientPerson = { _id: 'p1', name: 'Ada Low' };

// The world is made anew for every test, so rows, faults and waiting work from one test do not
// count in the next.
beforeEach(async () => {
  ({ world, facilityId } = await startWork('frontdesk', { sample: false }));
  const bed = { status: 'available', wardId: 'w1', wardName: 'Ward One', facilityId };
  await world.put('ehr', 'patients', [{ _id: 'p1', firstName: 'Ada', lastName: 'Low', facilityId }]);
  await world.put('ehr', 'wards', [{ _id: 'w1', name: 'Ward One', facilityId }]);
  await world.put('ehr', 'beds', [
    { _id: 'b1', bedNumber: 'A1', ...bed },
    { _id: 'b2', bedNumber: 'A2', ...bed },
  ]);
});

const form: AdmissionForm = {
  mode: 'opd-to-ipd',
  wardId: 'w1',
  bedId: 'b1',
  condition: '',
  department: '',
  chiefComplaint: '',
  priority: '',
  notes: '',
  reason: '',
};
/**
 * Stands for a patient without an open visit, whose reason is typed instead. Only form fields can
 * be overridden through the second argument: with bedId "b2" the bedNumber still says "A1", so
 * check the bed by its id.
 */
const request = (mode: AdmissionForm['mode'], entered: Partial<AdmissionForm> = {}) => ({
  form: { ...form, mode, ...entered },
  open: {},
  isManual: true,
  doctorId: 'd1',
  patient: ada,
  ward: { name: 'Ward One' },
  bedNumber: 'A1',
  usualDepartment: 'Medicine',
});
const rows = (table: string) => world.records<Fields>('ehr', table);
/**
 * Reduces each tile to number, status and patient name; a free bed has an empty name.
 */
const bedStates = async () =>
  (await bedManagementService.getBedTiles('w1')).map(bed => [bed.bedNumber, bed.status, bed.patientName]);

/**
 * A state that problemWith lets through: a mode, a ward and a bed are chosen, there is an
 * outpatient visit to come from, and no warning stands. Each row of the table below changes just
 * what it is about.
 */
const state: AdmissionState = {
  form,
  open: { outpatientVisitId: 'v1' },
  isManual: false,
  isAnyway: false,
  genderWarning: undefined,
  doctorId: 'd1',
};
const women = { wardName: 'Ward One', policy: 'Female Only', patientGender: 'male' };
// Each row gives a name, the changes to the state, and a part of the expected message, or
// undefined where nothing may stop the admission. The order of the checks matters: without a visit
// or a doctor, the missing chief complaint is reported first. The offline row has its complaint
// filled in, and isOffline then lets the missing doctor pass.
test.each<[string, Partial<AdmissionState>, string | undefined]>([
  ['from an open visit', {}, undefined],
  ['of somebody who is admitted', { open: { admissionId: 'a1' } }, 'already has an active admission'],
  [
    'of somebody in the emergency department',
    { open: { outpatientVisitId: 'v1', emergencyVisitId: 'e1' } },
    'Admit them from there',
  ],
  ['to a ward for others', { genderWarning: women }, 'Ward One is Female Only'],
  ['without an open visit', { open: {} }, 'No active outpatient visit found'],
  ['without a visit or a doctor', { open: {}, isManual: true, doctorId: '' }, 'chief complaint'],
  [
    'offline, where no doctor can be looked up',
    { open: {}, isManual: true, doctorId: '', isOffline: true, form: { ...form, chiefComplaint: 'Fever' } },
    undefined,
  ],
  [
    'of somebody who may be admitted: a transfer',
    { form: { ...form, mode: 'ipd-transfer', reason: 'Closer' }, open: { isUnsure: true } },
    'could not be checked',
  ],
])('an admission %s', (_, changes, problem) => {
  const found = problemWith({ ...state, ...changes })?.message;
  expect(found ?? '').toContain(problem ?? '');
  // Needed beside the line above, because every string contains an empty one: a row that expects
  // no problem would pass there even if a message came back.
  expect(found === undefined).toBe(problem === undefined);
});

// The sex "F" counts as female and gets no warning. A patient with neither field gets none either,
// since an unknown gender is not a mismatch.
test.each([
  [{ sex: 'F' }, undefined],
  [{ gender: 'male' }, 'male'],
  [{}, undefined],
])('a ward for women and %j', (patient, warned) => {
  const ward = { name: 'Women’s Ward', genderPolicy: 'female_only' };
  expect(wardGenderWarning(ward, patient)?.patientGender).toBe(warned);
});

test('what is offered follows from where the patient is and from the right to admit', () => {
  const modes = (type: string, mayAdmit = true) =>
    admitModeOptions({ type }, mayAdmit).map(({ value }) => value);
  // The type "emergency" is treated as "ED", and an empty type as an outpatient. Without the right
  // to admit, an outpatient keeps only the way to the emergency department, and somebody in a ward
  // is offered nothing.
  expect([modes('OPD'), modes('emergency'), modes('IPD'), modes('IPD', false), modes('', false)]).toEqual([
    ['opd-to-ipd', 'emergency-admit', 'opd-to-ed'],
    ['ed-to-ipd'],
    ['ipd-transfer'],
    [],
    ['opd-to-ed'],
  ]);
});

test('a stay that could not be looked up is not "not admitted"', async () => {
  // Empty strings mean that the lookup worked and found nothing. A failed lookup leaves these
  // fields out and sets isUnsure, on which problemWith chooses "could not be checked" over "not
  // admitted".
  expect(await lookupOpenEncounter(ada, 'ipd-transfer')).toEqual({ admissionId: '', emergencyVisitId: '' });
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: 'patient-admission-summary' });
  expect(await lookupOpenEncounter(ada, 'ipd-transfer')).toEqual({ isUnsure: true });
  // Admitted from the row of an emergency visit, that visit ends, also without a connection.
  await world.fail({ server: 'ehr', mode: 'down' });
  // Here the visit is already known from the row, so its id has to survive a lookup that fails.
  const row = { ...ada, emergencyVisitId: 'e1' };
  expect(await lookupOpenEncounter(row, 'ed-to-ipd')).toEqual({ emergencyVisitId: 'e1', isUnsure: true });
});

test('whoever is in the emergency department is found there, though their row says outpatient', async () => {
  const { facilityId } = await world.signIn('frontdesk');
  const visit = { type: 'ED', patientId: 'p1', startedAt: '2026-01-01', facilityId };
  // A visit that has ended must not be found, though it belongs to the same patient.
  await world.put('ehr', 'encounters', [
    { _id: 'e0', ...visit, status: 'completed', edStatus: 'left_against_medical_advice' },
  ]);
  expect(await lookupOpenEncounter(ada, 'opd-to-ipd')).toMatchObject({ emergencyVisitId: '' });
  await world.put('ehr', 'encounters', [{ _id: 'e1', ...visit, status: 'active', edStatus: 'triaged' }]);
  const open = await lookupOpenEncounter(ada, 'opd-to-ipd');
  expect(open).toMatchObject({ emergencyVisitId: 'e1', admissionId: '' });
  // A transfer finds the visit too, which lets problemWith say that the patient has to be admitted
  // from the emergency department.
  expect(await lookupOpenEncounter(ada, 'ipd-transfer')).toMatchObject({ emergencyVisitId: 'e1' });

  // Admitted at once, the visit that there is ends with it: none is opened beside it.
  await submitAdmission({ ...request('emergency-admit', { chiefComplaint: 'Fever' }), open }, {});
  // A stay has no edStatus, so its id shows in that place; the id is made while sending, hence
  // expect.anything(). Exactly three rows also prove that no second emergency visit was opened.
  expect(
    (await rows('encounters')).map(({ _id, type, edStatus, status }) => [type, edStatus ?? _id, status]),
  ).toEqual([
    ['ED', 'left_against_medical_advice', 'completed'],
    ['ED', 'admitted', 'completed'],
    ['IPD', expect.anything(), 'active'],
  ]);
});

test('whoever lies in a ward already, which could not be looked up, is not left in the emergency department', async () => {
  const { facilityId } = await world.signIn('frontdesk');
  const stay = { patientId: 'p1', type: 'IPD', status: 'active', ward: 'Ward One', bedNumber: 'A9' };
  await world.put('ehr', 'encounters', [{ _id: 's1', ...stay, startedAt: '2026-01-01', facilityId }]);
  // The open encounter is unsure and names no stay, so the refusal has to come while sending.
  const admission = { ...request('emergency-admit', { chiefComplaint: 'Fever' }), open: { isUnsure: true } };
  await expect(submitAdmission(admission, {})).rejects.toThrow('is admitted already: bed A9, Ward One');
  // The emergency visit was not put there by the test: it comes from the refused attempt, and it
  // has to end as completed so that the patient does not stay on in the emergency department.
  expect((await rows('encounters')).map(({ type, status }) => [type, status])).toEqual([
    ['IPD', 'active'],
    ['ED', 'completed'],
  ]);
});

test('a transfer that needs an admission first makes one, also when the bed was taken meanwhile', async () => {
  // Both attempts get this same object, so the second can go on from what the first has done.
  const steps = {};
  // Takes A1 for somebody else while the request still names it, which makes the first attempt
  // fail with 409.
  await world.put('ehr', 'beds', [{ _id: 'b1', status: 'occupied', patientId: 'p9' }]);
  const move = { reason: 'Closer to the theatre' };
  await expect(submitAdmission(request('ipd-transfer', move), steps)).rejects.toMatchObject({ status: 409 });
  await submitAdmission(request('ipd-transfer', { ...move, bedId: 'b2' }), steps);
  // One stay after two attempts: the retry with b2 must not leave another admission behind.
  expect(await rows('encounters')).toEqual([
    expect.objectContaining({ patientId: 'p1', type: 'IPD', status: 'active', bedId: 'b2' }),
  ]);
});

test('whoever is admitted offline lies in the bed here, marked, until it is taken back', async () => {
  // Makes the ward a high dependency ward, so that its patient is expected among the stays of the
  // unit below.
  await world.put('ehr', 'wards', [{ _id: 'w1', type: 'hdu' }]);
  const inUnit = async () =>
    (await loadStays('unit')).map(stay => [stay.patient.name, stay.bedNumber, isUnsentStay(stay)]);
  // The result is dropped on purpose: this read, like the coverage below, takes place while the
  // server can still be reached.
  await bedStates();
  expect(await inUnit()).toEqual([]);
  await icuAdmissionsService.getMyCoverage();
  await world.fail({ server: 'ehr', mode: 'cut' });
  await submitAdmission(request('opd-to-ipd', { chiefComplaint: 'Fever' }), {});
  // The server knows nothing of this admission yet, so the occupied bed comes from what waits on
  // the device.
  expect(await bedStates()).toEqual([
    ['A1', 'occupied', 'Ada Low'],
    ['A2', 'available', ''],
  ]);
  expect(await inUnit()).toEqual([['Ada Low', 'A1', true]]);
  expect((await loadAvailableBeds('w1')).map(({ number }) => number)).toEqual(['A2']);
  // Another bed for the same patient is refused on the device itself, while the first placement is
  // still waiting.
  const again = request('opd-to-ipd', { chiefComplaint: 'Fever', bedId: 'b2' });
  await expect(submitAdmission(again, {})).rejects.toThrow('given a bed on this device already');
  // The tile of A1 carries the key of the waiting placement, and taking that back frees the bed
  // and empties the unit list.
  const [taken] = await bedManagementService.getBedTiles('w1');
  await takeBackPlacement(String(taken!.waitingKey));
  expect((await bedStates())[0]).toEqual(['A1', 'available', '']);
  expect(await inUnit()).toEqual([]);
});

test('a move that waited takes nobody out of the bed that they were given since', async () => {
  const { facilityId } = await world.signIn('frontdesk');
  const stay = {
    _id: 'a1',
    type: 'IPD',
    status: 'active',
    patientId: 'p1',
    startedAt: '2026-01-01',
    facilityId,
  };
  await world.put('ehr', 'encounters', [{ ...stay, bedId: 'b9', bedNumber: 'Z9' }]);
  await world.fail({ server: 'ehr', mode: 'cut' });
  // Z9 is the bed that the patient had when the move was made; it is what the move can later be
  // compared with.
  const open = { admissionId: 'a1', bedNumber: 'Z9' };
  await submitAdmission({ ...request('ipd-transfer', { reason: 'Closer' }), open }, {});
  await world.heal();
  // While the move to A1 still waits, the stay gets a newer bed. The connection is back, but the
  // queue runs only with the call below.
  await world.put('ehr', 'encounters', [{ ...stay, bedId: 'icu', bedNumber: 'ICU-11' }]);
  await processSyncQueue({ force: true });
  expect(await rows('encounters')).toMatchObject([{ bedNumber: 'ICU-11', status: 'active' }]);
  // A1 has to be free as well: a move that is dropped must not keep the bed it was meant for.
  expect((await rows('beds')).map(({ status }) => status)).toEqual(['available', 'available']);
});

test('a request that is granted offline is decided here, and its bed is given away', async () => {
  const { facilityId } = await world.signIn('frontdesk');
  await world.put('ehr', 'transfers', [
    { _id: 't1', patientId: 'p1', status: 'pending', toWardId: 'w1', requestedAt: '2026-01-01', facilityId },
  ]);
  await bedStates();
  // The request is read while connected, since approving it offline needs the row in hand.
  const [wish] = await bedManagementService.getAllTransfers();
  expect(wish).toMatchObject({ status: 'pending' });
  await world.fail({ server: 'ehr', mode: 'cut' });
  await bedManagementService.approveTransfer(wish!, 'b1', { patientId: 'p1', patientName: 'Ada Low' });
  // The approval shows at once and is marked as local, because the server has not confirmed it.
  expect(await bedManagementService.getAllTransfers()).toMatchObject([
    { status: 'approved', _isLocal: true },
  ]);
  expect((await bedStates())[0]).toEqual(['A1', 'occupied', 'Ada Low']);
});

test('what was planned with an admission that is refused later is not carried out', async () => {
  const { facilityId } = await world.signIn('frontdesk');
  const doctor = await world.signIn('doctor');
  await world.fail({ server: 'ehr', mode: 'down' });
  // Made without a connection, so the outcome only carries an id for a stay that the server has
  // not accepted. The care below is tied to that id.
  const made = await submitAdmission(request('opd-to-ipd', { chiefComplaint: 'Fever' }), {});
  await saveCareSetup({
    patientId: 'p1',
    admissionId: idOf(made),
    patientName: 'Ada Low',
    doctor: { id: 's1', userId: doctor.user.id, name: 'Eva Ren', role: '' },
    nurse: null,
    tasks: STARTER_TASK_TEMPLATES.filter(({ id }) => /review/.test(id)),
  });
  await world.heal();
  const lying = { type: 'IPD', status: 'active', patientId: 'p1', bedId: 'b2', startedAt: '', facilityId };
  // Before the queue runs, the patient gets a stay in A2 from elsewhere, so the waiting admission
  // meets an active one and is refused.
  await world.put('ehr', 'encounters', [{ _id: 'a9', ...lying }]);
  await processSyncQueue({ force: true });
  // The review task depended on the refused admission. It must be neither made on its own nor
  // attached to the stay a9.
  expect(await rows('clinical-tasks')).toEqual([]);
});

test('care: no task for a nurse who could not be put on the bed; the others are made', async () => {
  const doctor = await world.signIn('doctor');
  const person = (userId: string, name: string) => ({ id: 's1', userId, name, role: '' });
  // Only putting the nurse on the bed fails; tasks can still be stored.
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: 'nurse-ward-assignments' });
  const { problems } = await saveCareSetup({
    patientId: 'p1',
    patientName: 'Ada Low',
    doctor: person(doctor.user.id, 'Eva Ren'),
    nurse: person('n1', 'Tom Bay'),
    tasks: STARTER_TASK_TEMPLATES.filter(({ id }) => /vitals|review/.test(id)),
    wardId: 'w1',
    bedId: 'b1',
    bedName: 'A1',
  });
  expect(problems.join('; ')).toContain('putting Tom Bay on A1');
  // Two kinds of template were chosen, vitals and review. The one for the nurse is left out and
  // reported as a problem, while the doctor's review is still made.
  expect((await rows('clinical-tasks')).map(({ title }) => title)).toEqual(['Admission review of Ada Low']);
});
