/*
 * Opens the blood request while the admissions cannot be read, and checks that no nurse is chosen
 * beforehand. Once the server answers again, a retry has to bring the usual choice back.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { BloodTransfusionRequestModal } from './BloodTransfusionRequestModal';

test('where the patient lies is not known, no request for blood goes to the nurses of some other ward', async () => {
  const { world } = await startWork('doctor');
  const [patient] = await world.records('ehr', 'patients');
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/inpatient/admissions' });
  await render(
    <VeltoProvider>
      <BloodTransfusionRequestModal patient={patient!} onClose={() => {}} />
    </VeltoProvider>,
  );
  // Each chosen nurse has a pill with such a button, so these stand for the choice.
  const chosen = page.getByRole('button', { name: /^Remove / });
  await expect.element(page.getByText(/^Where the patient lies could not be loaded/)).toBeVisible();
  // Waiting for the list first matters: before the nurses are there, an empty choice would prove
  // nothing.
  await expect.element(page.getByRole('checkbox').first()).toBeVisible();
  expect(chosen.elements()).toEqual([]);
  await world.heal();
  await page.getByRole('button', { name: 'Try again' }).click();
  await expect.element(chosen.first()).toBeVisible();
});
