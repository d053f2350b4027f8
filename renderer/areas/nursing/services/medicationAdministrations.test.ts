import { expect, test } from 'vitest';
import { toIsoDay } from '#core/kit/dates';
import { device, openPage } from '#core/offline/testing/device';
import { openWorld } from '#servers/kit/testWorld';
import { SAMPLE_PIN } from '#servers/sample/people';
import { administrationOf, arrangeDoses, EMPTY_ENTRY } from './medicationAdministrationRules';

const PATIENT = '5b1f1a52-0000-4000-a000-000000000001';
const ORDER = '5b1f1a52-0000-4000-b000-000000000001';

test('a medicine that was ordered long ago is still given, however much was ordered since', async () => {
  const world = await openWorld();
  const nurse = await world.signIn('nurse');
  const { facilityId } = nurse;
  const order = { kind: 'medication', dosage: '5 mg', route: 'oral', patientId: PATIENT, facilityId };
  const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString();
  await world.put('ehr', 'patients', [{ _id: PATIENT, firstName: 'Mary', lastName: 'Kila', facilityId }]);
  await world.put('ehr', 'orders', [
    {
      ...order,
      _id: 'old',
      medicationName: 'amlodipine',
      status: 'dispensed',
      createdAt: daysAgo(400),
      doseTimes: [new Date(Date.now() - 60_000).toISOString()],
    },
    ...Array.from({ length: 120 }, (_, at) => ({
      ...order,
      _id: `since-${at}`,
      medicationName: 'amoxicillin',
      status: 'completed',
      createdAt: daysAgo(at + 1),
    })),
  ]);
  const page = await openPage(world.settings);
  page.signIn(nurse);
  const { loadPatientMedicines } = await import('./medicationAdministrations');
  const { orders, sources } = await page.in(() => loadPatientMedicines(PATIENT));
  const { toGive } = arrangeDoses(orders, { ...sources, noted: [] }, PATIENT, Date.now());
  expect(toGive.map(({ row }) => [row.medicationName, row.isDispensed])).toEqual([['amlodipine', true]]);
  page.close();
  await device.clear();
  await world.close();
});

test('the last dose of a course that was over at midnight is not taken for one of a stopped medicine', async () => {
  const world = await openWorld();
  const nurse = await world.signIn('nurse');
  const { facilityId } = nurse;
  const due = new Date(Date.now() - 86_400_000);
  const course = { status: 'dispensed', endDate: toIsoDay(due), doseTimes: [due.toISOString()] };
  const order = { _id: 'course', kind: 'medication', medicationName: 'amoxicillin', dosage: '500 mg' };
  await world.put('ehr', 'patients', [{ _id: PATIENT, firstName: 'Mary', lastName: 'Kila', facilityId }]);
  await world.put('ehr', 'orders', [{ ...order, ...course, patientId: PATIENT, facilityId }]);
  const page = await openPage(world.settings);
  page.signIn(nurse);
  const { loadPatientMedicines, newsOfDose } = await import('./medicationAdministrations');
  const { orders, sources } = await page.in(() => loadPatientMedicines(PATIENT));
  const [dose] = arrangeDoses(orders, { ...sources, noted: [] }, PATIENT, Date.now()).toGive;
  const sent = { actualTime: new Date().toISOString() };
  const news = (before?: typeof sent) => page.in(() => newsOfDose(dose!, Date.now(), before));
  expect(await news()).toBeUndefined();
  await world.put('ehr', 'orders', [
    { ...order, ...course, status: 'discontinued', patientId: PATIENT, facilityId },
  ]);
  expect(await news()).toMatchObject({ code: 'ORDER_ENDED' });
  // Its answer was lost: a dose that never arrived may not have been given yet.
  expect(await news(sent)).toMatchObject({ code: 'ORDER_ENDED' });
  const { slotId } = dose!;
  const given = { medicationOrderId: order._id, slotId, status: 'given', ...sent };
  await world.put('ehr', 'medication-administrations', [
    { _id: 'a1', patientId: PATIENT, facilityId, ...given },
  ]);
  expect(await news(sent)).toBeUndefined();
  page.close();
  await device.clear();
  await world.close();
});

test('a dose as needed whose answer was lost does not become two when its notes are changed', async () => {
  const world = await openWorld();
  const nurse = await world.signIn('nurse');
  const { user: second } = await world.signIn('doctor');
  const order = {
    _id: 'prn',
    kind: 'medication',
    medicationName: 'morphine',
    frequency: 'prn',
    dosage: '5 mg',
  };
  const { facilityId } = nurse;
  await world.put('ehr', 'patients', [{ _id: PATIENT, firstName: 'Mary', lastName: 'Kila', facilityId }]);
  await world.put('ehr', 'orders', [{ ...order, status: 'dispensed', patientId: PATIENT, facilityId }]);
  const page = await openPage(world.settings);
  page.signIn(nurse);
  const { loadPatientMedicines, recordDose, DOSE_UNCLEAR } = await import('./medicationAdministrations');
  const { orders, sources } = await page.in(() => loadPatientMedicines(PATIENT));
  const [dose] = arrangeDoses(orders, { ...sources, noted: [] }, PATIENT, Date.now()).asNeeded;
  const signed = { ...EMPTY_ENTRY, coSignedById: second.id, coSignerPin: SAMPLE_PIN };
  const give = (notes: string, isAgain: boolean) =>
    page.in(() => recordDose(dose!, administrationOf(dose!, { ...signed, notes }, new Date()), isAgain));
  const held = async () => (await world.records('ehr', 'medication-administrations')).length;
  await world.fail({ server: 'ehr', path: '/administer', mode: 'cut', times: 1 });
  await expect(give('', false)).rejects.toThrow();
  expect(await held()).toBe(1);
  await expect(give('pain 7', false)).rejects.toMatchObject({ code: DOSE_UNCLEAR });
  await give('', true);
  expect(await held()).toBe(1);
  page.close();
  await device.clear();
  await world.close();
});

