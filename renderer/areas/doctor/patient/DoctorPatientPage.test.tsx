/*
 * Opens a patient from a consultation notice, closes the consultation and comes back twice, once
 * with the same row and once with a copy. The page remembers closing by the object itself, which
 * is what the test relies on.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { DoctorPatientPage } from './DoctorPatientPage';

test('a consultation that was closed stays closed for whoever comes back to the patient', async () => {
  const { world, facilityId, user } = await startWork('doctor');
  const stays = await world.records('ehr', 'encounters');
  const { patientId } = stays.find(each => each.type === 'IPD' && each.status === 'active')!;
  await world.put('ehr', 'consultation-requests', [
    { _id: 'asked', patientId, facilityId, departmentName: 'Cardiology', status: 'accepted' },
  ]);
  const open = (patient: object) =>
    render(
      <VeltoProvider>
        <DoctorPatientPage
          patient={patient as { _id: string }}
          backPage="dashboard"
          user={user}
          onNavigate={() => {}}
          onLogout={() => {}}
        />
      </VeltoProvider>,
    );
  // This same object is used for the first two openings; an equal copy would count as a new
  // notice.
  const ofNotice = { _id: patientId, consultationId: 'asked' };
  const consultation = page.getByRole('dialog', { name: 'Cardiology Consultation' });
  const first = await open(ofNotice);
  await consultation.getByRole('button', { name: 'Close' }).last().click();
  await expect.element(consultation).not.toBeInTheDocument();
  await first.unmount();

  const second = await open(ofNotice);
  // Waits until the chart is there. Otherwise the missing dialog would prove nothing, since the
  // page might still be loading.
  await expect.element(page.getByText('Order', { exact: true })).toBeVisible();
  expect(page.getByRole('dialog').elements()).toEqual([]);
  await second.unmount();
  // The notice itself leads there again.
  await open({ ...ofNotice });
  // The spread makes a new object with the same ids, so the consultation opens again.
  await expect.element(consultation).toBeVisible();
});
