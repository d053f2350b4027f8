/*
 * Runs the clinics of one facility end to end: each test puts a fresh patient or visit, or a
 * monthly return, through the workspace service and checks what the charts, boards and follow-ups
 * then say. One world is started before the tests and shared by them, so rows left by earlier
 * tests stay in its tables. Most tests therefore search by their own patient or enrolment, or
 * compare counts with those taken before. Where a service has no call for a situation, rows are
 * written straight into the tables, and what another role does goes over HTTP through send.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { departmentWorkspaceService as clinic } from '#areas/departments/services/departmentWorkspaceService';
import { clinicalFormsService } from '#areas/forms/services/clinicalFormsService';
import { patientService } from '#areas/patients/services/patientService';
import { type Fields, listOf } from '#core/kit/answers';
import { addDays, today } from '#core/kit/dates';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';

/**
 * Set in beforeAll together with facilityId, so both can be read inside tests and helpers but not
 * while the file is being loaded, as in the tables of test.each.
 */
let world: TestWorld;
let facilityId = '';
/**
 * Department names to ids, which lets the tests name a clinic by what people call it. A name that
 * the facility lacks gives undefined, and the "!" at each lookup hides that from the type checker.
 */
const clinics: Record<string, string> = {};

beforeAll(async () => {
  ({ world, facilityId } = await startWork('department'));
  // The world may hold departments of several facilities under the same names. Without the check
  // of facilityId, a later one would overwrite the id that belongs to ours.
  for (const { name, _id, ...each } of await world.records<Fields>('ehr', 'departments'))
    if (each.facilityId === facilityId) clinics[String(name)] = String(_id);
});
afterAll(() => world.close());

/** Somebody new, in a clinic. */
async function enrolled(department: string, more: Fields = {}) {
  // The patient goes straight into the table, as registration is not what is tested here. "more"
  // is spread last and so wins over the defaults, which is how a mother gets her own name, gender
  // and date of birth.
  const [patient] = await world.put('ehr', 'patients', [
    {
      firstName: 'Moses',
      lastName: 'Hiri',
      fullName: 'Moses Hiri',
      dateOfBirth: '1978-08-03',
      gender: 'male',
      facilityId,
      currentFacilityIds: [facilityId],
      isActive: true,
      isDeceased: false,
      ...more,
    },
  ]);
  const patientId = patient!._id as string;
  const { _id } = await clinic.enrol(clinics[department]!, { patientId, sourceType: 'walk_in' });
  // The pair is ready to be spread as the first two arguments of the workspace calls, department
  // before enrolment. "as const" keeps it a tuple; as a plain array it could not be spread into
  // fixed parameters.
  return { patientId, at: [clinics[department]!, _id] as const };
}
/**
 * Reduces the follow-ups of one enrolment to pairs of status and local day. The Swedish locale
 * writes a date as 2025-03-09, the form in which the tests compare it with today() and addDays().
 * Rows keep the order of the table, and several tests rely on it.
 */
const followUps = async (enrolmentId: string) =>
  (await world.records<Fields>('ehr', 'enrolment-follow-ups'))
    .filter(each => each.enrolmentId === enrolmentId)
    .map(({ status, dueAt }) => [status, new Date(String(dueAt)).toLocaleDateString('sv-SE')]);

test('a tooth is charted, its treatment priced and agreed to, and done with its visit', async () => {
  const { at } = await enrolled('Dental');
  await clinic.addDentalEntry(...at, {
    kind: 'finding',
    code: 'caries',
    toothNumber: 36,
    surfaces: ['O', 'D'],
  });
  const planned = await clinic.addDentalEntry(...at, {
    kind: 'procedure',
    code: 'filling',
    toothNumber: 36,
    surfaces: ['O', 'D'],
  });
  // Only the finding counts so far: one decayed tooth, total 1. The filling on the same tooth is
  // merely planned and must not show up as filled.
  expect(await clinic.dentalChart(...at)).toMatchObject({ dmft: { adult: { d: 1, total: 1 } } });
  // The price has to be there before consent is captured, because the consent keeps the estimate
  // as agreed: 120 for one item. The visit number is what completeDentalVisit later picks its
  // items by.
  await clinic.updateDentalEntry(...at, String(planned._id), { estimatedCost: 120, visitNumber: 1 });
  await clinic.captureDentalConsent(...at, {});
  expect(await clinic.dentalTreatmentPlan(...at)).toMatchObject({
    outstandingTotal: 120,
    consent: { estimateTotal: 120, itemCount: 1 },
  });
  await clinic.completeDentalVisit(...at, '1', {});
  expect(await clinic.dentalTreatmentPlan(...at)).toMatchObject({ itemsOutstanding: 0, itemsCompleted: 1 });
  // Completing the visit moves tooth 36 from decayed to filled, though nobody touched the finding
  // of caries itself.
  expect(await clinic.dentalChart(...at)).toMatchObject({ dmft: { adult: { d: 0, f: 1 } } });
});

type At = readonly [departmentId: string, enrolmentId: string];
test.each<[string, (at: At) => Promise<unknown>]>([
  ['Dental', at => clinic.addDentalEntry(...at, { kind: 'finding', code: 'caries', toothNumber: 36 })],
  ['Ear, Nose & Throat', at => clinic.addEntExam(...at, { ear: { findings: 'Wax' } })],
])('whoever missed a visit to %s and is examined later did not stay away', async (department, examine) => {
  const { at } = await enrolled(department);
  const [departmentId, enrolmentId] = at;
  // Forty days back in milliseconds, 86,400,000 to a day: long enough ago to be counted as stayed
  // away.
  const dueAt = new Date(Date.now() - 40 * 86_400_000).toISOString();
  await world.put('ehr', 'enrolment-follow-ups', [
    { enrolmentId, departmentId, dueAt, type: 'visit', status: 'missed' },
  ]);
  const isMissed = async () =>
    (await clinic.defaulters(departmentId)).patients.some(each => each.enrolmentId === enrolmentId);
  // Checked before the examination too; otherwise the false below could also mean that the patient
  // had never been listed.
  expect(await isMissed()).toBe(true);
  await examine(at);
  expect(await isMissed()).toBe(false);
});

