/*
 * Drives the bed, ward, intensive care, emergency and discharge routes over HTTP and checks the
 * answers together with the records they leave behind. Before each test a new world with sample
 * data is opened. A test then looks up a patient or bed that fits, writes by `world.put` whatever
 * state the sample lacks, acts through `ask` and reads the tables again with `world.records`.
 * Records fetched earlier are used as snapshots, for example to know which bed somebody lay in
 * before a move, so the order of reads and requests matters. The searches rely on the sample
 * holding a match, such as a free bed in the Surgical Ward.
 */
import { beforeEach, expect, test } from 'vitest';
import { addDays, today } from '#core/kit/dates';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';

/**
 * The intersection lets one type serve both kinds of answer: `data.status` reads as a field of a
 * single record, `data[0]` or `data.some` as a list. It checks nothing at run time, and where it
 * doesn't fit the tests cast through `unknown`.
 */
type Answer = { data: Record<string, unknown> & Record<string, never>[]; message?: string };

let world: TestWorld;
/**
 * `as` names the account that sends the request. Fields outside the type, such as `code`, are
 * still there at run time and can be matched.
 */
let ask: (method: string, path: string, body?: object, as?: string) => Promise<Answer & { status: number }>;

// World and tokens are made anew together, so a token issued by one world is never sent to the
// next.
beforeEach(async () => {
  world = await openWorld({ sample: true });
  const tokens = new Map<string, string>();
  ask = async (method, path, body, as = 'frontdesk') => {
    // An account signs in on its first request within a test; later requests reuse that token.
    if (!tokens.has(as)) tokens.set(as, (await world.signIn(as)).token);
    const response = await fetch(world.settings.apiBaseUrl + path, {
      method,
      headers: { authorization: `Bearer ${tokens.get(as)}`, 'content-type': 'application/json' },
      body: body && JSON.stringify(body),
    });
    // The HTTP status is spread in last, so it wins over a `status` field in the body. `fetch`
    // doesn't throw on a 4xx answer: where a test ignores the result of `ask`, a refused request
    // shows only in a later expectation. An answer that isn't JSON does throw.
    return { ...((await response.json()) as Answer), status: response.status };
  };
});

/**
 * Goes by the ward name held on the bed itself and reads the table on each call, so after a rename
 * only the new name finds anything. An unknown name gives an empty list, and the callers' `!`
 * would then fail.
 */
const bedsOf = async (wardName: string) =>
  (await world.records('ehr', 'beds')).filter(bed => bed.wardName === wardName);

test('the sample has 12 wards and 400 beds in every state, and their counters agree', async () => {
  const wards = (await ask('GET', '/bed-management/wards')).data as unknown as Record<string, number>[];
  const beds = await world.records('ehr', 'beds');
  const { data } = await ask('GET', '/dashboard/hospital-summary');
  // The dashboard has to arrive at the same number as the wards' own counters added up; a ward
  // without `occupiedBeds` adds 0.
  expect(data.bedOccupancy, 'on the dashboard').toMatchObject({
    occupied: wards.reduce((sum, { occupiedBeds = 0 }) => sum + occupiedBeds, 0),
    capacity: 400,
  });
  expect([wards.length, beds.length]).toEqual([12, 400]);
  expect(new Set(beds.map(bed => bed.status)).size).toBe(8);
  // `totalBeds` is taken out here because it ends in "Beds" too and would otherwise be added to
  // the very sum it is compared with.
  for (const { totalBeds, name, wardId, ...ward } of wards) {
    const counted = Object.entries(ward).filter(([key]) => /Beds$/.test(key));
    // Whoever is about to leave counts among those who lie there too.
    const leaving = beds.filter(bed => bed.wardName === name && bed.status === 'pending_discharge');
    // The sum starts below zero to take out those counted twice. With 5 staying, 2 about to leave
    // and 3 beds free, the counters read 7 occupied, 2 leaving and 3 available: 12 - 2 = 10, the
    // ward's total.
    expect(
      counted.reduce((sum, [, count]) => sum + count, -leaving.length),
      String(name),
    ).toBe(totalBeds);
  }
});

test('a newborn whose mother goes to intensive care is given a bed', async () => {
  const isHers = ({ status, ward }: Record<string, unknown>) =>
    status === 'active' && ward === 'Maternity Ward';
  // The mother is an existing patient of the sample; only the baby is written by the test. The
  // link between the two is `linkedMotherId`, and the birth date of this moment makes the child a
  // newborn.
  const { patientId, facilityId } = (await world.records('ehr', 'encounters')).find(isHers)!;
  const dateOfBirth = new Date().toISOString();
  await world.put('ehr', 'patients', [
    { _id: 'baby', fullName: 'Baby Low', linkedMotherId: patientId, dateOfBirth, facilityId },
  ]);
  const [bed] = (await bedsOf('Intensive Care Unit')).filter(({ status }) => status === 'available');
  const { status } = await ask('POST', '/icu/admissions', { patientId, bedId: bed!._id }, 'headnurse');
  expect(status).toBe(201);
  // Searched by the baby's id, since the admission itself named only the mother. The notice must
  // come from following the link back to her child.
  const told = (await world.records('ehr', 'notifications')).find(each => each.patientId === 'baby');
  expect(told).toMatchObject({ title: 'A newborn needs a bed' });
  // The baby's own record must name the mother's new place, not the maternity bed she left.
  expect((await ask('GET', '/patients/baby')).data).toMatchObject({
    besideMother: `Its mother lies in Intensive Care Unit, Bed ${bed!.bedNumber}`,
  });
});

