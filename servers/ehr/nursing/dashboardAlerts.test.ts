import { beforeEach, expect, test } from 'vitest';
import { getCurrentShift } from '#areas/nursing/services/shifts';
import { openWorld, type SignedIn, type TestWorld } from '#servers/kit/testWorld';

const BED = { bedId: 'b1', wardId: 'w1' };
let world: TestWorld;
let nurse: SignedIn;
let head: SignedIn;
let doctor: SignedIn;

const now = () => new Date().toISOString();
const ask = async ({ token, user }: SignedIn, step?: string) => {
  const path = step ? `/dashboard/alerts/${step}` : `/dashboard/alerts/user/${user.id}`;
  const response = await fetch(`${world.settings.apiBaseUrl}${path}`, {
    method: step ? 'PATCH' : 'GET',
    headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
    body: step && '{}',
  });
  const { data } = (await response.json()) as { data: { id: string; title: string }[] };
  return data;
};
const titles = async (person: SignedIn) => (await ask(person)).map(each => each.title);

beforeEach(async () => {
  world = await openWorld();
  [nurse, head, doctor] = await Promise.all([
    world.signIn('nurse'),
    world.signIn('headnurse'),
    world.signIn('doctor'),
  ]);
  const { facilityId } = nurse;
  const whose = { patientId: 'boy', facilityId };
  await world.put('ehr', 'patients', [{ _id: 'boy', fullName: 'Isaac Leka', dateOfBirth: '2025-11-20' }]);
  await world.put('ehr', 'beds', [{ _id: 'b1', patientId: 'boy', wardId: 'w1' }]);
  await world.put('ehr', 'encounters', [
    {
      _id: 'stay',
      type: 'IPD',
      status: 'active',
      startedAt: now(),
      doctorId: doctor.user.id,
      ...BED,
      ...whose,
    },
  ]);
  await world.put('ehr', 'patient-vitals', [
    {
      _id: 'v1',
      kind: 'oxygen-saturation',
      value: 70,
      saturation: 70,
      unit: '%',
      recordedAt: now(),
      ...whose,
    },
  ]);
  await world.put('ehr', 'nurse-ward-assignments', [
    { _id: 'cover', nurseId: nurse.user.id, bedIds: ['b1'], wardId: 'w1', ...getCurrentShift(), facilityId },
  ]);
});

test('a slip that its author takes back alarms nobody, tells the doctor, and can still be read', async () => {
  const send = async ({ token }: SignedIn, method: string, path: string, body?: object) => {
    const response = await fetch(`${world.settings.apiBaseUrl}/${path}`, {
      method,
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body: body && JSON.stringify(body),
    });
    return { status: response.status, data: (await response.json()).data };
  };
  const own = 'patient-vitals/boy';
  const { data: slip } = await send(nurse, 'POST', `${own}/oxygen-saturation`, { saturation: 9 });
  expect(await titles(doctor)).toEqual(['SpO₂ 9 %']);
  const reason = { reason: 'Typed 9 instead of 90' };
  expect((await send(head, 'POST', `${own}/slips/${slip._id}`, reason)).status).toBe(403);
  expect((await send(nurse, 'POST', `${own}/slips/${slip._id}`, {})).status).toBe(400);
  await send(nurse, 'POST', `${own}/slips/${slip._id}`, reason);
  // What was measured before counts again.
  expect(await titles(doctor)).toEqual(['SpO₂ 70 %']);
  expect((await send(nurse, 'GET', `${own}/oxygen-saturation`)).data).toHaveLength(1);
  expect((await send(doctor, 'GET', `${own}/slips`)).data).toMatchObject({
    own: [],
    takenBack: [{ saturation: 9, takenBackReason: reason.reason }],
  });
  // A weight of the growth chart is one among others of its form.
  await send(nurse, 'POST', 'growth-patient-vitals/boy', { weight: 90, muac: 14, zScore: 3 });
  const [weight] = (await send(nurse, 'GET', `${own}/slips`)).data.own;
  await send(nurse, 'POST', `${own}/slips/${encodeURIComponent(weight._id)}`, reason);
  const [measured] = await world.records('ehr', 'growth-patient-vitals');
  expect([measured!.muac, 'weight' in measured!, 'zScore' in measured!]).toEqual([14, false, false]);
  expect(await world.records('ehr', 'notifications')).toContainEqual(
    expect.objectContaining({
      recipientUserId: doctor.user.id,
      message: expect.stringContaining('SpO₂ 9 % does not count'),
    }),
  );
});

