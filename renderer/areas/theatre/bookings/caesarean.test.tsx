/*
 * Completes a running caesarean from a doctor's list in a browser and expects the offer to
 * register a birth. The stored operations are rewritten before the page is rendered, so that the
 * outcome doesn't depend on the day.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { idOf } from '#core/kit/answers';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { DoctorTheatreBookingsPage } from './DoctorTheatreBookingsPage';

test('whoever ends a caesarean in the list is asked for the baby, as in its record', async () => {
  const { world, user } = await startWork('doctor');
  // Stored before rendering, so that it is there when the page first reads it.
  localStorage.setItem('velto_birth_management', 'true');
  // One runs at any hour, but whose it is changes with the day.
  const running = (await world.records('ehr', 'theatre-bookings')).filter(
    ({ status }) => status === 'in_progress',
  );
  const procedureNameSnapshot = 'Caesarean section';
  // `at` is 0 for the first one, which goes to this doctor; three running operations get the
  // doctor, 'other' and 'other'. A click needs a locator that matches a single button, so no
  // second one may be the doctor's.
  await world.put(
    'ehr',
    'theatre-bookings',
    running.map(({ _id }, at) => ({ _id, procedureNameSnapshot, surgeonId: at ? 'other' : idOf(user) })),
  );
  await render(
    <VeltoProvider>
      <DoctorTheatreBookingsPage user={user} onNavigate={() => {}} onLogout={() => {}} />
    </VeltoProvider>,
  );
  await page.getByRole('button', { name: /^Mark Completed/ }).click();
  await page.getByRole('button', { name: 'Successful' }).click();
  await page.getByLabelText('Return to the same bed').click();
  await page.getByRole('button', { name: 'Complete surgery' }).click();
  await expect.element(page.getByText('Register a birth to this mother')).toBeVisible();
});