test('whoever looked after a mother who was sent on is asked where her newborn is', async () => {
  const isHers = ({ status, ward }: Record<string, unknown>) =>
    status === 'active' && ward === 'Maternity Ward';
  const { _id, patientId, facilityId } = (await world.records('ehr', 'encounters')).find(isHers)!;
  const dateOfBirth = new Date().toISOString();
  await world.put('ehr', 'patients', [
    { _id: 'baby', fullName: 'Baby Low', linkedMotherId: patientId, dateOfBirth, facilityId },
  ]);
  // An inpatient admission is addressed by the `_id` of its encounter, not by the patient. The
  // outcome `referred` is what stands for "sent to another hospital" in the message below.
  await ask('PATCH', `/inpatient/admissions/${_id}/discharge`, { dischargeOutcome: 'referred' }, 'doctor');
  expect((await world.records('ehr', 'notifications')).find(each => each.patientId === 'baby')).toMatchObject(
    {
      title: 'Is the newborn still here?',
      message: 'Baby Low lay beside its mother, who was sent to another hospital, and has no bed of its own.',
    },
  );
});

test('a bed goes from admission over transfer and discharge to the cleaners and back', async () => {
  const free = (await bedsOf('Surgical Ward')).filter(bed => bed.status === 'available');
  // Two outpatients are needed: the first gets the bed, the second asks for the same one and has
  // to be refused.
  const [visit, other] = (await world.records('ehr', 'encounters')).filter(
    each => each.type === 'OPD' && each.status === 'active',
  );
  const into = (id: unknown, toBedId?: string) =>
    ask('POST', '/inpatient/admissions/from-outpatient', { outpatientVisitId: id, toBedId });
  const admission = await into(visit!._id, free[0]!._id);
  expect(admission).toMatchObject({ status: 201, data: { bedId: free[0]!._id, status: 'active' } });
  expect(await into(other!._id, free[0]!._id)).toMatchObject({
    status: 409,
    message: expect.stringContaining('already occupied'),
  });
  // Nothing of the refused admission is left behind.
  const after = await world.records('ehr', 'encounters');
  // Looks for any inpatient stay of the second patient, so it also relies on them having had none
  // in the sample.
  expect(after.filter(each => each.patientId === other!.patientId && each.type === 'IPD')).toEqual([]);

  const { _id: admissionId } = admission.data as unknown as { _id: string };
  // The target lies in another ward, which is what makes the task and the care assignment below
  // change.
  const target = (await bedsOf('Orthopaedic Ward')).find(bed => bed.status === 'available')!;
  // With `isRequest: false` the move is carried out at once, where `true` would only ask for it.
  // The precautions in `notes` matter as well: the bed that is left is expected to need a terminal
  // clean.
  const move = {
    admissionId,
    toWardId: target.wardId,
    toBedId: target._id,
    reason: 'Operation',
    notes: 'Airborne precautions',
    isRequest: false,
  };
  const nurse = (await world.signIn('headnurse')).user.id;
  const { facilityId } = await world.signIn('frontdesk');
  const patientId = visit!.patientId;
  // The task belongs to the ward being left and is assigned to a nurse, so that the move has both
  // a ward and an assignee to change.
  const ofWard = { patientId, status: 'pending', assigneeId: nurse, wardId: free[0]!.wardId, facilityId };
  await world.put('ehr', 'clinical-tasks', [{ _id: 'own', title: 'Turn', ...ofWard }]);
  const careOf = { patientId, role: 'nurse', doctorId: nurse, facilityId };
  await world.put('ehr', 'care-assignments', [{ _id: 'care', ...careOf }]);
  // This and the two helpers like it read the table on each call; a record kept from before the
  // move would show the old state.
  const care = async () => (await world.records('ehr', 'care-assignments')).find(({ _id }) => _id === 'care');
  const task = async () => (await world.records('ehr', 'clinical-tasks')).find(({ _id }) => _id === 'own');
  // The same move is tried as the doctor first, because it can only be refused for the role while
  // it is still to be made. The front desk, the default account, then carries it out.
  expect(await ask('POST', '/inpatient/transfers', move, 'doctor')).toMatchObject({ status: 403 });
  expect(await ask('POST', '/inpatient/transfers', move)).toMatchObject({ status: 201 });
  const state = async (id: string) => (await world.records('ehr', 'beds')).find(bed => bed._id === id);
  // The old bed goes to the cleaners and isn't free at once; the new one is occupied by the same
  // request.
  expect(await state(free[0]!._id)).toMatchObject({ status: 'cleaning', terminalClean: true });
  expect((await state(target._id))?.status).toBe('occupied');

  // The task goes along, and the new ward's nurses have to take it.
  expect(await task()).toMatchObject({ wardId: target.wardId, assigneeId: null, status: 'pending' });
  expect(await care()).toMatchObject({ reason: 'Moved to another ward' });

  const enrolments = async () =>
    (await world.records('ehr', 'department-enrolments')).filter(each => each.patientId === patientId);
  // Closes the enrolments the patient already has, so that an active one found after the discharge
  // can only have come from it.
  await world.put(
    'ehr',
    'department-enrolments',
    (await enrolments()).map(({ _id }) => ({ _id, status: 'discharged' })),
  );
  await world.put('ehr', 'handover', [{ _id: 'given', patientId, status: 'pending', facilityId }]);
  // Each flag has its own check below: `isInfectious` leads to the terminal clean of the bed,
  // `continueAsOutpatient` to the new enrolment.
  const end = { isInfectious: true, continueAsOutpatient: true };
  await ask('PATCH', `/inpatient/admissions/${admissionId}/discharge`, end);
  const doctor = (await world.records('ehr', 'staff')).find(each => each.userId === visit!.doctorId);
  // An array in `toMatchObject` must agree in length too, so there has to be exactly one active
  // enrolment, in the department of the doctor from the original outpatient visit.
  expect((await enrolments()).filter(({ status }) => status === 'active')).toMatchObject([
    { departmentId: doctor!.departmentId, sourceRecordType: 'inpatient_admission' },
  ]);
  expect(await task()).toMatchObject({ status: 'cancelled' });
  // No nurse is asked to take over somebody who has gone home.
  const handovers = await world.records('ehr', 'handover');
  expect(handovers.find(({ _id }) => _id === 'given')).toMatchObject({ status: 'withdrawn' });
  expect(await state(target._id)).toMatchObject({
    status: 'cleaning',
    terminalClean: true,
    patientId: null,
  });
  // Kept for the next patient it would be given away as it is, and stand on no list of beds to clean.
  const reserve = { status: 'reserved' };
  const dirty = { status: 422, message: expect.stringContaining('terminal clean') };
  expect(await ask('PATCH', `/bed-management/beds/${target._id}`, reserve)).toMatchObject(dirty);
  // The route has just refused this state, so it is written straight into the table to show that
  // the allocation checks for itself. Only the status is put; the refusal that follows needs the
  // `terminalClean` mark to be on the bed still.
  await world.put('ehr', 'beds', [{ _id: target._id, ...reserve }]);
  const next = { patientId, bedId: target._id };
  expect(await ask('POST', '/bed-management/allocations', next)).toMatchObject(dirty);
  // Puts the bed back among those being cleaned before the cleaning is completed.
  await world.put('ehr', 'beds', [{ _id: target._id, status: 'cleaning' }]);
  const clean = (terminalCleaningConfirmed: boolean) =>
    ask('PATCH', `/bed-management/beds/${target._id}/complete-cleaning`, { terminalCleaningConfirmed });
  // Cleaning can't be completed while the terminal clean is not confirmed. The refusal leaves the
  // bed as it was, so the confirmed call after it succeeds.
  expect(await clean(false)).toMatchObject({
    status: 422,
    message: expect.stringContaining('terminal clean'),
  });
  expect(await clean(true)).toMatchObject({ status: 200, data: { status: 'available' } });
});