test('a critical reading on any ward reaches nurse and doctor until one of them takes note', async () => {
  expect(await titles(nurse)).toEqual(['SpO₂ 70 %']);
  expect(await titles(doctor)).toEqual(['SpO₂ 70 %']);
  expect(await titles(head)).toEqual([]);
  const [alert] = await ask(doctor);
  await ask(doctor, `${alert!.id}/acknowledge`);
  expect([await titles(nurse), await titles(doctor)]).toEqual([[], []]);
});

test('at night a reading reaches whoever is on call for the ward, though the stay began in another department', async () => {
  const { facilityId } = doctor;
  const staff = await world.records('ehr', 'staff');
  const [physician, surgeon] = ['Daniel Okuk', 'Michael Sere'].map(
    name => staff.find(each => each.name === name)!,
  );
  await world.put('ehr', 'staff', [
    { _id: physician!._id, departmentId: 'medicine' },
    { _id: surgeon!._id, departmentId: 'surgery' },
  ]);
  await world.put('ehr', 'wards', [{ _id: 'w1', departmentId: 'medicine' }]);
  await world.put('ehr', 'encounters', [{ _id: 'stay', doctorId: 'at home', departmentId: 'emergency' }]);
  const days = [-1, 0, 1].map(day => new Date(Date.now() + day * 86_400_000).toISOString().slice(0, 10));
  await world.put(
    'ehr',
    'roster-on-call',
    days.flatMap(onCallDate =>
      [surgeon!, physician!].map(({ _id: staffId }, index) => ({
        _id: `${onCallDate} ${index}`,
        onCallDate,
        staffId,
        tier: index + 1,
        status: 'scheduled',
        facilityId,
      })),
    ),
  );
  expect(await titles(doctor)).toEqual(['SpO₂ 70 %']);
});

test('what was measured together is one alert, and a value that is measured anew alarms again', async () => {
  const [spo2] = await world.records('ehr', 'patient-vitals');
  const pulse = { kind: 'heart-rate', value: 230, rate: 230, unit: 'bpm' };
  const { patientId, facilityId, recordedAt } = spo2!;
  await world.put('ehr', 'patient-vitals', [{ _id: 'v2', ...pulse, patientId, facilityId, recordedAt }]);
  const [alert, ...others] = await ask(nurse);
  expect([alert?.title, others]).toEqual(['SpO₂ 70 % · Heart rate 230 bpm', []]);
  await ask(nurse, `${encodeURIComponent(alert!.id)}/acknowledge`);
  expect([await titles(nurse), await titles(doctor)]).toEqual([[], []]);
  // It is gone before the doctor has looked.
  expect(await world.records('ehr', 'notifications')).toMatchObject([
    {
      recipientUserId: doctor.user.id,
      message: expect.stringContaining('SpO₂ 70 % · Heart rate 230 bpm. Noted'),
    },
  ]);
  await world.put('ehr', 'patient-vitals', [
    { _id: 'v3', ...pulse, patientId, facilityId, recordedAt: now() },
  ]);
  expect(await titles(nurse)).toEqual(['Heart rate 230 bpm']);
  // On a sheet of intensive care a slip is put right in its place.
  const seen: string[] = [];
  const later = new Date(Date.now() + 1).toISOString();
  for (const spo2 of [85, 60]) {
    const sheet = { icuAdmissionId: 'stay', spo2, systolicBP: 50, diastolicBP: 30, facilityId };
    await world.put('ehr', 'icu-vitals', [{ _id: 'sheet', ...sheet, recordedAt: later }]);
    const found = (await ask(nurse)).find(({ title }) => title.startsWith('SpO₂'));
    seen.push(found?.title ?? '');
    await ask(nurse, `${encodeURIComponent(found?.id ?? '')}/acknowledge`);
  }
  expect(seen).toEqual(['SpO₂ 85 % · Blood pressure 50/30 mmHg', 'SpO₂ 60 %']);
});

