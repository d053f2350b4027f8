import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { Fields } from '#core/kit/answers';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { depositsService } from '../services/depositsService';
import { ApplyDepositModal } from './ApplyDepositModal';

test("the patient's open invoices are found, also where the server first sends everybody's", async () => {
  const { world } = await startWork('frontdesk');
  const invoices = await world.records<Fields>('ehr', 'invoices');
  const open = invoices.find(each => each.status === 'pending' && !each.deletedAt)!;
  const patientId = String(open.patientId);
  const deposit = await depositsService.collectDeposit({ patientId, amount: 5, paymentMethod: 'cash' });
  const others = invoices.filter(each => each.patientId !== patientId).slice(0, 50);
  await world.fail({
    server: 'ehr',
    path: '/invoices/filters',
    mode: 'status',
    status: 200,
    times: 1,
    body: { data: others, total: 50_000 },
  });
  await render(
    <VeltoProvider>
      <ApplyDepositModal deposit={deposit} onClose={vi.fn()} onSuccess={vi.fn()} />
    </VeltoProvider>,
  );
  await page.getByRole('combobox', { name: 'Invoice' }).click();
  await expect.element(page.getByRole('option', { name: String(open.invoiceNumber) })).toBeVisible();
});
