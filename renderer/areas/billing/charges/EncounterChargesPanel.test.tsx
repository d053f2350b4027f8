import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { EncounterChargesPanel } from './EncounterChargesPanel';

test('whoever has gone home without a bill is found with what is open, also at their next visit', async () => {
  const { world } = await startWork('billing');
  const stays = await world.records('ehr', 'encounters');
  const stay = stays.find(each => each.type === 'IPD' && each.status === 'active' && each.bedId)!;
  const { fullName, mrn } = (await world.records('ehr', 'patients')).find(
    each => each._id === stay.patientId,
  )!;
  await world.put('ehr', 'encounters', [
    { _id: stay._id, status: 'discharged', endedAt: new Date().toISOString() },
    {
      _id: 'next',
      type: 'OPD',
      status: 'active',
      patientId: stay.patientId,
      facilityId: stay.facilityId,
      startedAt: new Date().toISOString(),
    },
  ]);
  await render(
    <VeltoProvider>
      <EncounterChargesPanel />
    </VeltoProvider>,
  );
  await expect.element(page.getByRole('row').nth(5)).toBeVisible();
  await page.getByPlaceholder(/^Search patient/).fill(String(mrn));
  await page.getByRole('option', { name: String(fullName) }).click();
  await expect.poll(() => page.getByRole('row').elements().length).toBe(2);
  await expect.element(page.getByRole('row', { name: new RegExp(`${mrn}.* left .*Open`) })).toBeVisible();
  await page.getByRole('button', { name: 'Open the active encounter' }).click();
  await expect.element(page.getByText('No charges', { exact: false })).toBeVisible();
});
