/*
 * Plays the desk's work through in a browser against a test world of servers: booking a registered
 * patient, booking a caller and moving an appointment. Both tests of a whole form fill it by its
 * labels, make the server fail along the way and then read the stored appointments. The world, a
 * doctor and a patient are set anew before each test, while the steps within a test build on one
 * another.
 */
import { useState } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { Fields } from '#core/kit/answers';
import { addDays, today } from '#core/kit/dates';
import type { TestWorld } from '#servers/kit/testWorld';
import { PageCard } from '#ui/page/PageCard';
import { seriousFindings } from '#ui/testing/accessibility';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { appointmentsService } from '../services/appointmentsService';
import { AppointmentBookingForm } from './AppointmentBookingForm';
import { BookingTimesFields } from './BookingTimesFields';
import { type BookingTimes, noTimes } from './bookingRules';
import { CallInBookingForm } from './CallInBookingForm';

let world: TestWorld;
let doctor: Fields;
let patient: Fields;

beforeEach(async () => {
  const work = await startWork('frontdesk');
  world = work.world;
  // Doctor and patient are taken from the facility the work was started in. The patient must not
  // be deceased either, as no 'Book for' button is shown for those.
  const here = (row: Fields) => row.facilityId === work.facilityId;
  doctor = (await world.records('ehr', 'staff')).find(row => row.role === 'Doctor' && here(row))!;
  patient = (await world.records('ehr', 'patients')).find(row => !row.isDeceased && here(row))!;
});

/** Doctors of the sample hospital work from Monday to Friday. */
function nextWorkingDay(): string {
  // Tomorrow at the earliest, so no session of that day is over yet. On a Friday this passes
  // Saturday (6) and Sunday (0) and ends on Monday. Noon in local time keeps `getDay` on the
  // written date, which a bare date, read as UTC, might not.
  let day = addDays(today(), 1);
  while ([0, 6].includes(new Date(`${day}T12:00:00`).getDay())) day = addDays(day, 1);
  return day;
}

const field = (name: string) => page.getByRole('textbox', { name });
const button = (name: string) => page.getByRole('button', { name });
const pick = async (list: string, option: string) => {
  await page.getByRole('combobox', { name: list }).click();
  // `exact`, because a name is otherwise matched in part and could fit several options.
  await page.getByRole('option', { name: option, exact: true }).click();
};
/**
 * Keeps the rows that name who created them and leaves out the others in the world.
 */
const bookings = async () =>
  (await world.records('ehr', 'appointments')).filter(row => row.createdBy !== undefined);

test('books a registered patient into a session of the doctor’s day', async () => {
  const date = nextWorkingDay();
  const onBooked = vi.fn();
  await render(
    <VeltoProvider>
      <PageCard>
        <AppointmentBookingForm
          onSubmit={async request => onBooked(await appointmentsService.create(request))}
        />
      </PageCard>
    </VeltoProvider>,
  );
  await button('Book Appointment').click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Please select a patient.');

  await page.getByRole('combobox', { name: 'Patient' }).fill(String(patient.fullName));
  await page.getByRole('option').first().click();
  await button('Appointment Type').click();
  await page.getByPlaceholder('Search appointment...').fill('follow');
  await page.getByRole('option', { name: 'Follow-up' }).click();
  await pick('Doctor', String(doctor.name));
  const [year, month, day] = date.split('-');
  // The date is typed as day, month, year: 2026-03-05 becomes '05032026'.
  await page.getByRole('textbox', { name: 'Date', exact: true }).fill(`${day}${month}${year}`);
  await button('Afternoon').click();
  expect(await seriousFindings()).toEqual([]);

  // Refuses one booking, so the first attempt shows the alert and the second, with the same
  // entries, goes through.
  await world.fail({ server: 'ehr', mode: 'status', status: 422, path: '/appointments', times: 1 });
  await button('Book Appointment').click();
  await page.getByRole('dialog').getByRole('button', { name: 'Book Appointment' }).click();
  await expect.element(page.getByRole('alert')).toBeVisible();
  expect(onBooked).not.toHaveBeenCalled();

  // What was entered is still there.
  await button('Book Appointment').click();
  await page.getByRole('dialog').getByRole('button', { name: 'Book Appointment' }).click();
  await vi.waitFor(() => expect(onBooked).toHaveBeenCalled());
  // `toMatchObject` compares the length of an array as well, so the refused attempt must have left
  // no booking behind. 13:00 plus 210 minutes ends the session at 16:30.
  expect(await bookings()).toMatchObject([
    {
      patientName: patient.fullName,
      providerId: doctor.userId,
      department: doctor.department,
      type: 'follow_up',
      bookingType: 'queue',
      scheduledDate: new Date(`${date}T13:00:00`).toISOString(),
      durationMinutes: 210,
    },
  ]);

  // The desk books on without the server, from what this device knows.
  await world.fail({ server: 'ehr', mode: 'down' });
  // The form is still filled from the booking before; another session is all that is changed.
  await button('Morning').click();
  await button('Book Appointment').click();
  // With the server down, the dialog falls back on the departments already known of the doctor,
  // and the question can still be answered.
  await expect.element(page.getByRole('radio', { name: String(doctor.department) })).toBeChecked();
  await page.getByRole('dialog').getByRole('button', { name: 'Book Appointment' }).click();
  await vi.waitFor(() => expect(onBooked).toHaveBeenCalledTimes(2));
  // Marked as queued, and still handed to `onBooked` like a booking the server took.
  expect(onBooked).toHaveBeenLastCalledWith(expect.objectContaining({ _offlineQueued: true }));
});

