import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { PatientBar } from '#ui/people/PatientBar';
import { PATIENT_RECORD } from '#ui/people/patientWarnings';
import { startWork } from '#ui/testing/startWork';
import { queryClient } from '#ui/theme/queryClient';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { patientLists } from '../services/patientLists';
import { usePatientAllergies } from '../services/usePatientAllergies';
import { useWholePatient } from './useWholePatient';

const ana = { _id: 'a0b7cfa1-0000-4000-8000-000000000001', firstName: 'Ana', lastName: 'Vagi' };

function Head() {
  const patient = useWholePatient(ana);
  return <PatientBar patient={patient} {...usePatientAllergies(patient)} />;
}

test.for([
  ['its server fails', { mode: 'status', status: 500, path: `/patients/${ana._id}` }],
  ['there is no line, and the device knows no more than a list', { mode: 'down' }],
] as const)('a head says that its warnings are missing where %s', async ([, fault]) => {
  const { world, facilityId } = await startWork('doctor', { sample: false });
  await world.put('ehr', 'patients', [{ ...ana, facilityId }]);
  expect((await patientLists.getAll()).rows).toHaveLength(1);
  await world.fail({ server: 'ehr', ...fault });
  await render(
    <VeltoProvider>
      <Head />
    </VeltoProvider>,
  );
  const missing = page.getByText('Warnings not loaded');
  await expect.element(missing).toBeVisible();
  // While somebody tries again nothing more is known.
  await world.fail({ server: 'ehr', mode: 'slow' });
  void queryClient.refetchQueries({ queryKey: [PATIENT_RECORD] });
  await expect.poll(() => queryClient.isFetching({ queryKey: [PATIENT_RECORD] })).toBe(1);
  await expect.element(missing).toBeVisible();
  await world.heal();
});