test('a ward or a bed that is called otherwise has the same patients, and no other’s name', async () => {
  const [bed] = (await bedsOf('Surgical Ward')).filter(each => each.status === 'occupied');
  // Found by the bed's id and not by the ward's name, so the same stay turns up before and after
  // both renames.
  const stayOf = async () =>
    (await world.records('ehr', 'encounters')).find(
      each => each.bedId === bed!._id && each.status === 'active',
    );
  const rename = (name: string) => ask('PATCH', `/bed-management/wards/${bed!.wardId}`, { name });
  expect(await stayOf()).toMatchObject({ ward: 'Surgical Ward' });
  // Differs from the existing "Medical Ward" only in its capitals and is refused all the same:
  // names are compared without regard to case.
  expect(await rename('medical ward')).toMatchObject({ status: 422 });
  expect(await rename('East Ward')).toMatchObject({ status: 200 });
  const number = (bedNumber: unknown) => ask('PATCH', `/bed-management/beds/${bed!._id}`, { bedNumber });
  // Asking for "East Ward" also shows that the beds carry the new name. Their old one would find
  // nothing now.
  const [, other] = await bedsOf('East Ward');
  expect(await number(other!.bedNumber)).toMatchObject({ status: 422 });
  expect(await number('Window')).toMatchObject({ status: 200 });
  // The stay holds its own copy of the ward's name and the bed's number, and both have to follow
  // the renames.
  expect(await stayOf()).toMatchObject({ ward: 'East Ward', bedNumber: 'Window' });
});

test('a bed that was kept for somebody before it was cleaned is given to them only clean', async () => {
  const bed = (await bedsOf('Surgical Ward')).find(({ status }) => status === 'available')!;
  // Only an ordinary clean is due here, without the terminal one of the test before last, so
  // completing it needs no confirmation.
  await world.put('ehr', 'beds', [{ _id: bed._id, status: 'cleaning' }]);
  const visit = (await world.records('ehr', 'encounters')).find(
    ({ type, status }) => type === 'OPD' && status === 'active',
  )!;
  const place = `/bed-management/beds/${bed._id}`;
  const give = () =>
    ask('POST', '/bed-management/allocations', { patientId: visit.patientId, bedId: bed._id });
  // The limit of 500 lies above the 400 beds of the sample, so the bed can't be missing merely
  // because the list was cut short.
  const toClean = async () => {
    const { data } = await ask('GET', '/bed-management/beds?status=cleaning&limit=500');
    return data.some(({ _id }) => _id === bed._id);
  };
  // Somebody may be promised a bed that is still dirty. The reservation is accepted, but the need
  // for cleaning must outlive the change of status.
  expect(await ask('PATCH', place, { status: 'reserved' })).toMatchObject({ data: { status: 'reserved' } });
  // The two requests run one after the other, in the order written. Neither giving the bed away
  // nor setting it to available by hand gets round the cleaning.
  expect([await give(), await ask('PATCH', place, { status: 'available' })]).toMatchObject([
    { status: 422, code: 'BED_NOT_CLEAN' },
    { status: 422, code: 'BED_NOT_CLEAN' },
  ]);
  // The bed now says `reserved`, yet the list asked for with `status=cleaning` must still show it,
  // or the cleaners would lose sight of it.
  expect(await toClean()).toBe(true);
  // Once clean, the bed returns to `reserved` and not to `available`, so the promise is kept. Only
  // then does the allocation go through.
  expect(await ask('PATCH', `${place}/complete-cleaning`)).toMatchObject({ data: { status: 'reserved' } });
  expect(await toClean()).toBe(false);
  expect(await give()).toMatchObject({ status: 201 });
});

