import { beforeEach, expect, test } from 'vitest';
import { getCurrentShift } from '#areas/nursing/services/shifts';
import { toIsoDay } from '#core/kit/dates';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';

type Answer = { status: number; code?: string; data: Record<string, unknown> & Record<string, unknown>[] };

let world: TestWorld;
let nurseId: string;
let ask: (method: string, path: string, body?: object, zone?: string) => Promise<Answer>;
const shift = getCurrentShift();
const query = `shiftDate=${shift.shiftDate}&shiftType=${shift.shiftType}`;

beforeEach(async () => {
  world = await openWorld({ sample: true });
  const { token, user } = await world.signIn('nurse');
  nurseId = user.id;
  ask = async (method, path, body, zone = '') => {
    const response = await fetch(`${world.settings.apiBaseUrl}${path}`, {
      method,
      headers: {
        authorization: `Bearer ${token}`,
        'content-type': 'application/json',
        ...(zone && { 'x-timezone': zone }),
      },
      body: body && JSON.stringify(body),
    });
    return { ...((await response.json()) as Answer), status: response.status };
  };
});

test('a nurse has patients, hands them over once, and has none when her shift has ended', async () => {
  const board = (await ask('GET', `/nurses/${nurseId}/shift-board?${query}`)).data;
  const beds = board.beds as { patient?: { id: string } }[];
  const patients = beds.flatMap(bed => bed.patient?.id ?? []);
  expect(patients.length).toBeGreaterThan(4);
  const waiting = (await ask('GET', `/handover?staffId=${nurseId}`)).data;
  expect(waiting.map(each => each.patientId).toSorted()).toEqual(patients.toSorted());

  const [colleague, wrong] = (await world.records('ehr', 'staff')).filter(
    each => each.role === 'Nurse' && each.userId !== nurseId,
  );
  const body = {
    wardId: board.wardId,
    shiftType: shift.shiftType,
    handoverTo: colleague!._id,
    handoverDate: new Date().toISOString(),
    overallSummary: 'Quiet',
    patientHandovers: patients.map(patientId => ({ patientId, situation: 'Bed', actionItems: '' })),
  };
  expect((await ask('POST', '/handover/batch', { ...body, handoverTo: nurseId })).status).toBe(422);
  expect((await ask('POST', '/handover/batch', { ...body, handoverTo: wrong!._id })).status).toBe(201);
  // Put right as long as nobody has taken over; what has waited on a device since before changes nothing back.
  expect((await ask('POST', '/handover/batch', body)).status).toBe(201);
  const late = { ...body, handoverTo: wrong!._id, handoverDate: new Date(Date.now() - 60_000).toISOString() };
  expect((await ask('POST', '/handover/batch', late)).status).toBe(409);
  expect(await ask('POST', '/handover/batch', body)).toMatchObject({ status: 409, code: 'HANDOVER_EXISTS' });
  const pending = (await ask('GET', `/handover?staffId=${nurseId}&status=pending`)).data;
  expect(new Set(pending.map(each => each.handoverFrom))).toEqual(new Set([nurseId]));
  expect(new Set(pending.map(each => each.handoverTo))).toEqual(new Set([colleague!.userId]));
  expect((await ask('PATCH', `/nurse-ward-assignments/my-shift/end?${query}`, {})).status).toBe(200);
  expect((await ask('GET', `/nurses/${nurseId}/beds?${query}`)).data.beds).toEqual([]);
});

