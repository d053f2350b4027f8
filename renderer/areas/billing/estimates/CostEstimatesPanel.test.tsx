import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { Fields } from '#core/kit/answers';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { estimatesService } from '../services/estimatesService';
import { CostEstimatesPanel } from './CostEstimatesPanel';

test('whoever bills an estimate is told when nobody knows what is charged already', async () => {
  const { world } = await startWork('admin');
  const [patient] = await world.records<Fields>('ehr', 'patients');
  await estimatesService.createEstimate({
    patientId: String(patient!._id),
    patientName: String(patient!.fullName),
    lineItems: [{ category: 'procedure', description: 'Hernia repair', quantity: 1, unitPrice: 450 }],
    discountPercentage: 0,
    taxPercentage: 0,
    notes: '',
  });
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: 'owed' });
  await render(
    <VeltoProvider>
      <CostEstimatesPanel />
    </VeltoProvider>,
  );
  await page
    .getByRole('button', { name: /Convert to Invoice/ })
    .first()
    .click();
  await expect
    .element(page.getByText(/What this patient is charged already could not be loaded/))
    .toBeVisible();
});
