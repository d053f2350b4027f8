/*
 * Renders the admin page in a real browser against a started test world and withdraws a death
 * record while the server refuses to update patients. The withdrawal has two halves, the record
 * and the patient, and this run lets one succeed and the other fail. The page then has to tell
 * both: that the record was taken back and that the patient may still count as dead.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { DeceasedManagementPage } from './DeceasedManagementPage';

test('whoever takes a death back hears of it where only its record has gone', async () => {
  const { world, user } = await startWork('admin');
  const autopsies = await world.records('ehr', 'postmortems');
  // The facility comes from the first autopsy, and a death that has an autopsy itself is passed
  // over, as are released bodies and issued certificates.
  const death = (await world.records('ehr', 'deaths')).find(
    each =>
      each.facilityId === autopsies[0]!.facilityId &&
      each.deceasedId &&
      each.bodyStatus !== 'Released' &&
      each.certificateStatus !== 'issued' &&
      autopsies.every(({ deathRecordId }) => deathRecordId !== each._id),
  )!;
  // Set before the page renders, so the refusal is in place before the withdrawal is clicked.
  await world.fail({ server: 'ehr', mode: 'status', status: 500, method: 'PATCH', path: '/patients' });
  await render(
    <VeltoProvider>
      <DeceasedManagementPage
        user={user}
        initialOptions={{ deathId: death._id }}
        onNavigate={vi.fn()}
        onLogout={vi.fn()}
      />
    </VeltoProvider>,
  );
  await page.getByRole('button', { name: 'Recorded by mistake' }).click();
  await page.getByRole('button', { name: 'Withdraw the death record' }).click();
  await expect.element(page.getByText(/may still count as dead/)).toBeVisible();
  await expect.element(page.getByText(/the record was taken back/)).toBeVisible();
});