test('whoever is overdue is found among the recalls, also with a treatment that is still open', async () => {
  const { at } = await enrolled('Dental');
  const [departmentId, enrolmentId] = at;
  await clinic.addDentalEntry(...at, { kind: 'procedure', code: 'filling', toothNumber: 36 });
  const dueAt = new Date(Date.now() - 40 * 86_400_000).toISOString();
  await world.put('ehr', 'enrolment-follow-ups', [
    { enrolmentId, departmentId, dueAt, type: 'recall', status: 'due' },
  ]);
  // The filter asks for recall_due while the patient's own derived status is planned, because of
  // the open filling. Both must hold at once: an open treatment may not hide an overdue recall.
  const { patients, byStatus, counts } = await clinic.dentalRegister(departmentId, {
    status: 'recall_due',
    limit: 100,
  });
  expect(patients).toContainEqual(expect.objectContaining({ enrolmentId, derivedStatus: 'planned' }));
  // Compared with the register's own count and not with a fixed number, since the department holds
  // other patients as well.
  expect(byStatus).toContainEqual({ status: 'recall_due', total: (counts as Fields).recallOverdue });
});

test('a tooth that was marked as missing by mistake has its treatment planned again', async () => {
  const { at } = await enrolled('Dental');
  for (const code of ['root_canal', 'crown'])
    await clinic.addDentalEntry(...at, { kind: 'procedure', code, toothNumber: 46 });
  const missing = await clinic.addDentalEntry(...at, { kind: 'finding', code: 'missing', toothNumber: 46 });
  // A tooth that is missing needs neither root canal nor crown, so both items drop out of the plan
  // without being voided themselves.
  expect(await clinic.dentalTreatmentPlan(...at)).toMatchObject({ itemsOutstanding: 0 });
  await clinic.voidDentalEntry(...at, String(missing._id), 'Wrong tooth');
  // Both items count again once the finding is voided, which shows that they were set aside
  // because of it and not deleted or closed.
  expect(await clinic.dentalTreatmentPlan(...at)).toMatchObject({ itemsOutstanding: 2 });
});

test('an extraction that was planned on the wrong tooth is begun by nobody who still sees it', async () => {
  const { at } = await enrolled('Dental');
  const planned = await clinic.addDentalEntry(...at, {
    kind: 'procedure',
    code: 'extraction',
    toothNumber: 46,
  });
  await clinic.voidDentalEntry(...at, String(planned._id), 'It is 36');
  // Not awaited here, so that the promise can be handed to expect, which waits for its rejection.
  const start = clinic.updateDentalEntry(...at, String(planned._id), { status: 'in_progress' });
  // The message has to name the tooth, the procedure and the reason given when voiding, so that
  // whoever still has the old chart open learns where the work belongs.
  await expect(start).rejects.toThrow('46 · Extraction was voided: It is 36');
});

type Place = readonly [departmentId: string, enrolmentId: string];
// Each row holds the clinic, a call that writes something, a call that reads it back, and what the
// reading must contain. Write gets the first enrolment and read gets the second.
test.each<[string, (at: Place) => Promise<unknown>, (at: Place) => Promise<unknown>, object]>([
  [
    'Dental',
    at => clinic.addDentalEntry(...at, { kind: 'finding', code: 'caries', toothNumber: 36, surfaces: ['O'] }),
    at => clinic.dentalChart(...at),
    { dmft: { adult: { d: 1 } } },
  ],
  [
    'Cancer Clinic',
    at => clinic.saveTumour(...at, undefined, { topography: 'C50.9', diagnosisDate: today() }),
    async at => {
      // The tumour is looked for in two places: the registry of the whole clinic, where the row
      // must carry the new enrolment, and the patient's own page. Both are merged into one object
      // for a single comparison.
      const { entries } = await clinic.oncologyRegistry(at[0], {});
      const row = listOf<Fields>(entries).find(({ enrolmentId }) => enrolmentId === at[1]);
      return { ...(await clinic.oncologyPatient(...at)), row };
    },
    { tumours: [{ topography: 'C50.9' }], row: { topography: 'C50.9' } },
  ],
  [
    'Surgery',
    async at => {
      const { _id } = await clinic.addToSurgeryWaitlist(...at, {
        procedure: 'hernia',
        side: 'left',
        urgency: 'soon',
      });
      // The entry is closed first because an open operation keeps the patient from leaving the
      // department, and the shared test below ends the enrolment.
      await clinic.updateSurgeryWaitlist(...at, String(_id), { status: 'done', doneOn: today() });
    },
    async at => {
      const { entries } = await clinic.surgeryBoard(at[0], {});
      const row = listOf<Fields>(entries).find(({ enrolmentId }) => enrolmentId === at[1]);
      return { ...(await clinic.surgeryPatientWaitlist(...at)), row };
    },
    { entries: [{ procedure: 'hernia', status: 'done' }], row: { procedure: 'hernia' } },
  ],
  [
    'Outpatients',
    at => clinic.addNcdCondition(...at, { condition: 'hypertension' }),
    at => clinic.ncdPatient(...at),
    { conditions: [{ condition: 'hypertension' }] },
  ],
])('whoever comes back to %s finds what was written down before', async (department, write, read, known) => {
  const { patientId, at } = await enrolled(department);
  await write(at);
  await clinic.updateEnrolment(...at, { status: 'lost_to_follow_up' });
  // Once the first enrolment is lost to follow-up, enrolling the same patient again opens a new
  // one. The check of the ids after it makes sure that the record is really read across two
  // enrolments.
  const { _id } = await clinic.enrol(at[0], { patientId, sourceType: 'walk_in' });
  expect(_id).not.toBe(at[1]);
  expect(await read([at[0], _id])).toMatchObject(known);
});

