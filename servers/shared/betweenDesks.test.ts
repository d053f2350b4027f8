import { afterAll, beforeAll, expect, test } from 'vitest';
import { getCurrentShift } from '#areas/nursing/services/shifts';
import { type Held, openWorld, type TestWorld } from '#servers/kit/testWorld';

let world: TestWorld;
const people: Record<string, Awaited<ReturnType<TestWorld['signIn']>>> = {};

beforeAll(async () => {
  world = await openWorld({ sample: true });
  for (const as of ['superadmin', 'doctor', 'headnurse', 'twostep']) people[as] = await world.signIn(as);
});
afterAll(() => world.close());

async function ask(as: string, method: string, path: string, body?: object) {
  const response = await fetch(`${world.settings.apiBaseUrl}${path}`, {
    method,
    headers: {
      authorization: `Bearer ${people[as]!.token}`,
      'content-type': 'application/json',
      'idempotency-key': crypto.randomUUID(),
    },
    ...(body && { body: JSON.stringify(body) }),
  });
  const answer = await response.json();
  return { status: response.status, code: answer.code, data: answer.data };
}

const here = () => people.doctor!.facilityId;
const held = async (table: string) =>
  (await world.records('ehr', table)).filter(each => each.facilityId === here());

const taken = new Set<unknown>();
/** Somebody in a bed whom no operation is planned for. */
async function inpatient(): Promise<Held> {
  for (const { patientId } of await held('theatre-bookings')) taken.add(patientId);
  const stay = (await held('encounters')).find(
    each => each.type === 'IPD' && each.status === 'active' && each.bedId && !taken.has(each.patientId),
  )!;
  taken.add(stay.patientId);
  return stay;
}

const theatres = '/operating-theatres/bookings';
/** An operation in a theatre of its own, so that nothing else runs there. */
async function book(patientId: unknown, more = {}): Promise<string> {
  const [sample] = await held('operating-theatres');
  const id = crypto.randomUUID();
  await world.put('ehr', 'operating-theatres', [{ ...sample, _id: id, id, status: 'active' }]);
  const { data } = await ask('superadmin', 'POST', theatres, {
    theatreId: id,
    patientId,
    procedureNameSnapshot: 'Laparotomy',
    durationMinutes: 30,
    surgeonId: people.twostep!.user.id,
    surgeonNameSnapshot: 'Michael Sere',
    anesthetistNameSnapshot: 'Ruth Temu',
    scheduledStart: new Date(Date.now() + 3_600_000),
    ...more,
  });
  return data._id;
}
const become = (id: string, status: string, more = {}) =>
  ask('superadmin', 'PATCH', `${theatres}/${id}/status`, { status, ...more });

async function begin(patientId: unknown): Promise<string> {
  const id = await book(patientId);
  await become(id, 'confirmed');
  expect((await become(id, 'in_progress')).status).toBe(200);
  return id;
}

const bedOf = async (id: unknown) =>
  (await ask('headnurse', 'GET', '/bed-management/beds?limit=500')).data.find(
    (each: Held) => each._id === id,
  );

test('"In theatre" stands at the bed of whoever is there, also after a move, and at no other', async () => {
  const stay = await inpatient();
  const operation = await begin(stay.patientId);
  expect(await bedOf(stay.bedId)).toMatchObject({ patientId: stay.patientId, inTheatre: true });

  const free = (await held('beds')).find(each => each.status === 'available')!;
  const move = {
    admissionId: stay._id,
    toWardId: free.wardId,
    toBedId: free._id,
    isRequest: false,
    reason: 'Closer to theatre',
  };
  expect((await ask('headnurse', 'POST', '/inpatient/transfers', move)).status).toBeLessThan(300);
  expect(await bedOf(free._id)).toMatchObject({ patientId: stay.patientId, inTheatre: true });
  expect((await bedOf(stay.bedId)).inTheatre).toBeFalsy();
  await world.put('ehr', 'encounters', [{ _id: stay._id, startedAt: new Date().toISOString() }]);
  const { data: activity } = await ask('superadmin', 'GET', '/dashboard/activity-feed?limit=500');
  expect(activity.find((each: Held) => each.id === `${stay._id} in`)).toMatchObject({ details: stay.ward });

  await become(operation, 'completed', { outcome: 'successful', keepSameBed: true });
  const back = async () => {
    const { patientId, inTheatre, isOnTheWay } = await bedOf(free._id);
    return patientId === stay.patientId && !inTheatre && !isOnTheWay;
  };
  expect(await bedOf(free._id)).toMatchObject({ inTheatre: false, isOnTheWay: true });
  // Nobody has recorded the arrival.
  const left = (hours: number) => ({ actualEndTime: new Date(Date.now() - hours * 3_600_000).toISOString() });
  await world.put('ehr', 'theatre-bookings', [{ _id: operation, ...left(2) }]);
  expect(await back()).toBe(true);
  // After any reading that the sample hospital has of them.
  await world.put('ehr', 'theatre-bookings', [{ _id: operation, ...left(0) }]);
  expect(await back()).toBe(false);
  // Measured where they have arrived, be it intensive care.
  const [icuAdmissionId, recordedAt] = [stay._id, new Date().toISOString()];
  await world.put('ehr', 'icu-vitals', [{ icuAdmissionId, heartRate: 80, recordedAt }]);
  expect(await back()).toBe(true);
});

