/*
 * Takes the continue dialog through a real browser page, from records put into a test world to the
 * order as it is stored afterwards. The patient is set up so that two separate things speak
 * against the medicine: a recorded allergy and a laboratory result.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { Fields } from '#core/kit/answers';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { medicationOrderOf } from '../services/medicationOrder';
import { ContinueMedicine } from './ContinueMedicine';

test('a paused medicine shows what has come up since, and goes on with a reason only', async () => {
  const { world } = await startWork('doctor');
  const { facilityId } = await world.signIn('doctor');
  const person = { fullName: 'Ruth Hane', firstName: 'Ruth', lastName: 'Hane', gender: 'female', facilityId };
  // The allergy carries the very name of the ordered medicine, which leads to the first warning
  // expected below.
  const [patient] = await world.put('ehr', 'patients', [
    {
      ...person,
      dateOfBirth: '1956-03-11',
      currentFacilityIds: [facilityId],
      isActive: true,
      allergies: ['Metformin'],
    },
  ]);
  const patientId = String(patient!._id);
  // An outside laboratory has measured it.
  const items = [{ name: 'Creatinine', status: 'resulted', result: { value: '260', unit: 'µmol/L' } }];
  // Stamped with the present moment, so the result is recent whenever the test runs.
  const createdAt = new Date().toISOString();
  await world.put('ehr', 'diagnostic-orders', [{ patientId, facilityId, items, createdAt }]);
  const line = {
    medicationName: 'Metformin',
    dosage: '500',
    dosageUnit: 'mg',
    route: 'oral',
    frequency: 'twice_daily',
  };
  // Already dispensed, so the notice leaves out the sentence about handing it out.
  const [order] = await world.put('ehr', 'orders', [
    { ...line, patientId, facilityId, kind: 'medication', status: 'paused', isDispensed: true },
  ]);
  const onClose = vi.fn();
  await render(
    <VeltoProvider>
      <ContinueMedicine order={medicationOrderOf(order as Fields)} name="Ruth Hane" onClose={onClose} />
    </VeltoProvider>,
  );
  await expect.element(page.getByText(/Metformin allergy/)).toBeVisible();
  // The pattern accepts any figure and fixes only the limit of 30. Waiting for both warnings first
  // also means the button below is disabled for want of a reason, not because the check is still
  // running.
  await expect.element(page.getByText(/Not given with kidneys at \d+.mL per minute, under 30/)).toBeVisible();
  const goOn = page.getByRole('button', { name: 'Continue' });
  await expect.element(goOn).toBeDisabled();
  await page.getByLabelText('Why it is given anyway').fill('Half the dose, watched');
  await goOn.click();
  // The dialog gets onClose as its onDone too, so this call marks the end of the update, and the
  // stored order can be read after it.
  await vi.waitFor(() => expect(onClose).toHaveBeenCalled());
  expect((await world.records('ehr', 'orders')).find(({ _id }) => _id === order!._id)).toMatchObject({
    status: 'active',
    allergyOverrideReason: 'Half the dose, watched',
  });
});