test('a review ends no follow-up that is for something else', async () => {
  const { at } = await enrolled('Outpatients');
  // Due in a minute, so close to the review that a rule matching by date alone would take it for
  // the visit and close it.
  const dueAt = new Date(Date.now() + 60_000).toISOString();
  const told = { dueAt, type: 'result_review', notes: 'Biopsy: tell her the result' };
  await clinic.createFollowUp(...at, told);
  await clinic.saveChronicCareReview(...at, { systolicBP: 132, diastolicBP: 84 });
  // The result still has to be told: exactly one follow-up, and it is still due.
  expect((await followUps(at[1])).map(([status]) => status)).toEqual(['due']);
});

test('a patient is found by the number of their clinic', async () => {
  const { at } = await enrolled('Dental');
  const { deptRegNo } = await clinic.getEnrolment(...at);
  const { rows } = await clinic.listEnrolments(at[0], { q: deptRegNo });
  // The whole list is compared, so a search that also returned other patients would fail.
  expect(rows.map(({ _id }) => _id)).toEqual([at[1]]);
});

test('the worst tooth of a sextant speaks for it, and nobody counts what was not probed', async () => {
  const { at } = await enrolled('Dental');
  // Six sites to a tooth, with null for one that was not probed. Such a site is neither a depth of
  // zero nor a part of any percentage.
  const healthy = { pd: [2, 2, 3, null, null, null] };
  await clinic.addPeriodontal(...at, {
    measurements: {
      16: { ...healthy, debris: 1, calculus: 2 },
      17: { pd: [4, 2, 6, 3, 3, 3], bop: [true, false, false, false, false, false] },
      36: healthy,
    },
  });
  // Tooth 17 has two sites of 4 mm or more (4 and 6), one of them 6 or more. One site bleeds out
  // of 3 + 6 + 3 = 12 probed, which is 8 percent; all 18 sites would give 6. Tooth 17 sets the
  // upper right sextant to code 4 although 16 is shallower, and debris 1 plus calculus 2 make 3.
  expect(await clinic.listPeriodontal(...at)).toMatchObject([
    {
      summary: {
        teeth: 3,
        pockets4plus: 2,
        pockets6plus: 1,
        maxDepth: 6,
        bleedingPercent: 8,
        bpe: { worst: 4, sextants: { UR: { code: 4 }, LL: { code: 0 } } },
        ohis: { total: 3, rating: 'fair' },
      },
    },
  ]);
});

test('a pressure measured at a review is a vital sign, decides control and expects the patient again', async () => {
  const { patientId, at } = await enrolled('Outpatients');
  await clinic.addNcdCondition(...at, { condition: 'hypertension' });
  // The same condition cannot be listed twice for one patient, as each would be judged for control
  // on its own.
  await expect(clinic.addNcdCondition(...at, { condition: 'hypertension' })).rejects.toThrow();
  const next = addDays(today(), 90);
  // One call has three effects, checked in turn below: the condition is judged by 152/94, a
  // follow-up is planned for the next review, and the pressure is stored as a vital sign of the
  // patient.
  await clinic.saveChronicCareReview(...at, { systolicBP: 152, diastolicBP: 94, nextReviewDate: next });
  expect(await clinic.ncdPatient(...at)).toMatchObject({
    conditions: [{ controlStatus: 'uncontrolled', controlBasis: { kind: 'bp', value: '152/94' } }],
  });
  expect(await followUps(at[1])).toEqual([['due', next]]);
  const vitals = await world.records<Fields>('ehr', 'patient-vitals');
  expect(vitals.filter(each => each.patientId === patientId)).toMatchObject([
    { kind: 'blood-pressure', systolic: 152, diastolic: 94 },
  ]);
});

test('a child’s pressure is never at the target of adults, and high for its age is above target', async () => {
  const { patientId, at } = await enrolled('Outpatients');
  // 9 × 366 is 3294 days, a few days more than nine years however the leap years fall, so the
  // child is nine on whatever day the test runs.
  await world.put('ehr', 'patients', [{ _id: patientId, dateOfBirth: addDays(today(), -9 * 366) }]);
  await clinic.addNcdCondition(...at, { condition: 'hypertension' });
  // Saves a review and reads back the status that follows from it. Index 0 is enough, as the
  // patient has a single condition.
  const standing = async (systolicBP: number, diastolicBP: number) => {
    await clinic.saveChronicCareReview(...at, { systolicBP, diastolicBP });
    const { conditions } = (await clinic.ncdPatient(...at)) as { conditions: Fields[] };
    return conditions[0]!.controlStatus;
  };
  // The elements of the array are awaited from left to right, so each status belongs to its own
  // review. 104/66 would please any adult target, but for a child without a target of its own it
  // proves nothing and stays unknown.
  expect([await standing(134, 86), await standing(104, 66)]).toEqual(['uncontrolled', 'unknown']);
  const { conditions } = (await clinic.ncdPatient(...at)) as { conditions: { _id: string }[] };
  await clinic.updateNcdCondition(...at, conditions[0]!._id, { targets: { systolic: 110, diastolic: 70 } });
  // With a target of 110/70 the same 104/66 now counts as controlled. 112/66 fails by its systolic
  // value alone, though the diastolic one is within the target.
  expect([await standing(104, 66), await standing(112, 66)]).toEqual(['controlled', 'uncontrolled']);
});

test('a fasting glucose that may be in mmol/L puts nobody at target', async () => {
  const { at } = await enrolled('Outpatients');
  await clinic.addNcdCondition(...at, { condition: 'diabetes_type2' });
  // 15 mmol/L is about 270 mg/dL, as glucose converts by a factor of 18. Read as mg/dL, 15 would
  // look far below the target, so the status has to stay unknown. The second review gives 270,
  // which is too high in either unit.
  await clinic.saveChronicCareReview(...at, { fastingGlucose: 15 });
  expect(await clinic.ncdPatient(...at)).toMatchObject({ conditions: [{ controlStatus: 'unknown' }] });
  await clinic.saveChronicCareReview(...at, { fastingGlucose: 270 });
  expect(await clinic.ncdPatient(...at)).toMatchObject({ conditions: [{ controlStatus: 'uncontrolled' }] });
});

