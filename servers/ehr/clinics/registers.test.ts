import { afterAll, beforeAll, expect, test } from 'vitest';
import { departmentWorkspaceService as clinic } from '#areas/departments/services/departmentWorkspaceService';
import type { Fields } from '#core/kit/answers';
import { addDays, today, toIsoDay } from '#core/kit/dates';
import type { TestWorld } from '#servers/kit/testWorld';
import { type Pregnancy, riskFlagsOf } from '#servers/shared/maternity';
import { startWork } from '#ui/testing/startWork';

let world: TestWorld;
let facilityId = '';
const clinics: Record<string, string> = {};

beforeAll(async () => {
  ({ world, facilityId } = await startWork('department'));
  for (const { name, _id, ...each } of await world.records<Fields>('ehr', 'departments'))
    if (each.facilityId === facilityId) clinics[String(name)] = String(_id);
});
afterAll(() => world.close());

async function enrolled(department: string, more: Fields = {}) {
  const [patient] = await world.put('ehr', 'patients', [
    {
      firstName: 'Ruth',
      lastName: 'Morea',
      fullName: 'Ruth Morea',
      dateOfBirth: '1985-08-03',
      gender: 'female',
      facilityId,
      currentFacilityIds: [facilityId],
      isActive: true,
      isDeceased: false,
      ...more,
    },
  ]);
  const patientId = patient!._id as string;
  const { _id } = await clinic.enrol(clinics[department]!, { patientId, sourceType: 'walk_in' });
  return { patientId, at: [clinics[department]!, _id] as const };
}

/** Somebody who lives and has long been in a clinic. */
async function inCare(department: string, isAsked: (enrolmentId: string) => boolean) {
  const dead = new Set(
    (await world.records<Fields>('ehr', 'patients')).filter(each => each.isDeceased).map(({ _id }) => _id),
  );
  const found = (await world.records<Fields>('ehr', 'department-enrolments')).find(
    each =>
      each.departmentId === clinics[department] &&
      each.status === 'active' &&
      !dead.has(String(each.patientId)) &&
      isAsked(String(each._id)),
  );
  return [clinics[department]!, String(found!._id)] as const;
}

test('a cycle that is written down later does not file the newest weight', async () => {
  const { patientId, at } = await enrolled('Cancer Clinic');
  const { _id } = await clinic.saveTreatmentCourse(...at, undefined, {
    modality: 'chemotherapy',
    regimen: 'Paclitaxel',
  });
  const givenDate = addDays(today(), -3);
  const cycle = await clinic.addCycle(...at, String(_id), { scheduledDate: givenDate });
  await clinic.updateCycle(...at, String(_id), String(cycle._id), {
    status: 'given',
    givenDate,
    doseModification: 'none',
    weightKg: 62,
  });
  const [weight] = (await world.records<Fields>('ehr', 'patient-vitals')).filter(
    each => each.patientId === patientId,
  );
  expect(new Date(String(weight!.recordedAt)).toLocaleDateString('sv-SE')).toBe(givenDate);
});

test('a raised pressure and a slow fetal heart stay risks until somebody has measured better ones', () => {
  const visit = (visitDate: string, bloodPressureSystolic?: number) => ({
    id: visitDate,
    visitDate,
    bloodPressureSystolic,
  });
  const flags = (...ancVisits: Pregnancy['ancVisits']) =>
    riskFlagsOf({ estimatedDeliveryDate: '2027-02-01', ancVisits } as never, undefined, '2026-12-20');
  expect(flags(visit('2026-12-10', 150), visit('2026-12-17'))).toEqual(['Raised blood pressure']);
  expect(flags(visit('2026-12-10', 160))).toEqual(['Severe blood pressure: treat now']);
  expect(flags(visit('2026-12-10', 160), visit('2026-12-17', 120))).toEqual([]);
  const heard = (visitDate: string, fetalHeartRateBpm: number) => ({
    id: visitDate,
    visitDate,
    fetalHeartRateBpm,
  });
  expect(flags(heard('2026-12-10', 80), visit('2026-12-17'))).toEqual(['Fetal heart under 110']);
  expect(flags(heard('2026-12-10', 80), heard('2026-12-17', 140))).toEqual([]);
  expect(flags(heard('2026-12-17', 140), heard('2026-12-17', 80))).toEqual(['Fetal heart under 110']);
});

