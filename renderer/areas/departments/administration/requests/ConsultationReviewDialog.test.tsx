/*
 * Opens the review dialog against a prepared set of records, types an assessment note, lets the
 * session expire and then searches the whole local storage for that note. It runs once for an
 * ordinary department, where the note has to be there, and once for a confidential clinic, where
 * it must not be.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { raise } from '#core/events/windowEvents';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { ConsultationReviewDialog } from './ConsultationReviewDialog';

test.each([
  ['is kept when the session ends', 'Surgery', true],
  ['leaves nothing on the device where the clinic is confidential', 'Sexual Health Clinic', false],
])('what a department was answering to a request %s', async (_, name, isKept) => {
  const { world } = await startWork('doctor');
  const department = (await world.records('ehr', 'departments')).find(each => each.name === name);
  const [patient] = await world.records('ehr', 'patients');
  const request = { _id: 'c1', status: 'pending', departmentId: department?._id, patientId: patient?._id };
  await world.put('ehr', 'consultation-requests', [
    { ...request, requestingDoctorId: 'd1', provisionalDiagnosis: 'Ulcer', clinicalNotes: 'Since Friday' },
  ]);
  await render(<ConsultationReviewDialog consultation={request} onClose={() => {}} />, {
    wrapper: VeltoProvider,
  });
  // The clinical notes are in the stored record but not in the request handed to the dialog, so
  // seeing them proves that the full request has loaded before anything is typed.
  await expect.element(page.getByText('Since Friday')).toBeVisible();
  await page.getByLabelText(/notes/i).fill('Swab taken twice');
  raise('velto:session-expired', { message: 'Session expired' });
  expect(JSON.stringify(localStorage).includes('Swab taken twice')).toBe(isKept);
});