test('a cycle of chemotherapy is delayed with its visit, and given once', async () => {
  const { at } = await enrolled('Cancer Clinic');
  const course = await clinic.saveTreatmentCourse(...at, undefined, {
    modality: 'chemotherapy',
    regimen: 'Paclitaxel',
    plannedCycles: 4,
  });
  const plan = String(course._id);
  const cycle = await clinic.addCycle(...at, plan, { scheduledDate: today() });
  const later = addDays(today(), 7);
  const change = (body: object) => clinic.updateCycle(...at, plan, String(cycle._id), body);
  // The delay keeps the old appointment as rescheduled and adds a new one for the later day, so
  // the history shows that the patient was expected today.
  await change({ status: 'delayed', scheduledDate: later });
  expect(await followUps(at[1])).toEqual([
    ['rescheduled', today()],
    ['due', later],
  ]);
  // A cycle cannot be given without saying whether the dose was changed; "none" would be an
  // answer, silence is not.
  await expect(change({ status: 'given' })).rejects.toThrow('dose');
  const given = { status: 'given', doseModification: 'reduced', toxicities: [{ term: 'nausea', grade: 2 }] };
  // An ordinary visit that is due now as well. Giving the cycle must close it along with the
  // cycle's own follow-up, hence two times done below.
  await clinic.createFollowUp(...at, { dueAt: new Date().toISOString(), type: 'visit' });
  await change(given);
  await expect(change(given)).rejects.toThrow('already');
  expect((await followUps(at[1])).map(([status]) => status)).toEqual(['rescheduled', 'done', 'done']);
});

test('no cycle is put off to the day of the next one, or past it', async () => {
  const { at } = await enrolled('Cancer Clinic');
  const course = { modality: 'chemotherapy', regimen: 'Paclitaxel' };
  const plan = String((await clinic.saveTreatmentCourse(...at, undefined, course))._id);
  // The two awaits run one after the other, which fixes the numbering: the first is cycle 1 today,
  // the second cycle 2 in 21 days.
  const [first, second] = [
    await clinic.addCycle(...at, plan, { scheduledDate: today() }),
    await clinic.addCycle(...at, plan, { scheduledDate: addDays(today(), 21) }),
  ];
  const putOff = (cycle: Fields, days: number) =>
    clinic.updateCycle(...at, plan, String(cycle._id), {
      status: 'delayed',
      scheduledDate: addDays(today(), days),
    });
  // 21 is the very day of cycle 2 and 28 lies past it; both are refused, with a message naming the
  // cycle in the way.
  for (const days of [21, 28]) await expect(putOff(first, days)).rejects.toThrow('Cycle 2 is due on');
  // The same order holds for a new cycle: day 14 would put the third before the second, which is
  // due on day 21.
  const third = clinic.addCycle(...at, plan, { scheduledDate: addDays(today(), 14) });
  await expect(third).rejects.toThrow('Cycle 2 is due on');
  // This order matters. Only when cycle 2 has moved to day 42 is day 21 free for cycle 1, the same
  // move that was refused above.
  await putOff(second, 42);
  await putOff(first, 21);
});

test.each([1, 2, 3])('whatever two people do, each open cycle expects its patient once (%i)', async seed => {
  const { at } = await enrolled('Cancer Clinic');
  const plan = String(
    (await clinic.saveTreatmentCourse(...at, undefined, { modality: 'chemotherapy', regimen: 'A' }))._id,
  );
  let state = seed;
  // A small multiplicative generator, so that a seed yields the same sequence of numbers again.
  // Seed 1 gives 48271, and below(4) then returns 3. The product stays under 2^53 and is exact.
  // The seed must not be 0, which would remain 0 for good.
  const below = (most: number) => {
    state = (state * 48_271) % 2_147_483_647;
    return state % most;
  };
  const own = async (table: string) =>
    (await world.records<Fields>('ehr', table)).filter(each => each.enrolmentId === at[1]);
  // Today or one of the next three days. The narrow range makes cycles meet on the same day or
  // pass one another often.
  const day = () => addDays(today(), below(4));
  // Seven acts, each drawn equally often on average; "delayed" is listed twice and so comes up in
  // two of seven. Putting a cycle off is what moves follow-ups about.
  const acts = [
    () => clinic.addCycle(...at, plan, { scheduledDate: day() }),
    () => clinic.saveTreatmentCourse(...at, plan, { regimen: `Regimen ${below(9)}` }),
    () => clinic.saveTreatmentCourse(...at, plan, { status: ['stopped', 'in_progress'][below(2)] }),
    ...['delayed', 'omitted', 'given', 'delayed'].map(status => async () => {
      const cycles = await own('treatment-cycles');
      // "|| 1" avoids a remainder by zero, which would be NaN. While there are no cycles the index
      // is 0, the cycle is undefined, and the act does nothing.
      const cycle = cycles[below(cycles.length || 1)];
      const body = {
        status,
        doseModification: 'none',
        ...(status === 'delayed' && { scheduledDate: day() }),
      };
      return cycle && clinic.updateCycle(...at, plan, String(cycle._id), body);
    }),
  ];
  // Both acts of a turn start before either has finished, as with two people at work at once. Many
  // are rightly refused, for example a cycle given twice, so rejections are swallowed and the
  // final state alone is judged.
  for (let turn = 0; turn < 25; turn++)
    await Promise.allSettled([acts[below(acts.length)]!(), acts[below(acts.length)]!()]);
  const [course] = await own('treatment-courses');
  const cycles = await own('treatment-cycles');
  // Two cycles added at the same moment must not get the same number.
  expect(new Set(cycles.map(each => each.cycleNumber)).size).toBe(cycles.length);
  const open = cycles.filter(each => ['scheduled', 'delayed'].includes(String(each.status)));
  // A stopped course expects nobody, whatever its cycles say. Otherwise each scheduled or delayed
  // cycle expects its patient on its own day.
  const awaited = course!.status === 'stopped' ? [] : open.map(each => String(each.scheduledDate));
  const due = (await followUps(at[1])).filter(([status]) => status === 'due').map(([, when]) => when);
  // Sorted lists keep duplicates, unlike sets: a follow-up too many for a cycle fails here just as
  // a missing one does.
  expect(due.sort()).toEqual(awaited.sort());
});

