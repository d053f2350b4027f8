import { afterEach, beforeEach, expect, test } from 'vitest';
import { type Held, openWorld, type SignedIn, type TestWorld } from '#servers/kit/testWorld';

let world: TestWorld;
let doctor: SignedIn;

beforeEach(async () => {
  world = await openWorld();
  doctor = await world.signIn('doctor');
});
afterEach(() => world.close());

const save = async (changes: object, headers = {}) => {
  const response = await fetch(`${world.settings.apiBaseUrl}/patients/ada`, {
    method: 'PATCH',
    headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${doctor.token}`, ...headers },
    body: JSON.stringify(changes),
  });
  expect(response.status).toBe(200);
};

test.each([
  [
    'found',
    [['Dust'], ['Dust', 'Penicillin'], ['Dust', 'Penicillin', 'Latex']].map(allergies => ({ allergies })),
  ],
  ['known from an older record', [{ village: 'Gerehu' }, { nationalId: 'N1' }, { nationalId: 'N1' }]],
  [
    'known from a record of the same name and birth date',
    [{ dateOfBirth: '1990-05-01' }, { village: 'Gerehu' }],
  ],
])(
  'an allergy to a running medicine that is %s is told to its prescriber and whoever is responsible, once',
  async (_, changes) => {
    const { facilityId } = doctor;
    await world.put('ehr', 'patients', [
      { _id: 'ada', firstName: 'Ada', lastName: 'Low', facilityId },
      {
        _id: 'before',
        firstName: 'Ada',
        lastName: 'Low',
        dateOfBirth: '1990-05-01',
        facilityId,
        nationalId: 'N1',
        allergies: ['Penicillin'],
      },
    ]);
    await world.put('ehr', 'encounters', [
      { _id: 's1', patientId: 'ada', facilityId, type: 'IPD', status: 'active', doctorId: doctor.user.id },
    ]);
    const order = { kind: 'medication', patientId: 'ada', facilityId, doctorId: 'prescriber' };
    await world.put('ehr', 'orders', [
      { ...order, _id: 'o1', medicationName: 'Amoxicillin', status: 'active' },
      { ...order, _id: 'o2', medicationName: 'Ampicillin', status: 'stopped' },
    ]);
    for (const change of changes) await save(change);
    const told = (await world.records<Held>('ehr', 'notifications')).filter(each => each.patientId === 'ada');
    expect(told.map(each => each.recipientUserId).sort()).toEqual([doctor.user.id, 'prescriber'].sort());
    expect(told[0]?.message).toMatch(/^Ada Low: Amoxicillin: /);
  },
);

const takesAmoxicillin = async () => {
  const { facilityId } = doctor;
  const names = { firstName: 'Ada', lastName: 'Low', fullName: 'Ada Low' };
  await world.put('ehr', 'patients', [{ ...names, _id: 'ada', dateOfBirth: '1990-05-12', facilityId }]);
  const order = { kind: 'medication', medicationName: 'Amoxicillin', doctorId: 'prescriber' };
  await world.put('ehr', 'orders', [{ ...order, _id: 'o1', patientId: 'ada', status: 'active', facilityId }]);
};

const write = async (path: string, body: object, { token } = doctor) => {
  const response = await fetch(world.settings.apiBaseUrl + path, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` },
    body: JSON.stringify(body),
  });
  return (await response.json()).data;
};

const toldToPrescriber = async () =>
  (await world.records<Held>('ehr', 'notifications')).filter(each => each.recipientUserId === 'prescriber');

test.each([
  ['a form', undefined, /Penicillin allergy/],
  // Its name may tell what a clinic keeps to itself.
  ['a form of a clinic', 'clinic', /An allergy in a restricted form/],
])(
  'an allergy that stands in %s alone is told to whoever prescribed a medicine against it',
  async (_, restrictedToDepartment, words) => {
    const { facilityId, user } = doctor;
    await takesAmoxicillin();
    await world.put('ehr', 'accounts', [{ _id: user.id, departmentId: 'clinic' }]);
    const fields = [{ code: 'a', label: 'Allergies', type: 'text', section: 's' }];
    const version = {
      version: 1,
      formCode: 'CF_A',
      formName: 'Intake',
      fields,
      sections: [{ key: 's', title: 'History' }],
    };
    const form = {
      _id: 'f',
      formCode: 'CF_A',
      status: 'active',
      currentVersion: 1,
      versions: [version],
      placements: [],
    };
    await world.put('ehr', 'custom-forms', [{ ...form, restrictedToDepartment, facilityId }]);
    await write('/custom-forms/fill/CF_A/entries', { patientId: 'ada', data: { a: 'Penicillin' } });
    const message = expect.stringMatching(words);
    expect(await toldToPrescriber()).toMatchObject([{ title: 'Allergy to a running medicine', message }]);
  },
);