test('a slow fetal heart in the chart of labour makes a pregnancy one at risk until it was counted again', async () => {
  const { patientId, at } = await enrolled('Obstetrics & Gynaecology', { dateOfBirth: '2000-08-03' });
  const { _id } = await clinic.registerPregnancy(...at, { estimatedDeliveryDate: today() });
  await clinic.recordAncVisit(...at, String(_id), { visitDate: today(), fetalHeartRateBpm: 140 });
  const atRisk = async () => {
    const { pregnancies } = await clinic.obstetricsBoard(at[0], { risk: 'high' });
    return (pregnancies as Fields[]).flatMap(each => (each.patientId === patientId ? each.riskFlags : []));
  };
  const chart = { formCode: 'RECORD_OF_LABOUR', patientId, facilityId };
  const ago = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString();
  await world.put('ehr', 'clinical-form-entries', [{ ...chart, observedAt: ago(0), fetalHeart: 84 }]);
  expect(await atRisk()).toEqual(['Fetal heart under 110']);
  await world.put('ehr', 'clinical-form-entries', [{ ...chart, observedAt: ago(-1), fetalHeart: 132 }]);
  expect(await atRisk()).toEqual([]);
});

test('a dangerous pressure in the weeks after the birth stands first on the board, too', async () => {
  const { patientId, at } = await enrolled('Obstetrics & Gynaecology');
  const ago = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString();
  const delivery = { deliveredAt: ago(30), mode: 'vaginal' };
  const pregnancy = { patientId, enrolmentId: at[1], estimatedDeliveryDate: today(), ancVisits: [] };
  await world.put('ehr', 'pregnancies', [{ ...pregnancy, status: 'delivered', delivery }]);
  const high = { kind: 'blood-pressure', value: '172/114', systolic: 172, diastolic: 114 };
  await world.put('ehr', 'patient-vitals', [{ ...high, patientId, facilityId, recordedAt: ago(1) }]);
  const postnatal = (await clinic.obstetricsBoard(at[0], {})).postnatal as Fields[];
  const severe = postnatal.filter(each => String(each.riskFlags).includes('treat now'));
  expect(severe.map(each => each.patientId)).toContain(patientId);
  expect(postnatal.slice(0, severe.length)).toEqual(severe);
});

test('whoever has ordered what harms a child hears of the pregnancy, and maternity reads what she takes', async () => {
  const { patientId, at } = await enrolled('Obstetrics & Gynaecology');
  const order = { kind: 'medication', patientId, facilityId, doctorId: 'her doctor', form: 'tablet' };
  await world.put('ehr', 'orders', [
    { ...order, medicationName: 'Sodium valproate (200 mg)', status: 'dispensed' },
    { ...order, medicationName: 'Warfarin', status: 'discontinued' },
    { ...order, medicationName: 'Metformin', status: 'dispensed' },
  ]);
  // Chemotherapy has no orders.
  const course = { enrolmentId: at[1], modality: 'chemotherapy', regimen: 'Cisplatin weekly' };
  await world.put('ehr', 'treatment-courses', [{ ...course, status: 'in_progress' }]);
  await clinic.registerPregnancy(...at, { estimatedDeliveryDate: addDays(today(), 200) });
  const { current } = (await clinic.obstetricsMother(...at)) as { current: Fields };
  expect(current.riskFlags).toEqual([
    'Takes sodium valproate: harms the child',
    'Takes cisplatin: harms the child',
    'Age 35 or more',
  ]);
  const heard = (await world.records<Fields>('ehr', 'notifications')).filter(
    each => each.patientId === patientId,
  );
  expect(JSON.stringify(heard)).toContain('harms the child');
});

