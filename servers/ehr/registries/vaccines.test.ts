import { beforeEach, expect, test } from 'vitest';
import { patientService } from '#areas/patients/services/patientService';
import { overseasSummariesService } from '#areas/referrals/services/overseasSummariesService';
import { loadSevereReactions } from '#areas/registries/services/immunizationReactions';
import { immunizationService as service } from '#areas/registries/services/immunizationService';
import { registryService } from '#areas/registries/services/registryService';
import { isEndedAllergy } from '#core/clinical/allergyState';
import { apiClient } from '#core/http/apiClient';
import { type Fields, idOf } from '#core/kit/answers';
import { addDays, today } from '#core/kit/dates';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork, workAs } from '#ui/testing/startWork';

let world: TestWorld;
const signIn = (username: string) => workAs(world, username);
const records = (table: string) => world.records<Fields>('ehr', table);
const now = () => new Date().toISOString();

beforeEach(async () => {
  ({ world } = await startWork('doctor'));
});

/** Somebody who needs this vaccine now. */
async function needing(vaccine: string) {
  const { list } = await service.getDueList();
  for (const group of list) {
    const dose = group.doses.find(each => each.vaccineName === vaccine);
    if (dose) return { childId: idOf(group.patient), dose, group };
  }
  throw new Error(`Nobody needs ${vaccine}`);
}
const give = async (item: Fields & { scheduleId: string }) => {
  const answer = (await service.administerBatch([{ administeredDate: now(), ...item }])) as {
    data: { results: Fields[] };
  };
  return answer.data.results[0]!;
};
const inList = async (doseId: string) =>
  (await service.getDueList()).list.some(({ doses }) => doses.some(dose => dose._id === doseId));

test('a dose comes from the open vial first, and goes back into it when it was not given', async () => {
  const { dose } = await needing('Pentavalent');
  const [vial] = (await records('open-vials')).filter(each => each.dosesLeft === 3);
  expect(await give({ scheduleId: dose._id })).toMatchObject({
    ok: true,
    result: { lotNumber: vial!.batchNumber, stock: { dosesLeftInVial: 2, unitTaken: false } },
  });
  expect(await inList(dose._id)).toBe(false);
  // A colleague who has not heard of it gives no second one.
  expect(await give({ scheduleId: dose._id })).toMatchObject({
    ok: false,
    error: expect.stringContaining('recorded already'),
  });

  const [record] = (await records('immunization')).filter(each => each.recordedBy);
  expect(await service.voidRecord(idOf(record), 'Wrong baby')).toMatchObject({ returned: 'dose' });
  expect(await records('activity-log')).toContainEqual(expect.objectContaining({ reason: 'Wrong baby' }));
  expect((await records('open-vials')).find(each => each._id === vial!._id)).toMatchObject({ dosesLeft: 3 });
  expect(await inList(dose._id)).toBe(true);
});

test('whoever has given a vaccine against an allergy that their screen did not know hears of it', async () => {
  const { dose, childId } = await needing('Pentavalent');
  await world.put('ehr', 'allergies', [
    { _id: 'a', patientId: childId, allergen: 'Hepatitis B vaccine', reaction: 'collapse', status: 'active' },
  ]);
  // Also where the dose has waited on a device, whose screen has gone.
  const administeredDate = new Date(Date.now() - 3_600_000).toISOString();
  const { result } = await give({ scheduleId: dose._id, administeredDate });
  expect(await records('notifications')).toContainEqual(
    expect.objectContaining({ title: 'Given against an allergy', patientId: childId }),
  );
  expect(result).toMatchObject({
    warnings: [
      'Given against an allergy. Hepatitis B vaccine allergy: collapse. Hepatitis B vaccine and pentavalent vaccine hold the same.',
    ],
  });
});

test('an allergy that a doctor has agreed to is no news, another one is', async () => {
  const { dose, childId } = await needing('Pentavalent');
  const allergy = { patientId: childId, status: 'active' };
  await world.put('ehr', 'allergies', [
    { ...allergy, _id: 'a', allergen: 'Hepatitis B vaccine', reaction: 'rash' },
    { ...allergy, _id: 'b', allergen: 'Pentavalent vaccine', reaction: 'collapse' },
  ]);
  const notes = 'Dr Kila agreed in spite of: Hepatitis B vaccine allergy: rash';
  expect(await give({ scheduleId: dose._id, notes })).toMatchObject({
    result: { warnings: ['Given against an allergy. Pentavalent vaccine allergy: collapse.'] },
  });
});

