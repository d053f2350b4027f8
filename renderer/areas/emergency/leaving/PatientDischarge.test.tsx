/*
 * Takes the emergency discharge form through a browser for a patient whose readings are alarming
 * only when added up. It stores a patient, a visit and a triage record first, because the form
 * finds the readings through the visit. Then it asks for a discharge, expects a question that
 * names the readings, and declines. Last it writes newer vitals, announces the change, and expects
 * the open form to show them with their own times.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { readingWhen } from '#core/clinical/vitalLimits';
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
  // By the NEWS2 scale a heart rate of 118 gives 2, a saturation of 92 gives 2 and a systolic
  // pressure of 106 gives 1, while the rate of 18 and the temperature of 37 give 0. The sum is
  // exactly the 5 that the question names.
  const vitals = { heartRate: 118, respiratoryRate: 18, oxygenSaturation: 92, temperature: 37 };
  const pressure = { bloodPressureSystolic: 106, bloodPressureDiastolic: 60 };
  const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString();
  const triage = { vitals: { ...vitals, ...pressure }, recordedAt: minutesAgo(40) };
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

  // What triage measured is not how she is by now, and each reading is as old as it is.
  const reading = { patientId: 'mary', encounterId: emergencyVisitId };
  // Both moments lie after the triage of 40 minutes ago, and they differ, so one time shared by
  // the whole summary would fail the check below.
  const [pulseAt, lastAt] = [minutesAgo(20), minutesAgo(0)];
  await world.put('ehr', 'patient-vitals', [
    { ...reading, kind: 'heart-rate', value: 88, unit: 'bpm', recordedAt: pulseAt },
    { ...reading, kind: 'oxygen-saturation', value: 97, unit: '%', recordedAt: lastAt },
    { ...reading, kind: 'temperature', value: 37, unit: 'C', recordedAt: lastAt },
  ]);
  // The records went straight into the store, so the open form learns of them through this event.
  emitDataChanged(['emergency'], 'update');
  const last = page.getByRole('article', { name: 'Measured last' });
  const [before, now] = [readingWhen(pulseAt), readingWhen(lastAt)];
  await expect.element(last).toHaveTextContent(new RegExp(`Temp 37.* ${now}SpO₂ 97 ${now}HR 88 ${before}`));
  // Pressure was measured at triage only, so it must not be passed off as a later reading.
  await expect.element(last).not.toHaveTextContent('BP');
});