test('whoever asked for an admission hears of each decision and treats the patient; a death is in the record and ends the medicines', async () => {
  // Patients who already have a transfer are passed over, so that the requests made here are the
  // only ones of this patient.
  const wanted = new Set((await world.records('ehr', 'transfers')).map(each => each.patientId));
  const { patientId } = (await world.records('ehr', 'encounters')).find(
    each => each.type === 'OPD' && each.status === 'active' && !wanted.has(each.patientId),
  )!;
  const doctor = (await world.signIn('doctor')).user;
  const [bed] = (await bedsOf('Surgical Ward')).filter(each => each.status === 'available');
  const why = { reason: 'Sepsis', notes: 'Droplet precautions' };
  // Two lines on purpose: only the first, the precautions, may come back as `isolation`, without
  // the wish for oxygen.
  const notes = `${why.notes}\nBed requirements: Oxygen`;
  const request = { requestType: 'admission', patientId, toWardId: bed!.wardId, reason: why.reason, notes };
  // Files a new request as the doctor, then decides on it as the front desk. It returns the answer
  // to the request, not to the decision, so `fromWard` below is what was known when the doctor
  // asked.
  const decide = async (decision: string, body = {}) => {
    const asked = await ask('POST', '/inpatient/transfers', request, 'doctor');
    expect(asked.data).toMatchObject({ isolation: why.notes });
    await ask('PATCH', `/inpatient/transfers/${asked.data._id}/${decision}`, body);
    return asked.data;
  };
  await decide('reject');
  // Seen in the emergency department, where the doctor's own consultation stands beside the visit.
  await ask('POST', '/emergency', { patientId, chiefComplaint: 'Fever' });
  expect(await decide('approve', { toBedId: bed!._id })).toMatchObject({ fromWard: { name: 'Emergency' } });
  const news = (await world.records('ehr', 'notifications')).filter(
    each => each.recipientUserId === doctor.id && each.type === 'transfer',
  );
  // Compares the whole list in its order: one notice for each decision, the rejection first. Any
  // other transfer notice to this doctor would break it.
  expect(news.map(each => each.title)).toEqual(['No bed was given', 'A bed was given']);
  const stay = (await world.records('ehr', 'encounters')).find(
    each => each.patientId === patientId && each.type === 'IPD' && each.status === 'active',
  );
  // The front desk approved, but the stay belongs to the doctor who asked. The precautions come
  // along from the request, and the emergency visit makes it an emergency admission.
  expect(stay).toMatchObject({
    doctorId: doctor.id,
    bedId: bed!._id,
    patientNotes: why.notes,
    admissionType: 'emergency',
  });

  // A medicine that has been dispensed already, to show that the death stops this one too.
  const order = { _id: 'given', kind: 'medication', status: 'dispensed', patientId };
  await world.put('ehr', 'orders', [order]);
  await ask('PATCH', `/inpatient/admissions/${stay!._id}/discharge`, { dischargeOutcome: 'died' }, 'doctor');
  const held = async (table: string, id: unknown) =>
    (await world.records('ehr', table)).find(each => each._id === id);
  expect(await held('patients', patientId)).toMatchObject({ isDeceased: true });
  expect(await held('orders', 'given')).toMatchObject({ status: 'discontinued' });
});

// Both ways of ending a stay run through the same orders and must end the same ones.
test.each([
  ['IPD', 'PATCH', (id: string) => `/inpatient/admissions/${id}/discharge`],
  ['ED', 'POST', (id: string) => `/emergency/${id}/discharge`],
] as const)(
  'what only a ward gives ends with a stay (%s), also where the emergency department began it',
  async (type, method, way) => {
    const stays = await world.records('ehr', 'encounters');
    const isAdmitted = ({ patientId }: Record<string, unknown>) =>
      stays.some(each => each.patientId === patientId && each.type === 'IPD' && each.status === 'active');
    // For the emergency case, somebody who also lies in a ward is passed over, since a ward stay
    // would go on after the emergency discharge. For the inpatient case a bed is required.
    const stay = stays.find(
      each =>
        each.type === type && each.status === 'active' && (type === 'ED' ? !isAdmitted(each) : each.bedId),
    )!;
    const order = { kind: 'medication', status: 'dispensed', patientId: stay.patientId };
    const infusion = { ...order, medicationName: 'Ceftriaxone', route: 'intravenous' };
    // Each `_id` says what sets the order apart. The pair with a later start differs in frequency:
    // a single dose due in 7 days is an appointment to come back for and survives, while a twice
    // daily course starting tomorrow belongs to the stay and ends.
    await world.put('ehr', 'orders', [
      { ...infusion, _id: 'IPD', visitType: 'IPD' },
      { ...infusion, _id: 'ED', visitType: 'ED' },
      { ...infusion, _id: 'OPD', visitType: 'OPD' },
      {
        ...infusion,
        _id: 'next dose',
        visitType: type,
        frequency: 'once only',
        startDate: addDays(today(), 7),
      },
      {
        ...infusion,
        _id: 'from tomorrow',
        visitType: type,
        frequency: 'twice daily',
        startDate: addDays(today(), 1),
      },
      { ...infusion, _id: 'elsewhere', visitType: 'IPD', facilityId: 'another hospital' },
      { ...order, _id: 'tablets', medicationName: 'Amlodipine', route: 'oral', visitType: 'ED' },
    ]);
    // One body serves both routes, which name the outcome differently: `dischargeOutcome` for the
    // ward, `outcome` for the emergency department.
    const home = { dischargeOutcome: 'recovered', dischargeSummary: 'Well', outcome: 'Discharged home' };
    await ask(method, way(String(stay._id)), home, 'doctor');
    const ended = (await world.records('ehr', 'orders'))
      .filter(each => each.patientId === stay.patientId && each.discontinueReason === 'The stay has ended')
      .map(each => each._id);
    // Orders of the sample may have ended with the stay as well, so the list is not compared as a
    // whole. Those that must survive are therefore checked one by one: given in the clinic, still
    // to come, from another hospital, or taken by mouth.
    expect(ended).toEqual(expect.arrayContaining(['IPD', 'ED', 'from tomorrow']));
    expect(ended).not.toContain('OPD');
    expect(ended).not.toContain('next dose');
    expect(ended).not.toContain('elsewhere');
    expect(ended).not.toContain('tablets');
  },
);