test('a dose that was given too early is kept, once, and the one of the plan stays open', async () => {
  const dose = (await records('vaccine-schedules')).find(
    each =>
      each.vaccineName === 'Measles-rubella' &&
      each.doseNumber === '1st dose' &&
      !each.immunizationRecordId &&
      String(each.dueDate) > addDays(today(), 40),
  )!;
  const item = { scheduleId: idOf(dose), administeredDate: now(), skipStock: true, lotNumber: 'X1' };
  const given = async () =>
    (await records('immunization')).filter(each => each.patientId === dose.patientId).length;
  const before = await given();
  expect(await give(item)).toMatchObject({
    ok: true,
    result: { warnings: [expect.stringMatching(/^Too early/)] },
  });
  // Sent once more after a lost answer.
  expect(await give(item)).toMatchObject({ ok: true });
  expect(await given()).toBe(before + 1);
  expect((await records('vaccine-schedules')).find(each => each._id === dose._id)).toMatchObject({
    status: 'scheduled',
  });
});

test('the first dose of a new vial takes one unit off the shelf; what comes from elsewhere takes none', async () => {
  const { dose } = await needing('Pneumococcal');
  const left = async () =>
    (await service.getVaccineStock('pneumococcal')).reduce((sum, item) => sum + item.usableQuantity!, 0);
  const before = await left();
  await give({ scheduleId: dose._id, skipStock: true, lotNumber: 'X1' });
  expect(await left()).toBe(before);
  const { dose: other } = await needing('Pneumococcal');
  await give({ scheduleId: other._id });
  expect(await left()).toBe(before - 1);
});

test('nobody is given a dose before the hour of their birth, however it was typed', async () => {
  const born = Date.now() - 2 * 86_400_000;
  const { childId, dose } = await needing('Pentavalent');
  await world.put('ehr', 'patients', [{ _id: childId, bornAt: new Date(born).toISOString() }]);
  const at = (moment: number) => ({ scheduleId: dose._id, administeredDate: new Date(moment).toISOString() });
  expect(await give(at(born - 3_600_000))).toMatchObject({ ok: false, error: 'This is before the birth' });
  expect(await give(at(born))).toMatchObject({ ok: true });
});

test('whoever got a recalled lot before, or from elsewhere, is recorded, and the recall names them', async () => {
  const [item] = await service.getVaccineStock('pentavalent');
  const [batch] = item!.batches;
  const hoursAgo = (hours: number) => new Date(Date.now() - hours * 3_600_000).toISOString();
  const batchNumbers = [batch!.batchNumber, 'WARD-1'];
  await world.put('ehr', 'stock-recalls', [
    { _id: 'r1', drugCode: item!.drugCode, batchNumbers, status: 'open', raisedAt: hoursAgo(1) },
  ]);
  const recorded = { ok: true, result: { stockWarning: expect.stringContaining('is recalled') } };
  const first = await needing('Pentavalent');
  const inHand = { scheduleId: first.dose._id, stockBatchId: batch!._id };
  expect(await give(inHand)).toMatchObject({ ok: false, error: expect.stringContaining('is recalled') });
  // Given without a connection, and sent after the recall.
  expect(await give({ ...inHand, administeredDate: hoursAgo(2) })).toMatchObject(recorded);
  const second = await needing('Pentavalent');
  const typed = { scheduleId: second.dose._id, skipStock: true as const, lotNumber: 'ward-1' };
  expect(await give(typed)).toMatchObject(recorded);
  const third = await needing('Pentavalent');
  await registryService.recordImmunization({
    patientId: third.childId,
    vaccineName: 'Pentavalent',
    lotNumber: 'WARD-1',
    administeredDate: now(),
  });
  const exposure = JSON.stringify(await apiClient.get('/pharmacy/recalls/r1/exposure'));
  const patients = await records('patients');
  for (const { childId } of [first, second, third])
    expect(exposure).toContain(patients.find(each => each._id === childId)!.mrn);
});

test('what the doctor records in the chart closes the dose of the plan', async () => {
  const { childId, dose } = await needing('Pentavalent');
  await registryService.recordImmunization({
    patientId: childId,
    vaccineName: 'Pentavalent vaccine',
    vaccineCode: 'PENTA',
    doseNumber: dose.doseNumber.slice(0, 1),
    administeredDate: now(),
  });
  expect(await inList(dose._id)).toBe(false);
});

