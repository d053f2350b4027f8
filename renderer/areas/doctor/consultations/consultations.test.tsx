/*
 * Runs the consultation screens in a real browser page against a test world whose records can be
 * read, replaced and made to fail. The tests press the visible controls, then compare what the
 * page says with what the world or the device has stored. They cover a request from asking to its
 * end, a draft that outlives an expired session, and a confidential request that must leave no
 * text behind.
 */
import { useState } from 'react';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { raise } from '#core/events/windowEvents';
import { idOf } from '#core/kit/answers';
import { db } from '#core/offline/database';
import { getCurrentUser } from '#core/session/sessionStore';
import { seriousFindings } from '#ui/testing/accessibility';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { ConsultationDetail } from './ConsultationDetail';
import { DepartmentConsultationRequestModal } from './DepartmentConsultationRequestModal';
import { PatientConsultationList } from './PatientConsultationList';

/**
 * A string name matches any part of a button's name, whatever its case, which is why some lookups
 * below are narrowed to a list or dialog.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name });

test('a department is asked, is asked no more, and its last signed form ends a request', async () => {
  const { world } = await startWork('doctor');
  const [first, second] = await world.records('ehr', 'patients');
  const patient = { _id: String(first?._id), name: String(first?.fullName) };
  // Reads the world anew at each call, so it can be used before and after a step.
  const ofPatient = async () =>
    (await world.records('ehr', 'consultation-requests')).filter(row => row.patientId === patient._id);
  // Requests that already exist go to the second patient, so that the comparison below finds
  // exactly the one made here.
  for (const { _id } of await ofPatient())
    await world.put('ehr', 'consultation-requests', [{ _id, patientId: second?._id }]);

  function Chart() {
    const [isAsking, setAsking] = useState(true);
    return (
      <VeltoProvider>
        <PatientConsultationList patientId={patient._id} onViewDetail={() => {}} />
        {isAsking && (
          <DepartmentConsultationRequestModal
            patient={patient}
            onClose={() => setAsking(false)}
            onSuccess={() => setAsking(false)}
          />
        )}
      </VeltoProvider>
    );
  }
  const chart = await render(<Chart />);
  await button('Surgery').click();
  await button('Next').click();
  await page.getByLabelText(/Provisional Diagnosis/).fill('Acute abdomen');
  await page.getByLabelText('Further treatment suggested').click();
  await page.getByLabelText('Opinion and provisional diagnosis').click();
  // A diagnosis and two objects of consultation are not enough while the clinical notes are empty.
  await expect.element(button('Submit Request')).toBeDisabled();
  await page.getByLabelText(/Clinical Notes/).fill('Guarding since this morning');
  expect(await seriousFindings()).toEqual([]);

  // Fails just once: the first press shows an alert, and the second sends the same form without
  // anything being typed again.
  await world.fail({ server: 'ehr', mode: 'status', status: 422, path: '/consultation-requests', times: 1 });
  await button('Submit Request').click();
  await expect.element(page.getByRole('alert').first()).toBeVisible();
  await button('Submit Request').click();
  // The locator is resolved at each use, so it also finds the list that is mounted again further
  // down.
  const list = page.getByRole('list', { name: 'Consultation requests' });
  await expect.element(list.getByText('Surgery Consultation')).toBeVisible();
  // The array must match in length, so the refused attempt may not have left a second record. The
  // objects stand in the order they were ticked, and the urgency was never touched.
  expect(await ofPatient()).toMatchObject([
    { status: 'pending', objectOfConsultation: ['treatment_suggestion', 'opinion'], urgency: 'routine' },
  ]);

  // "Cancel Request" in the row and "Cancel request" in the dialog differ only in case, so each is
  // looked up within its own container.
  await list.getByRole('button', { name: 'Cancel Request' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Cancel request' }).click();
  // Looked up within the list, because the success message also contains the word "cancelled".
  await expect.element(list.getByText('Cancelled')).toBeVisible();
  // A state that this application does not know reads as pending; nobody may cancel what it stands for.
  await world.put('ehr', 'consultation-requests', [
    { _id: 'c0', patientId: patient._id, departmentName: 'Cardiology', status: 'in_consultation' },
  ]);
  await chart.unmount();
  const again = await render(<PatientConsultationList patientId={patient._id} onViewDetail={() => {}} />, {
    wrapper: VeltoProvider,
  });
  // Waits for the row first; on a list still loading, the check for missing buttons would pass
  // without proving anything.
  await expect.element(list.getByText('Cardiology Consultation')).toBeVisible();
  // Holds for both rows: the Surgery request is already cancelled, and "in_consultation" is not
  // among the cancellable states.
  expect(list.getByRole('button', { name: 'Cancel Request' }).elements()).toEqual([]);
  await again.unmount();

  // Only the department that was asked says that it is done.
  const staff = await world.records('ehr', 'staff');
  // The request must be addressed to the signed-in doctor's own department, which is found through
  // the staff record.
  const departmentId = String(staff.find(person => person.userId === idOf(getCurrentUser()))?.departmentId);
  const request = {
    _id: 'c1',
    patientId: patient._id,
    departmentName: 'Surgery',
    departmentId,
    status: 'accepted',
  };
  await world.put('ehr', 'consultation-requests', [request]);
  await world.put('ehr', 'consultation-forms', [
    { _id: 'l1', consultationId: 'c1', formCode: 'PRE_OP', status: 'signed' },
  ]);
  const signed = await render(
    <VeltoProvider>
      <ConsultationDetail consultation={request} onClose={() => {}} />
    </VeltoProvider>,
  );
  // Nothing is pressed here: the request is accepted and its single form is signed, so opening the
  // detail is enough to end it.
  await expect.element(page.getByText('Consultation completed — all forms signed off')).toBeVisible();
  expect((await ofPatient()).find(({ _id }) => _id === 'c1')?.status).toBe('completed');
  // Taken away before the next detail is mounted, so that its texts and buttons cannot be mistaken
  // for the new ones.
  await signed.unmount();

  // Without any form nothing would ever end it.
  const bare = { ...request, _id: 'c2' };
  await world.put('ehr', 'consultation-requests', [bare]);
  await render(<ConsultationDetail consultation={bare} onClose={() => {}} />, { wrapper: VeltoProvider });
  await button('Complete consultation').click();
  // "Complete" also matches "Complete consultation", so the last match is taken, which is the
  // confirming button.
  await button('Complete').last().click();
  // Exact, since the message for signed forms begins with the same words.
  await expect.element(page.getByText('Consultation completed', { exact: true })).toBeVisible();
  expect((await ofPatient()).find(({ _id }) => _id === 'c2')?.status).toBe('completed');
});

test('a request that was cut short by the end of the session is gone on with, until it was sent', async () => {
  const { world } = await startWork('doctor');
  const [found] = await world.records('ehr', 'patients');
  const patient = { _id: String(found?._id), name: String(found?.fullName) };
  const asking = (
    <VeltoProvider>
      <DepartmentConsultationRequestModal patient={patient} onClose={() => {}} onSuccess={() => {}} />
    </VeltoProvider>
  );
  const notes = page.getByLabelText(/Clinical Notes/);
  // Only chooses the department and moves on to the form; it types nothing, so whatever the notes
  // hold afterwards was restored.
  const write = async () => {
    await button('Surgery').click();
    await button('Next').click();
  };
  const before = await render(asking);
  await write();
  await page.getByLabelText(/Provisional Diagnosis/).fill('Acute abdomen');
  await page.getByLabelText('Opinion and provisional diagnosis').click();
  await notes.fill('Guarding since this morning');
  // Raised while the form is still mounted and unsent, as that is the moment the draft has to be
  // kept.
  raise('velto:session-expired', { message: 'Session expired' });
  await before.unmount();

  const after = await render(asking);
  await write();
  await expect.element(notes).toHaveValue('Guarding since this morning');
  await button('Submit Request').click();
  await expect.element(page.getByText('Consultation request submitted')).toBeVisible();
  await after.unmount();
  // The third mount follows a successful submission, so the draft must be gone.
  await render(asking);
  await write();
  await expect.element(notes).toHaveValue('');
});

test('what a confidential clinic is asked leaves nothing on the device, sent or not', async () => {
  const { world } = await startWork('doctor');
  const [found] = await world.records('ehr', 'patients');
  const patient = { _id: String(found?._id), name: String(found?.fullName) };
  await render(
    <VeltoProvider>
      <DepartmentConsultationRequestModal patient={patient} onClose={() => {}} onSuccess={() => {}} />
    </VeltoProvider>,
  );
  await button(/Sexual Health Clinic/).click();
  await button('Next').click();
  await page.getByLabelText(/Provisional Diagnosis/).fill('Syphilis');
  await page.getByLabelText('Further treatment suggested').click();
  await page.getByLabelText(/Clinical Notes/).fill('Ulcer since Friday');
  // Without a count the server stays down, so the request cannot get through later in the test.
  await world.fail({ server: 'ehr', mode: 'down' });
  await button('Submit Request').click();
  // The alert shows that the attempt has ended; only then does it mean something that the queue
  // lacks the text.
  await expect.element(page.getByRole('alert').first()).toBeVisible();
  expect(JSON.stringify(await db.syncQueue.toArray())).not.toContain('Ulcer since Friday');
  // The same event that keeps an ordinary draft in the test above must not keep this one.
  raise('velto:session-expired', { message: 'Session expired' });
  expect(JSON.stringify(localStorage)).not.toContain('Ulcer since Friday');
});
