/*
 * Takes the emergency registration dialog through a browser as front desk staff, against a started
 * test world. The cases cover a patient who already lies in a ward, a doctor left over from
 * another department, and a registration cut off by the end of a session. Where it matters, the
 * stored encounters are read to see what was really written, and not only what the dialog says.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { raise } from '#core/events/windowEvents';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { EmergencyRegistration } from './EmergencyRegistration';

test('nobody is faster than the answer whether the patient lies in a ward', async () => {
  const { world } = await startWork('frontdesk');
  const visits = async () => (await world.records('ehr', 'encounters')).length;
  const before = await visits();
  // Needs an inpatient who is active and has a bed, as the warning is about somebody lying in a
  // ward. Without such a record in the world the test fails at the next step.
  const stay = (await world.records('ehr', 'encounters')).find(
    each => each.type === 'IPD' && each.status === 'active' && each.bedId,
  )!;
  const patient = (await world.records('ehr', 'patients')).find(({ _id }) => _id === stay.patientId)!;
  await render(
    <VeltoProvider>
      <EmergencyRegistration onClose={() => {}} />
    </VeltoProvider>,
  );
  await page.getByLabelText('What happened').fill('Fell on the stairs');
  await page.getByText('Injury', { exact: true }).click();
  await page.getByRole('radio', { name: /Urgent/ }).click();
  await page.getByText('Find patient').click();
  // Slowed down before the patient is chosen, so that the look-up is still under way when Register
  // is pressed. With a quick answer the check of the form would stop it first, and the second
  // look-up during saving would go untested.
  await world.fail({ server: 'ehr', mode: 'slow', path: '/patient-admission-summary' });
  await page.getByRole('combobox', { name: 'Patient' }).fill(String(patient.mrn));
  await page.getByRole('option', { name: String(patient.fullName) }).click();
  await page.getByRole('button', { name: 'Register', exact: true }).click();
  await world.heal();
  await expect.element(page.getByText(/^This patient lies in a ward\./)).toBeVisible();
  // The refusal has to come before anything is written, so the number of encounters is the same as
  // before.
  expect(await visits()).toBe(before);
  await page.getByRole('button', { name: 'Register anyway' }).click();
  // Confirming does not register by itself; the form has to be sent once more.
  await page.getByRole('button', { name: 'Register', exact: true }).click();
  await expect.element(page.getByText(/^Emergency visit /)).toBeVisible();
});

test('with another department no doctor of the former one seems to be chosen', async () => {
  await startWork('frontdesk');
  await render(
    <VeltoProvider>
      <EmergencyRegistration onClose={() => {}} />
    </VeltoProvider>,
  );
  await page.getByText('New patient', { exact: true }).click();
  const doctor = page.getByRole('combobox', { name: 'Doctor' });
  const choose = async (department: string) => {
    await page.getByRole('combobox', { name: 'Department' }).click();
    await page.getByRole('option', { name: department, exact: true }).click();
  };
  await choose('Outpatients');
  await doctor.click();
  await page.getByRole('option').first().click();
  // Proves that a doctor was really chosen, since otherwise the empty field at the end would prove
  // nothing.
  await expect.element(doctor).not.toHaveValue('');
  await choose('Cancer Clinic');
  await expect.element(doctor).toHaveValue('');
});

test('what the end of a session cut off goes on for the person who came, at the time they came', async () => {
  const { world } = await startWork('frontdesk');
  // Mounts a new dialog each time, so whatever a later one knows must come from what was kept and
  // not from component state.
  const open = () =>
    render(
      <VeltoProvider>
        <EmergencyRegistration onClose={() => {}} />
      </VeltoProvider>,
    );
  const happened = page.getByLabelText('What happened');
  const first = await open();
  await happened.fill('Found beside the road');
  await page.getByRole('radio', { name: /Urgent/ }).click();
  // Taken after the first dialog opened and before the second, so it separates the two possible
  // times of arrival.
  const cutOffAt = new Date().toISOString();
  // The event comes while the dialog is still mounted, because the typed text can only be kept
  // while somebody holds it.
  raise('velto:session-expired', { message: 'Session expired' });
  await first.unmount();

  const next = await open();
  // The next one who comes does not get it.
  await expect.element(happened).toHaveValue('');
  const offer = page.getByText(/^You were registering somebody without a name \(Found beside the road\)/);
  await expect.element(offer).toBeVisible();
  await page.getByRole('button', { name: 'Go on with it' }).click();
  await expect.element(happened).toHaveValue('Found beside the road');
  await page.getByRole('button', { name: 'Register', exact: true }).click();
  await expect.element(page.getByText(/^Emergency visit /)).toBeVisible();
  const visits = await world.records('ehr', 'encounters');
  const visit = visits.find(({ reasonForVisit }) => reasonForVisit === 'Found beside the road')!;
  // ISO times in UTC have the same length and order, so comparing them as text compares the
  // moments. A start before the cut-off shows that the opening of the first dialog counted, not
  // that of the second.
  expect(String(visit.startedAt) < cutOffAt).toBe(true);
  await next.unmount();
  await open();
  await expect.element(happened).toBeVisible();
  // Once registered, the kept text must be gone, or the same person could be registered twice.
  await expect.element(offer).not.toBeInTheDocument();
});
