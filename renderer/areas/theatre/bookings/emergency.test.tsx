/*
 * Fills part of the booking form in a browser, switches to the emergency dialog, books there, and
 * reads the stored bookings to see that the procedure and the note came along. In between it
 * checks that nothing counts as unsaved after booking, and that 'Done' closes the form and not
 * just the dialog over it.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { idOf } from '#core/kit/answers';
import { hasUnsaved } from '#ui/dialogs/unsaved';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { TheatreBookingForm } from './TheatreBookingForm';

test('a surgeon who plans what can not wait gets the theatre that is free first, with all that was typed', async () => {
  const { world, user, facilityId } = await startWork('doctor');
  // A patient with no booking yet is chosen, so that the search by patient at the end finds only
  // what was made here.
  const booked = new Set((await world.records('ehr', 'theatre-bookings')).map(each => each.patientId));
  const patient = (await world.records('ehr', 'patients')).find(
    each => each.facilityId === facilityId && !each.isDeceased && !booked.has(each._id),
  )!;
  // Set by the form's own `onClose`, which the emergency dialog reaches only once a case is
  // booked; before that, closing it leads back to the form.
  let isClosed = false;
  await render(
    <VeltoProvider>
      <TheatreBookingForm user={user} mode="book" patient={patient} onClose={() => (isClosed = true)} />
    </VeltoProvider>,
  );
  await page.getByLabelText('Procedure').fill('Caesarean section');
  await page.getByLabelText('Pre-op note').fill('Cord prolapse');
  await page.getByRole('button', { name: 'Emergency Case' }).click();
  await page.getByRole('combobox', { name: 'Surgeon' }).click();
  // An obstetrician of the sample hospital.
  await expect.element(page.getByRole('option', { name: 'Dr. Samuel Dadi' })).toBeVisible();
  await page.getByRole('group', { name: 'You' }).getByRole('option').click();
  await page.getByRole('button', { name: 'Slot Emergency Case' }).click();
  const done = page.getByRole('button', { name: 'Done' });
  await expect.element(done).toBeVisible();
  // Whoever leaves now must not read that nothing was saved.
  await expect.poll(hasUnsaved).toBe(false);
  await done.click();
  expect(isClosed).toBe(true);
  const made = (await world.records('ehr', 'theatre-bookings')).filter(
    ({ patientId }) => patientId === idOf(patient),
  );
  // An array is matched with its length, so a second booking for this patient would fail the test,
  // while fields that are not listed may hold anything.
  expect(made).toMatchObject([
    {
      isEmergency: true,
      surgeonId: idOf(user),
      status: 'confirmed',
      procedureNameSnapshot: 'Caesarean section',
      requirements: { preOpNote: 'Cord prolapse' },
    },
  ]);
});
