/*
 * Runs the request dialogs in a browser against a simulated server, to see what they do when their
 * knowledge of the patient or the wards is late, outdated or missing. Each test first stores
 * records and sets up failures, then renders the dialog, since it may start reading as soon as it
 * is drawn. The outcome is read from the page and, for the admission requests, from the stored
 * 'transfers'.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { AdmissionRequestModal } from './AdmissionRequestModal';
import { TransferRequestModal } from './TransferRequestModal';

test('whoever was given a bed while the doctor wrote the request for one is not asked for again', async () => {
  const { world, facilityId } = await startWork('doctor', { sample: false });
  // Shared by the stay that is stored later, which therefore names the same ward as the request.
  const bed = { wardId: 'w1', wardName: 'Ward One', bedNumber: 'A1', bedId: 'b1' };
  await world.put('ehr', 'patients', [{ _id: 'p1', firstName: 'Ada', lastName: 'Low', facilityId }]);
  await world.put('ehr', 'wards', [{ _id: 'w1', name: 'Ward One', facilityId }]);
  await render(
    <VeltoProvider>
      <AdmissionRequestModal patient={{ _id: 'p1', name: 'Ada Low' }} onClose={() => {}} />
    </VeltoProvider>,
  );
  await page.getByRole('combobox', { name: 'Ward' }).click();
  await page.getByRole('option', { name: /Ward One/ }).click();
  await page.getByRole('textbox', { name: /^Chief complaint/ }).fill('Cannot keep fluids down');
  const stay = { type: 'IPD', patientId: 'p1', startedAt: '2026-01-01', status: 'active', ...bed };
  // Stored only after the form is filled in: what the dialog read on opening cannot contain this
  // stay, so the warning depends on a look at the time of asking.
  await world.put('ehr', 'encounters', [{ _id: 'e1', facilityId, ...stay }]);
  await page.getByRole('button', { name: 'Ask for a bed' }).click();
  await expect.element(page.getByText('This patient already has an active admission')).toBeVisible();
  // Read after the warning is visible, so the press has been dealt with and an empty list means
  // that it was held back.
  expect(await world.records('ehr', 'transfers')).toEqual([]);

  // The warning can be overruled: the doctor confirms, presses the same button again, and one
  // request is stored.
  await page.getByRole('button', { name: 'Ask anyway' }).click();
  await page.getByRole('button', { name: 'Ask for a bed' }).click();
  await expect.poll(() => world.records('ehr', 'transfers')).toHaveLength(1);
});

test('asked for while the emergency visit is still looked up, the bed is as urgent as its triage', async () => {
  const { world, facilityId } = await startWork('doctor', { sample: false });
  await world.put('ehr', 'patients', [{ _id: 'p1', firstName: 'Ada', lastName: 'Low', facilityId }]);
  await world.put('ehr', 'wards', [{ _id: 'w1', name: 'Ward One', facilityId }]);
  const visit = {
    type: 'ED',
    patientId: 'p1',
    startedAt: '2026-01-01',
    status: 'active',
    edStatus: 'triaged',
  };
  // The visit's triage priority, level_1, is the source of the urgency expected at the end; nobody
  // chooses a priority in this test.
  await world.put('ehr', 'encounters', [{ _id: 'e1', facilityId, priority: 'level_1', ...visit }]);
  // Only the lookup of the patient's admission is slowed, so the wards can be chosen while it is
  // still running.
  await world.fail({ server: 'ehr', mode: 'slow', path: 'patient-admission-summary' });
  await render(
    <VeltoProvider>
      <AdmissionRequestModal patient={{ _id: 'p1', name: 'Ada Low' }} onClose={() => {}} />
    </VeltoProvider>,
  );
  await page.getByRole('combobox', { name: 'Ward' }).click();
  await page.getByRole('option', { name: /Ward One/ }).click();
  await page.getByRole('textbox', { name: /^Chief complaint/ }).fill('Cannot keep fluids down');
  await page.getByRole('button', { name: 'Ask for a bed' }).click();
  // The delay is lifted only after the press. Lifted earlier, the lookup could be finished before
  // the button is used, and the waiting would go untested.
  await world.heal();
  // Polled, because the request is stored some time after the click.
  await expect.poll(() => world.records('ehr', 'transfers')).toHaveLength(1);
  const [asked] = await world.records('ehr', 'transfers');
  // The level_1 of the visit arrives as 'emergency', which shows that the request waited for the
  // lookup instead of going out with a priority of its own.
  expect(asked).toMatchObject({ requestMeta: { priority: 'emergency' } });
});

test('where the emergency visit cannot be read, no bed is asked for before somebody has said how urgent it is', async () => {
  const { world, facilityId } = await startWork('doctor', { sample: false });
  await world.put('ehr', 'patients', [{ _id: 'p1', firstName: 'Ada', lastName: 'Low', facilityId }]);
  await world.put('ehr', 'wards', [{ _id: 'w1', name: 'Ward One', facilityId }]);
  // No number of times is given and the failure is not lifted later, so the request at the end has
  // to succeed without the visit.
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/emergency' });
  await render(
    <VeltoProvider>
      <AdmissionRequestModal patient={{ _id: 'p1', name: 'Ada Low' }} onClose={() => {}} />
    </VeltoProvider>,
  );
  // Waiting for this message makes sure that the lookup has already failed before the form is
  // filled in.
  await expect.element(page.getByText(/admitted already could not be checked/)).toBeVisible();
  await page.getByRole('combobox', { name: 'Ward' }).click();
  await page.getByRole('option', { name: /Ward One/ }).click();
  await page.getByRole('textbox', { name: /^Chief complaint/ }).fill('Cannot keep fluids down');
  await page.getByRole('button', { name: 'Ask for a bed' }).click();
  await expect.element(page.getByText(/^Please choose the priority/)).toBeVisible();
  // The demand for a priority must hold the request back, not merely accompany it.
  expect(await world.records('ehr', 'transfers')).toEqual([]);

  // A choice made by hand takes the place of the unreadable triage, and the same button then sends
  // the request.
  await page.getByRole('combobox', { name: 'Priority' }).click();
  await page.getByRole('option', { name: 'Emergency' }).click();
  await page.getByRole('button', { name: 'Ask for a bed' }).click();
  await expect.poll(() => world.records('ehr', 'transfers')).toHaveLength(1);
  const [asked] = await world.records('ehr', 'transfers');
  expect(asked).toMatchObject({ requestMeta: { priority: 'emergency' } });
});

// Both dialogs must keep the same rule, so one body runs for each; the first entry of a row only
// fills the test's name.
test.each([
  ['an admission', AdmissionRequestModal],
  ['a transfer', TransferRequestModal],
])('for %s no ward can be chosen of which the dialog does not know whom it takes', async (_, Modal) => {
  const { world, facilityId } = await startWork('doctor', { sample: false });
  // The ward takes men and the patient is a woman: this is a ward that would be offered wrongly if
  // its policy were unknown.
  await world.put('ehr', 'wards', [{ _id: 'w1', name: 'Ward One', genderPolicy: 'male', facilityId }]);
  // The failure is limited to one request and set before rendering, so that it meets the dialog's
  // reading of the wards.
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/wards', times: 1 });
  await render(
    <VeltoProvider>
      <Modal patient={{ _id: 'p1', name: 'Ada Low', gender: 'female' }} onClose={() => {}} />
    </VeltoProvider>,
  );
  await expect.element(page.getByText('The wards could not be loaded.')).toBeVisible();
});
