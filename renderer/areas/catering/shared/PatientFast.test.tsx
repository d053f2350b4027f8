import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { today } from '#core/kit/dates';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { PatientFast } from './PatientFast';

test('whoever records a fast without a connection reads that the kitchen has to be phoned', async () => {
  const { world } = await startWork('nurse');
  const [{ _id } = { _id: '' }] = await world.records('ehr', 'patients');
  const at = new Date(Date.now() + 3_600_000).toISOString();
  await render(
    <VeltoProvider>
      <PatientFast patientId={_id} patientName="Anna Vagi" operation={{ id: 'o', at }} />
    </VeltoProvider>,
  );
  const record = page.getByRole('button', { name: 'Record the fast' });
  await record.click();
  await page.getByLabelText('Fasting from').fill(`${today().split('-').reverse().join('')}0000`);
  await world.fail({ server: 'ehr', mode: 'down' });
  await record.last().click();
  await expect
    .element(
      page.getByText('Fast recorded on this device only. It is sent once there is a connection. Phone'),
    )
    .toBeVisible();
  // Also once the message has gone.
  await expect.element(page.getByText(/^Fasting .*Phone the kitchen: it does not know yet\.$/)).toBeVisible();
});