test('a dose that was not accepted names the patient and the medicine, and stays in the round', async () => {
  const world = await openWorld();
  const nurse = await world.signIn('nurse');
  const { facilityId } = nurse;
  const mary = { _id: PATIENT, firstName: 'Mary', lastName: 'Kila', facilityId };
  await world.put('ehr', 'patients', [mary]);
  const order = {
    _id: ORDER,
    kind: 'medication',
    medicationName: 'paracetamol',
    dosage: '1',
    dosageUnit: 'g',
  };
  const given = { route: 'oral', status: 'dispensed', doseTimes: [new Date().toISOString()] };
  await world.put('ehr', 'orders', [{ ...order, ...given, patientId: PATIENT, facilityId }]);
  const page = await openPage(world.settings);
  page.signIn(nurse);
  const { loadPatientMedicines, recordDose, getNotedDoses } = await import('./medicationAdministrations');
  const arranged = async () => {
    const { orders, sources } = await page.in(() => loadPatientMedicines(PATIENT));
    return arrangeDoses(orders, { ...sources, noted: getNotedDoses() }, PATIENT, Date.now());
  };
  await page.in(() => page.apiClient.get(`/patients/${PATIENT}`));
  const [dose] = (await arranged()).toGive;
  await world.fail({ server: 'ehr', mode: 'down' });
  await page.in(() => recordDose(dose!, administrationOf(dose!, EMPTY_ENTRY, new Date())));
  await world.failOnly({ server: 'ehr', mode: 'status', status: 422, path: '/administer' });
  await page.in(() => page.processSyncQueue({ force: true }));
  await page.readRefusedWrites();
  expect(page.getRefusedWrites()).toMatchObject([
    { about: { person: 'Mary Kila', action: expect.stringMatching(/^paracetamol 1.g, oral: given$/) } },
  ]);
  // Its order gets other times, and then ends.
  await world.put('ehr', 'orders', [
    { ...order, ...given, status: 'discontinued', doseTimes: [], patientId: PATIENT, facilityId },
  ]);
  const { recorded, toGive } = await arranged();
  expect([recorded.map(({ record }) => record?.state), toGive]).toEqual([['refused'], []]);
  page.close();
  await device.clear();
  await world.close();
});

test('a dose given as needed in a short break of the line is on record at once, and its doctor hears that it was early', async () => {
  const world = await openWorld();
  const nurse = await world.signIn('nurse');
  const { user: doctor } = await world.signIn('doctor');
  const { facilityId } = nurse;
  const order = { kind: 'medication', medicationName: 'ibuprofen', dosage: '400 mg', route: 'oral' };
  const asNeeded = { frequency: 'prn', minIntervalMinutes: 240, status: 'dispensed', doctorId: doctor.id };
  await world.put('ehr', 'patients', [{ _id: PATIENT, firstName: 'Mary', lastName: 'Kila', facilityId }]);
  await world.put('ehr', 'orders', [{ ...order, ...asNeeded, _id: ORDER, patientId: PATIENT, facilityId }]);
  const page = await openPage(world.settings);
  page.signIn(nurse);
  const { loadPatientMedicines, recordDose } = await import('./medicationAdministrations');
  const { orders, sources } = await page.in(() => loadPatientMedicines(PATIENT));
  const [dose] = arrangeDoses(orders, { ...sources, noted: [] }, PATIENT, Date.now()).asNeeded;
  const ofColleague = { medicationOrderId: ORDER, status: 'given', actualTime: new Date().toISOString() };
  await world.put('ehr', 'medication-administrations', [
    { _id: 'first', patientId: PATIENT, facilityId, ...ofColleague },
  ]);
  await world.fail({ server: 'ehr', mode: 'down' });
  const entry = { ...EMPTY_ENTRY, notes: 'pain 7' };
  await page.in(() => recordDose(dose!, administrationOf(dose!, entry, new Date())));
  await world.heal();
  const heard: object[] = [];
  const { listen } = await import('#core/events/windowEvents');
  const stop = listen('velto:done-against', detail => heard.push(detail));
  await page.in(() => page.processSyncQueue({ force: true }));
  stop();
  await page.readRefusedWrites();
  expect(page.getRefusedWrites()).toEqual([]);
  const given = await world.records('ehr', 'medication-administrations');
  expect(given.map(({ notes }) => notes)).toEqual([undefined, 'Given already: without a connection. pain 7']);
  expect(await world.records('ehr', 'notifications')).toMatchObject([
    { recipientUserId: doctor.id, title: 'Given too soon' },
    { recipientUserId: nurse.user.id, title: 'Given too soon' },
  ]);
  // Who pressed may still hold it in her hand.
  expect(heard).toMatchObject([
    { action: expect.stringMatching(/^ibuprofen/), message: expect.stringMatching(/^Too early/) },
  ]);
  page.close();
  await device.clear();
  await world.close();
});
