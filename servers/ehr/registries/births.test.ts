import { beforeEach, expect, test } from 'vitest';
import { nicuAdmissionOf } from '#areas/inpatient/services/nicuAdmission';
import { birthOf } from '#areas/registries/services/birth';
import { babyMark } from '#core/display/babies';
import { openWorld } from '#servers/kit/testWorld';

type World = Awaited<ReturnType<typeof openWorld>>;
let world: World;
let token: string;

const post = async (address: string, body?: object, method = 'POST') => {
  const response = await fetch(`${world.settings.apiBaseUrl}${address}`, {
    method,
    headers: {
      'content-type': 'application/json',
      authorization: `Bearer ${token}`,
      'x-timezone': 'Pacific/Port_Moresby',
    },
    body: body && JSON.stringify(body),
  });
  return { status: response.status, ...(await response.json()) };
};

const MOTHER = { _id: 'mother', fullName: 'Mere Vuli', lastName: 'Vuli', gender: 'female' };
const twin = (birthOrderInSet: number) => ({
  motherId: 'mother',
  dateOfBirth: new Date(Date.now() - 3_600_000).toISOString(),
  childGender: 'female',
  birthWeightGrams: 2310,
  deliveryMode: 'caesarean_emergency',
  isMultipleBirth: true,
  birthOrderInSet,
  multipleDeliveryGroupId: 'group',
});

beforeEach(async () => {
  world = await openWorld();
  ({ token } = await world.signIn('doctor'));
  await world.put('ehr', 'patients', [MOTHER]);
});

test('both twins get a record of their own, the same one twice does not', async () => {
  const first = await post('/registry/births', twin(1));
  const second = await post('/registry/births', twin(2));
  const again = await post('/registry/births', twin(2));
  expect([first.status, second.status, again.status]).toEqual([201, 201, 409]);
  expect(again.code).toBe('DUPLICATE_BIRTH');
  const babies = (await world.records('ehr', 'patients')).filter(each => each.linkedMotherId === 'mother');
  expect(babies.map(each => [each.fullName, each.birthOrderInSet])).toEqual([
    ['Baby of Mere Vuli, 1st twin', 1],
    ['Baby of Mere Vuli, 2nd twin', 2],
  ]);
  expect(await world.records('ehr', 'growth-patient-vitals')).toMatchObject([
    { weight: 2.31 },
    { weight: 2.31 },
  ]);
  await post(`/registry/births/${first.data._id}`, { birthWeightGrams: 3210 }, 'PATCH');
  // Doses go by the latest weighing: a slip that was mended must not stand there.
  await post(`/growth-patient-vitals/${second.data.childPatientId}`, { weight: 2.4, recordedByName: 'x' });
  expect(await world.records('ehr', 'growth-patient-vitals')).toMatchObject([
    { weight: 3.21 },
    { weight: 2.31 },
    { weight: 2.4, recordedByName: 'Daniel Okuk' },
  ]);
});

test('the front desk hears whose record is left when a doctor deletes a birth, and not of its own deletions', async () => {
  const { user } = await world.signIn('frontdesk');
  const [first, second] = [await post('/registry/births', twin(1)), await post('/registry/births', twin(2))];
  await post(`/registry/births/${first.data._id}`, undefined, 'DELETE');
  ({ token } = await world.signIn('frontdesk'));
  await post(`/registry/births/${second.data._id}`, undefined, 'DELETE');
  const told = (await world.records('ehr', 'notifications')).filter(each => each.recipientUserId === user.id);
  expect(told).toMatchObject([{ patientId: first.data.childPatientId }]);
});