test('who comes from the emergency department is looked for in theatre and in recovery, and somebody finds a bed', async () => {
  const [sample] = await held('patients');
  const patientId = 'emergency';
  const who = { ...sample, _id: patientId, id: patientId, fullName: 'Lucy Kep', isDeceased: false };
  await world.put('ehr', 'patients', [who]);
  await ask('headnurse', 'POST', '/emergency', { patientId, chiefComplaint: 'Belly pain' });
  const visit = async () =>
    (await ask('headnurse', 'GET', `/emergency?patientId=${patientId}`)).data.map((each: Held) => [
      each.status,
      each.away,
    ]);
  expect(await visit()).toEqual([['arrived', undefined]]);
  const bookingId = await begin(patientId);
  const inTheatre = [['treatment_in_progress', expect.stringContaining('Theatre')]];
  expect(await visit()).toEqual(inTheatre);
  // A bed that somebody else has is refused, and they are looked for where they were.
  const { _id: postOpBedId } = (await held('beds')).find(each => each.status === 'occupied')!;
  expect((await become(bookingId, 'completed', { outcome: 'successful', postOpBedId })).status).toBe(409);
  expect(await visit()).toEqual(inTheatre);
  await become(bookingId, 'completed', { outcome: 'successful', keepSameBed: true });
  expect(await visit()).toEqual([['treatment_in_progress', expect.stringContaining('On the way from')]]);
  const { data } = await ask('superadmin', 'POST', `${theatres}/recovery`, {
    bookingId,
    postOpDestination: 'ICU',
  });
  expect(await visit()).toEqual([['treatment_in_progress', 'Recovery']]);
  const told = (await world.records('ehr', 'notifications')).filter(each => each.patientId === patientId);
  expect(told).toContainEqual(
    expect.objectContaining({
      recipientUserId: people.headnurse!.user.id,
      message: 'Lucy Kep is in recovery and has no bed. Wanted: ICU.',
    }),
  );
  await ask('superadmin', 'PATCH', `${theatres}/recovery/${data._id}/discharge`, {});
  expect(await visit()).toEqual([['treatment_in_progress', undefined]]);
});

test('whom triage keeps apart is kept apart on the way to the ward and in its bed', async () => {
  const [sample] = await held('patients');
  const patientId = 'measles';
  const who = { _id: patientId, id: patientId, isDeceased: false, linkedMotherId: undefined };
  await world.put('ehr', 'patients', [{ ...sample, ...who }]);
  const visit = (await ask('headnurse', 'POST', '/emergency', { patientId, chiefComplaint: 'Rash' })).data;
  const told = async () =>
    (await ask('headnurse', 'GET', `/patients/${patientId}`)).data.warnings
      .filter((each: Held) => each.kind === 'isolation')
      .map((each: Held) => each.text);
  expect(await told()).toEqual([]);
  const triage = (notes: string) =>
    ask('headnurse', 'POST', `/emergency/${visit._id}/triage`, { vitals: { heartRate: 120 }, notes });
  await triage('Suspected measles: airborne isolation');
  // Whoever measures again writes nothing of it.
  await triage('Sleeps');
  expect(await told()).toEqual(['Airborne precautions']);
  const bed = (await held('beds')).find(each => each.status === 'available')!;
  const admission = { emergencyVisitId: visit._id, toBedId: bed._id };
  expect((await ask('headnurse', 'POST', '/inpatient/admissions/from-emergency', admission)).status).toBe(
    201,
  );
  expect(await told()).toEqual(['Airborne precautions']);
});

test('what a doctor finds in the emergency department, and what was told at the door, is read on the ward', async () => {
  const [sample] = await held('patients');
  const patientId = 'heart';
  await world.put('ehr', 'patients', [{ ...sample, _id: patientId, id: patientId, isDeceased: false }]);
  const complaint = { patientId, chiefComplaint: 'Chest pain', presentingSymptoms: 'since two hours' };
  const { _id: emergencyVisitId } = (await ask('headnurse', 'POST', '/emergency', complaint)).data;
  const diagnoses = [{ diagnosisText: 'Acute myocardial infarction', icdCode: 'I21.9' }];
  await ask('doctor', 'POST', '/outpatient/visits/create-visit/new', { patientId, diagnoses });
  const toBedId = (await held('beds')).find(each => each.status === 'available')!._id;
  const admission = { emergencyVisitId, toBedId };
  await ask('headnurse', 'POST', '/inpatient/admissions/from-emergency', admission);
  const visits = (await held('encounters')).filter(each => each.patientId === patientId);
  expect(visits.map(({ type, diagnosis }) => `${type} ${diagnosis}`).sort()).toEqual([
    'ED Acute myocardial infarction',
    'IPD Acute myocardial infarction',
    'OPD Acute myocardial infarction',
  ]);
  const stay = visits.find(({ type }) => type === 'IPD');
  expect(stay).toMatchObject({ reasonForVisit: 'Chest pain: since two hours' });
});