test('somebody whose age nobody knows yet stands in the list of doses given', async () => {
  const patientId = crypto.randomUUID();
  await world.put('ehr', 'patients', [{ _id: patientId, fullName: 'Unknown 7' }]);
  await registryService.recordImmunization({ patientId, vaccineName: 'Tetanus', administeredDate: now() });
  const { list } = await service.getDueList({ view: 'given' });
  expect(list.map(({ patient }) => idOf(patient))).toContain(patientId);
});

test('a dose that was copied from a card names the clinic that gave it, and who copied it', async () => {
  const { childId: patientId, dose } = await needing('Pentavalent');
  const { vaccineName, doseNumber } = dose;
  const copied = { administeredBy: { name: 'Kupiano Health Centre' }, recordedBy: { name: 'Somebody else' } };
  const given = { patientId, vaccineName, doseNumber, administeredDate: now() };
  await registryService.recordImmunization({ ...given, ...copied });
  const plan = await registryService.getPatientVaccineSchedule(patientId);
  expect(plan.find(({ _id }) => _id === dose._id)).toMatchObject({
    status: 'complete',
    administeredByName: 'Kupiano Health Centre',
  });
  const [record] = (await records('immunization')).filter(each => each.recordedBy);
  expect(record?.recordedBy).toMatchObject({ name: 'Daniel Okuk' });
});

test('a summary from abroad closes the doses that it tells of, and warns of no allergy that is over', async () => {
  const day = (age: number) => new Date(Date.now() - (200 - age) * 86_400_000).toISOString().slice(0, 10);
  const childId = '5b1f1a52-0000-4000-d000-000000000001';
  await world.put('ehr', 'patients', [
    { _id: childId, fullName: 'Ana Kila', dateOfBirth: day(0), facilityId: '', allergies: [] },
  ]);
  await registryService.generatePatientVaccineSchedule(childId);
  const vaccine = (text: string, age: number, more: object = {}) => ({
    resource: {
      resourceType: 'Immunization',
      status: 'completed',
      vaccineCode: { text },
      occurrenceDateTime: day(age),
      ...more,
    },
  });
  const numbered = (doseNumberPositiveInt: number) => ({ protocolApplied: [{ doseNumberPositiveInt }] });
  const patient = { resourceType: 'Patient', name: [{ text: 'Ana Kila' }], birthDate: day(0) };
  const entry = [
    ...[{ resource: { resourceType: 'Composition' } }, { resource: patient }],
    // The newest first, as summaries list them.
    ...[vaccine('Pentavalent', 95), vaccine('Pentavalent', 50)],
    ...[vaccine('Oral polio vaccine', 0, numbered(1)), vaccine('Pneumococcal', 90, numbered(2))],
    vaccine('BCG', 1, { status: 'not-done' }),
    ...['active', 'resolved'].map(status => ({
      resource: {
        resourceType: 'AllergyIntolerance',
        code: { text: `Egg (${status})` },
        clinicalStatus: { coding: [{ code: status }] },
      },
    })),
  ];
  const file = new File([JSON.stringify({ resourceType: 'Bundle', entry })], 'summary.json');
  const { documentId, review } = await overseasSummariesService.upload(childId, file);
  const keys = [...review!.immunizations!, ...review!.allergies!].map(({ key }) => key);
  const { added } = await overseasSummariesService.add(childId, documentId, keys, true);
  expect(added).toHaveLength(6);
  const allergies = (await records('allergies')).filter(each => each.patientId === childId);
  expect(allergies.filter(each => !isEndedAllergy(each))).toMatchObject([{ allergen: 'Egg (active)' }]);
  const plan = await registryService.getPatientVaccineSchedule(childId);
  expect(
    plan
      .filter(dose => dose.status === 'complete')
      .map(({ vaccineName, doseNumber }) => `${vaccineName} ${doseNumber}`)
      .sort(),
  ).toEqual([
    ...['Oral polio birth dose', 'Pentavalent 1st dose', 'Pentavalent 2nd dose', 'Pneumococcal 2nd dose'],
  ]);
});