test('who is on the operating table is said to be there, wherever nurses and doctors look for them', async () => {
  const beds = async () => (await ask('GET', `/nurses/${nurseId}/shift-board?${query}`)).data.beds;
  type Placed = { patient?: { id: string; away?: string } };
  const patientId = ((await beds()) as Placed[]).flatMap(bed => bed.patient?.id ?? [])[0];
  const [theatre] = await world.records('ehr', 'operating-theatres');
  const began = { status: 'in_progress', actualStartTime: new Date().toISOString() };
  await world.put('ehr', 'theatre-bookings', [{ _id: 'now', patientId, theatreId: theatre!._id, ...began }]);
  const inBed = ((await beds()) as Placed[]).find(({ patient }) => patient?.id === patientId);
  expect(inBed?.patient?.away).toBe(theatre!.name);
  const rows = (await ask('GET', '/nurse/overview/patients?view=assigned')).data.rows as unknown;
  const { data: active } = await ask('GET', '/dashboard/patients/active?type=IPD&limit=500');
  for (const list of [rows, active])
    expect(list).toContainEqual(expect.objectContaining({ patientId, away: theatre!.name }));
});

test('a view shows what she was granted, and nothing wider', async () => {
  const view = async (level: string) => {
    const { scope, rows, counts } = (await ask('GET', `/nurse/overview/patients?view=${level}`)).data;
    return {
      view: (scope as { view: string }).view,
      rows: (rows as object[]).length,
      counts: counts as object,
    };
  };
  const own = await view('assigned');
  const ward = await view('ward');
  expect(own.rows).toBeLessThan(ward.rows);
  expect(ward.counts).toMatchObject({ patients: ward.rows });
  expect(await view('facility')).toMatchObject({ view: 'ward', rows: ward.rows });
});

test('lists of nurses name the allergies of an older record of the same person', async () => {
  const rows = async () =>
    (await ask('GET', '/nurse/overview/patients?view=assigned')).data.rows as Record<string, unknown>[];
  const [{ patientId } = {}] = await rows();
  await world.put('ehr', 'patients', [
    { _id: String(patientId), voterId: 'V88', gender: 'unknown', dateOfBirth: '1980-05-04' },
    { _id: 'older', voterId: 'V 8-8', gender: 'unknown', dateOfBirth: '1980-05-04', allergies: ['Latex'] },
  ]);
  expect((await rows()).find(each => each.patientId === patientId)).toMatchObject({
    allergies: expect.arrayContaining([expect.objectContaining({ allergen: 'Latex' })]),
  });
});

test('a low pressure that rings no bell yet is among what needs attention', async () => {
  const overview = async () => (await ask('GET', '/nurse/overview/patients?view=assigned')).data;
  const { patientId, encounterId } = ((await overview()).rows as Record<string, string>[]).find(
    row => row.type === 'IPD' && row.criticalFindings?.length === 0,
  )!;
  const { facilityId } = (await world.records('ehr', 'encounters')).find(each => each._id === encounterId)!;
  await world.put('ehr', 'patients', [{ _id: patientId, condition: 'stable', dateOfBirth: '1980-05-04' }]);
  const usual: [kind: string, values: object][] = [
    ['heart-rate', { value: 80 }],
    ['respiratory-rate', { value: 16 }],
    ['temperature', { value: 98.6, unit: 'F' }],
    ['oxygen-saturation', { value: 97 }],
    ['glucose', { value: 100 }],
  ];
  // The pressure is taken last, and alone.
  const hoursAgo = (hours: number) => new Date(Date.now() - hours * 3_600_000).toISOString();
  const earlier = hoursAgo(2);
  // The sample hospital may have measured since.
  const others = (await world.records('ehr', 'patient-vitals')).filter(each => each.patientId === patientId);
  await world.put(
    'ehr',
    'patient-vitals',
    others.map(({ _id }) => ({ _id: String(_id), recordedAt: hoursAgo(3) })),
  );
  // Some of them are watched after a head injury.
  const awake = { scores: [{ code: 'gcs', total: 15 }], submittedAt: new Date().toISOString() };
  await world.put('ehr', 'custom-form-entries', [{ _id: 'awake', patientId, ...awake }]);
  const withPressure = async (systolic: number) => {
    const pressure = {
      systolic,
      diastolic: 70,
      value: `${systolic}/70`,
      recordedAt: new Date().toISOString(),
    };
    await world.put(
      'ehr',
      'patient-vitals',
      [...usual, ['blood-pressure', pressure] as const].map(([kind, values]) => ({
        _id: kind,
        kind,
        patientId,
        encounterId,
        facilityId,
        recordedAt: earlier,
        ...values,
      })),
    );
    return ((await overview()).counts as { needsAttention: number }).needsAttention;
  };
  const scoreNow = async () =>
    ((await overview()).rows as { patientId: string; latestVitals: object }[]).find(
      row => row.patientId === patientId,
    )?.latestVitals;
  const before = await withPressure(120);
  // Sorted among those who can't wait, somebody needs it with usual readings.
  await world.put('ehr', 'encounters', [{ _id: encounterId!, type: 'ED', priority: 'level_2' }]);
  expect(await withPressure(120)).toBe(before + 1);
  await world.put('ehr', 'encounters', [{ _id: encounterId!, type: 'IPD', priority: null }]);
  expect(await withPressure(85)).toBe(before + 1);
  expect(await scoreNow()).toMatchObject({ news2Score: 3 });
  // A low score was not made to calm whoever looks after a pregnant woman.
  const estimatedDeliveryDate = new Date(Date.now() + 60 * 86_400_000).toISOString().slice(0, 10);
  await world.put('ehr', 'pregnancies', [{ patientId, facilityId, status: 'active', estimatedDeliveryDate }]);
  expect(await scoreNow()).not.toHaveProperty('news2Score');
  const handover = (await ask('GET', `/handover/auto-summary/${patientId}`)).data;
  expect(handover.recommendations).toBe('Vital signs every hour');
  expect(handover.aiNarrative).toMatch(
    /Last readings, \d\d:\d\d: BP 85\/70, heart rate 80 \([^)]*\d\d:\d\d\)\./,
  );
});