test('whoever gets a bed while the doctor still writes was seen once, and the ward reads why', async () => {
  const [sample] = await held('patients');
  const patientId = 'arm';
  await world.put('ehr', 'patients', [{ ...sample, _id: patientId, id: patientId, isDeceased: false }]);
  const { user } = await world.signIn('doctor');
  const booked = await ask('headnurse', 'POST', '/appointments', { patientId, providerId: user.id });
  await ask('headnurse', 'PATCH', `/appointments/${booked.data._id}/check-in`);
  const visits = async () => (await held('encounters')).filter(each => each.patientId === patientId);
  const [visit] = await visits();
  const toBedId = (await held('beds')).find(each => each.status === 'available')!._id;
  const admission = { outpatientVisitId: visit!._id, toBedId };
  await ask('headnurse', 'POST', '/inpatient/admissions/from-outpatient', admission);
  await ask('doctor', 'POST', '/outpatient/visits/create-visit/new', {
    patientId,
    chiefComplaints: [{ category: 'other', description: 'Fell on her arm' }],
    diagnoses: [{ diagnosisText: 'Fracture of lower end of radius', icdCode: 'S52.5' }],
  });
  expect((await visits()).map(each => [each.type, each.status, each.diagnosis, each.reasonForVisit])).toEqual(
    [
      ['OPD', 'completed', 'Fracture of lower end of radius', 'Fell on her arm'],
      ['IPD', 'active', 'Fracture of lower end of radius', 'Fell on her arm'],
    ],
  );
});

test('after a death in theatre no department is waited for, and none takes the patient on', async () => {
  const { _id: stayId, patientId } = await inpatient();
  const department = (await held('departments')).find(each => each.name === 'Surgery')!;
  const asked = await ask('doctor', 'POST', '/consultation-requests', {
    patientId,
    departmentId: department._id,
    provisionalDiagnosis: 'Ileus',
    clinicalNotes: 'Please see',
  });
  const [referral] = await world.records('ehr', 'referrals');
  await world.put('ehr', 'referrals', [
    {
      ...referral,
      _id: 'late',
      id: 'late',
      patientId,
      status: 'sent',
      pathway: 'internal',
      priority: 'routine',
      referredFromFacility: here(),
      referredToFacility: here(),
      referredToDepartmentId: department._id,
    },
  ]);
  await become(await begin(patientId), 'completed', { outcome: 'death_on_table', keepSameBed: true });

  const requests = await held('consultation-requests');
  expect(requests.find(each => each._id === asked.data._id)).toMatchObject({ status: 'cancelled' });
  const accept = `/department-workspace/${department._id}/referrals/late/decision`;
  expect(await ask('superadmin', 'POST', accept, { decision: 'accept' })).toMatchObject({
    status: 422,
    code: 'PATIENT_DECEASED',
  });

  // The form proposes it.
  const home = { dischargeOutcome: 'discharged', continueAsOutpatient: true };
  await ask('headnurse', 'PATCH', `/inpatient/admissions/${stayId}/discharge`, home);
  const stay = (await held('encounters')).find(({ _id }) => _id === stayId);
  expect(stay).toMatchObject({ status: 'discharged', dischargeOutcome: 'died' });
});

test('who was taken for dead in theatre goes to recovery once that is taken back', async () => {
  const { patientId } = await inpatient();
  const bookingId = await begin(patientId);
  await become(bookingId, 'completed', { outcome: 'death_on_table', keepSameBed: true });
  const room = { bookingId, postOpDestination: 'RECOVERY' };
  expect((await ask('superadmin', 'POST', `${theatres}/recovery`, room)).status).toBe(409);
  const alive = await ask('superadmin', 'PATCH', `/patients/${patientId}`, { isDeceased: false });
  expect(alive.status).toBe(200);
  expect((await ask('superadmin', 'POST', `${theatres}/recovery`, room)).status).toBeLessThan(300);
});

test('who is stopped in theatre wakes up in recovery, which ends with a death and goes on once that is taken back', async () => {
  const stay = await inpatient();
  const { patientId } = stay;
  const bookingId = await begin(patientId);
  await become(bookingId, 'aborted', { cancelledReason: 'Arrhythmia' });
  const room = { bookingId, postOpDestination: 'RECOVERY' };
  const { data } = await ask('superadmin', 'POST', `${theatres}/recovery`, room);
  expect(await bedOf(stay.bedId)).toMatchObject({ patientId, inRecovery: true });

  const active = async () =>
    (await ask('superadmin', 'GET', `${theatres}/recovery/active`)).data.map(({ _id }: Held) => _id);
  expect(await active()).toContain(data._id);
  const seenAt = new Date().toISOString();
  const died = { dischargeSummary: 'Asystole', dischargeOutcome: 'died' };
  await ask('doctor', 'PATCH', `/inpatient/admissions/${stay._id}/discharge`, died);
  expect(await active()).not.toContain(data._id);
  const observe = (recordedAt: string) =>
    ask('superadmin', 'POST', `${theatres}/recovery/${data._id}/observations`, { painScore: 3, recordedAt });
  expect((await observe(seenAt)).status).toBeLessThan(300);
  expect((await observe(new Date().toISOString())).code).toBe('STATE_CHANGED');
  await ask('superadmin', 'PATCH', `/patients/${patientId}`, { isDeceased: false });
  expect(await active()).toContain(data._id);
});

