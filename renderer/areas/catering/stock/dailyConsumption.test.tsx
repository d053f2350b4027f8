/*
 * Renders the consumption page in a browser with the meal request slowed down, to check that the
 * print button stays hidden until the layout above it has settled.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { CateringStart, useKitchenStart } from '../shared/kitchen';
import { DailyConsumptionPage } from './DailyConsumptionPage';

/**
 * The page reads its kitchen settings from this provider.
 */
const Kitchen = () => (
  <CateringStart.Provider value={useKitchenStart()}>
    <DailyConsumptionPage onView={() => {}} />
  </CateringStart.Provider>
);

test('what was used is printed by a button that the meals above it no longer move', async () => {
  const { world } = await startWork('catering');
  await world.fail({ server: 'ehr', mode: 'slow', method: 'GET', path: 'today' });
  await render(
    <VeltoProvider>
      <Kitchen />
    </VeltoProvider>,
  );
  const print = page.getByText('Print daily consumption');
  await expect.element(print).toBeInTheDocument();
  // In the document but not visible: the button is rendered early and merely held back.
  await expect.element(print).not.toBeVisible();
  await world.heal();
  await expect.element(print).toBeVisible();
});