test('a return says what is missing, keeps each version, and is approved as it was read', async () => {
  const dental = clinics.Dental!;
  // The month before this one: from 2025-03-01 one day back is 2025-02-28, which gives 2025 and 2,
  // and the day is dropped. January leads to December of the year before.
  const [year, month] = addDays(`${today().slice(0, 7)}-01`, -1)
    .split('-')
    .map(Number) as [number, number];
  const report = { year, month, reportingOfficerName: 'Ruth Morea', designation: 'Dentist' };
  await expect(clinic.submitDentalMonthly(dental, report)).rejects.toThrow('gaps');
  const submit = () => clinic.submitDentalMonthly(dental, { ...report, acknowledgeIssues: true });
  const first = await submit();
  const { version } = await submit();
  // Relative to the first version and not fixed at 2, so that a return already submitted for this
  // month does no harm.
  expect(version).toBe(Number(first.version) + 1);
  const approval = { year, month, approverName: 'Miriam Aihi', approverDesignation: 'Officer in charge' };
  // Whoever read the first version may not approve the second unseen. The version sent along is
  // what was read, and it must still be the current one.
  await expect(clinic.approveDentalMonthly(dental, { ...approval, version: first.version })).rejects.toThrow(
    'in the meantime',
  );
  await clinic.approveDentalMonthly(dental, { ...approval, version });
  await expect(clinic.approveDentalMonthly(dental, { ...approval, version })).rejects.toThrow('already');
});

/**
 * Calls the API as the user of another role, within the same facility. It returns the content of
 * "data", or the whole answer where there is no such envelope, and throws the server's message on
 * failure.
 */
const send = async (as: string, method: string, path: string, body: object = {}) => {
  const { token } = await world.signIn(as);
  const response = await fetch(`${world.settings.apiBaseUrl}${path}`, {
    method,
    headers: {
      authorization: `Bearer ${token}`,
      'x-facility-id': facilityId,
      'content-type': 'application/json',
    },
    ...(method !== 'DELETE' && { body: JSON.stringify(body) }),
  });
  // Read before the status is checked, because the body of a refusal holds the message that is
  // thrown next.
  const answer = (await response.json()) as Fields;
  if (!response.ok) throw new Error(String(answer.message));
  return (answer.data ?? answer) as Fields;
};

test('the officer in charge hears of a return that a colleague has submitted', async () => {
  const dental = clinics.Dental!;
  const [year, month] = addDays(`${today().slice(0, 7)}-01`, -1)
    .split('-')
    .map(Number);
  const report = { year, month, reportingOfficerName: 'Ruth Morea', designation: 'Dentist' };
  const told = async () =>
    (await world.records<Fields>('ehr', 'notifications')).filter(({ title }) =>
      String(title).includes('awaits your approval'),
    );
  // Nothing yet, even if the test before has submitted and approved returns for the same month.
  expect(await told()).toEqual([]);
  const { user: deputy } = await world.signIn('doctor');
  // The doctor needs this membership first: the return is to come from somebody who may submit it
  // but is not the officer who approves it.
  await world.put('ehr', 'department-members', [
    { departmentId: dental, userId: deputy.id, memberRole: 'department_admin', status: 'active' },
  ]);
  const path = `/department-workspace/${dental}/returns/dental`;
  await send('doctor', 'POST', path, { ...report, acknowledgeIssues: true });
  const { user } = await world.signIn('department');
  // One notification and no more, addressed to the user of the department role and pointing to the
  // right department.
  expect(await told()).toMatchObject([{ recipientUserId: user.id, data: { departmentId: dental } }]);
});
const MATERNITY = 'Obstetrics & Gynaecology';
const mother = { firstName: 'Mere', lastName: 'Vuli', fullName: 'Mere Vuli', gender: 'female' };
const pregnant = async () => {
  const { patientId, at } = await enrolled(MATERNITY, { ...mother, dateOfBirth: '1998-02-01' });
  // Expected in four days, so a birth today or a few days ago falls near term.
  await clinic.registerPregnancy(...at, { estimatedDeliveryDate: addDays(today(), 4) });
  const { current } = (await clinic.obstetricsMother(...at)) as { current: Fields };
  return { patientId, at, pregnancy: String(current._id) };
};

test('a registered birth ends the pregnancy, a twin is added, and what is deleted has ended nothing', async () => {
  const { patientId, at, pregnancy } = await pregnant();
  const next = addDays(today(), 3);
  await clinic.recordAncVisit(...at, pregnancy, { nextVisitDate: next });
  const bornAt = (hours: number) => new Date(Date.now() - hours * 3_600_000).toISOString();
  const first = await send('doctor', 'POST', '/registry/births', {
    motherId: patientId,
    dateOfBirth: bornAt(3),
    deliveryMode: 'caesarean_emergency',
    birthOrderInSet: 1,
  });
  // The birth ends the pregnancy, so the antenatal visit planned for three days from now is
  // cancelled without anybody closing it.
  expect(await followUps(at[1])).toEqual([['cancelled', next]]);
  // The second twin arrives when the pregnancy has already ended. It has to join that pregnancy as
  // birth 2 and not open or end another.
  const second = await send('doctor', 'POST', '/registry/stillbirths', {
    motherId: patientId,
    dateOfDelivery: bornAt(2),
    birthOrderInSet: 2,
  });
  expect(await clinic.obstetricsMother(...at)).toMatchObject({
    current: null,
    stillbirths: [{}],
    previous: [{ status: 'delivered', delivery: { mode: 'caesarean' }, stillbirths: 1 }],
  });
  await send('doctor', 'DELETE', `/registry/stillbirths/${second._id}`);
  // The stillbirth is gone, but the first birth still stands, so the pregnancy remains ended.
  expect(await clinic.obstetricsMother(...at)).toMatchObject({ current: null, stillbirths: [] });
  await send('doctor', 'DELETE', `/registry/births/${first._id}`);
  // With the last birth deleted nothing has ended the pregnancy any more: the same one is current
  // again, and its cancelled visit is due once more.
  expect(await clinic.obstetricsMother(...at)).toMatchObject({ current: { _id: pregnancy } });
  expect(await followUps(at[1])).toEqual([['due', next]]);
});