test('a high early warning score, a slow fetal heart and a haemorrhage are one alert each', async () => {
  const [spo2] = await world.records('ehr', 'patient-vitals');
  await world.put('ehr', 'patients', [{ _id: 'boy', fullName: 'Ada Leka', dateOfBirth: '1996-11-20' }]);
  const { patientId, facilityId } = spo2!;
  const septic = { 'heart-rate': 112, 'respiratory-rate': 24, temperature: 38.5, 'oxygen-saturation': 92 };
  const round = { patientId, facilityId, recordedAt: now() };
  await world.put(
    'ehr',
    'patient-vitals',
    Object.entries(septic).map(([kind, value]) => ({ _id: kind, kind, value, ...round })),
  );
  expect([await titles(nurse), await titles(doctor)]).toEqual([['NEWS2 at least 7'], ['NEWS2 at least 7']]);
  const [alert] = await ask(doctor);
  await ask(doctor, `${encodeURIComponent(alert!.id)}/acknowledge`);
  expect(await titles(nurse)).toEqual([]);

  const count = { formCode: 'RECORD_OF_LABOUR', patientId, facilityId };
  const heard = (fetalHeart: number, minutes: number) =>
    world.put('ehr', 'clinical-form-entries', [
      { ...count, fetalHeart, observedAt: new Date(Date.now() + minutes * 60_000).toISOString() },
    ]);
  await heard(84, -2);
  expect([await titles(nurse), await titles(doctor)]).toEqual([
    ['Fetal heart 84 bpm'],
    ['Fetal heart 84 bpm'],
  ]);
  await heard(132, -1);
  expect(await titles(nurse)).toEqual([]);

  const lost = { ...count, formCode: 'POST_DELIVERY_OBSERVATION', observedAt: now() };
  await world.put('ehr', 'clinical-form-entries', [{ ...lost, bloodLoss: 300 }]);
  expect(await titles(nurse)).toEqual([]);
  for (const bloodLoss of [200, 800, 1800]) {
    // The next line, corrected after somebody took note of it.
    await world.put('ehr', 'clinical-form-entries', [{ ...lost, _id: 'line', bloodLoss }]);
    const [found] = await ask(nurse);
    expect(found?.title).toBe(`Blood loss ${300 + bloodLoss} mL in 2 observations`);
    await ask(nurse, `${encodeURIComponent(found!.id)}/acknowledge`);
    expect(await titles(nurse)).toEqual([]);
  }
});

test('where nobody covers the bed, or there is none yet, the head nurse hears of it', async () => {
  const [cover] = await world.records('ehr', 'nurse-ward-assignments');
  await world.put('ehr', 'nurse-ward-assignments', [{ ...cover, endedAt: now() }]);
  expect([await titles(nurse), await titles(head)]).toEqual([[], ['SpO₂ 70 %']]);
  const [stay] = await world.records('ehr', 'encounters');
  await world.put('ehr', 'encounters', [{ ...stay, bedId: null }]);
  expect(await titles(head)).toEqual(['SpO₂ 70 %']);
});

test('a handover begins with what is critical, and calls nobody stable who is not', async () => {
  const [boy] = await world.records('ehr', 'patients');
  await world.put('ehr', 'patients', [{ ...boy, condition: 'stable' }]);
  const summary = async () => {
    const response = await fetch(`${world.settings.apiBaseUrl}/handover/auto-summary/boy`, {
      headers: { authorization: `Bearer ${nurse.token}` },
    });
    return ((await response.json()) as { data: { aiNarrative: string; condition?: string } }).data;
  };
  const critical = await summary();
  expect(critical.aiNarrative).toMatch(/^Critical: SpO₂ 70 %\. Isaac Leka/);
  expect(critical.condition).toBeUndefined();

  await world.put('ehr', 'patient-vitals', [{ _id: 'v1', value: 98, saturation: 98 }]);
  await world.put('ehr', 'psych-risk-assessments', [
    { patientId: 'boy', riskToSelf: 'high', assessedOn: now().slice(0, 10), createdAt: now() },
  ]);
  const sugar = { _id: 'sugar', patientId: 'boy', facilityId: nurse.facilityId, testName: 'Glucose' };
  await world.put('ehr', 'critical-results', [
    { ...sugar, value: 2.1, unit: 'mmol/L', resultedAt: now(), acknowledgedAt: now() },
  ]);
  expect((await summary()).aiNarrative).toMatch(/^Critical, noted, and not measured again: Glucose 2\.1/);
  const picture = { _id: 'ct', patientId: 'boy', facilityId: nurse.facilityId, studyDescription: 'CT head' };
  const report = { status: 'reported', resultStatus: 'critical', impression: 'Subdural haematoma' };
  const noted = { reportedAt: now(), criticalAcknowledgedAt: now() };
  await world.put('ehr', 'imaging-requests', [{ ...picture, ...report, ...noted }]);
  expect((await summary()).aiNarrative).toContain('Critical, noted: CT head Subdural haematoma.');
  await world.put('ehr', 'imaging-requests', [{ _id: 'ct', resultStatus: 'normal' }]);

  await world.put('ehr', 'lab-results', [
    { ...sugar, value: 5.2, unit: 'mmol/L', resultedAt: new Date(Date.now() + 1000).toISOString() },
  ]);
  const atRisk = await summary();
  expect(atRisk.aiNarrative).toMatch(/^High risk of suicide.*\. Isaac Leka/);
  expect(atRisk.condition).toBeUndefined();
});