test('the blood bank hears of blood that may not be needed any more, and frees it itself', async () => {
  const { user } = await world.signIn('scientist', 'lis');
  const stay = await inpatient();
  const { patientId } = stay;
  const of = { patientId, facilityId: here(), status: 'ready' };
  await world.put('ehr', 'blood-bank/transfusion-requests', [{ _id: 'asked', ...of }]);
  const bag = { _id: 'bag', unitNumber: 'BU-1', status: 'reserved', requestId: 'asked', facilityId: here() };
  await world.put('ehr', 'blood-bank/units', [bag]);
  await ask('superadmin', 'DELETE', `${theatres}/${await book(patientId)}`);
  const home = { dischargeSummary: 'Well', dischargeOutcome: 'recovered' };
  await ask('doctor', 'PATCH', `/inpatient/admissions/${stay._id}/discharge`, home);
  const told = (await world.records('lis', 'notifications')).filter(
    each => each.patientId === patientId && each.recipientUserId === user.id,
  );
  expect(told.map(each => String(each.message).split(': ').slice(1).join(': ')).sort()).toEqual([
    'Laparotomy was called off. Open requests: 1, kept: BU-1.',
    'discharged. Open requests: 1, kept: BU-1.',
  ]);
  expect((await held('blood-bank/units')).find(each => each._id === 'bag')).toMatchObject(bag);
});

test('the blood bank hears at once of whoever may be bleeding, and of nobody who can wait', async () => {
  const { user } = await world.signIn('scientist', 'lis');
  const { patientId } = await inpatient();
  const blood = { patientId, bloodGroupRequired: 'O_NEG', componentRequired: 'packed_red_cells' };
  for (const urgency of ['routine', 'stat'])
    await ask('doctor', 'POST', '/blood-bank/transfusion-requests', { ...blood, urgency, unitsRequested: 4 });
  const told = (await world.records('lis', 'notifications')).filter(
    each => each.patientId === patientId && each.recipientUserId === user.id,
  );
  expect(told).toMatchObject([{ title: 'Blood is needed at once', priority: 'urgent' }]);
  expect(told[0]?.message).toMatch(/: 4 × packed red cells, O-$/);
});

test('an emergency visit that nobody has closed takes no readings of today, and ends when its patient comes again', async () => {
  const [sample] = await held('patients');
  const startedAt = new Date(Date.now() - 3 * 86_400_000).toISOString();
  const old = { type: 'ED', status: 'active', startedAt, updatedAt: startedAt, facilityId: here() };
  const again = {
    clinic: { path: '/patients/clinic/care-team', doctorId: people.doctor!.user.id, startOpdVisit: true },
    comesBack: { path: '/emergency', patientId: 'comesBack', chiefComplaint: 'Fall' },
  };
  for (const [patientId, { path, ...body }] of Object.entries(again)) {
    await world.put('ehr', 'patients', [{ ...sample, _id: patientId, id: patientId, isDeceased: false }]);
    await world.put('ehr', 'encounters', [{ ...old, _id: `old ${patientId}`, patientId }]);
    const reading = await ask('doctor', 'POST', `/patient-vitals/${patientId}/heart-rate`, { rate: 80 });
    expect(reading).toMatchObject({ status: 200, data: { kind: 'heart-rate' } });
    expect(reading.data.encounterId).toBeUndefined();
    expect((await ask('headnurse', 'POST', path, body)).status).toBeLessThan(300);
    const visits = (await held('encounters')).filter(each => each.patientId === patientId);
    expect(visits.map(each => [each._id === `old ${patientId}`, each.status])).toEqual(
      expect.arrayContaining([
        [true, 'completed'],
        [false, 'active'],
      ]),
    );
  }
});

test('an operation whose bed for afterwards the ward has given to somebody else waits for another one', async () => {
  const [patient, other] = [await inpatient(), await inpatient()];
  const bed = (await held('beds')).find(each => each.status === 'available')!;
  const major = { isMajorCase: true, plannedPostOpBedId: bed._id };
  const id = await book(patient.patientId, major);
  const blockers = async () => (await ask('headnurse', 'GET', `${theatres}/${id}`)).data.blockers;
  expect(await blockers()).not.toHaveProperty('bed');
  const move = { admissionId: other._id, toWardId: bed.wardId, toBedId: bed._id, isRequest: false };
  expect((await ask('headnurse', 'POST', '/inpatient/transfers', { ...move, reason: 'Fire' })).status).toBe(
    201,
  );
  expect(await blockers()).toHaveProperty('bed', true);
});