test('a birth that is registered after the clinic has closed the pregnancy belongs to it, and opens it no more', async () => {
  const { patientId, at, pregnancy } = await pregnant();
  await clinic.closePregnancy(...at, pregnancy, { status: 'delivered', notes: 'Born at home' });
  const postnatal = async () =>
    listOf<Fields>((await clinic.obstetricsBoard(at[0], {})).postnatal).find(
      each => each.patientId === patientId,
    );
  // The clinic closed the pregnancy without a time of birth, so the board can only say that it was
  // on or before the closing.
  expect(await postnatal()).toMatchObject({ delivery: { isOnOrBefore: true } });
  const dateOfBirth = new Date(Date.now() - 5 * 86_400_000).toISOString();
  const birth = await send('doctor', 'POST', '/registry/births', { motherId: patientId, dateOfBirth });
  // The registered birth, five days back, replaces that estimate with its exact time and joins the
  // closed pregnancy as its baby.
  const ended = { current: null, previous: [{ delivery: { deliveredAt: dateOfBirth }, babies: [{}] }] };
  expect(await clinic.obstetricsMother(...at)).toMatchObject(ended);
  const recordedAt = new Date().toISOString();
  await world.put('ehr', 'patient-vitals', [
    { patientId, kind: 'blood-pressure', systolic: 172, diastolic: 114, unit: 'mmHg', recordedAt },
  ]);
  // A severe pressure after the birth must still warn, both on the mother's page and on the
  // postnatal board, although the pregnancy is over.
  const risk = { riskFlags: [expect.stringMatching(/^Severe blood pressure/)] };
  expect(await clinic.obstetricsMother(...at)).toMatchObject({ previous: [risk] });
  expect(await postnatal()).toMatchObject(risk);
  const child = (await world.records<Fields>('ehr', 'patients')).find(
    ({ _id }) => _id === birth.childPatientId,
  );
  await world.put('ehr', 'patients', [{ ...child, isDeceased: true }]);
  // The child is a patient in its own right, so its death is noted there and the board has to
  // count it as died and no longer among the babies.
  expect(await postnatal()).toMatchObject({
    delivery: { deliveredAt: dateOfBirth },
    babies: 0,
    babiesDied: 1,
  });
  await send('doctor', 'DELETE', `/registry/births/${birth._id}`);
  // Unlike in the test before, deleting the birth does not bring the pregnancy back: the clinic
  // had closed it itself, and that decision stands.
  expect(await clinic.obstetricsMother(...at)).toMatchObject({ current: null, previous: [{ babies: [] }] });
});

test('a planned antenatal visit goes before the schedule, is done once she comes, and ends with the pregnancy', async () => {
  const { at, pregnancy } = await pregnant();
  const [early, late] = [addDays(today(), -2), addDays(today(), 5)];
  await clinic.recordAncVisit(...at, pregnancy, { visitDate: addDays(today(), -9), nextVisitDate: early });
  const row = async () => {
    const { pregnancies } = (await clinic.obstetricsBoard(at[0])) as { pregnancies: Fields[] };
    return pregnancies.find(({ pregnancyId }) => pregnancyId === pregnancy);
  };
  // The planned day, two days ago, is what the board shows and calls overdue, and not a date
  // worked out from the schedule of contacts.
  expect(await row()).toMatchObject({ ancOverdue: true, nextContact: { date: early } });
  await clinic.recordAncVisit(...at, pregnancy, { nextVisitDate: late });
  // Her coming fulfils the visit planned for two days ago, even though she is late, and the new
  // date takes its place.
  expect(await followUps(at[1])).toEqual([
    ['done', early],
    ['due', late],
  ]);
  await clinic.closePregnancy(...at, pregnancy, { status: 'terminated', notes: 'Miscarriage' });
  expect((await followUps(at[1])).at(-1)).toEqual(['cancelled', late]);
});

test('thoughts of suicide outlast an enrolment, are never "no risk", and their review is done with the next', async () => {
  const { patientId, at } = await enrolled('Mental Health');
  // The ninth question of the PHQ-9 is the one about thoughts of death or self-harm. The total is
  // just 2, which is low, so the alarm must come from that single answer and not from the score.
  await clinic.addPsychMeasure(...at, {
    instrument: 'phq9',
    answers: [0, 0, 0, 0, 0, 0, 0, 0, 2],
    administeredOn: today(),
  });
  await clinic.updateEnrolment(...at, { status: 'lost_to_follow_up', closeReason: 'Moves to his sister' });
  const { _id } = await clinic.enrol(at[0], { patientId, sourceType: 'walk_in' });
  const again = [at[0], _id] as const;
  // The answer was given under the enrolment that has ended, but the need for an assessment
  // belongs to the patient and follows into the new one.
  expect(await clinic.psychPatient(...again)).toMatchObject({ needsRiskAssessment: { since: today() } });
  const none = { assessedOn: today(), riskToSelf: 'none', riskToOthers: 'none', selfNeglect: 'none' };
  // Thoughts of suicide and "no risk to self" contradict each other, so the assessment is refused
  // and nothing is saved.
  await expect(clinic.addRiskAssessment(...again, { ...none, suicidalIdeation: true })).rejects.toThrow(
    'risk to self',
  );
  await clinic.addRiskAssessment(...again, { ...none, riskToSelf: 'low', nextReviewOn: today() });
  // No date for a review is given here, yet one is due tomorrow: a high risk sets its own. The
  // review planned for today counts as done by this assessment.
  await clinic.addRiskAssessment(...again, { ...none, riskToSelf: 'high' });
  expect(await clinic.psychPatient(...again)).toMatchObject({
    risk: { latest: { riskToSelf: 'high' }, earlier: [{ riskToSelf: 'low' }] },
  });
  expect(await followUps(_id)).toEqual([
    ['done', today()],
    ['due', addDays(today(), 1)],
  ]);
});