test('a mother with a dangerous pressure is told of until it is lower, also where no visit was opened', async () => {
  const { patientId, at } = await enrolled('Obstetrics & Gynaecology');
  await world.put('ehr', 'departments', [{ _id: at[0], headOfDepartmentId: 'her head' }]);
  const { _id } = await clinic.registerPregnancy(...at, { estimatedDeliveryDate: addDays(today(), 60) });
  const pressure = { bloodPressureSystolic: 172, bloodPressureDiastolic: 114 };
  await clinic.recordAncVisit(...at, String(_id), { visitDate: today(), ...pressure });
  const first = async () => {
    const { pregnancies } = await clinic.obstetricsBoard(at[0], {});
    return (pregnancies as Fields[])[0];
  };
  const attention = async () => JSON.stringify((await clinic.overview(at[0])).attention);
  expect(await first()).toMatchObject({
    patientId,
    riskFlags: ['Severe blood pressure: treat now', 'Age 35 or more'],
  });
  expect(await attention()).toContain(patientId);
  expect(await clinic.getEnrolment(...at)).toMatchObject({ riskLevel: 'critical' });
  const heard = (await world.records<Fields>('ehr', 'notifications')).filter(
    each => each.patientId === patientId,
  );
  expect(heard.map(each => [each.recipientUserId, each.message])).toEqual([
    ['her head', 'Ruth Morea: Blood pressure 172/114 mmHg'],
  ]);

  const recordedAt = new Date(Date.now() + 1000).toISOString();
  const lower = { kind: 'blood-pressure', value: '128/82', systolic: 128, diastolic: 82 };
  await world.put('ehr', 'patient-vitals', [{ ...lower, patientId, facilityId, recordedAt }]);
  expect(await first()).not.toMatchObject({ patientId });
  expect(await attention()).not.toContain(patientId);
});

test('each long illness shows its medicines; drops for the eyes treat no pressure, and nystatin is no statin', async () => {
  const { patientId, at } = await enrolled('Outpatients');
  const order = { kind: 'medication', status: 'dispensed', patientId };
  const names = [
    ...['Timolol', 'Nystatin', 'Atenolol', 'Simvastatin', 'Salbutamol (100 mcg)'],
    ...['Sodium valproate', 'Labetalol', 'Fluticasone-salmeterol', 'Warfarin', 'Lantus'],
  ];
  await world.put(
    'ehr',
    'orders',
    names.map(medicationName => ({ ...order, medicationName })),
  );
  const { medications } = (await clinic.ncdPatient(...at)) as unknown as { medications: Fields[] };
  expect(medications.map(({ drugClass }) => drugClass).sort()).toEqual([
    'anticoagulant',
    'antiepileptic',
    'beta_blocker',
    'beta_blocker',
    'bronchodilator',
    'inhaled_steroid',
    'insulin',
    'statin',
  ]);
});

test('a medicine that was refilled stands once, since its first order, and what ran out was stopped by nobody', async () => {
  const { patientId, at } = await enrolled('Outpatients');
  const ago = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString();
  const order = (medicationName: string, days: number, more: Fields = {}) => ({
    kind: 'medication',
    status: 'dispensed',
    patientId,
    medicationName,
    duration: 30,
    dispensedAt: ago(days),
    createdAt: ago(days),
    ...more,
  });
  await world.put('ehr', 'orders', [
    order('Simvastatin', 50),
    order('Metformin', 70, { _id: 'first' }),
    order('Metformin', 40, { _id: 'second', reorderOf: 'first' }),
    order('Metformin', 10, { _id: 'third', reorderOf: 'second' }),
    order('Atenolol', 20, { _id: 'not used up' }),
    order('Atenolol', 2, { _id: 'early', reorderOf: 'not used up' }),
  ]);
  const { medications } = (await clinic.ncdPatient(...at)) as unknown as { medications: Fields[] };
  expect(medications).toMatchObject([
    { stoppedAt: addDays(toIsoDay(new Date(ago(50))), 30), stopReason: 'its days were over' },
    { id: 'third', startedAt: expect.stringContaining(ago(70).slice(0, 10)) },
    { id: 'early', startedAt: expect.stringContaining(ago(20).slice(0, 10)), alsoRunning: ['not used up'] },
  ]);
});

