/*
 * Takes a receptionist through a morning: three check-ins, one appointment moved, a registration
 * and a doctor assigned, then another registration and two bookings made without a network. It
 * first puts four appointments for today on the server, so that the queue holds known patients.
 * The screen drives the steps, while `held` reads the server's tables afresh on each call to prove
 * the outcome. Going back online must leave one record for each thing done, not two.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Fields } from '#core/kit/answers';
import { addDays, parseDay, today, toIsoDay } from '#core/kit/dates';
import { begin, button, press, registerPatient, signIn } from './kit';

const show = (page: Page, choice: string) =>
  page.locator('label').filter({ hasText: choice }).first().click();

/** Monday to Friday, when doctors have hours. */
function workingDayAfter(day: string): string {
  // Calls itself until the day is no weekend: from a Friday it tries Saturday (6), then Sunday
  // (0), and returns Monday.
  const next = addDays(day, 1);
  return [0, 6].includes(parseDay(next)?.getDay() ?? 0) ? workingDayAfter(next) : next;
}
/**
 * Turns 2025-03-07 into 07032025, the order in which the digits are entered in the date field.
 */
const typed = (day: string) => day.split('-').reverse().join('');

/** Books somebody for a day's queue with a doctor. */
async function book(
  page: Page,
  choosePatient: () => Promise<void>,
  { doctor, day, patient }: { doctor: string; day: string; patient: string },
): Promise<void> {
  // How the patient is chosen is left to the caller, because the two bookings do it differently:
  // one presses a button with the name, the other searches. The last line waits for the
  // confirmation, so that the next booking does not start over an unfinished one.
  await button(page, 'Appointments').click();
  await button(page, 'Book appointment').click();
  await choosePatient();
  await button(page, 'Appointment Type').click();
  await page.getByRole('option', { name: 'Consultation' }).click();
  await page.getByRole('combobox', { name: 'Doctor' }).fill(doctor);
  await page.getByRole('option', { name: doctor }).first().click();
  await page.getByRole('textbox', { name: 'Date', exact: true }).fill(typed(day));
  await page.getByRole('combobox', { name: 'Department' }).click();
  await page.getByRole('option', { name: 'Outpatients' }).click();
  await button(page, 'Book Appointment').click();
  await page.getByText(`${patient} is booked for `).waitFor();
}