test('a heart rate alone does not end the alarm of intensive care that the oxygen has raised', async () => {
  const stays = async () =>
    (await ask('GET', '/icu/admissions?scope=unit&status=active', undefined, 'headnurse'))
      .data as unknown as { id: string; latestVitals: Record<string, unknown> }[];
  // Picks somebody whose alarm comes from the oxygen. A stay without that value gives `NaN`, which
  // is not below 90, and is skipped.
  const { id } = (await stays()).find(({ latestVitals }) => Number(latestVitals.spo2) < 90)!;
  const isCritical = async () => (await stays()).find(each => each.id === id)?.latestVitals.isCriticalAlert;
  const record = (values: object) => ask('POST', `/icu/admissions/${id}/vitals`, values, 'headnurse');
  // The heart rate is unremarkable, but it says nothing about the oxygen, so the alarm has to
  // stay.
  await record({ heartRate: 85 });
  expect(await isCritical()).toBe(true);
  // Now the oxygen itself is measured again, at 97, along with the other values. The mean pressure
  // fits the other two: (105 + 2 × 65) / 3 is about 78.
  await record({ spo2: 97, systolicBP: 105, diastolicBP: 65, map: 78, respiratoryRate: 19, temperature: 37 });
  expect(await isCritical()).toBe(false);
});

test('intensive care alarms by the limits of the person: a mother’s pressure, a newborn’s heart', async () => {
  const stays = async () =>
    (await ask('GET', '/icu/admissions?scope=unit&status=active', undefined, 'headnurse'))
      .data as unknown as { id: string; patientId: string; latestVitals: Record<string, unknown> }[];
  const patients = await world.records('ehr', 'patients');
  // Only those without an alarm are used, so that a reason found later comes from the values sent
  // here.
  const quiet = (await stays()).filter(({ latestVitals }) => !latestVitals.isCriticalAlert);
  const of = (gender: string) =>
    quiet.find(({ patientId }) => patients.some(each => each._id === patientId && each.gender === gender))!;
  const [man, mother] = [of('male'), of('female')];
  // A pregnancy still running, due in 30 days, is all that sets the woman's limits apart from the
  // man's.
  await world.put('ehr', 'pregnancies', [
    {
      patientId: mother.patientId,
      status: 'active',
      ancVisits: [],
      estimatedDeliveryDate: addDays(today(), 30),
    },
  ]);
  // Sends the values and then reads the reason from the unit's list, where it is absent while
  // there is no alarm. The default pressure of 165/105 goes to both adults.
  const reason = async ({ id }: { id: string }, values: object = { systolicBP: 165, diastolicBP: 105 }) => {
    await ask('POST', `/icu/admissions/${id}/vitals`, values, 'headnurse');
    return (await stays()).find(each => each.id === id)?.latestVitals.criticalReason;
  };
  expect(await reason(man)).toBeUndefined();
  expect(await reason(mother)).toContain('Blood pressure 165/105 mmHg');
  // The same man becomes a newborn by his birth date alone. This has to come after his check as an
  // adult.
  await world.put('ehr', 'patients', [{ _id: man.patientId, dateOfBirth: today() }]);
  // A pressure that would be low for an adult. The mean agrees with it: (70 + 2 × 44) / 3 is about
  // 53.
  const ofNewborn = { systolicBP: 70, diastolicBP: 44, map: 53, respiratoryRate: 45 };
  expect(await reason(man, { ...ofNewborn, heartRate: 170 })).toBeUndefined();
  // 170 raised nothing and 182 does, so a newborn's upper limit lies between them. The reason must
  // name the heart rate alone, hence the exact comparison.
  expect(await reason(man, { heartRate: 182 })).toBe('Heart rate 182 bpm');
});

// The two units take the heart rate under different names, so each case brings its own body.
test.each([
  { unit: 'icu', value: { heartRate: 85 } },
  { unit: 'nicu', value: { heartRateBpm: 140 } },
])(
  '$unit: what was measured before somebody left counts, however late it is sent',
  async ({ unit, value }) => {
    const there = await ask('GET', `/${unit}/admissions?status=active`, undefined, 'headnurse');
    const { id, patientId } = there.data[0] as unknown as Record<string, string>;
    // `id` belongs to the unit's list and is used for its vitals. The transfer wants the
    // encounter, which is found through the patient.
    const stay = (await world.records('ehr', 'encounters')).find(
      each => each.patientId === patientId && each.status === 'active',
    )!;
    const target = (await bedsOf('Orthopaedic Ward')).find(bed => bed.status === 'available')!;
    const to = { toWardId: target.wardId, toBedId: target._id, reason: 'Better', isRequest: false };
    expect(await ask('POST', '/inpatient/transfers', { admissionId: stay._id, ...to })).toMatchObject({
      status: 201,
    });
    // An hour is 3,600,000 ms, so `ago(2)` lies 7,200,000 ms before now.
    const ago = (hours: number) => new Date(Date.now() - hours * 3_600_000).toISOString();
    const record = async (recordedAt: string) =>
      (await ask('POST', `/${unit}/admissions/${id}/vitals`, { ...value, recordedAt }, 'headnurse')).status;
    expect([await record(ago(1)), await record(ago(0))]).toEqual([201, 201]);
    // Moves the departure back to two hours ago, which leaves room for a time clearly before it
    // and one clearly after it.
    const bed = { bedId: stay.bedId, allocatedAt: stay.startedAt, releasedAt: ago(2) };
    await world.put('ehr', 'encounters', [{ _id: stay._id, formerBeds: [bed] }]);
    // The newborn unit has its own record of when somebody left, so that has to say the same.
    if (unit === 'nicu') await world.put('ehr', 'nicu-admissions', [{ _id: id, dischargeDate: ago(2) }]);
    // Three hours ago they still lay there, and the late entry is accepted. One hour ago they had
    // been gone for an hour, and it is refused. What counts is `recordedAt`, not the time of
    // sending.
    expect([await record(ago(3)), await record(ago(1))]).toEqual([201, 422]);
  },
);