test('a handover says who may have nothing by mouth, which dose was held and what harms them; a late tablet makes nobody critical', async () => {
  const patientId = 'ada';
  const [bed] = await world.records('ehr', 'beds');
  const facilityId = bed!.facilityId;
  const stay = { _id: 'stay', type: 'IPD', status: 'active', startedAt: new Date().toISOString() };
  const patient = {
    _id: patientId,
    fullName: 'Ada Low',
    condition: 'stable',
    allergies: ['Egg'],
    facilityId,
  };
  await world.put('ehr', 'patients', [patient]);
  await world.put('ehr', 'encounters', [{ ...stay, patientId, facilityId, patientNotes: 'Fall risk' }]);
  const [order] = (await world.records('ehr', 'orders')).filter(each => each.kind === 'medication');
  const doseTimes = [new Date(Date.now() - 2 * 3_600_000).toISOString()];
  const late = { patientId, encounterId: 'stay', status: 'dispensed', isDispensed: true, doseTimes };
  const waits = { ...order!, ...late, _id: 'waits', id: 'waits', status: 'pending', isDispensed: false };
  await world.put('ehr', 'orders', [{ ...order!, ...late, _id: 'late', id: 'late' }, waits]);
  await world.put('ehr', 'patient-diets', [
    { _id: patientId, patientId, fasting: true, note: 'Pureed only' },
  ]);
  await world.put('ehr', 'orders', [
    { _id: 'held', kind: 'medication', medicationName: 'metformin', patientId },
  ]);
  const held = { status: 'held', reasonCode: 'fasting', actualTime: new Date().toISOString(), patientId };
  await world.put('ehr', 'medication-administrations', [{ ...held, _id: 'h', medicationOrderId: 'held' }]);
  const operation = { status: 'in_progress', procedureNameSnapshot: 'Hernia repair, left', facilityId };
  const actualStartTime = new Date().toISOString();
  await world.put('ehr', 'theatre-bookings', [{ _id: 'hernia', patientId, ...operation, actualStartTime }]);
  const { aiNarrative, ...handover } = (await ask('GET', `/handover/auto-summary/${patientId}`)).data;
  expect(aiNarrative).toMatch(
    /^Now in Theatre\. In theatre at \d\d:\d\d: Hernia repair, left\. Fasting: nothing by mouth\. Notes for the ward: “Fall risk”\. Food: “Pureed only”\. 2 doses are more than an hour late, 1 not dispensed yet\. Metformin held at \d\d:\d\d, fasting\. Allergic to Egg\./,
  );
  expect(handover).toMatchObject({ condition: 'stable', recommendations: 'Vital signs every 4 hours' });
  const lost = { formCode: 'POST_DELIVERY_OBSERVATION', bloodLoss: 800, observedAt: stay.startedAt };
  // A smaller loss after it takes nothing away.
  const before = { ...lost, bloodLoss: 1500, observedAt: doseTimes[0] };
  await world.put(
    'ehr',
    'clinical-form-entries',
    [before, lost].map(line => ({ ...line, patientId, facilityId })),
  );
  expect((await ask('GET', `/handover/auto-summary/${patientId}`)).data).toMatchObject({
    aiNarrative: expect.stringMatching(/^Critical: Blood loss 2300 mL in 2 observations\. Now in Theatre/),
    recommendations: 'Vital signs every hour',
  });
});

