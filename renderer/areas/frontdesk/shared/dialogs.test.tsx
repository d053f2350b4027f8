/*
 * Runs the assigning and booking dialogs in a real browser page against a test world of servers.
 * The setup before each test picks one surgeon and one inpatient stay from the world's own
 * records, and the tests share them. They then make the server fail or go down midway, and check
 * both what the dialog shows and what it hands to its callback.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { patientOf } from '#areas/patients/services/patient';
import { AssignStaffModal } from '#areas/patients/shared/care-team/AssignStaffModal';
import type { Fields } from '#core/kit/answers';
import type { TestWorld } from '#servers/kit/testWorld';
import { seriousFindings } from '#ui/testing/accessibility';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { ScheduleAppointmentModal } from './ScheduleAppointmentModal';

let world: TestWorld;
let doctor: Fields;
let stay: Fields;

beforeEach(async () => {
  // Has to come first: the world it returns is where the staff and the stays are read from.
  const work = await startWork('frontdesk');
  world = work.world;
  const staff = await world.records('ehr', 'staff');
  doctor = staff.find(row => row.role === 'Doctor' && row.department === 'Surgery')!;
  // The stay must belong to another department than the doctor, so that a transfer has a
  // department to leave and the two ids in the expected call differ.
  stay = (await world.records('ehr', 'encounters')).find(
    row => row.status === 'active' && row.type === 'IPD' && row.departmentId !== doctor.departmentId,
  )!;
});

const button = (name: string) => page.getByRole('button', { name });

test('assigning: nothing is preselected while the departments are unknown; a transfer names what is left', async () => {
  // Rejects the first call, so that the dialog has a failure to show; the reason must appear in
  // its alert.
  const onConfirm = vi.fn().mockRejectedValueOnce(new Error('The ward is closed.'));
  await render(
    <VeltoProvider>
      <AssignStaffModal
        isOpen
        patientId={String(stay.patientId)}
        patientName="Ada Low"
        onConfirm={onConfirm}
        onClose={() => {}}
      />
    </VeltoProvider>,
  );
  await button('Continue').click();
  await expect
    .element(page.getByRole('alert'))
    .toHaveTextContent('Select a doctor and/or a nurse to assign.');

  await page.getByRole('combobox', { name: 'Doctor' }).fill(String(doctor.name));
  await page.getByRole('option').first().click();
  // Fails the departments alone, and after the doctor was found, so that the error belongs to the
  // second step.
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/departments' });
  await button('Continue').click();
  await expect.element(page.getByText('The departments could not be loaded.')).toBeVisible();
  await expect.element(button('Confirm')).toBeDisabled();

  // The server must answer again before the retry, or the same message would come back.
  await world.heal();
  await button('Try again').click();
  // Nobody clicked this: it follows from the chosen doctor, whom the setup took from Surgery.
  await expect.element(page.getByRole('radio', { name: 'Surgery' })).toBeChecked();
  await page.getByRole('radio', { name: 'Transfer' }).click();
  expect(await seriousFindings()).toEqual([]);
  await button('Confirm').click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('The ward is closed.');
  expect(onConfirm).toHaveBeenCalledWith({
    doctor: expect.objectContaining({ userId: doctor.userId, name: doctor.name }),
    nurse: undefined,
    departmentId: doctor.departmentId,
    mode: 'transfer',
    transferFromDepartmentId: stay.departmentId,
  });
});

test('assigning without the server: the clinician’s own department, and nothing that needs to know the others', async () => {
  const onConfirm = vi.fn();
  await render(
    <VeltoProvider>
      <AssignStaffModal isOpen patientId={String(stay.patientId)} onConfirm={onConfirm} onClose={() => {}} />
    </VeltoProvider>,
  );
  await page.getByRole('combobox', { name: 'Doctor' }).fill(String(doctor.name));
  await page.getByRole('option').first().click();
  // Here the whole server is down, not one path, so the dialog has to work from the copy on the
  // device.
  await world.fail({ server: 'ehr', mode: 'down' });
  await button('Continue').click();
  await expect.element(page.getByText(/No connection: this is the copy/)).toBeVisible();
  await expect.element(page.getByRole('radio', { name: 'Surgery' })).toBeChecked();
  // The one radio left is the department. Transfer is a radio too, so the count also proves that
  // it is not offered, and the call below falls to coManage.
  expect(page.getByRole('radio').elements()).toHaveLength(1);
  await button('Confirm').click();
  expect(onConfirm).toHaveBeenCalledWith(
    expect.objectContaining({ departmentId: doctor.departmentId, mode: 'coManage' }),
  );
});

test('booking for a known patient: a walk-in is here now and waits for its doctor’s department', async () => {
  const onBooked = vi.fn();
  const started = Date.now();
  // A doctor without working days brings up the notice further down. It informs and does not
  // block: the booking after it succeeds.
  await world.put('ehr', 'availability', [{ _id: String(doctor.userId), days: {} }]);
  await render(
    <VeltoProvider>
      <ScheduleAppointmentModal
        isOpen
        patient={patientOf({ _id: stay.patientId, name: 'Ada Low' })}
        lockedDepartment="Surgery"
        onBooked={onBooked}
        onClose={() => {}}
      />
    </VeltoProvider>,
  );
  // Pressed before a type is chosen, to see the message; nothing is booked by it, as onBooked is
  // later expected exactly once.
  await button('Book Appointment').click();
  await expect.element(page.getByText('Please select an appointment type.')).toBeVisible();
  // A date far ahead, filled in before the walk-in switch. The check on the saved time shows that
  // the walk-in replaces it with the present.
  await page.getByRole('textbox', { name: 'Date', exact: true }).fill('01012031');
  await page.getByRole('switch', { name: 'Walk-in Appointment' }).click();
  await page.getByRole('combobox', { name: 'Provider' }).click();
  await page.getByRole('option', { name: String(doctor.name) }).click();
  await expect.element(page.getByText(`${doctor.name} does not work on`)).toBeVisible();
  expect(await seriousFindings()).toEqual([]);
  await button('Book Appointment').click();
  await vi.waitFor(() => expect(onBooked).toHaveBeenCalledOnce());

  // Picks out the new booking among the world's appointments by its createdBy.
  const [booked] = (await world.records('ehr', 'appointments')).filter(row => row.createdBy);
  expect(booked).toMatchObject({
    patientId: stay.patientId,
    type: 'walk_in',
    isWalkIn: true,
    durationMinutes: 15,
    providerId: doctor.userId,
    department: 'Surgery',
  });
  // Two minutes, in milliseconds, leave room for a slow run, yet a date left at 2031 would fail.
  expect(Math.abs(Date.parse(String(booked?.scheduledDate)) - started)).toBeLessThan(120_000);

  // What waits on this device has to say whose it is.
  await world.fail({ server: 'ehr', mode: 'down' });
  // The dialog is still mounted with its fields, so a second press books again, this time without
  // a server.
  await button('Book Appointment').click();
  await vi.waitFor(() => expect(onBooked).toHaveBeenCalledTimes(2));
  const names = { patientName: 'Ada Low', doctorName: expect.stringContaining(String(doctor.name)) };
  expect(onBooked.mock.lastCall?.[0]).toMatchObject({ _offlineQueued: true, status: 'scheduled', ...names });
});
