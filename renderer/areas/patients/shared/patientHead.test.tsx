/*
 * Checks in a real browser what the bar at the head of a patient's screen says while the full
 * record is missing. The patient is first known only from a row, and the simulated health records
 * server then fails, goes down or answers slowly. The bar has to admit that warnings are missing,
 * and to show those the row brought until the record replaces them.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { Fault } from '#servers/kit/testWorld';
import { PatientBar } from '#ui/people/PatientBar';
import { PATIENT_RECORD } from '#ui/people/patientWarnings';
import { startWork } from '#ui/testing/startWork';
import { queryClient } from '#ui/theme/queryClient';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { patientLists } from '../services/patientLists';
import { usePatientAllergies } from '../services/usePatientAllergies';
import { useWholePatient } from './useWholePatient';

const ana = { _id: 'a0b7cfa1-0000-4000-8000-000000000001', firstName: 'Ana', lastName: 'Vagi' };

function Head({ row = ana }: { row?: typeof ana & { criticalFindings?: string[] } }) {
  const patient = useWholePatient(row);
  return <PatientBar patient={patient} {...usePatientAllergies(patient)} />;
}

const missing = page.getByText('Warnings not loaded');

async function openHead(fault: Fault) {
  const { world, facilityId } = await startWork('doctor', { sample: false });
  await world.put('ehr', 'patients', [{ ...ana, facilityId }]);
  // Reading the list first leaves the device with a row of this patient but not the full record,
  // which the case without a connection depends on.
  expect((await patientLists.getAll()).rows).toHaveLength(1);
  await world.fail({ server: 'ehr', ...fault });
  await render(
    <VeltoProvider>
      <Head />
    </VeltoProvider>,
  );
  await expect.element(missing).toBeVisible();
  await world.heal();
  return world;
}

/**
 * The fault is limited to the path of this one record.
 */
const FAILS: Fault = { mode: 'status', status: 500, path: `/patients/${ana._id}` };

test.for<[where: string, fault: Fault]>([
  ['its server fails', FAILS],
  ['there is no line, and the device knows no more than a list', { mode: 'down' }],
])('a head says that its warnings are missing where %s', async ([, fault]) => {
  await openHead(fault);
});

test('while somebody tries again a head says it as well', async () => {
  const world = await openHead(FAILS);
  await world.fail({ server: 'ehr', mode: 'slow' });
  // Not awaited, since the server is slow and the test has to look while the request is still
  // under way.
  void queryClient.refetchQueries({ queryKey: [PATIENT_RECORD] });
  // Without this wait the next check could pass on the state from before the new attempt.
  await expect.poll(() => queryClient.isFetching({ queryKey: [PATIENT_RECORD] })).toBe(1);
  await expect.element(missing).toBeVisible();
  await world.heal();
});

test('until the record has come, a head names the dangers that the list knew', async () => {
  const { world, facilityId } = await startWork('doctor', { sample: false });
  await world.put('ehr', 'patients', [{ ...ana, facilityId }]);
  await world.fail({ server: 'ehr', mode: 'slow', path: `/patients/${ana._id}` });
  await render(
    <VeltoProvider>
      <Head row={{ ...ana, criticalFindings: ['Haemoglobin 5.9 g/dL'] }} />
    </VeltoProvider>,
  );
  const finding = page.getByText('Haemoglobin 5.9 g/dL');
  await expect.element(finding).toBeVisible();
  await world.heal();
  await queryClient.refetchQueries({ queryKey: [PATIENT_RECORD] });
  // The server's record has no critical findings, so the one from the row has to disappear once
  // the record is there.
  await expect.element(finding).not.toBeInTheDocument();
});