test('the nurse of the bed hears of a changed operation, under the patient’s name of now', async () => {
  const { patientId } = await inpatient();
  const nurse = people.headnurse!.user.id;
  const care = { _id: 'prepares', patientId, role: 'nurse', doctorId: nurse, facilityId: here() };
  await world.put('ehr', 'care-assignments', [care]);
  const heard = async () =>
    (await world.records('ehr', 'notifications'))
      .filter(each => each.patientId === patientId && each.recipientUserId === nurse)
      .map(each => [each.title, String(each.message).startsWith('Mary Kep')]);
  const id = await book(patientId);
  const patient = (await held('patients')).find(each => each._id === patientId);
  await world.put('ehr', 'patients', [{ ...patient, fullName: 'Mary Kep' }]);
  await become(id, 'postponed', { postponedReason: 'No blood' });
  const scheduledStart = new Date(Date.now() + 26 * 3_600_000);
  await ask('superadmin', 'PATCH', `${theatres}/${id}/reschedule`, { scheduledStart });
  await ask('superadmin', 'DELETE', `${theatres}/${id}`);
  const stopped = await begin(patientId);
  await become(stopped, 'aborted', { cancelledReason: 'Arrhythmia' });
  const count = { phase: 'sign_out', countType: 'swab', initialCount: 10, addedCount: 0, finalCount: 9 };
  await ask('superadmin', 'POST', `${theatres}/${stopped}/counts`, count);
  expect(await heard()).toEqual(
    expect.arrayContaining([
      ['Operation postponed', true],
      ['Operation moved', true],
      ['Operation cancelled', true],
      ['Operation stopped', true],
      ['A count does not fit', true],
    ]),
  );
});

test('where the nurse of a bed has gone home early, her colleagues on the ward hear of its patient', async () => {
  const { patientId, bedId, wardId } = await inpatient();
  const colleague = people.headnurse!.user.id;
  const gone = (await held('nurse-ward-assignments'))
    .filter(each => (each.bedIds as unknown as string[]).includes(String(bedId)))
    .map(each => ({ ...each, endedAt: new Date().toISOString() }));
  const nextDoor = { nurseId: colleague, wardId, bedIds: ['next door'], facilityId: here() };
  await world.put('ehr', 'nurse-ward-assignments', [...gone, { ...nextDoor, ...getCurrentShift() }]);
  await become(await book(patientId), 'postponed', { postponedReason: 'No blood' });
  const heard = (await world.records('ehr', 'notifications')).filter(each => each.patientId === patientId);
  expect(heard).toContainEqual(
    expect.objectContaining({ recipientUserId: colleague, title: 'Operation postponed' }),
  );
});

test('what is measured in recovery alarms the ward’s doctor, and the operation is charged to its own stay', async () => {
  const stay = await inpatient();
  await world.put('ehr', 'encounters', [{ ...stay, doctorId: people.doctor!.user.id }]);
  const bookingId = await begin(stay.patientId);
  await become(bookingId, 'completed', { outcome: 'successful', keepSameBed: true });
  const room = { bookingId, postOpDestination: 'ward' };
  const recovery = (await ask('superadmin', 'POST', `${theatres}/recovery`, room)).data._id;
  await ask('superadmin', 'POST', `${theatres}/recovery/${recovery}/observations`, {
    vitalSigns: { systolicBP: '52', diastolicBP: '', spO2: '71' },
  });
  const alerts = (await ask('doctor', 'GET', `/dashboard/alerts/user/${people.doctor!.user.id}`)).data;
  const own = alerts.filter((each: Held) => each.patientId === stay.patientId);
  expect(own.map((each: Held) => each.title)).toContain('SpO₂ 71 % · Blood pressure 52/? mmHg');

  const home = { dischargeSummary: 'Well', dischargeOutcome: 'recovered' };
  expect((await ask('doctor', 'PATCH', `/inpatient/admissions/${stay._id}/discharge`, home)).status).toBe(
    200,
  );
  const [other] = (await held('encounters')).filter(each => each.type === 'OPD');
  const later = { _id: 'later', id: 'later', patientId: stay.patientId, status: 'active' };
  await world.put('ehr', 'encounters', [{ ...other, ...later }]);
  const charge = (await ask('superadmin', 'POST', `${theatres}/${bookingId}/charges`, {})).data;
  await ask('superadmin', 'PATCH', `${theatres}/charges/${charge._id}`, {
    costItems: [{ description: 'Suture', quantity: 1, unitCost: 20 }],
  });
  await ask('superadmin', 'PATCH', `${theatres}/charges/${charge._id}/finalize`, {});
  const charged = (await held('charge-items')).filter(each => String(each.sourceId).startsWith(charge._id));
  expect(new Set(charged.map(each => each.encounterId))).toEqual(new Set([stay._id]));
});