test('a medicine round is listed once, and closes with its last dose', async () => {
  // Whatever the hour, somebody in her beds gets a medicine in this shift.
  const { beds } = (await ask('GET', `/nurses/${nurseId}/shift-board?${query}`)).data;
  const patientId = (beds as { patient?: { id: string } }[]).flatMap(bed => bed.patient?.id ?? [])[0];
  const [order] = (await world.records('ehr', 'orders')).filter(
    each => each.kind === 'medication' && each.patientId === patientId,
  );
  const due = { status: 'dispensed', isDispensed: true, doseTimes: [new Date().toISOString()] };
  await world.put('ehr', 'orders', [{ ...order!, ...due, _id: 'due now', id: 'due now' }]);
  const build = async () => (await ask('POST', '/medications/drug-rounds/my-shift', { ...shift })).data;
  const { created, bedsConsidered } = await build();
  expect(Number(created)).toBeGreaterThan(0);
  expect(await build()).toEqual({ created: 0, doses: 0, alreadyExists: created, bedsConsidered });
  const rounds = async () =>
    (await world.records('ehr', 'clinical-tasks')).filter(task => Array.isArray(task.medicationOrderIds));
  // Ordered for the same hour after the round was listed.
  await world.put('ehr', 'orders', [{ ...order!, ...due, _id: 'new', id: 'new' }]);
  await build();
  expect((await rounds()).flatMap(task => task.medicationOrderIds)).toContain('new');
  const [round] = await rounds();
  const minutes = Math.round(Date.parse(String(round!.dueAt)) / 60_000);
  for (const id of round!.medicationOrderIds as string[]) {
    expect((await rounds())[0]!.status).toBe('pending');
    const dose = { status: 'missed', reasonCode: 'refused', slotId: `${id}.${minutes}` };
    expect((await ask('POST', `/medications/orders/${id}/administer`, dose)).status).toBe(201);
  }
  expect((await rounds())[0]!.status).toBe('completed');
});

