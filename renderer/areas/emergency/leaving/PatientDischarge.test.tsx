import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { emitDataChanged } from '#core/events/dataChanged';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { emergencyService } from '../services/emergencyService';
import { PatientDischarge } from './PatientDischarge';

test('nobody goes home from the emergency department on readings that are bad only together without a question', async () => {
  const { world } = await startWork('headnurse');
  const person = { _id: 'mary', id: 'mary', fullName: 'Mary Low', dateOfBirth: '1980-05-12' };
  const [patient] = await world.records('ehr', 'patients');
  await world.put('ehr', 'patients', [{ ...patient, ...person, isDeceased: false }]);
  const visit = await emergencyService.create({ patientId: 'mary', chiefComplaint: 'Fever' });
  const emergencyVisitId = visit._id;
  const vitals = { heartRate: 118, respiratoryRate: 18, oxygenSaturation: 92, temperature: 37 };
  const pressure = { bloodPressureSystolic: 106, bloodPressureDiastolic: 60 };
  const triage = { vitals: { ...vitals, ...pressure }, recordedAt: new Date().toISOString() };
  await emergencyService.recordTriage(emergencyVisitId, triage);
  const onDischarged = vi.fn();
  await render(
    <VeltoProvider>
      <PatientDischarge
        patient={{ type: 'ED', emergencyVisitId, patientUUID: 'mary', name: 'Mary Low' }}
        onDischarged={onDischarged}
        onClose={() => {}}
      />
    </VeltoProvider>,
  );
  await page.getByRole('combobox', { name: 'Outcome' }).click();
  await page.getByRole('option', { name: 'Discharged, home or elsewhere' }).click();
  await page.getByRole('button', { name: 'Discharge', exact: true }).click();
  await expect
    .element(page.getByText(/NEWS2 at least 5: SpO₂ 92\s%.* Heart rate 118\sbpm.* Blood pressure 106\/60/))
    .toBeVisible();
  await page.getByRole('button', { name: 'Look at it first' }).click();
  expect(onDischarged).not.toHaveBeenCalled();

  // What triage measured is not how she is by now.
  const reading = { patientId: 'mary', kind: 'oxygen-saturation', value: 97, unit: '%' };
  await world.put('ehr', 'patient-vitals', [{ ...reading, recordedAt: new Date().toISOString() }]);
  emitDataChanged(['emergency'], 'update');
  const last = page.getByRole('article', { name: 'Measured last' });
  await expect.element(last).toHaveTextContent('SpO2 97%');
  await expect.element(last).not.toHaveTextContent('BP');
});