test('albumin is graded in the unit of the laboratory, and its HbA1c counts on the register', async () => {
  const { patientId, at } = await enrolled('Outpatients');
  await clinic.addNcdCondition(...at, { condition: 'diabetes_type2' });
  await clinic.addNcdComplication(...at, { check: 'urine_acr', result: 'abnormal', value: 20 });
  const dispatchedAt = new Date(Date.now() - 60_000).toISOString();
  await world.put('lis', 'requests', [{ _id: 'hba1c order', patientId, dispatchedAt }]);
  await world.put('lis', 'results', [
    {
      requestId: 'hba1c order',
      testCode: 'HBA1C',
      status: 'verified',
      resultedAt: dispatchedAt,
      values: { result: 11 },
    },
  ]);
  expect(await clinic.ncdPatient(...at)).toMatchObject({
    complications: [{ grade: 'A2' }],
    conditions: [{ controlStatus: 'uncontrolled', controlBasis: { kind: 'hba1c', source: 'laboratory' } }],
  });
  // Whoever was measured for one condition only is still looked after for the other.
  await clinic.addNcdCondition(...at, { condition: 'asthma' });
  const { notMeasured } = await clinic.ncdRegister(at[0], {});
  expect(notMeasured).toContainEqual(expect.objectContaining({ enrolmentId: at[1] }));
});

test('who comes some days before the planned review is not late for it afterwards', async () => {
  const { at } = await enrolled('Outpatients');
  const [soon, next] = [addDays(today(), 5), addDays(today(), 90)];
  await clinic.saveChronicCareReview(...at, { weightKg: 70, nextReviewDate: soon });
  await clinic.saveChronicCareReview(...at, { weightKg: 70, nextReviewDate: next });
  const visits = (await world.records<Fields>('ehr', 'enrolment-follow-ups')).filter(
    each => each.enrolmentId === at[1],
  );
  expect(visits.map(({ status }) => status)).toEqual(['done', 'due']);
});

test('what happens after a month changes nothing of its return', async () => {
  const [year, month] = addDays(`${today().slice(0, 7)}-01`, -1)
    .split('-')
    .map(Number) as [number, number];
  const conditions = (await world.records<Fields>('ehr', 'ncd-conditions')).filter(
    each => String(each.createdAt) < `${year}-${String(month).padStart(2, '0')}`,
  );
  const at = await inCare('Outpatients', id => conditions.some(each => each.enrolmentId === id));
  const report = async () => (await clinic.ncdMonthly(at[0], { year, month })).report;
  const before = await report();
  const condition = conditions.find(each => each.enrolmentId === at[1])!;
  await clinic.updateNcdCondition(...at, String(condition._id), { status: 'resolved' });
  await clinic.saveChronicCareReview(...at, {
    systolicBP: 190,
    diastolicBP: 110,
    nextReviewDate: addDays(today(), 30),
  });
  expect(await report()).toEqual(before);
});

test('a woman who was treated after a positive screen is called for the control', async () => {
  const screens = await world.records<Fields>('ehr', 'cervical-screens');
  const at = await inCare("Women's Clinic", id => !screens.some(each => each.enrolmentId === id));
  const recall = async (list: string) =>
    ((await clinic.gynecologyRecall(at[0]))[list] as Fields[]).filter(each => each.enrolmentId === at[1]);
  const enrolment = (await world.records<Fields>('ehr', 'department-enrolments')).find(
    ({ _id }) => _id === at[1],
  )!;
  const screen = {
    _id: 'screen',
    enrolmentId: at[1],
    patientId: enrolment.patientId,
    facilityId,
    method: 'via',
    result: 'positive',
    screenedOn: addDays(today(), -400),
  };
  await world.put('ehr', 'cervical-screens', [screen]);
  expect(await recall('positiveUntreated')).toHaveLength(1);
  await world.put('ehr', 'cervical-screens', [{ ...screen, treatedOn: addDays(today(), -380) }]);
  expect(await recall('positiveUntreated')).toEqual([]);
  expect(await recall('screeningDue')).toMatchObject([{ nextDueOn: addDays(today(), -15) }]);
});