test('a patch is changed with the round of that hour, also when the shift before has left it', async () => {
  const { facilityId } = await world.signIn('nurse');
  const { beds } = (await ask('GET', `/nurses/${nurseId}/shift-board?${query}`)).data;
  const patientId = (beds as { patient?: { id: string } }[]).flatMap(bed => bed.patient?.id ?? [])[0];
  const hoursAgo = (hours: number) => new Date(Date.now() - hours * 3_600_000).toISOString();
  const order = { kind: 'medication', patientId, facilityId, status: 'dispensed', isDispensed: true };
  const patch = { ...order, medicationName: 'fentanyl', frequency: 'every 72 hours' };
  const had = { patientId, status: 'given' };
  // No other round is nearer, whatever the hour.
  const others = (await world.records('ehr', 'orders')).filter(({ kind }) => kind === 'medication');
  await world.put('ehr', 'orders', [
    ...others.map(each => ({ ...each, status: 'cancelled', isDispensed: false })),
    { ...order, _id: 'tablet', medicationName: 'metformin', doseTimes: [hoursAgo(0)] },
    { ...patch, _id: 'due' },
    { ...patch, _id: 'left' },
  ]);
  await world.put('ehr', 'medication-administrations', [
    { ...had, _id: 'one', medicationOrderId: 'due', actualTime: hoursAgo(72.2) },
    { ...had, _id: 'two', medicationOrderId: 'left', actualTime: hoursAgo(82) },
  ]);
  await ask('POST', '/medications/drug-rounds/my-shift', { ...shift });
  const roundOf = async (id: string) =>
    (await world.records('ehr', 'clinical-tasks')).find(task =>
      ((task.medicationOrderIds ?? []) as string[]).includes(id),
    );
  expect((await roundOf('due'))?.medicationOrderIds).not.toEqual(['due']);
  expect(await roundOf('left')).toMatchObject({ status: 'pending', medicationOrderIds: ['left'] });
  // Without the slot that was planned.
  const held = { status: 'held', reasonCode: 'refused' };
  expect((await ask('POST', '/medications/orders/left/administer', held)).status).toBe(201);
  expect(await roundOf('left')).toMatchObject({ status: 'completed' });
});

test('what was ordered "once, now" leads the doses of its patient; a single dose of another day does not', async () => {
  const beds = async () =>
    (await ask('GET', `/nurses/${nurseId}/shift-board?${query}`)).data.beds as {
      patient?: { id: string };
      medicationAtOnce?: object;
    }[];
  const patientId = (await beds()).flatMap(bed => bed.patient?.id ?? [])[0];
  const [hour, day] = [3_600_000, 24 * 3_600_000];
  const ago = (time: number) => new Date(Date.now() - time).toISOString();
  const order = { kind: 'medication', patientId, status: 'pending', frequency: 'stat', priority: 'stat' };
  const single = (_id: string, createdAt: string, startDate = createdAt) => ({
    ...order,
    _id,
    medicationName: _id,
    createdAt,
    prescribedAt: createdAt,
    startDate,
  });
  await world.put('ehr', 'orders', [
    single('Vitamin K', ago(2 * day), ago(10 * hour)),
    single('Glucose', ago(60_000)),
  ]);
  const [bed] = (await beds()).filter(each => each.patient?.id === patientId);
  expect(bed?.medicationAtOnce).toMatchObject({ names: ['Glucose'], othersDueAt: expect.any(String) });
});