test('an allergy on a scanned paper is told to whoever prescribed a medicine against it', async () => {
  await takesAmoxicillin();
  const admin = await world.signIn('admin');
  const fields = [{ code: 'allergen', value: 'Penicillin' }];
  const instances = [{ instanceId: '1', templateCode: 'ALLERGY', included: true, fields }];
  const review = { revision: 1, extractionStatus: 'ready', draft: { instances } };
  const { facilityId } = admin;
  await world.put('ehr', 'document-ocr', [{ _id: 'paper', patientId: 'ada', facilityId, review }]);
  const confirmed = { confirmSamePerson: true, revision: 1 };
  const saved = await write('/document-ocr/paper/review/assign', confirmed, admin);
  expect(saved).toMatchObject({ items: [{ status: 'saved' }] });
  expect(await toldToPrescriber()).toHaveLength(1);
});

test('an allergy in a summary from overseas is told to whoever prescribed a medicine against it', async () => {
  await takesAmoxicillin();
  const entry = [
    { resourceType: 'Patient', name: [{ text: 'Ada Low' }], birthDate: '1990-05-12' },
    { resourceType: 'AllergyIntolerance', code: { text: 'Penicillin' } },
    { resourceType: 'Condition', code: { text: 'Asthma' } },
  ].map(resource => ({ resource }));
  await world.put('ehr', 'overseas-summaries', [{ _id: 'd', patientId: 'ada', bundle: { entry } }]);
  await write('/patients/ada/overseas-summaries/d/add', { items: ['allergies-0', 'problems-0'] });
  expect(await toldToPrescriber()).toHaveLength(1);
  // Lists read the illnesses in the patient's own record.
  expect(await world.records('ehr', 'patients')).toMatchObject([{ chronicConditions: 'Asthma' }]);
});

test('a medicine runs until the end of its last day at the hospital, also where a computer has the next one', async () => {
  await takesAmoxicillin();
  const { facilityId } = doctor;
  // There it is always a day later than here.
  const [timezone, elsewhere] = ['Pacific/Pago_Pago', 'Pacific/Kiritimati'];
  await world.put('ehr', 'roster-settings', [{ _id: facilityId, timezone }]);
  const endDate = new Date().toLocaleDateString('sv-SE', { timeZone: timezone });
  await world.put('ehr', 'orders', [{ _id: 'o1', endDate }]);
  await save({ allergies: ['Penicillin'] }, { 'x-timezone': elsewhere });
  expect(await toldToPrescriber()).toHaveLength(1);
});

test('an allergy to a running medicine reaches whoever is on call while the doctors are at home', async () => {
  const { facilityId } = doctor;
  const onCall = (await world.records<Held>('ehr', 'staff')).find(each => each.userId === doctor.user.id)!;
  const days = [-1, 0, 1].map(day => new Date(Date.now() + day * 86_400_000).toISOString().slice(0, 10));
  await world.put(
    'ehr',
    'roster-on-call',
    days.map(onCallDate => ({
      _id: onCallDate,
      onCallDate,
      tier: 1,
      staffId: onCall._id,
      status: 'scheduled',
      facilityId,
    })),
  );
  await world.put('ehr', 'patients', [{ _id: 'ada', firstName: 'Ada', lastName: 'Low', facilityId }]);
  await world.put('ehr', 'orders', [
    {
      _id: 'o1',
      kind: 'medication',
      patientId: 'ada',
      facilityId,
      doctorId: 'at home',
      medicationName: 'Amoxicillin',
      status: 'active',
    },
  ]);
  await save({ allergies: ['Penicillin'] });
  const told = (await world.records<Held>('ehr', 'notifications')).filter(each => each.patientId === 'ada');
  expect(told.map(each => each.recipientUserId).sort()).toEqual([doctor.user.id, 'at home'].sort());
});

test('the birth date of somebody who came without one has the doses of adults checked again', async () => {
  const { facilityId } = doctor;
  await world.put('ehr', 'patients', [{ _id: 'ada', firstName: 'Ada', lastName: 'Low', facilityId }]);
  const order = { kind: 'medication', patientId: 'ada', facilityId, doctorId: doctor.user.id };
  const dose = { dosage: 1, dosageUnit: 'g', route: 'oral', frequency: 'four_times_daily' };
  await world.put('ehr', 'orders', [
    { ...order, ...dose, _id: 'o1', medicationName: 'Paracetamol', status: 'active' },
  ]);
  const told = async () =>
    (await world.records<Held>('ehr', 'notifications')).filter(each => each.patientId === 'ada');
  await save({ village: 'Gerehu' });
  expect(await told()).toEqual([]);
  await save({ dateOfBirth: new Date(Date.now() - 600 * 86_400_000).toISOString().slice(0, 10) });
  expect(await told()).toMatchObject([
    { recipientUserId: doctor.user.id, message: expect.stringMatching(/^Ada Low: Paracetamol: /) },
  ]);
});