test('what a surgeon who leaves the hospital had taken on waits for somebody else', async () => {
  const userId = people.twostep!.user.id;
  const [department] = await held('departments');
  await world.put('ehr', 'departments', [{ ...department, headOfDepartmentId: userId }]);
  const stay = await inpatient();
  const { patientId } = stay;
  await world.put('ehr', 'encounters', [{ ...stay, icuDoctorId: userId }]);
  const taken = { patientId, facilityId: here(), referredToFacility: here() };
  const consultation = { ...taken, _id: 'opinion', status: 'accepted', consultantId: userId };
  await world.put('ehr', 'consultation-requests', [consultation]);
  const referral = { ...taken, _id: 'passed on', status: 'delegated', assignedToUserId: userId };
  await world.put('ehr', 'referrals', [referral]);
  const id = await book(patientId, { scheduledStart: new Date(Date.now() + 40 * 86_400_000) });
  const shown = async () => (await ask('headnurse', 'GET', `${theatres}/${id}`)).data;
  expect((await shown()).blockers).not.toHaveProperty('staff');
  const surgeon = (await world.records('ehr', 'staff')).find(
    each => each.userId === people.twostep!.user.id,
  )!;
  expect((await ask('superadmin', 'DELETE', `/staff/${surgeon._id}`)).status).toBe(200);
  expect(await shown()).toMatchObject({ surgeonNameSnapshot: '', blockers: { staff: true } });
  const find = async (table: string, id: string) =>
    (await world.records('ehr', table)).find(each => each._id === id);
  expect(await find('departments', department!._id)).toMatchObject({ headOfDepartmentId: '' });
  expect(await find('consultation-requests', 'opinion')).toMatchObject({ status: 'pending' });
  expect((await find('encounters', stay._id))?.icuDoctorId).toBeUndefined();
  const sentOn = await find('referrals', 'passed on');
  expect([sentOn?.status, sentOn?.assignedToUserId]).toEqual(['received', undefined]);
});

test('a nurse who falls ill leaves beds and tasks to those who are there, also without a shift on the roster', async () => {
  const known = (await held('staff')).find(each => each.role === 'Nurse')!;
  // Nobody on the sample's roster: whoever is at work at this hour keeps the beds.
  const nurse = { ...known, _id: 'ill', userId: 'ill', username: 'ill' } as typeof known;
  await world.put('ehr', 'staff', [nurse]);
  const { bedId, wardId, patientId } = await inpatient();
  const shift = getCurrentShift();
  await world.put('ehr', 'nurse-ward-assignments', [
    { _id: 'given', nurseId: nurse._id, wardId, bedIds: [bedId], ...shift, facilityId: here() },
  ]);
  const dueAt = new Date().toISOString();
  await world.put('ehr', 'clinical-tasks', [
    ...['own', 'tomorrow'].map(_id => ({
      _id,
      patientId,
      wardId,
      title: 'Turn',
      status: 'pending',
      facilityId: here(),
      assigneeId: nurse.userId,
      assigneeName: nurse.name,
      dueAt: _id === 'own' ? dueAt : new Date(Date.now() + 5 * 86_400_000).toISOString(),
    })),
  ]);
  const absence = { startDate: shift.shiftDate, endDate: shift.shiftDate, leaveType: 'sick' };
  expect((await ask('headnurse', 'POST', `/staff/${nurse._id}/leave`, absence)).status).toBeLessThan(300);
  const find = async (table: string, id: string) => (await held(table)).find(each => each._id === id);
  expect(await find('nurse-ward-assignments', 'given')).toHaveProperty('endedAt');
  expect(await world.records('ehr', 'notifications')).toContainEqual(
    expect.objectContaining({
      recipientUserId: people.headnurse!.user.id,
      message: `${nurse.name} had 1 bed in this shift. Give them to somebody under Ward Staffing.`,
    }),
  );
  expect(await find('clinical-tasks', 'own')).toMatchObject({ assigneeId: null });
  expect(await find('clinical-tasks', 'tomorrow')).toMatchObject({ assigneeId: nurse.userId });
});

test('what two people give within the same moment of an operation both stands in its record', async () => {
  const { patientId } = await inpatient();
  const path = `${theatres}/${await book(patientId)}/anaesthesia`;
  const dose = (drug: string) => ({ drug, dose: '1 g', route: 'IV', time: '10:00' });
  const [known, wrong] = [dose('Propofol'), dose('Ketamine')];
  await ask('superadmin', 'POST', path, { agents: [known, wrong] });
  // Both have read the record before either wrote.
  const agentsKnown = [known, wrong];
  await ask('superadmin', 'PATCH', path, { agents: [known, dose('Fentanyl')], agentsKnown });
  await ask('superadmin', 'PATCH', path, { agents: [known, wrong, dose('Cefazolin')], agentsKnown });
  const { agents, agentsKnown: kept } = (await ask('superadmin', 'GET', path)).data;
  expect(agents).toEqual([known, dose('Fentanyl'), dose('Cefazolin')]);
  expect(kept).toBeUndefined();
});