test('the doses of a newborn beside its mother stand on the board and in the round of her nurse', async () => {
  const { facilityId } = await world.signIn('nurse');
  const board = async () =>
    (await ask('GET', `/nurses/${nurseId}/shift-board?${query}`)).data.beds as {
      patient?: { id: string };
      admissionId: string;
      bedNumber: string;
      wardName: string;
      medicationDueCount: number;
    }[];
  const mother = (await board()).find(each => each.patient)!;
  const baby = { _id: 'baby', fullName: 'Baby Low', dateOfBirth: new Date().toISOString(), facilityId };
  await world.put('ehr', 'patients', [{ ...baby, linkedMotherId: mother.patient!.id }]);
  const dose = { medicationName: 'phytomenadione', doseTimes: [new Date().toISOString()] };
  await world.put('ehr', 'orders', [
    { ...dose, _id: 'k', kind: 'medication', patientId: 'baby', status: 'dispensed', isDispensed: true },
  ]);
  expect((await board()).find(each => each.patient?.id === 'baby')).toMatchObject({
    bedNumber: `${mother.bedNumber} baby`,
    medicationDueCount: 1,
  });
  const listed = async () => {
    const { rows } = (await ask('GET', '/nurse/overview/patients?view=assigned')).data;
    return (rows as { patientId: string }[]).filter(each => each.patientId === 'baby');
  };
  const beside = [{ type: 'IPD', bedNumber: `${mother.bedNumber} baby` }];
  expect(await listed()).toMatchObject(beside);
  // Also for whoever has taken it over, and once.
  await ask('POST', '/nurse/overview/take-over', { patientId: 'baby' });
  expect(await listed()).toMatchObject(beside);
  await ask('POST', '/medications/drug-rounds/my-shift', { ...shift });
  const rounds = (await world.records('ehr', 'clinical-tasks')).flatMap(
    task => task.medicationOrderIds ?? [],
  );
  expect(rounds).toContain('k');
  expect((await ask('GET', '/handover/auto-summary/baby')).data.aiNarrative).toContain(
    'Baby Low lies beside the mother.',
  );
  // Where she goes to intensive care, and dies there, it is still on the ward.
  const left = { bedNumber: 'No bed yet', wardName: mother.wardName };
  const [bed] = (await world.records('ehr', 'beds')).filter(
    each => each.wardName === 'Intensive Care Unit' && each.status === 'available',
  );
  await ask('POST', '/icu/admissions', { patientId: mother.patient!.id, bedId: bed!._id });
  expect((await board()).find(each => each.patient?.id === 'baby')).toMatchObject(left);
  // Also when her bed there is released.
  await ask('PATCH', `/bed-management/allocations/${mother.admissionId}/release`);
  expect((await board()).find(each => each.patient?.id === 'baby')).toMatchObject(left);
  // And when she leaves the unit, and no ward has a bed for her yet.
  const leaving = { dischargeOutcome: 'ward_transfer' };
  await ask('PATCH', `/inpatient/admissions/${mother.admissionId}/discharge`, leaving);
  expect((await board()).find(each => each.patient?.id === 'baby')).toMatchObject(left);
  expect((await ask('GET', '/patients/baby')).data.besideMother).toBe(
    'Its mother lies in Intensive Care Unit',
  );
  await ask('PATCH', `/inpatient/admissions/${mother.admissionId}/discharge`, { dischargeOutcome: 'died' });
  expect((await board()).find(each => each.patient?.id === 'baby')).toMatchObject(left);
  expect((await ask('GET', '/handover/auto-summary/baby')).data.aiNarrative).toContain('the mother has died');
  // Registered by mistake, and taken out again.
  await world.put('ehr', 'patients', [{ _id: 'baby', isActive: false }]);
  expect((await board()).find(each => each.patient?.id === 'baby')).toBeUndefined();
});

test('whoever waits for a bed is looked after on the ward where they lay, until another one is asked', async () => {
  const board = async () => (await ask('GET', `/nurses/${nurseId}/shift-board?${query}`)).data;
  const { beds, wardId } = await board();
  const [{ patient, admissionId }] = (beds as { patient?: { id: string }; admissionId: string }[]).filter(
    each => each.patient,
  ) as [{ patient: { id: string }; admissionId: string }];
  const { token, facilityId } = await world.signIn('doctor');
  const baby = { _id: 'beside', fullName: 'Baby Low', dateOfBirth: new Date().toISOString(), facilityId };
  await world.put('ehr', 'patients', [{ ...baby, linkedMotherId: patient.id }]);
  const left = await fetch(`${world.settings.apiBaseUrl}/inpatient/admissions/${admissionId}/discharge`, {
    method: 'PATCH',
    headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
    body: JSON.stringify({ dischargeOutcome: 'ward_transfer' }),
  });
  expect(left.status).toBe(200);
  const places = async (id = patient.id) =>
    ((await board()).beds as { patient?: { id: string }; bedNumber: string }[])
      .filter(each => each.patient?.id === id)
      .map(({ bedNumber }) => bedNumber);
  expect(await places()).toEqual(['No bed yet']);
  expect(await places('beside')).toEqual(['No bed yet']);
  const others = (await world.records('ehr', 'wards')).filter(each => each._id !== wardId);
  const request = { _id: 'asked', patientId: patient.id, status: 'pending', toWardId: others[0]!._id };
  await world.put('ehr', 'transfers', [request]);
  expect(await places()).toEqual([]);
});