test('a need for isolation that was asked for with a bed holds in whichever the ward gives, and where they lay', async () => {
  // Somebody in an emergency bed, because the bed they leave is checked as well.
  const visit = (await world.records('ehr', 'encounters')).find(
    each => each.type === 'ED' && each.status === 'active' && each.bedId,
  )!;
  const { patientId, facilityId } = visit;
  const [bed] = (await bedsOf('Surgical Ward')).filter(each => each.status === 'available');
  const notes = 'Bed requirements: Isolation room';
  const wish = { patientId, facilityId, toWardId: bed!.wardId, status: 'pending', notes };
  await world.put('ehr', 'transfers', [{ _id: 'wish', ...wish }]);
  // The allocation mentions neither the request nor the isolation. Both have to be found through
  // the patient's pending transfer.
  const given = await ask('POST', '/bed-management/allocations', { patientId, bedId: bed!._id });
  expect(given).toMatchObject({ status: 201 });
  const stay = (await world.records('ehr', 'encounters')).find(
    each => each.patientId === patientId && each.bedId === bed!._id,
  );
  expect(stay).toMatchObject({ patientNotes: 'Isolation' });
  // `visit` was read before the allocation, so its `bedId` is still the emergency bed. Their need
  // for isolation makes its clean a terminal one.
  const left = (await world.records('ehr', 'beds')).find(each => each._id === visit.bedId);
  expect(left).toMatchObject({ status: 'cleaning', terminalClean: true });
});

test('nobody has two stays, and who is on the way to another ward keeps theirs', async () => {
  const lying = (await world.records('ehr', 'encounters')).find(
    each => each.type === 'IPD' && each.status === 'active' && each.bedId,
  )!;
  const { patientId, bedNumber } = lying;
  const [free] = (await bedsOf('Surgical Ward')).filter(each => each.status === 'available');
  const again = { patientId, chiefComplaint: 'Planned operation', bedId: free!._id };
  // The free bed is not the obstacle; the stay they already have is. The message has to name the
  // bed where they lie.
  expect(await ask('POST', '/inpatient/admissions', again)).toMatchObject({
    status: 409,
    code: 'ALREADY_ADMITTED',
    message: expect.stringContaining(String(bedNumber)),
  });
  const stay = async () => (await world.records('ehr', 'encounters')).find(each => each._id === lying._id);
  const discharge = (dischargeOutcome: string) =>
    ask('PATCH', `/inpatient/admissions/${lying._id}/discharge`, { dischargeOutcome }, 'doctor');
  // With `isRequest: true` this only asks for a place, and the patient has not been moved by it.
  const wish = { admissionId: lying._id, toWardId: free!.wardId, reason: 'Operation', isRequest: true };
  await ask('POST', '/inpatient/transfers', wish, 'doctor');
  // This outcome empties the bed but doesn't end the stay: it remains active without a `bedId`
  // until a new bed is given or a real discharge follows.
  await discharge('ward_transfer');
  expect(await stay()).toMatchObject({ status: 'active' });
  expect((await stay())?.bedId).toBeUndefined();
  // Whoever hurries there looks in the ward that has to give them a bed.
  const { doctorId, facilityId } = lying;
  const potassium = { testName: 'Potassium', value: '7.1 mmol/L', patientId, doctorId, facilityId };
  await world.put('ehr', 'critical-results', [{ _id: 'on the way', ...potassium }]);
  const { data: alerts } = await ask(
    'GET',
    `/dashboard/critical-lab-alerts?doctorId=${doctorId}`,
    undefined,
    'doctor',
  );
  expect(alerts).toContainEqual(expect.objectContaining({ _id: 'on the way', ward: 'Surgical Ward' }));
  // A stay without a bed can still be ended properly.
  await discharge('discharged');
  expect(await stay()).toMatchObject({ status: 'discharged' });
});

test('whoever was admitted to intensive care belongs to the next ward’s department, also after a while without a bed', async () => {
  const [unit, next] = await Promise.all(['Intensive Care Unit', "Children's Ward"].map(bedsOf));
  const wards = await world.records('ehr', 'wards');
  const departmentOf = ({ wardId }: Record<string, unknown>) =>
    wards.find(each => each._id === wardId)!.departmentId;
  const held = unit!.find(({ status }) => status === 'occupied')!;
  const free = next!.find(({ status }) => status === 'available')!;
  const stay = async () =>
    (await world.records('ehr', 'encounters')).find(({ _id }) => _id === held.encounterId)!;
  // Makes the stay look as if it had begun in intensive care, with that unit's department, so that
  // a department left unchanged by the move would show.
  await world.put('ehr', 'encounters', [{ ...(await stay()), departmentId: departmentOf(held) }]);
  const left = { dischargeOutcome: 'ward_transfer' };
  // Leaves the patient without a bed for a while. The transfer below then has no present bed to
  // start from and must still set the department.
  await ask('PATCH', `/inpatient/admissions/${held.encounterId}/discharge`, left, 'doctor');
  const place = { toWardId: free.wardId, toBedId: free._id, isRequest: false };
  await ask('POST', '/inpatient/transfers', {
    admissionId: held.encounterId,
    reason: 'Breathes alone',
    ...place,
  });
  expect(await stay()).toMatchObject({ bedNumber: free.bedNumber, departmentId: departmentOf(free) });
});

test('whoever is admitted from the outpatients belongs to the department of their ward', async () => {
  const visit = (await world.records('ehr', 'encounters')).find(
    each => each.type === 'OPD' && each.status === 'active',
  )!;
  const clinic = (await world.records('ehr', 'departments')).find(each => each.name === 'Outpatients')!;
  // The visit is placed in the Outpatients department first. Were that simply carried over to the
  // stay, the check for "Surgery" would fail.
  await world.put('ehr', 'encounters', [
    { _id: String(visit._id), departmentId: clinic._id, department: clinic.name },
  ]);
  const [free] = (await bedsOf('Surgical Ward')).filter(bed => bed.status === 'available');
  const body = { outpatientVisitId: visit._id, toBedId: free!._id };
  const { data } = await ask('POST', '/inpatient/admissions/from-outpatient', body);
  expect(data).toMatchObject({ department: 'Surgery' });
});