test('without a deleted registration the other child came alone, and its number is not given again', async () => {
  const first = await post('/registry/births', twin(1));
  const second = await post('/registry/births', twin(2));
  const markOfFirst = async () =>
    [
      (await world.records('ehr', 'births')).find(({ _id }) => _id === first.data._id)!,
      (await world.records('ehr', 'patients')).find(({ _id }) => _id === first.data.childPatientId)!,
    ].map(babyMark);
  expect(await markOfFirst()).toEqual([expect.stringMatching(/^1st/), expect.stringMatching(/^1st twin/)]);
  await post(`/registry/births/${second.data._id}`, {}, 'DELETE');
  expect(await markOfFirst()).toEqual(['', '']);
  const third = await post('/registry/births', twin(2));
  expect(await markOfFirst()).toEqual([expect.stringMatching(/^1st/), expect.stringMatching(/^1st twin/)]);
  const numbers = [first, second, third].map(({ data }) => data.registrationNumber);
  expect(new Set(numbers).size).toBe(3);

  // The second one that is left does not pass for the first, and is the same as one who came alone.
  await post(`/registry/births/${first.data._id}`, {}, 'DELETE');
  const alone = { ...twin(1), isMultipleBirth: false, multipleDeliveryGroupId: undefined };
  expect((await post('/registry/births', alone)).code).toBe('DUPLICATE_BIRTH');
  expect((await post('/registry/births', twin(1))).status).toBe(201);
});

test('why a birth was registered late, and who approved that, can be read', async () => {
  const [approver] = (await world.records('ehr', 'staff')).filter(each => each.role === 'Head Nurse');
  const late = {
    ...twin(1),
    dateOfBirth: new Date(Date.now() - 72 * 3_600_000).toISOString(),
    backDateReason: 'other',
    backDateReasonNote: 'Born at sea',
    backDateApprovedBy: approver!.userId,
  };
  const { data } = await post('/registry/births', late);
  const found = await post(`/registry/births?search=${data.registrationNumber}`, undefined, 'GET');
  expect(found.data).toHaveLength(1);
  expect(birthOf(data)).toMatchObject({
    backDateReasonNote: 'Born at sea',
    backDateApproverName: approver!.name,
  });
});

test('a cot that somebody has taken registers nobody', async () => {
  await world.put('ehr', 'beds', [
    {
      _id: 'cot',
      bedNumber: 'NU-04',
      status: 'occupied',
      facilityId: (await world.signIn('doctor')).facilityId,
    },
  ]);
  const refused = await post('/registry/births', { ...twin(1), nicuAdmission: { bedId: 'cot' } });
  expect(refused).toMatchObject({ status: 409, message: expect.stringMatching(/\bbed\b/i) });
  expect(await world.records('ehr', 'births')).toEqual([]);
  expect((await world.records('ehr', 'patients')).length).toBe(1);
});

test('wherever somebody chooses a baby, it is said which of the twins it is', async () => {
  const { getCurrentShift } = await import('#areas/nursing/services/shifts');
  const { stopsOf } = await import('#areas/nursing/medicines/round');
  const twins = [await post('/registry/births', twin(1)), await post('/registry/births', twin(2))];
  const [, second] = twins.map(({ data }) => String(data.childPatientId));
  const nurse = await world.signIn('nurse');
  const shift = getCurrentShift();
  await world.put('ehr', 'beds', [{ _id: 'cot', bedNumber: 'NU-04', patientId: second, wardId: 'w1' }]);
  await world.put('ehr', 'nurse-ward-assignments', [
    { ...shift, nurseId: nurse.user.id, wardId: 'w1', bedIds: ['cot'], facilityId: nurse.facilityId },
  ]);
  await world.put('ehr', 'blood-bank/transfusion-requests', [
    { _id: 'r1', patientId: second, facilityId: nurse.facilityId, status: 'pending' },
  ]);
  const read = (path: string) => post(path, undefined, 'GET').then(({ data }) => data);
  const query = `shiftDate=${shift.shiftDate}&shiftType=${shift.shiftType}`;
  const board = await read(`/nurses/${nurse.user.id}/shift-board?${query}`);
  const [request] = await read('/blood-bank/transfusion-requests');
  for (const patient of [board.beds[0].patient, request.patient]) {
    expect(patient.name).toBe('Baby of Mere Vuli, 2nd twin');
    expect(babyMark(patient)).toMatch(/^2nd twin, \d\d:\d\d/);
  }
  const [stop] = stopsOf([{ ...board.beds[0], patientId: second, patientName: 'Baby of Mere Vuli' }]);
  expect(babyMark(stop!.patient)).toMatch(/^2nd twin/);
});