test('a corrected date of birth moves the plan, and leaves the day that somebody has chosen', async () => {
  const { childId, dose } = await needing('Pentavalent');
  const chosen = '2031-03-01';
  const child = (await records('patients')).find(each => each._id === childId)!;
  await registryService.deferScheduledVaccine(dose._id, { reason: 'Fever', deferredUntil: chosen });
  const before = await registryService.getPatientVaccineSchedule(childId);
  const born = new Date(Date.parse(String(child.dateOfBirth)) + 7 * 86_400_000).toISOString().slice(0, 10);
  await patientService.update(childId, { dateOfBirth: born });
  const after = new Map(
    (await registryService.getPatientVaccineSchedule(childId)).map(each => [each._id, each]),
  );
  const days = before.map(({ _id, originalDueDate }) =>
    Math.round((Date.parse(after.get(_id)!.originalDueDate) - Date.parse(originalDueDate)) / 86_400_000),
  );
  expect(new Set(days)).toEqual(new Set([7]));
  expect(after.get(dose._id)!.dueDate).toBe(chosen);
});

test('a prescribed dose comes out of a vial that others can go on with', async () => {
  const { childId } = await needing('Pentavalent');
  await service.prescribe(childId, {
    vaccineName: 'Measles-rubella',
    doseNumber: 'Outbreak dose',
    reason: 'Outbreak response',
    dueDate: now(),
  });
  const plan = await registryService.getPatientVaccineSchedule(childId);
  const dose = plan.find(each => each.doseNumber === 'Outbreak dose')!;
  const [item] = await service.getVaccineStock('measles');
  expect(await give({ scheduleId: dose._id, stockBatchId: item!.batches[0]!._id })).toMatchObject({
    ok: true,
    result: { stock: { dosesPerUnit: 10, dosesLeftInVial: 9 } },
  });
});

test('a severe reaction is an allergy until it is taken back, and the plan knows it wherever it was given', async () => {
  const { childId, dose } = await needing('Oral polio');
  const given = (await give({ scheduleId: dose._id })) as { result: { immunizationRecordId: string } };
  const recordId = given.result.immunizationRecordId;
  const allergies = async () =>
    (await records('patients')).find(each => each._id === childId)!.allergies as string[];
  await registryService.recordImmunizationReaction(recordId, { reactionSeverity: 'severe' });
  expect(await allergies()).toContain('Oral polio vaccine');
  const reactions = await loadSevereReactions(childId);
  expect(reactions.map(each => each.vaccineName)).toContain('Oral polio');
  await registryService.recordImmunizationReaction(recordId, { reactionSeverity: 'none' });
  expect(await allergies()).not.toContain('Oral polio vaccine');
});

test.each([
  ['has died', { isDeceased: true, deceasedDate: now() }],
  ['has moved away', { currentFacilityIds: ['elsewhere'] }],
  ['was registered by mistake', { currentFacilityIds: [], isActive: false }],
])('nobody calls the mother of a child who %s', async (_, changes) => {
  const { childId, dose } = await needing('Pentavalent');
  const child = (await records('patients')).find(each => each._id === childId)!;
  await world.put('ehr', 'patients', [{ ...child, ...changes }]);
  expect(await inList(dose._id)).toBe(false);
});

test('later doses of a late one keep four weeks', async () => {
  const { list } = await service.getDueList();
  const late = list
    .flatMap(({ doses, patient }) => doses.map(dose => ({ dose, childId: idOf(patient) })))
    .find(({ dose }) => dose.vaccineName === 'Pentavalent' && /1st|2nd/.test(dose.doseNumber))!;
  const before = await registryService.getPatientVaccineSchedule(late.childId);
  await give({ scheduleId: late.dose._id, administeredDate: now() });
  const plan = await registryService.getPatientVaccineSchedule(late.childId);
  const next = plan.find(
    dose => dose.vaccineName === 'Pentavalent' && !dose.immunizationRecordId && !dose.isCustom,
  )!;
  expect(Date.parse(next.dueDate) - Date.now()).toBeGreaterThan(26 * 86_400_000);

  // It was another child's: the next one is due when it was.
  const given = (await records('immunization')).find(each => each.recordedBy && each.outcome)!;
  await service.voidRecord(idOf(given), 'Wrong child');
  const after = await registryService.getPatientVaccineSchedule(late.childId);
  const days = (doses: typeof plan) => doses.map(({ _id, dueDate }) => [_id, dueDate]).sort();
  expect(days(after)).toEqual(days(before));
});

test('plans for existing babies: once, and only what is missing', async () => {
  await signIn('admin');
  const first = await service.generatePlansForExistingBabies();
  expect(first.dosesCreated).toBeGreaterThan(0);
  expect(first.recordsLinked).toBeGreaterThan(0);
  expect(await service.generatePlansForExistingBabies()).toMatchObject({ dosesCreated: 0, recordsLinked: 0 });
});
