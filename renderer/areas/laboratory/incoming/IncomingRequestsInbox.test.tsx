import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { emitDataChanged } from '#core/events/dataChanged';
import { startLabWork } from '#ui/testing/startLabWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { IncomingRequestsInbox } from './IncomingRequestsInbox';

test('who is about to accept a request reads that its patient has died meanwhile', async () => {
  const { world, user } = await startLabWork('laboratory');
  await render(
    <VeltoProvider>
      <IncomingRequestsInbox user={user} onNavigate={() => {}} onLogout={() => {}} />
    </VeltoProvider>,
  );
  await page
    .getByRole('button', { name: /^Accept / })
    .first()
    .click();
  const submit = page.getByRole('dialog').getByRole('button', { name: 'Approve request' });
  await expect.element(submit).toBeEnabled();
  const waiting = (await world.records('lis', 'requests')).filter(each => each.status === 'pending');
  await world.put(
    'lis',
    'requests',
    waiting.map(({ _id }) => ({ _id, status: 'cancelled' })),
  );
  await world.put(
    'ehr',
    'patients',
    waiting.map(({ patientId }) => ({ _id: String(patientId), isDeceased: true })),
  );
  emitDataChanged('lab-requests');
  await expect.element(page.getByText(/ has died\. This request was cancelled\.$/)).toBeVisible();
  await expect.element(submit).toBeDisabled();
});
