import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { startLabWork } from '#ui/testing/startLabWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { LabPatientLookupModal } from './LabPatientLookupModal';

test('whoever registers a walk-in while the health records are away reads who knows of the allergies', async () => {
  const { world } = await startLabWork('laboratory');
  await world.fail({ server: 'ehr', mode: 'status', status: 503, path: '/patients' });
  const onPatient = vi.fn();
  await render(
    <VeltoProvider>
      <LabPatientLookupModal onPatient={onPatient} onClose={() => {}} />
    </VeltoProvider>,
  );
  await page.getByText('Register New').click();
  const field = (name: string) => page.getByRole('textbox', { name });
  await field('First name').fill('Zelda');
  await field('Last name').fill('Quanimo');
  await field('Date of birth').fill('05041990');
  await page.getByRole('combobox', { name: 'Gender' }).click();
  await page.getByRole('option', { name: 'Female', exact: true }).click();
  await field('Phone').fill('70009911');
  await page.getByRole('combobox', { name: 'Allergies' }).fill('Latex');
  await page.getByRole('button', { name: 'Register patient' }).click();
  await expect
    .element(page.getByRole('alert'))
    .toHaveTextContent('Only this laboratory knows of the allergy to Latex');
  expect(onPatient).toHaveBeenCalledOnce();
});