test('a newborn keeps its name and follows its mother, until somebody names it', async () => {
  const { facilityId } = await world.signIn('doctor');
  await world.put('ehr', 'patients', [
    { _id: 'other', fullName: 'Ana Kila', firstName: 'Ana', lastName: 'Kila', gender: 'female', facilityId },
  ]);
  const { data: birth } = await post('/registry/births', { ...twin(1), isMultipleBirth: false });
  const at = `/registry/births/${birth._id}`;
  const child = async () =>
    (await world.records('ehr', 'patients')).find(each => each._id === birth.childPatientId)!;
  await post(`/patients/${birth.childPatientId}`, { bloodGroup: 'A+', firstName: '' }, 'PATCH');
  expect(await child()).toMatchObject({ fullName: 'Baby of Mere Vuli', bloodGroup: 'A+' });
  await post(at, { motherId: 'other' }, 'PATCH');
  const moved = { fullName: 'Baby of Ana Kila', lastName: 'Kila', linkedMotherId: 'other' };
  expect(await child()).toMatchObject(moved);
  await post(at, { childLastName: 'Kila' }, 'PATCH');
  await post('/patients/other', { lastName: 'Tamate' }, 'PATCH');
  expect(await child()).toMatchObject({ fullName: 'Baby of Ana Tamate', lastName: 'Tamate' });
  const toCall = { emergencyContactName: 'Ana Tamate', emergencyContactRelationship: 'Mother' };
  await post(`/patients/${birth.childPatientId}`, { emergencyContactPhone: '7123 4567' }, 'PATCH');
  const { data: read } = await post(`/patients/${birth.childPatientId}`, undefined, 'GET');
  expect(read).toMatchObject({ ...toCall, emergencyContactPhone: '7123 4567' });
  expect((await post(at, undefined, 'GET')).data).toMatchObject({ childLastName: 'Tamate' });
  await post(`/patients/${birth.childPatientId}`, { firstName: 'Sione' }, 'PATCH');
  await post(at, { childLastName: 'Tau' }, 'PATCH');
  expect(await child()).toMatchObject({ fullName: 'Sione Tau' });
  const asked = { documentType: 'birth_certificate', sourceRecordId: birth._id };
  const { data: paper } = await post('/documents/generate', asked);
  expect(paper.content).toMatchObject({
    child: { firstName: 'Sione', lastName: 'Tau', gender: 'Female' },
    delivery: { deliveryMode: 'Caesarean emergency' },
  });
});

test('a birth date, a sex and a name that the front desk corrects stand in the register too', async () => {
  const { data: birth } = await post('/registry/births', { ...twin(1), isMultipleBirth: false });
  const at = `/patients/${birth.childPatientId}`;
  const { data: child } = await post(at, undefined, 'GET');
  const dayBefore = new Date(Date.parse(child.dateOfBirth) - 86_400_000).toISOString().slice(0, 10);
  await post(at, { dateOfBirth: dayBefore, gender: 'male', firstName: 'Sione' }, 'PATCH');
  const entry = (await world.records('ehr', 'births')).find(({ _id }) => _id === birth._id);
  expect(entry).toMatchObject({ childGender: 'male', childFirstName: 'Sione' });
  // The hour was never wrong.
  expect(Date.parse(birth.dateOfBirth) - Date.parse(String(entry?.dateOfBirth))).toBe(86_400_000);
});

test('no correction moves a birth into the future', async () => {
  const { data: birth } = await post('/registry/births', twin(1));
  const dateOfBirth = new Date(Date.now() + 86_400_000).toISOString();
  expect((await post(`/registry/births/${birth._id}`, { dateOfBirth }, 'PATCH')).status).toBe(400);
  expect(await world.records('ehr', 'births')).toMatchObject([{ dateOfBirth: birth.dateOfBirth }]);
});

