/*
 * Renders the request form in a browser against a slowed server, to check that the send button
 * waits for the parts that load late.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { MaintenanceRequestForm } from './MaintenanceRequestForm';

test('"Send request" comes with the kinds of problem, which would push it away', async () => {
  const { world } = await startWork('nurse');
  // Has to come before rendering, so that the first load of the form is already slow.
  await world.fail({ mode: 'slow', path: '/maintenance' });
  await render(
    <VeltoProvider>
      <MaintenanceRequestForm
        departments={[]}
        reload={{ reload: vi.fn() }}
        onClose={vi.fn()}
        onSent={vi.fn()}
      />
    </VeltoProvider>,
  );
  const send = page.getByText('Send request');
  // Proves that the form itself is up, so the hidden button below is not just a form that has yet
  // to render.
  await expect.element(page.getByLabelText('Where exactly')).toBeVisible();
  await expect.element(send).not.toBeVisible();
  await world.heal();
  await expect.element(send).toBeVisible();
  await expect.element(page.getByText('Plumbing')).toBeVisible();
});