test('a mistaken emergency visit ends without the tasks of the ward in which the patient lies', async () => {
  const lying = (await world.records('ehr', 'encounters')).find(
    each => each.type === 'IPD' && each.status === 'active' && each.bedId,
  )!;
  const { patientId, wardId, facilityId } = lying;
  // A task of the ward, not of the emergency visit, though both concern the same patient.
  await world.put('ehr', 'clinical-tasks', [
    { _id: 'own', patientId, wardId, facilityId, status: 'pending' },
  ]);
  const visit = await ask('POST', '/emergency', { patientId, chiefComplaint: 'Fall' });
  // Ends only the emergency visit. The stay in the ward goes on, so its task has to stay pending.
  await ask('POST', `/emergency/${visit.data._id}/discharge`, { outcome: 'discharged' });
  const task = (await world.records('ehr', 'clinical-tasks')).find(each => each._id === 'own');
  expect(task).toMatchObject({ status: 'pending' });
});

test('a death in intensive care that is taken back leaves no end of the stay there', async () => {
  const there = async () =>
    (await ask('GET', '/icu/admissions?status=active', undefined, 'doctor')).data as unknown as {
      _id: string;
      patientId: string;
    }[];
  const { _id, patientId } = (await there())[0]!;
  const end = { dischargeDisposition: 'deceased', dischargeSummary: 'Died at night' };
  expect((await ask('PATCH', `/icu/admissions/${_id}/discharge`, end, 'doctor')).status).toBe(200);
  // The end of a stay is kept under the same `_id` as the admission, which lets the test look for
  // exactly this one.
  const ends = async () => (await world.records('ehr', 'icu-ends')).map(each => each._id);
  expect(await ends()).toContain(_id);
  // Correcting the patient's record has to undo both traces of the death: the recorded end goes,
  // and the admission is active again.
  const alive = await ask('PATCH', `/patients/${patientId}`, { isDeceased: false }, 'doctor');
  expect(alive.status).toBe(200);
  expect(await ends()).not.toContain(_id);
  expect((await there()).map(each => each._id)).toContain(_id);
});

test('what somebody owes for a bed is charged before the bed is removed', async () => {
  const held = (await bedsOf('Surgical Ward')).find(each => each.status === 'occupied' && each.encounterId)!;
  // Kept from before the discharge, because the charges are looked up by the stay that was in the
  // bed.
  const { _id, encounterId } = held;
  await ask('PATCH', `/inpatient/admissions/${encounterId}/discharge`, { dischargeOutcome: 'discharged' });
  const daysCharged = async () =>
    (await world.records('ehr', 'charge-items')).filter(
      each => each.encounterId === encounterId && each.bedDay,
    ).length;
  // The discharge alone has charged no bed day yet. This makes sure that the charges found at the
  // end come from removing the bed.
  expect(await daysCharged()).toBe(0);
  expect((await ask('DELETE', `/bed-management/beds/${_id}`)).status).toBe(200);
  expect(await daysCharged()).toBeGreaterThan(0);
});

test.each([
  ['a confidential clinic', { confidential: true }],
  ['a department that takes nobody new', { state: 'read_only' }],
  ['a department that is switched off', { state: 'disabled' }],
])('whoever goes on as an outpatient of a doctor of %s is in the list of Outpatients', async (_, more) => {
  const { facilityId } = await world.signIn('frontdesk');
  const stay = (await world.records('ehr', 'encounters')).find(
    each => each.type === 'IPD' && each.status === 'active' && each.bedId && each.doctorId,
  )!;
  const doctor = (await world.records('ehr', 'staff')).find(each => each.userId === stay.doctorId)!;
  // All three clinics are `active` by their status; what rules each of them out is the field added
  // by `more`.
  const clinic = { _id: 'hiv', name: 'Grace', status: 'active', facilityId, ...more };
  await world.put('ehr', 'departments', [clinic]);
  // Moves the doctor into that clinic. Normally the patient would be enrolled in the doctor's own
  // department, and Outpatients has to step in here.
  await world.put('ehr', 'staff', [{ _id: doctor._id, departmentId: clinic._id }]);
  await ask('PATCH', `/inpatient/admissions/${stay._id}/discharge`, { continueAsOutpatient: true });
  const clinics = (await world.records('ehr', 'departments')).filter(each => each.facilityId === facilityId);
  const enrolled = (await world.records('ehr', 'department-enrolments')).filter(
    each => each.patientId === stay.patientId && each.status === 'active',
  );
  const names = enrolled.map(each => clinics.find(({ _id }) => _id === each.departmentId)?.name);
  expect(names).toContain('Outpatients');
  expect(names).not.toContain(clinic.name);
});

test('whoever closes the stay of somebody who was sent on changes nothing in the next hospital', async () => {
  const { _id, patientId } = (await world.records('ehr', 'encounters')).find(
    each => each.type === 'IPD' && each.status === 'active' && each.bedId,
  )!;
  const there = { patientId, facilityId: 'elsewhere', startedAt: new Date().toISOString() };
  // An open emergency visit under another `facilityId`: the patient has already arrived in the
  // next hospital when the old stay is closed.
  await world.put('ehr', 'encounters', [{ _id: 'next', type: 'ED', status: 'active', ...there }]);
  await world.put('ehr', 'patients', [{ _id: patientId as string, condition: 'critical' }]);
  const operation = { status: 'confirmed', surgeonId: 'surgeon there', nursingStaff: [] };
  const planned = { scheduledStart: there.startedAt, procedureNameSnapshot: 'Laparotomy' };
  // The operation is planned there as well. Closing the stay here must not send its surgeon a
  // notice.
  await world.put('ehr', 'theatre-bookings', [{ _id: 'next', ...there, ...operation, ...planned }]);
  await ask('PATCH', `/inpatient/admissions/${_id}/discharge`, { dischargeOutcome: 'referred' });
  const patient = (await world.records('ehr', 'patients')).find(each => each._id === patientId);
  // The condition now describes the patient as the next hospital sees them, so the discharge may
  // not reset it.
  expect(patient).toMatchObject({ condition: 'critical' });
  const told = (await world.records('ehr', 'notifications')).map(each => each.recipientUserId);
  expect(told).not.toContain('surgeon there');
});