test('a baby that falls ill after its registration comes into the newborn unit, if its cot is free', async () => {
  const { facilityId } = await world.signIn('doctor');
  const cot = { facilityId, wardId: 'w1', bedNumber: 'NU-04' };
  await world.put('ehr', 'wards', [
    { _id: 'w1', type: 'nicu', name: 'Newborn unit', facilityId },
    { _id: 'w2', type: 'general', name: 'Paediatrics', facilityId },
  ]);
  await world.put('ehr', 'beds', [
    { _id: 'taken', ...cot, status: 'occupied' },
    { _id: 'free', ...cot, status: 'available' },
  ]);
  const threeDaysAgo = new Date(Date.now() - 3 * 86_400_000).toISOString();
  const { data: birth } = await post('/registry/births', { ...twin(1), dateOfBirth: threeDaysAgo });
  const admission = { patientId: birth.childPatientId, birthRegistryId: birth._id };
  expect((await post('/nicu/admissions', { ...admission, bedId: 'taken' })).status).toBe(409);
  expect(await world.records('ehr', 'encounters')).toEqual([]);
  const before = new Date().toISOString();
  const admitted = await post('/nicu/admissions', {
    ...admission,
    bedId: 'free',
    admissionReason: 'jaundice',
  });
  expect(admitted).toMatchObject({ status: 201, data: { bedId: 'free', admissionReason: 'jaundice' } });
  const [stay] = await world.records('ehr', 'encounters');
  expect(String(stay!.admissionDate) >= before).toBe(true);
  // A weight that is corrected in the register is corrected at the cot.
  await post(`/registry/births/${birth._id}`, { birthWeightGrams: 1870 }, 'PATCH');
  const stays = async () =>
    (await post('/nicu/admissions?filter=active', undefined, 'GET')).data.map(nicuAdmissionOf);
  expect(await stays()).toMatchObject([{ birthWeightGrams: 1870, latestVitals: { weightGrams: 1870 } }]);
  const history = await post(`/nicu/patients/${birth.childPatientId}/history`, undefined, 'GET');
  expect(history.data).toMatchObject([{ birthWeightGrams: 1870, admissionReason: 'jaundice' }]);
  // Fluids and doses go by the last weighing, whoever did it.
  const weighedAt = new Date().toISOString();
  await post(`/growth-patient-vitals/${birth.childPatientId}`, { weight: 1.95, recordedAt: weighedAt });
  expect(await stays()).toMatchObject([{ latestVitals: { weightGrams: 1950, weighedAt } }]);
  // The next ward is asked for a bed: a newborn may have no doctor in whose list it would stand.
  await post(`/nicu/admissions/${admitted.data._id}/discharge`, { wardId: 'w2' }, 'PATCH');
  expect(await world.records('ehr', 'transfers')).toMatchObject([{ status: 'pending', toWardId: 'w2' }]);
});

test('the nurses of the newborn unit hear of a baby that comes from the labour ward or theatre, cot or not', async () => {
  const { getCurrentShift } = await import('#areas/nursing/services/shifts');
  const { user, facilityId } = await world.signIn('nurse');
  const shift = getCurrentShift();
  const { timeZone: timezone } = Intl.DateTimeFormat().resolvedOptions();
  await world.put('ehr', 'roster-settings', [{ _id: facilityId, timezone }]);
  await world.put('ehr', 'wards', [{ _id: 'w1', type: 'nicu', name: 'Newborn unit', facilityId }]);
  await world.put('ehr', 'beds', [
    {
      _id: 'cot',
      bedNumber: 'NU-04',
      wardId: 'w1',
      wardName: 'Newborn unit',
      status: 'available',
      facilityId,
    },
  ]);
  await world.put('ehr', 'nurse-ward-assignments', [
    { ...shift, nurseId: user.id, wardId: 'w1', bedIds: ['cot'], facilityId },
  ]);
  const nicuAdmission = { admissionReason: 'respiratory_distress' };
  const born = [
    await post('/registry/births', { ...twin(1), nicuAdmission: { ...nicuAdmission, bedId: 'cot' } }),
    await post('/registry/births', { ...twin(2), nicuAdmission }),
  ];
  const told = (await world.records('ehr', 'notifications')).filter(each => each.recipientUserId === user.id);
  expect(told.map(({ message }) => message)).toEqual([
    'Baby of Mere Vuli, respiratory distress, cot NU-04',
    'Baby of Mere Vuli, 2nd twin, respiratory distress, no cot yet',
  ]);
  const query = `shiftDate=${shift.shiftDate}&shiftType=${shift.shiftType}`;
  const board = await post(`/nurses/${user.id}/shift-board?${query}`, undefined, 'GET');
  expect(board.data.beds).toMatchObject(
    born.map(({ data }, at) => ({
      patient: { id: data.childPatientId },
      bedNumber: at === 0 ? 'NU-04' : 'No bed yet',
    })),
  );
});