test('thoughts of suicide that another clinic has noted stand first on the board of Mental Health until they are assessed', async () => {
  const { patientId, at } = await enrolled('Mental Health');
  const { _id: elsewhere } = await clinic.enrol(clinics.Dental!, { patientId, sourceType: 'walk_in' });
  await clinic.setRiskFactors(clinics.Dental!, elsewhere, { suicidal: true });
  const row = async () =>
    listOf<Fields>((await clinic.psychBoard(at[0], {})).urgent).find(each => each.patientId === patientId);
  // The thoughts were noted in the dental clinic, but the row is looked up among the urgent ones
  // of Mental Health, under that department's own enrolment.
  expect(await row()).toMatchObject({ notedElsewhere: { since: expect.any(String) } });
  const parts = { riskToSelf: 'low', riskToOthers: 'none', selfNeglect: 'none' };
  await clinic.addRiskAssessment(...at, { assessedOn: today(), ...parts });
  expect(await row()).toBeUndefined();
});

test('thoughts of self-harm in a mental state examination alarm until they are assessed, and anew when they are asked for later', async () => {
  const { patientId, at } = await enrolled('Mental Health');
  // An invented officer, so that the notifications sent to whoever is responsible can be told
  // apart from others about the same patient.
  await world.put('ehr', 'department-enrolments', [{ _id: at[1], assignedOfficerId: 'officer' }]);
  const form = (answer: string) => ({ patientId, data: { mood: 'low', self_harm: answer } });
  // The texts of the suicide warnings alone; warnings of other kinds are dropped by returning an
  // empty list for them.
  const warnings = async () =>
    (await patientService.getById(patientId)).warnings?.flatMap(({ kind, text }) =>
      kind === 'suicide' ? text : [],
    );
  const heard = async () =>
    (await world.records<Fields>('ehr', 'notifications')).filter(
      each => each.patientId === patientId && each.recipientUserId === 'officer',
    );
  await clinicalFormsService.addEntry('MENTAL_STATUS_EXAM', form('none'));
  expect(await warnings()).toEqual([]);
  const { id } = (await clinicalFormsService.listEntries('MENTAL_STATUS_EXAM', { patientId })).rows[0]!;
  // The alarm has to come from a correction as well, not just from a new entry: the same form is
  // changed from "none" to "passing".
  await clinicalFormsService.amendEntry('MENTAL_STATUS_EXAM', id, form('passing'));
  expect(await warnings()).toEqual(['Thoughts of suicide, not assessed yet']);
  expect(await heard()).toMatchObject([{ title: 'Risk of suicide' }]);
  await clinicalFormsService.amendEntry('MENTAL_STATUS_EXAM', id, form('none'));
  // Whoever was alarmed is also told that it was a mistake; the first message is not simply
  // withdrawn.
  expect((await heard()).map(({ title }) => title)).toContain('Corrected: no risk of suicide');
  await clinicalFormsService.amendEntry('MENTAL_STATUS_EXAM', id, form('passing'));
  // The answer stands in a form and not in the psychiatric record, so the clinic sees it as noted
  // elsewhere until its own assessment.
  expect(await clinic.psychPatient(...at)).toMatchObject({ notedElsewhere: { since: expect.any(String) } });
  const parts = { riskToSelf: 'low', riskToOthers: 'none', selfNeglect: 'none', suicidalIdeation: true };
  await clinic.addRiskAssessment(...at, { assessedOn: today(), ...parts });
  expect(await warnings()).toEqual([]);
  // The same thoughts are no news beside the assessment; a plan is.
  await clinicalFormsService.amendEntry('MENTAL_STATUS_EXAM', id, form('passing'));
  expect(await warnings()).toEqual([]);
  await clinicalFormsService.amendEntry('MENTAL_STATUS_EXAM', id, form('with_a_plan'));
  expect(await warnings()).toEqual(['Thoughts of suicide, not assessed yet']);
  // Once that is assessed as well, what somebody corrects beside it asks for no third time.
  await clinic.addRiskAssessment(...at, { assessedOn: today(), ...parts });
  // The correction leaves the question of self-harm out altogether, and a missing answer must not
  // count as a new alarm.
  await clinicalFormsService.amendEntry('MENTAL_STATUS_EXAM', id, { patientId, data: { mood: 'normal' } });
  expect(await warnings()).toEqual([]);
});

test('nobody leaves a department that has an operation open for them, or is done while theatre would send for them', async () => {
  const { patientId, at } = await enrolled('Surgery');
  const listing = { procedure: 'hernia', side: 'left', urgency: 'soon' };
  const entry = String((await clinic.addToSurgeryWaitlist(...at, listing))._id);
  // An open entry on the waiting list holds the patient in the department, and the message names
  // the operation that does so.
  await expect(clinic.updateEnrolment(...at, { status: 'lost_to_follow_up' })).rejects.toThrow('hernia');
  const [booking] = await world.put('ehr', 'theatre-bookings', [
    {
      patientId,
      facilityId,
      status: 'scheduled',
      procedureNameSnapshot: 'Hernia',
      nursingStaff: [],
      scheduledStart: new Date(Date.now() + 86_400_000).toISOString(),
    },
  ]);
  await clinic.updateSurgeryWaitlist(...at, entry, { theatreBookingId: booking!._id });
  const done = { status: 'done', doneOn: addDays(today(), -6) };
  // While the booking is still scheduled, theatre would send for a patient who is already marked
  // as operated on. Once it is cancelled, the very same change goes through.
  await expect(clinic.updateSurgeryWaitlist(...at, entry, done)).rejects.toThrow('send for');
  await world.put('ehr', 'theatre-bookings', [{ ...booking, status: 'cancelled' }]);
  await clinic.updateSurgeryWaitlist(...at, entry, done);

  const wound = async () => (await clinic.surgeryPatientWaitlist(...at)).entries;
  // An ordinary visit after the operation serves as the wound check; the waiting list reads it
  // instead of keeping a date of its own.
  const [check] = await world.put('ehr', 'enrolment-follow-ups', [
    { enrolmentId: at[1], dueAt: new Date().toISOString(), type: 'visit', status: 'due' },
  ]);
  // Due today means neither done nor overdue yet.
  expect(await wound()).toMatchObject([
    { followUp: { woundCheckDue: today(), woundCheckDone: false, woundCheckOverdue: false } },
  ]);
  await clinic.updateFollowUp(...at, String(check!._id), 'done');
  expect(await wound()).toMatchObject([{ followUp: { woundCheckDone: true, woundCheckAt: today() } }]);
  // The same call was refused at the start. It passes now because the operation is done.
  await clinic.updateEnrolment(...at, { status: 'lost_to_follow_up' });
});

