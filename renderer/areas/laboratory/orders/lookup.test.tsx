import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { localCache } from '#core/cache/localCache';
import { startLabWork } from '#ui/testing/startLabWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { type LabPatient, labPatientsService } from '../services/labPatientsService';
import { registerLater, registerWaitingPatients } from '../services/patientsToRegister';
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

  // Her blood is taken meanwhile, and a colleague signs in; once the health records answer they hear of both.
  localCache.clearAllCachedData();
  const { _id } = onPatient.mock.calls[0]![0] as LabPatient;
  await world.put('lis', 'requests', [{ _id: 'request', patientId: _id }]);
  await registerWaitingPatients();
  await world.heal();
  const registered = async () =>
    (await world.records('ehr', 'patients')).filter(({ lastName }) => lastName === 'Quanimo');
  expect(await registered()).toEqual([]);
  await registerWaitingPatients();
  const [record, ...others] = await registered();
  expect(record).toMatchObject({ firstName: 'Zelda', allergies: ['Latex'] });
  const linked = async () => (await world.records('lis', 'requests')).find(each => each._id === 'request');
  expect(await linked()).toMatchObject({ patientId: record!._id });
  expect(await labPatientsService.getById(_id)).toMatchObject({ fhirPatientId: record!._id });

  // Of the first try no answer may have come: nobody is registered twice.
  await world.put('lis', 'patients', [{ _id, veltoId: '', fhirPatientId: '' }]);
  registerLater(_id);
  await registerWaitingPatients();
  expect(await labPatientsService.getById(_id)).toMatchObject({ fhirPatientId: record!._id });
  expect([...others, ...(await registered())]).toHaveLength(1);
});