test('a newborn alarms where its mother left it, whichever ward is asked for her next bed', async () => {
  const { facilityId } = await world.signIn('nurse');
  const { data } = await ask('GET', `/nurses/${nurseId}/shift-board?${query}`);
  const mother = (data.beds as { patient?: { id: string } }[]).find(each => each.patient)!.patient!;
  const born = { dateOfBirth: new Date().toISOString(), facilityId, linkedMotherId: mother.id };
  await world.put('ehr', 'patients', [{ ...born, _id: 'baby', fullName: 'Baby Low' }]);
  const wards = await world.records('ehr', 'wards');
  const unit = wards.find(({ type }) => type === 'icu')!;
  const [bed] = (await world.records('ehr', 'beds')).filter(
    each => each.wardId === unit._id && each.status === 'available',
  );
  await ask('POST', '/icu/admissions', { patientId: mother.id, bedId: bed!._id });
  const toWardId = wards.find(({ type, _id }) => type !== 'icu' && _id !== data.wardId)!._id;
  await world.put('ehr', 'transfers', [{ _id: 'wish', patientId: mother.id, status: 'pending', toWardId }]);
  await ask('POST', '/patient-vitals/baby/oxygen-saturation', { saturation: 70 });
  const alerts = async () => (await ask('GET', `/dashboard/alerts/user/${nurseId}`)).data;
  expect(await alerts()).toContainEqual(expect.objectContaining({ patientId: 'baby' }));
  const leaving = { patientId: mother.id, dischargeOutcome: 'ward_transfer' };
  await ask('PATCH', '/inpatient/admissions/discharge-by-patient', leaving);
  expect(await alerts()).toContainEqual(expect.objectContaining({ patientId: 'baby' }));
});

async function setClock(timezone: string): Promise<void> {
  const { facilityId } = await world.signIn('nurse');
  await world.put('ehr', 'roster-settings', [{ _id: facilityId, timezone }]);
}

test('a dose of the evening stays in the round after midnight, though its order has ended with the day', async () => {
  // Somewhere it is always one in the morning.
  const ahead = ((25 - new Date().getUTCHours() + 11) % 24) - 11;
  const zone = `Etc/GMT${ahead > 0 ? '-' : '+'}${Math.abs(ahead)}`;
  const hoursAgo = (hours: number) => new Date(Date.now() - hours * 3_600_000);
  const endDate = hoursAgo(24 - ahead)
    .toISOString()
    .slice(0, 10);
  const [like] = (await world.records('ehr', 'orders')).filter(each => each.kind === 'medication');
  const doseTimes = [hoursAgo(2), hoursAgo(0)].map(time => time.toISOString());
  const course = { status: 'dispensed', isDispensed: true, frequency: 'twice_daily', endDate, doseTimes };
  await world.put('ehr', 'orders', [{ ...like!, ...course, _id: 'ends', id: 'ends' }]);
  await setClock(zone);
  const { data } = await ask('GET', `/medications/patients/${like!.patientId}/mar`);
  await setClock('');
  const medications = data.medications as { medicationOrderId: string; doseSlots: object[] }[];
  expect(medications.find(each => each.medicationOrderId === 'ends')?.doseSlots).toMatchObject([
    { scheduledTime: doseTimes[0], status: 'overdue' },
  ]);
});

test('a medicine round is named by the clock that the hospital has set, wherever server and computer stand', async () => {
  const timeZone = 'Pacific/Port_Moresby';
  const shiftDate = toIsoDay(new Date(Date.now() + 86_400_000));
  await setClock(timeZone);
  const morning = { shiftDate, shiftType: 'morning' };
  await ask('POST', '/medications/drug-rounds/my-shift', morning, 'Pacific/Honolulu');
  await setClock('');
  const tasks = await world.records('ehr', 'clinical-tasks');
  const rounds = tasks.filter(task => Array.isArray(task.medicationOrderIds));
  const clock = new Intl.DateTimeFormat('en-GB', { timeZone, hour: '2-digit', minute: '2-digit' });
  expect(rounds.length).toBeGreaterThan(0);
  for (const { title, dueAt } of rounds)
    expect(title).toBe(`Medicine round at ${clock.format(Date.parse(String(dueAt)))}`);
});

