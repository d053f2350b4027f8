import { beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { TestWorld } from '#servers/kit/testWorld';
import { useLoaded } from '#ui/data/useLoaded';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { diagnosticsExchangeService } from '../../services/diagnosticsExchangeService';
import { ReconciliationList } from './ReconciliationList';

let world: TestWorld;
beforeEach(async () => {
  ({ world } = await startWork('admin'));
});

const Entries = () => (
  <ReconciliationList
    entries={useLoaded({ load: signal => diagnosticsExchangeService.listReconciliation({}, signal) })}
  />
);

test('results go to nobody whose name has not been read', async () => {
  await render(
    <VeltoProvider>
      <Entries />
    </VeltoProvider>,
  );
  const [order] = await world.records('ehr', 'diagnostic-orders');
  const asked = async () =>
    (await world.requests('ehr')).filter(
      ({ method, path }) => method === 'PATCH' && path.endsWith('/resolve'),
    );
  await world.fail({ mode: 'slow', path: '/orders/tracking' });
  await page.getByRole('button', { name: 'Link to Order…' }).first().click();
  await page.getByRole('textbox', { name: 'Order number' }).fill(String(order!.placerOrderNumber));
  const link = page.getByRole('button', { name: 'Link & Apply' });
  await link.click();
  await expect.element(page.getByText('Wait until it says below whose order this is.')).toBeVisible();
  expect(await asked()).toEqual([]);
  await world.heal();
  await expect.element(page.getByText(/^This order is for/)).toBeVisible();
  await link.click();
  await expect.poll(asked).toHaveLength(1);
});
