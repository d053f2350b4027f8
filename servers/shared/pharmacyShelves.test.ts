/*
 * Prescribes the same unstocked medicine twice as a doctor, and checks that a pharmacist is told
 * and nobody is told twice.
 */
import { expect, test } from 'vitest';
import { doctorsService } from '#areas/doctor/services/doctorsService';
import { startWork } from '#ui/testing/startWork';

test('the pharmacy hears of a medicine that is short, once a day', async () => {
  const { world } = await startWork('doctor');
  const [patient] = (await world.records('ehr', 'patients')).filter(({ isDeceased }) => !isDeceased);
  const order = {
    patientId: patient!._id,
    medicationName: 'Zinc ointment',
    dosage: 1,
    dosageUnit: 'application',
    frequency: 'daily',
    route: 'topical',
  };
  const first = await doctorsService.prescribeMedication(order);
  const unread = await world.records('ehr', 'notifications');
  // An unread notice holds back a second one by itself; with these read, only the one-day limit
  // still can.
  await world.put(
    'ehr',
    'notifications',
    unread.map(({ _id }) => ({ _id, isRead: true })),
  );
  await doctorsService.prescribeMedication(order);
  // The flag is true once the pharmacy has any pharmacist, even if no new notice went out.
  expect(first).toMatchObject({ data: { stockAvailability: { available: false, notified: true } } });
  const told = (await world.records<{ recipientUserId: string; title: string }>('ehr', 'notifications'))
    .filter(({ title }) => title === 'Zinc ointment is out of stock')
    .map(({ recipientUserId }) => recipientUserId);
  expect(told).toContain((await world.signIn('pharmacist')).user.id);
  // Two notices to one person would give a set of 1 against a length of 2.
  expect(new Set(told).size).toBe(told.length);
});