test('who is on the wards now depends on no computer that asks', async () => {
  // Never in one shift at the same time.
  for (const zone of ['Etc/GMT+8', 'Etc/GMT-8']) {
    const path = '/blood-bank/transfusion-requests/assignable-nurses';
    const { data } = await ask('GET', path, undefined, zone);
    const shifts = data.flatMap(each => each.shiftType ?? []);
    expect(new Set(shifts), zone).toEqual(new Set([shift.shiftType]));
  }
});

test('whoever is on leave is so in the roster and in the check of a shift', async () => {
  const { shiftDate, shiftType } = shift;
  const check = async (staffId: unknown) => {
    const asked = `staffId=${staffId}&date=${shiftDate}&shiftType=${shiftType}`;
    const { violations } = (await ask('GET', `/rosters/availability-check?${asked}`)).data;
    return (violations as { code: string }[]).map(({ code }) => code);
  };
  const atNoon = async () => (await ask('GET', `/staff/availability?at=${shiftDate}T12:00:00`)).data;
  const row = (await atNoon()).find(each => each.status !== 'on_leave');
  expect(await check(row!.staffId)).not.toContain('ON_LEAVE');
  const leave = { staffId: row!.staffId, status: 'approved', startDate: shiftDate, endDate: shiftDate };
  await world.put('ehr', 'leave-requests', [{ _id: 'leave', ...leave }]);
  expect((await atNoon()).find(each => each.staffId === row!.staffId)?.status).toBe('on_leave');
  expect(await check(row!.staffId)).toContain('ON_LEAVE');
});

test('nobody is at work by a shift that was cancelled or is only planned', async () => {
  const [like] = (await world.records('ehr', 'staff')).filter(({ role }) => role === 'Nurse');
  await world.put('ehr', 'staff', [{ ...like!, _id: 'new', userId: 'new account' }]);
  const { facilityId } = (await world.records('ehr', 'roster-shifts'))[0]!;
  const [shiftStart, shiftEnd] = [-1, 1].map(hours => new Date(Date.now() + hours * 3_600_000).toISOString());
  const place = {
    _id: 'place',
    assignedNurseId: 'new',
    shiftDate: toIsoDay(new Date()),
    shiftStart,
    shiftEnd,
  };
  const isThere = async (status: string, period: string) => {
    await world.put('ehr', 'roster-periods', [{ _id: 'period', status: period, facilityId }]);
    await world.put('ehr', 'roster-shifts', [{ ...place, status, rosterPeriodId: 'period', facilityId }]);
    return (await ask('GET', '/staff/availability')).data.some(each => each.staffId === 'new');
  };
  expect(await isThere('filled', 'published')).toBe(true);
  expect(await isThere('cancelled', 'published')).toBe(false);
  expect(await isThere('filled', 'draft')).toBe(false);
});

test('doctors whom no roster names are at work by their usual hours, where these are known', async () => {
  const [like] = (await world.records('ehr', 'staff')).filter(({ role }) => role === 'Doctor');
  const workingDays = ['Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday', 'Sunday'];
  const put = (_id: string, more: object) =>
    world.put('ehr', 'staff', [{ ...like!, _id, userId: `${_id} account`, workingDays, ...more }]);
  await put('always', { startTime: '00:00', endTime: '00:00' });
  await put('unknown', { startTime: '', endTime: '' });
  const there = (await ask('GET', '/staff/availability')).data;
  const states = ['always', 'unknown'].map(id => there.find(each => each.staffId === id)?.status);
  expect(states).toEqual(['on_shift', undefined]);
});