// What goes on elsewhere decides the result. With an emergency visit there, a death is not taken
// for one in this hospital and the outcome stays `referred`. An open clinic visit doesn't count as
// having gone there: the dead are recorded as `died` although the request says `referred`, and the
// living lose the mark `critical`.
test.each([
  ['died after they were sent on did not die here', 'ED', true, { dischargeOutcome: 'referred' }],
  ['was in a clinic elsewhere died here all the same', 'OPD', true, { dischargeOutcome: 'died' }],
  ['never was signed out of a clinic elsewhere is not critical at home', 'OPD', false, { condition: '' }],
])('whoever %s', async (_, type, isDeceased, expected) => {
  const { _id, patientId } = (await world.records('ehr', 'encounters')).find(
    each => each.type === 'IPD' && each.status === 'active' && each.bedId,
  )!;
  const elsewhere = { facilityId: 'elsewhere', startedAt: new Date().toISOString() };
  await world.put('ehr', 'encounters', [{ _id: 'next', type, patientId, status: 'active', ...elsewhere }]);
  await world.put('ehr', 'patients', [{ _id: patientId as string, condition: 'critical', isDeceased }]);
  await ask('PATCH', `/inpatient/admissions/${_id}/discharge`, { dischargeOutcome: 'referred' });
  const stay = (await world.records('ehr', 'encounters')).find(each => each._id === _id);
  const patient = (await world.records('ehr', 'patients')).find(each => each._id === patientId);
  // The stay and the patient's condition are joined in one object, so each case can name just the
  // field it is about.
  expect({ ...stay, condition: patient?.condition }).toMatchObject(expected);
});

test('where no department takes an outpatient, whoever discharges them hears of it', async () => {
  const stay = (await world.records('ehr', 'encounters')).find(
    each => each.type === 'IPD' && each.status === 'active' && each.bedId && each.doctorId,
  )!;
  const departments = await world.records('ehr', 'departments');
  // Switches off all departments, Outpatients among them, so there is nothing left to fall back
  // on.
  await world.put(
    'ehr',
    'departments',
    departments.map(({ _id }) => ({ _id, state: 'disabled' })),
  );
  await ask('PATCH', `/inpatient/admissions/${stay._id}/discharge`, { continueAsOutpatient: true });
  const told = (await world.records('ehr', 'notifications')).filter(
    each => each.title === 'No clinic takes an outpatient' && each.patientId === stay.patientId,
  );
  // The front desk sends the discharge, but the notice must reach the doctor of the stay.
  expect(told.map(each => each.recipientUserId)).toContain(stay.doctorId);
});

test('the ward reads all that was found in the clinic, not the first diagnosis alone', async () => {
  const { patientId, _id: visitId } = (await world.records('ehr', 'encounters')).find(
    each => each.type === 'OPD' && each.status === 'active',
  )!;
  const diagnoses = [
    { diagnosisText: 'Dengue fever', icdCode: 'A90' },
    { diagnosisText: 'Pneumonia, unspecified', icdCode: 'J18.9' },
  ];
  // `keepOpen` leaves the visit open after the diagnoses are saved, since the admission below
  // starts from it.
  const visit = { patientId, visitId, keepOpen: true, diagnoses };
  await ask('POST', '/outpatient/visits/create-visit/new', visit, 'doctor');
  const bed = (await bedsOf('Medical Ward')).find(each => each.status === 'available')!;
  const admission = { outpatientVisitId: visitId, toBedId: bed._id };
  expect((await ask('POST', '/inpatient/admissions/from-outpatient', admission)).status).toBe(201);
  const { data } = await ask('GET', `/dashboard/patient/${patientId}/all-summary`, undefined, 'doctor');
  // Both diagnoses, in the order they were entered and with nothing else beside them.
  expect(data.conditions).toEqual(['Dengue fever', 'Pneumonia, unspecified']);
});

test.each(['a ward', 'the emergency department'])(
  'whoever goes from an open visit to %s waits in the queue of the front desk no more',
  async place => {
    const {
      _id: outpatientVisitId,
      patientId,
      doctorId,
    } = (await world.records('ehr', 'encounters')).find(
      each => each.type === 'OPD' && each.status === 'active' && each.doctorId,
    )!;
    const own = async () =>
      (await world.records('ehr', 'appointments')).filter(each => each.patientId === patientId);
    // Completes the appointments the patient already has, so that the walk-in made next is the
    // only one still waiting.
    await world.put(
      'ehr',
      'appointments',
      (await own()).map(({ _id }) => ({ _id, status: 'completed' })),
    );
    const { data } = await ask('POST', '/appointments', { patientId, providerId: doctorId, isWalkIn: true });
    const bed = (await bedsOf('Medical Ward')).find(each => each.status === 'available')!;
    // Only the chosen request is sent. Both start from the same open visit, and the bed matters to
    // the ward alone.
    const { status } =
      place === 'a ward'
        ? await ask('POST', '/inpatient/admissions/from-outpatient', { outpatientVisitId, toBedId: bed._id })
        : await ask('POST', '/emergency/transfer-from-outpatient', { outpatientVisitId });
    expect(status).toBe(201);
    // Looked up by its own id, because the older appointments were set to `completed` by the test
    // itself.
    expect((await own()).find(each => each._id === data._id)).toMatchObject({ status: 'completed' });
  },
);
