/*
 * Drives the page and the booking form in a real browser against a test world of servers. Every
 * test starts from a new world with a signed-in doctor and the first patient on record, and the
 * checks look both at the screen and at what the server holds afterwards. The first test follows
 * one appointment from a refused start to an offline completion that is synced later; the second
 * tries to book a time that is already taken.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { apiClient } from '#core/http/apiClient';
import { toIsoDay } from '#core/kit/dates';
import type { StoredSessionUser } from '#core/session/sessionStore';
import type { TestWorld } from '#servers/kit/testWorld';
import { seriousFindings } from '#ui/testing/accessibility';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { AppointmentSchedulingForm } from './AppointmentSchedulingForm';
import { DoctorAppointmentsPage } from './DoctorAppointmentsPage';

/**
 * These are filled anew before each test, so helpers must read them when called and not when the
 * file loads.
 */
let world: TestWorld;
let user: StoredSessionUser;
let patient: { _id: string; name: string };
const onNavigate = vi.fn();

beforeEach(async () => {
  ({ world, user } = await startWork('doctor'));
  // The mock is created once for the whole file, so calls from an earlier test have to be
  // forgotten here.
  onNavigate.mockClear();
  const [first] = await world.records('ehr', 'patients');
  patient = { _id: String(first?._id), name: String(first?.fullName) };
});

/**
 * Puts one appointment of the patient with the signed-in doctor on the server. The given fields
 * are spread last and may override the defaults; the fixed id a1 is what held and the failing path
 * refer to.
 */
const appointment = async (fields: object) => {
  const { facilityId } = (await world.records('ehr', 'patients'))[0]!;
  const who = { patientId: patient._id, patientName: patient.name, providerId: user.id, facilityId };
  await world.put('ehr', 'appointments', [{ _id: 'a1', bookingType: 'queue', ...who, ...fields }]);
};
/**
 * Reads the server's own record, so it proves that a change arrived there and not just on the
 * screen.
 */
const held = async () => (await world.records('ehr', 'appointments')).find(({ _id }) => _id === 'a1');
const button = (name: string | RegExp) => page.getByRole('button', { name });

test('the next patient is taken: with the server the visit opens, without it the step waits and shows', async () => {
  // One moment serves as schedule, start and check-in, so the wait begins at "0 min", which the
  // row filter below looks for.
  const now = new Date().toISOString();
  await appointment({ status: 'checked_in', scheduledDate: now, startTime: now, checkedInAt: now });
  await render(
    <VeltoProvider>
      <DoctorAppointmentsPage user={user} onNavigate={onNavigate} onLogout={() => {}} />
    </VeltoProvider>,
  );
  await page.getByPlaceholder('Patient or number').fill(patient.name);
  const row = page.getByRole('row').filter({ hasText: patient.name }).filter({ hasText: '0 min' });
  await expect.element(row).toBeVisible();
  expect(await seriousFindings()).toEqual([]);

  // Fails the start request just once: the first click shows the error and opens nothing, the
  // second goes through.
  await world.fail({ server: 'ehr', mode: 'status', status: 422, path: '/a1/start', times: 1 });
  await row.getByRole('button', { name: 'Start' }).click();
  await expect.element(page.getByText(/^Could not start appointment/)).toBeVisible();
  expect(onNavigate).not.toHaveBeenCalled();
  await row.getByRole('button', { name: 'Start' }).click();
  // The page opens the record without the step waiting for it, so the call has to be waited for.
  await vi.waitFor(() =>
    expect(onNavigate).toHaveBeenCalledWith(
      'patientDetails',
      expect.objectContaining({ _id: patient._id, openNewVisit: true, appointmentId: 'a1' }),
    ),
  );
  expect((await held())?.status).toBe('in_progress');

  // With the server down, the completion cannot arrive; the row must carry the pending badge
  // instead of losing the step.
  await world.fail({ server: 'ehr', mode: 'down' });
  const begun = page.getByRole('row').filter({ hasText: patient.name }).filter({ hasText: 'In Progress' });
  await begun.getByRole('button', { name: 'Done' }).click();
  await button('End appointment').click();
  await expect.element(page.getByText('Sync Pending')).toBeVisible();
  await world.heal();
  // Sends what was held back as soon as the server is up again; only then can its record read
  // completed.
  await apiClient.syncPending({ force: true });
  await vi.waitFor(async () => expect((await held())?.status).toBe('completed'));
});

test('nobody is booked twice with one doctor at one time', async () => {
  // Tomorrow, so that 10:00 is still to come at whatever hour the test runs.
  const day = toIsoDay(new Date(Date.now() + 86_400_000));
  const at = new Date(`${day}T10:00`).toISOString();
  await appointment({ status: 'scheduled', scheduledDate: at, startTime: at });
  // Counted after the existing appointment was put in, so the refused attempts must add nothing
  // and the good one exactly one.
  const count = (await world.records('ehr', 'appointments')).length;
  const onSuccess = vi.fn();
  await render(
    <VeltoProvider>
      <AppointmentSchedulingForm
        patient={patient}
        doctorId={user.id}
        onSuccess={onSuccess}
        onClose={() => {}}
      />
    </VeltoProvider>,
  );
  await button('Book appointment').click();
  await expect.element(page.getByText('Please enter a reason for visit')).toBeVisible();
  await page.getByLabelText(/Reason for visit/).fill('Cough');
  await page.getByRole('combobox', { name: /Appointment type/ }).click();
  await page.getByRole('option', { name: 'Consultation' }).click();
  // The field is typed as digits with the day first: 2026-03-11 becomes 11032026.
  await page.getByRole('textbox', { name: /^Date/ }).fill(day.split('-').reverse().join(''));
  await page.getByRole('textbox', { name: /^Time/ }).fill('1000');
  await button('Book appointment').click();
  await expect
    .element(page.getByText('An appointment for this patient with the same doctor and time already exists.'))
    .toBeVisible();
  // 11:30 is another moment, and well clear of a half-hour appointment at 10:00.
  await page.getByRole('textbox', { name: /^Time/ }).fill('1130');
  await button('Book appointment').click();
  await vi.waitFor(() => expect(onSuccess).toHaveBeenCalled());
  expect(await world.records('ehr', 'appointments')).toHaveLength(count + 1);
});