test('a morning at the desk ends with everything on the server once', async () => {
  const { page, world, problems } = await begin();
  const held = (table: string) => world.records<Fields>('ehr', table);
  const doctor = (await held('staff')).find(each => each.role === 'Doctor')!;
  // Encounters that are not active add `false` to the set, which does no harm, since the set is
  // asked for patient ids.
  const present = new Set((await held('encounters')).map(each => each.status === 'active' && each.patientId));
  const before = await held('patients');
  const day = today();
  // Two bookings of one person would have the same button.
  const comes = new Set(
    (await held('appointments'))
      .filter(each => toIsoDay(new Date(String(each.scheduledDate))) === day)
      .map(each => each.patientId),
  );
  const patients = new Set(before.map(each => each._id));
  // Four are needed: positions 0 to 2 are checked in and position 3 is rescheduled. Patients who
  // are in already, have died, belong to another facility or come today anyway are left out.
  const expected = before
    .filter(
      each =>
        each.facilityId === doctor.facilityId &&
        !each.isDeceased &&
        !present.has(each._id) &&
        !comes.has(each._id),
    )
    .slice(0, 4);
  await world.put(
    'ehr',
    'appointments',
    expected.map(({ _id: patientId }, n) => ({
      _id: `booked-${n}`,
      id: `booked-${n}`,
      patientId,
      facilityId: doctor.facilityId,
      providerId: doctor.userId,
      doctorId: doctor.userId,
      doctorName: doctor.name,
      departmentId: doctor.departmentId,
      department: doctor.department,
      status: 'scheduled',
      bookingType: 'queue',
      scheduledDate: new Date(`${day}T00:00:00`).toISOString(),
    })),
  );
  const booked = async (n: number) => (await held('appointments')).find(each => each._id === `booked-${n}`);

  await signIn(page, 'frontdesk');
  await registerPatient(page, 'Sina', 'Faletau', '7999 0001');

  await button(page, 'Appointments').click();
  await show(page, 'Queue');
  const [, , , later] = expected;
  for (const n of [0, 1, 2]) {
    // `press` is handed a check that reads the appointment on the server, so success is judged by
    // the stored status and not by what the screen shows.
    const isIn = async () => (await booked(n))?.status === 'checked_in';
    await press(button(page, `Check-in: ${expected[n]?.fullName}`), isIn);
  }

  const nextDay = workingDayAfter(day);
  await page.getByRole('list', { name: 'Queue' }).getByText(String(later?.fullName)).click();
  await button(page.getByRole('dialog'), 'Reschedule').click();
  const moving = page.getByRole('dialog', { name: 'Reschedule' });
  await moving.getByRole('textbox', { name: 'Date', exact: true }).fill(typed(nextDay));
  await moving.getByLabel('From').fill('10:00');
  await button(moving, 'Reschedule').click();
  await moving.waitFor({ state: 'detached' });
  // The expected time is built from 10:00 local time and then written in UTC, as the stored value
  // is. At UTC+10 that would be midnight UTC of the same day.
  expect((await booked(3))?.scheduledDate).toBe(new Date(`${nextDay}T10:00:00`).toISOString());

  await button(page, 'Patients').click();
  await button(page, 'More actions for Sina Faletau').click();
  await page.getByRole('menuitem', { name: 'Assign Staff' }).click();
  const assigning = page.getByRole('dialog');
  await assigning.getByRole('combobox', { name: 'Doctor' }).fill(String(doctor.name));
  await page.getByRole('option', { name: String(doctor.name) }).click();
  await button(assigning, 'Continue').click();
  await button(assigning, 'Confirm').click();
  await page.getByText('Doctor assigned — patient is now OPD.').waitFor();
  const sina = page.getByRole('row').filter({ hasText: 'Sina Faletau' });
  await sina.getByText(String(doctor.name)).waitFor();

  await page.context().setOffline(true);
  await page.getByTitle(/^Offline Mode\./).waitFor();
  await registerPatient(page, 'Lela', 'Masi', '7999 0002');
  const where = { doctor: String(doctor.name), day: nextDay };
  // This patient was registered a moment ago without a network, so the booking has to refer to
  // somebody the server does not know yet.
  await book(page, () => button(page, 'Lela Masi').click(), { ...where, patient: 'Lela Masi' });
  await book(
    page,
    async () => {
      await page.getByRole('combobox', { name: 'Patient' }).fill('Sina Fal');
      await page.getByRole('option').filter({ hasText: 'Sina Faletau' }).click();
    },
    { ...where, patient: 'Sina Faletau' },
  );

  await page.context().setOffline(false);
  // It says so once nothing waits any more.
  await page.getByTitle(/^System Online & Synchronized/).waitFor();
  const people = (await held('patients')).filter(each => !patients.has(each._id));
  // The four appointments put in above have no `createdBy`, so this filter passes them over and
  // leaves the two made through the form.
  const bookings = (await held('appointments')).filter(each => each.createdBy);
  const registered = ['Lela Masi', 'Sina Faletau'];
  expect(people.map(each => each.fullName).sort()).toEqual(registered);
  expect(bookings.map(each => each.patientName).sort()).toEqual(registered);
  // Equal names would not reveal a booking that points to an id the server never took over.
  // Comparing the ids does.
  expect(bookings.map(each => each.patientId).sort()).toEqual(people.map(each => each._id).sort());

  await button(page, 'Patients').click();
  const listed = page.getByRole('grid', { name: 'Patients' });
  const lela = listed.getByRole('row').filter({ hasText: 'Lela Masi' });
  // The number may reach the list a little after the sync notice, hence the poll. The count of 1
  // then proves that the row made offline was not joined by a second one.
  await expect.poll(() => lela.textContent()).toMatch(/MRN\d+/);
  expect(await lela.count()).toBe(1);
  expect(problems).toEqual([]);
});