test('a critical result that nobody has answered stands on the board of the unit where the patient lies', async () => {
  const units = ['/icu/admissions', '/nicu/admissions'];
  const staysIn = async (unit: string) => (await ask('headnurse', 'GET', unit)).data as Held[];
  for (const unit of units) {
    const { _id, patientId } = (await staysIn(unit)).find(each => each.status === 'active')!;
    const found = { testName: 'Potassium', value: '7.1 mmol/L', patientId, facilityId: here() };
    await world.put('ehr', 'critical-results', [{ _id: unit, ...found }]);
    const shown = async () => (await staysIn(unit)).find(each => each._id === _id)!.criticalResults;
    expect(await shown()).toContain('Potassium 7.1 mmol/L');
    // Nobody here has ordered it: whoever looks after the patient now is told.
    const stay = (await held('encounters')).find(
      each => each.patientId === patientId && each.status === 'active' && each.doctorId,
    )!;
    const alerts = await ask('doctor', 'GET', `/dashboard/critical-lab-alerts?doctorId=${stay.doctorId}`);
    expect(alerts.data.map((each: Held) => each._id)).toContain(unit);
    await ask('doctor', 'PATCH', `/dashboard/alerts/${encodeURIComponent(unit)}/acknowledge`);
    expect(await shown()).not.toContain('Potassium 7.1 mmol/L');
  }
});

test('readings that are dangerous together alarm on the boards of the emergency department and intensive care', async () => {
  const stays = async () => (await ask('headnurse', 'GET', '/icu/admissions')).data as Held[];
  const ids = new Set((await stays()).map(({ _id }) => _id));
  const stay = (await held('encounters')).find(each => each.status === 'active' && ids.has(each._id))!;
  const [patient] = await held('patients');
  const patientId = 'together';
  const who = { _id: patientId, id: patientId, dateOfBirth: '1947-03-12', isDeceased: false };
  await world.put('ehr', 'patients', [{ ...patient, ...who }]);
  await world.put('ehr', 'encounters', [{ ...stay, _id: 'after theatre', id: 'after theatre', patientId }]);
  const measured = { heartRate: 112, respiratoryRate: 24, spo2: 93, systolicBP: 96, diastolicBP: 60 };
  const recordedAt = new Date().toISOString();
  await world.put('ehr', 'icu-vitals', [
    { _id: 'together', icuAdmissionId: 'after theatre', ...measured, recordedAt },
  ]);
  const dangers = async () => (await stays()).find(each => each._id === 'after theatre')!.criticalResults;
  expect(await dangers()).toContainEqual(expect.stringContaining('NEWS2'));
  // The unit's own readings have no blood sugar.
  const sugar = { kind: 'glucose', value: 30, unit: 'mg/dL', patientId, facilityId: here(), recordedAt };
  await world.put('ehr', 'patient-vitals', [{ _id: 'sugar', ...sugar }]);
  expect(await dangers()).toContainEqual('Blood sugar 30 mg/dL');

  await world.put('ehr', 'patients', [{ ...patient, ...who, _id: 'door', id: 'door' }]);
  const visit = { patientId: 'door', chiefComplaint: 'Chest pain' };
  const { _id: visitId } = (await ask('headnurse', 'POST', '/emergency', visit)).data;
  const pressure = { bloodPressureSystolic: 96, bloodPressureDiastolic: 60 };
  const vitals = { heartRate: 112, respiratoryRate: 24, oxygenSaturation: 93, ...pressure };
  await ask('headnurse', 'POST', `/emergency/${visitId}/triage`, { vitals });
  const { data } = await ask('headnurse', 'GET', `/emergency/${visitId}`);
  expect(data.criticalResults).toEqual([expect.stringContaining('NEWS2')]);
});

test('intensive care, imaging and theatres say who must not be left alone; the ward hears who did not come', async () => {
  const stays = async () => (await ask('headnurse', 'GET', '/icu/admissions')).data as Held[];
  const { _id, patientId } = (await stays()).find(each => each.status === 'active')!;
  const assessed = {
    patientId,
    riskToSelf: 'high',
    assessedOn: '2099-01-05',
    createdAt: '2099-01-05T08:00:00Z',
  };
  await world.put('ehr', 'psych-risk-assessments', [{ _id: 'alone', ...assessed }]);
  const { criticalResults } = (await stays()).find(each => each._id === _id)!;
  expect(criticalResults).toContainEqual(expect.stringContaining('High risk of suicide'));
  const chest = { modality: 'x_ray', bodyPart: 'Chest', status: 'scheduled', facilityId: here() };
  await world.put('ehr', 'imaging-requests', [{ _id: 'chest', id: 'chest', patientId, ...chest }]);
  const { patient } = (await ask('headnurse', 'GET', '/imaging/requests/chest')).data;
  expect(patient.suicideWarnings).toContainEqual(expect.stringContaining('High risk of suicide'));
  const operation = { patientId, status: 'confirmed', nursingStaff: [], facilityId: here() };
  await world.put('ehr', 'theatre-bookings', [{ _id: 'hernia', id: 'hernia', ...operation }]);
  const { suicideWarnings } = (await ask('headnurse', 'GET', '/operating-theatres/bookings/hernia')).data;
  expect(suicideWarnings).toContainEqual(expect.stringContaining('High risk of suicide'));
  await ask('superadmin', 'PATCH', '/imaging/requests/chest/no-show', {});
  const told = (await world.records('ehr', 'notifications')).filter(each => each.patientId === patientId);
  expect(told.map(({ title }) => title)).toContain('Did not come to imaging');
});

