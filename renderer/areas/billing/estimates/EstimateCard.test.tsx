/*
 * Takes an estimate from the service through to the rendered dialog. It is created for a patient
 * of the test world, found again by its notes, and set to `expired` in the store, so that a second
 * listing can be checked before the card is rendered.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { Fields } from '#core/kit/answers';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { estimatesService } from '../services/estimatesService';
import { EstimateCard } from './EstimateCard';

test('whoever presents an estimate can read out what it is made of', async () => {
  const { world } = await startWork('frontdesk');
  const [patient] = await world.records<Fields>('ehr', 'patients');
  const notes = 'Without the stay';
  await estimatesService.createEstimate({
    patientId: String(patient!._id),
    patientName: String(patient!.fullName),
    lineItems: [{ category: 'procedure', description: 'Hernia repair', quantity: 2, unitPrice: 450 }],
    discountPercentage: 10,
    taxPercentage: 0,
    notes,
  });
  const estimate = (await estimatesService.listEstimates()).find(each => each.notes === notes)!;
  await world.put('ehr', 'estimates', [{ _id: estimate.id, status: 'expired' }]);
  const [expired] = (await estimatesService.listEstimates()).filter(({ id }) => id === estimate.id);
  expect(expired).toMatchObject({ status: 'expired', patient: { isDeceased: false } });
  await render(
    <VeltoProvider>
      <EstimateCard estimate={estimate} onClose={vi.fn()} />
    </VeltoProvider>,
  );
  const card = page.getByRole('dialog');
  // Two repairs at 450 make a line of 900.00; 10% off takes away 90, and with a tax of 0 the total
  // is 810.00.
  for (const text of ['Hernia repair', /900\.00/, '10%', /810\.00/, notes])
    await expect.element(card.getByText(text)).toBeVisible();
});