test('of two newborn units a baby waits for a cot in that of its twin, else in that of its mother’s department', async () => {
  const facilityId = (await world.signIn('doctor')).facilityId;
  await world.put('ehr', 'wards', [
    { _id: 'u1', type: 'nicu', name: 'Newborn unit', departmentId: 'paediatrics', facilityId },
    { _id: 'u2', type: 'nicu', name: 'Beside the mothers', departmentId: 'obstetrics', facilityId },
    { _id: 'm', type: 'maternity', name: 'Maternity', departmentId: 'obstetrics', facilityId },
  ]);
  await world.put('ehr', 'encounters', [
    { _id: 's', patientId: 'mother', type: 'IPD', status: 'active', wardId: 'm', facilityId },
  ]);
  const cot = { _id: 'cot', bedNumber: 'NU-04', wardId: 'u1', status: 'available', facilityId };
  await world.put('ehr', 'beds', [cot]);
  const unitOf = async (order: number, bedId?: string, group = 'group') => {
    const birth = { ...twin(order), multipleDeliveryGroupId: group, nicuAdmission: { bedId } };
    const { data } = await post('/registry/births', birth);
    const stays = await world.records('ehr', 'encounters');
    return stays.find(({ patientId }) => patientId === data.childPatientId)?.wardId;
  };
  expect([await unitOf(1), await unitOf(2, 'cot', 'other'), await unitOf(3, undefined, 'other')]).toEqual([
    'u2',
    'u1',
    'u1',
  ]);
});

test('where nobody was given the newborn unit in this shift, whoever heads it hears of a baby that comes', async () => {
  const { facilityId, user } = await world.signIn('doctor');
  const unit = { _id: 'u1', type: 'nicu', name: 'Newborn unit', departmentId: 'paediatrics', facilityId };
  await world.put('ehr', 'wards', [unit]);
  await world.put('ehr', 'departments', [{ _id: 'paediatrics', headOfDepartmentId: 'head', facilityId }]);
  const birth = { ...twin(1), attendingClinicianId: user.id, nicuAdmission: {} };
  expect((await post('/registry/births', birth)).status).toBe(201);
  expect(await world.records('ehr', 'notifications')).toMatchObject([
    { recipientUserId: 'head', title: 'A baby comes into the newborn unit' },
  ]);
});

test('the newborn unit hears of a baby that still lies in the bed of another ward', async () => {
  const { getCurrentShift } = await import('#areas/nursing/services/shifts');
  const { user, facilityId } = await world.signIn('nurse');
  const { timeZone: timezone } = Intl.DateTimeFormat().resolvedOptions();
  await world.put('ehr', 'roster-settings', [{ _id: facilityId, timezone }]);
  await world.put('ehr', 'wards', [
    { _id: 'w1', type: 'nicu', name: 'Newborn unit', facilityId },
    { _id: 'w2', type: 'general', name: 'Paediatrics', facilityId },
    { _id: 'w3', type: 'nicu', name: 'Special care', facilityId },
  ]);
  const cover = { ...getCurrentShift(), facilityId };
  await world.put('ehr', 'nurse-ward-assignments', [
    // At night one nurse has both units.
    ...['w1', 'w3'].map(wardId => ({ ...cover, nurseId: user.id, wardId, bedIds: [] })),
    { ...cover, nurseId: 'of paediatrics', wardId: 'w2', bedIds: ['p'] },
  ]);
  const { data: birth } = await post('/registry/births', twin(1));
  const patientId = birth.childPatientId;
  const place = { wardId: 'w2', ward: 'Paediatrics', bedId: 'p', bedNumber: 'P-02' };
  await world.put('ehr', 'beds', [{ _id: 'p', ...place, status: 'occupied', facilityId }]);
  await world.put('ehr', 'encounters', [
    {
      _id: 's',
      patientId,
      type: 'IPD',
      status: 'active',
      startedAt: birth.dateOfBirth,
      facilityId,
      ...place,
    },
  ]);
  await post('/nicu/admissions', { patientId, birthRegistryId: birth._id, admissionReason: 'jaundice' });
  const told = (await world.records('ehr', 'notifications')).filter(({ title }) =>
    /newborn unit/.test(String(title)),
  );
  expect(told.map(each => [each.recipientUserId, each.message])).toEqual([
    [user.id, 'Baby of Mere Vuli, jaundice, no cot yet, now in Paediatrics, Bed P-02'],
  ]);
});