test('whoever has acted on a critical picture hears what its amendment says', async () => {
  // Nobody looks after them here, so that only the note tells who has acted.
  const seen = new Set((await held('encounters')).map(stay => stay.patientId));
  const { _id: patientId } = (await held('patients')).find(each => !each.isDeceased && !seen.has(each._id))!;
  const chest = { modality: 'x_ray', bodyPart: 'Chest', status: 'completed', facilityId: here() };
  await world.put('ehr', 'imaging-requests', [{ _id: 'side', id: 'side', patientId, ...chest }]);
  const report = (findings: string, resultStatus: string) =>
    ask('superadmin', 'PATCH', '/imaging/requests/side/report', {
      findings,
      impression: findings,
      resultStatus,
    });
  await report('Pneumothorax, left', 'critical');
  await ask('doctor', 'PATCH', '/dashboard/alerts/side/acknowledge');
  await report('Pneumothorax, left\n\nAmendment of today by A B:\nNo pneumothorax', 'normal');
  expect(await world.records('ehr', 'notifications')).toContainEqual(
    expect.objectContaining({
      recipientUserId: people.doctor!.user.id,
      message: expect.stringMatching(/ · No pneumothorax$/),
      priority: 'urgent',
    }),
  );
});

test('the next appointment of a doctor begins when the one before it ends, and no earlier', async () => {
  const patients = (await held('patients')).filter(each => !each.isDeceased);
  const providerId = people.doctor!.user.id;
  const book = async (at: number, minutes: number) => {
    const scheduledDate = new Date(Date.UTC(2099, 0, 5, 9, minutes)).toISOString();
    const body = { patientId: patients[at]!._id, providerId, bookingType: 'timed', scheduledDate };
    return ask('superadmin', 'POST', '/appointments', { ...body, durationMinutes: 30 });
  };
  expect((await book(0, 0)).status).toBeLessThan(300);
  expect(await book(1, 15)).toMatchObject({ status: 409, code: 'PROVIDER_BOOKED' });
  expect((await book(1, 30)).status).toBeLessThan(300);
});

test('the front desk hears whom a doctor would like to see again', async () => {
  const { user } = await world.signIn('receptionist');
  const [row] = (await held('appointments')).filter(each => each.patientId);
  const suggest = () => ask('doctor', 'PATCH', `/appointments/${row!._id}/suggest-follow-up`, {});
  await Promise.all([suggest(), suggest()]);
  const told = (await world.records('ehr', 'notifications')).filter(
    each => each.recipientUserId === user.id && each.title === 'Follow-up suggested',
  );
  expect(told).toMatchObject([{ patientId: row!.patientId }]);
});

test('whoever plans hears that a doctor will not be there, and why', async () => {
  const [event] = (await held('schedule-events')).filter(
    each => each.doctorId === people.doctor!.user.id && each.status === 'scheduled',
  );
  const reason = 'In theatre until noon';
  await ask('doctor', 'PATCH', `/schedule-events/${event!._id}/request-reassignment`, { reason });
  const told = (await world.records('ehr', 'notifications')).filter(
    each => each.title === 'Somebody else is needed',
  );
  expect(told[0]?.message).toMatch(`Daniel Okuk can't take this: ${String(event!.title)}`);
  expect(told[0]?.message).toMatch(reason);
});

test('a critical result of somebody at home stands on the list of whoever stands in for its doctor', async () => {
  const [facilityId, head] = [here(), people.headnurse!.user.id];
  await world.put('ehr', 'departments', [
    { _id: 'rest', name: 'Rest', headOfDepartmentId: head, facilityId },
  ]);
  const doctor = { _id: 'away', userId: 'away', name: 'Lea Away', role: 'Doctor', departmentId: 'rest' };
  await world.put('ehr', 'staff', [{ ...doctor, facilityId, facilityIds: [facilityId] }]);
  const leave = { startDate: '2000-01-01', endDate: '2999-12-31', status: 'approved' };
  await world.put('ehr', 'leave-requests', [{ ...leave, staffId: 'away', facilityId }]);
  await world.put('ehr', 'patients', [{ _id: 'home', fullName: 'Ada Low', facilityId }]);
  const found = { testName: 'Potassium', value: '7.1 mmol/L', patientId: 'home', doctorId: 'away' };
  await world.put('ehr', 'critical-results', [{ ...found, _id: 'home', facilityId }]);
  const { data } = await ask('headnurse', 'GET', `/dashboard/critical-lab-alerts?doctorId=${head}`);
  expect(data.map((each: Held) => each._id)).toContain('home');
});