test('critical values lift somebody of a low level on the emergency board', async () => {
  const { patientId } = await enrolled('Dental');
  const visit = await send('nurse', 'POST', '/emergency', { patientId, chiefComplaint: 'Cough' });
  await send('nurse', 'POST', `/emergency/${visit._id}/triage`, {
    priority: 'level_4',
    vitals: { oxygenSaturation: 82, heartRate: 80 },
  });
  const { board } = (await clinic.emergencyBoard(clinics.Emergency!)) as { board: Fields[] };
  const at = board.findIndex(({ id }) => id === visit._id);
  // If the visit were not on the board, findIndex would give -1 and this line would fail before
  // the next one could cut the list wrongly.
  expect(board[at]).toMatchObject({ triageVitals: { oxygenSaturation: 82 } });
  // From the patient's place downwards there is still somebody of level 3, so an oxygen saturation
  // of 82 has put a level 4 above a more urgent level.
  expect(board.slice(at).map(({ priority }) => priority)).toContain('level_3');
});

test('whoever leaves a unit by its beds or dies there is counted, and a move within it ends no stay', async () => {
  const beds = await world.records<Fields>('ehr', 'beds');
  const wards = await world.records<Fields>('ehr', 'wards');
  const unit = new Set(
    wards.filter(({ type }) => ['icu', 'hdu'].includes(String(type))).map(({ _id }) => _id),
  );
  const bedsOf = (isUnit: boolean) =>
    beds.filter(({ wardId }) => unit.has(String(wardId)) === isUnit).map(({ _id }) => String(_id));
  // Two beds inside the intensive or high-dependency wards and one outside, enough for a move
  // within the unit and a move out of it.
  const [[one, two], [general]] = [bedsOf(true), bedsOf(false)];
  const { patientId, at } = await enrolled('Intensive Care');
  const hours = (back: number) => new Date(Date.now() - back * 3_600_000).toISOString();
  // One stay in a bed, given in hours before now. The bed moved to is set for a transfer and left
  // undefined when the patient leaves for good.
  const left = (bedId: string, from: number, to: number, transferredToBedId?: string) => ({
    id: `${patientId} ${from}`,
    bedId,
    bedNumber: bedId,
    wardName: '',
    allocatedAt: hours(from),
    releasedAt: hours(to),
    transferredToBedId,
  });
  const board = async (unit: string) =>
    (await clinic.criticalBoard(at[0], { unit })) as { counts: Record<string, number> };
  // Other patients may already be counted, so the test looks at the difference afterwards.
  const before = await board('icu');
  // Four beds but two stays in the unit: from 50 to 30 hours ago across beds one and two, then,
  // after ten hours in a general bed, from 20 to 2 hours ago.
  await world.put('ehr', 'encounters', [
    {
      patientId,
      facilityId,
      type: 'IPD',
      status: 'discharged',
      startedAt: hours(50),
      endedAt: hours(2),
      formerBeds: [
        left(one!, 50, 40, two),
        left(two!, 40, 30, general),
        left(general!, 30, 20, one),
        left(one!, 20, 2),
      ],
    },
  ]);
  // The death falls at the hour the last bed was left, so the second stay ends as a death and not
  // as a discharge.
  await world.put('ehr', 'patients', [{ _id: patientId, isDeceased: true, deceasedDate: hours(2) }]);
  // The latest stay comes first. The first 15 characters of an ISO time reach to the tens of
  // minutes, as in 2025-03-09T10:2, which forgives the milliseconds between separate calls of
  // hours().
  expect(await clinic.criticalPatient(...at, { unit: 'icu' })).toMatchObject({
    admissions: [
      { status: 'deceased', admittedAt: expect.stringContaining(hours(20).slice(0, 15)) },
      { status: 'transferred', admittedAt: expect.stringContaining(hours(50).slice(0, 15)) },
    ],
  });
  const { counts } = await board('icu');
  // One death and one discharge, the transfer to the general bed. The move from bed one to bed two
  // adds nothing.
  expect([
    counts.deaths30d! - before.counts.deaths30d!,
    counts.discharged30d! - before.counts.discharged30d!,
  ]).toEqual([1, 1]);
});

test('an earlier hearing test stays readable after the next one', async () => {
  const { at } = await enrolled('Ear, Nose & Throat');
  // Hides the test function of vitest inside this block. The level is the one threshold in which
  // the two hearing tests differ.
  const test = (days: number, level: number) =>
    clinic.addAudiogram(...at, {
      testedOn: addDays(today(), -days),
      thresholds: { left: { air: { 500: level } } },
    });
  // The newer test is entered first and the one from 300 days ago second, so the order below can
  // only come from the date of testing and not from the order of entry.
  await test(0, 40);
  await test(300, 15);
  const { latest, audiograms } = await clinic.entPatient(...at);
  const levels = listOf<{ thresholds: object }>(audiograms).map(({ thresholds }) => thresholds);
  expect(levels).toEqual([{ left: { air: { 500: 40 } } }, { left: { air: { 500: 15 } } }]);
  expect(latest).toMatchObject({ thresholds: levels[0] });
});
