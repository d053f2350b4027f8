/*
 * Makes the utilization report fail in a real browser, then lets the server recover and checks
 * that one click on "Try again" brings the figures.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { TheatreUtilizationReport } from './TheatreUtilizationReport';

test('whoever tries again at once is told what the server says now', async () => {
  const { world } = await startWork('admin');
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/utilization' });
  await render(
    <VeltoProvider>
      <TheatreUtilizationReport />
    </VeltoProvider>,
  );
  const again = page.getByRole('button', { name: 'Try again' });
  // The first load must have failed visibly before the server is healed, or there would be nothing
  // to try again.
  await expect.element(again.first()).toBeVisible();
  await world.heal();
  await again.first().click();
  await expect.element(page.getByText('Cases done')).toBeVisible();
});