test('a caller who may be a patient already is compared with them first', async () => {
  const onBooked = vi.fn();
  const onKnown = vi.fn();
  await render(
    <VeltoProvider>
      <PageCard>
        <CallInBookingForm
          date={nextWorkingDay()}
          onKnown={onKnown}
          onSubmit={async booking => onBooked(await appointmentsService.createCall(booking))}
        />
      </PageCard>
    </VeltoProvider>,
  );
  await field('First Name').fill(String(patient.firstName));
  await field('Last Name').fill(String(patient.lastName));
  await pick('Gender', 'Female');
  const [year, month, day] = String(patient.dateOfBirth).slice(0, 10).split('-');
  await field('Date of Birth').fill(`${day}${month}${year}`);
  await field('Phone').fill('7999 0001');
  await pick('Doctor', String(doctor.name));
  await button('Book Call Appointment').click();
  await expect.element(page.getByRole('heading', { name: 'Possible existing patient' })).toBeVisible();
  await expect.element(page.getByText(String(patient.fullName), { exact: true })).toBeVisible();
  await button(`Book for ${patient.fullName}`).click();
  const agreed = { date: nextWorkingDay(), providerId: doctor.userId };
  // `lastCall` is the list of arguments, hence the outer array. Day and doctor carry over to the
  // booking for the known patient.
  expect(onKnown.mock.lastCall).toMatchObject([{ ...agreed, patient: { _id: patient._id } }]);

  const idNumber = field('ID Number');
  await idNumber.fill('X-1');
  // Has no `times`, so it lasts until `heal`. A failed check must not read as 'No match found'.
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/patients/find-duplicates' });
  await button('Check ID').click();
  await expect.element(page.getByText('The ID could not be checked.')).toBeVisible();
  await world.heal();
  await button('Check ID').click();
  await expect.element(page.getByText('No match found for this ID')).toBeVisible();

  await button('Back to form').click();
  // Shows that the draft outlived the comparison.
  await expect.element(field('Phone')).toHaveValue('7999 0001');
  await userEvent.keyboard('{Enter}');
  await button('Book Call Appointment').click();
  await button('Book call appointment anyway').click();
  await vi.waitFor(() => expect(onBooked).toHaveBeenCalledOnce());
  // The test picked no department, so it has to come with the choice of the doctor.
  expect(await bookings()).toMatchObject([
    { isProvisional: true, callerPhone: '7999 0001', department: doctor.department },
  ]);
});

test('an appointment that is moved to another hour stays as long as it was', async () => {
  const Times = () => {
    const first: BookingTimes = { ...noTimes(), bookingType: 'timed', time: '12:00', toTime: '12:45' };
    const [value, setValue] = useState(first);
    return (
      <BookingTimesFields
        value={value}
        day={undefined}
        onChange={change => setValue(now => ({ ...now, ...change }))}
      />
    );
  };
  await render(
    <VeltoProvider>
      <Times />
    </VeltoProvider>,
  );
  // 12:00 to 12:45 is 45 minutes, so a start at 09:00 leads to 09:45. Clearing leaves From empty
  // in between, and the length has to outlast that.
  await field('From').clear();
  await field('From').fill('09:00');
  await expect.element(field('To')).toHaveValue('09:45');
});
