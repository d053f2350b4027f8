/*
 * Takes a repeat that is not yet due through the whole dispensing screen in a browser: refusal,
 * reason, stored record and history. Orders and stock are put into the test world before the hub
 * is rendered, so its first reading finds them already there.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { DispensingHub } from './DispensingHub';

test('a repeat that is not due yet is handed out once somebody says why', async () => {
  const { world, user } = await startWork('pharmacist');
  const orders = await world.records('ehr', 'orders');
  // Serves as a template, so the new order has the fields of a real one. Without an allergy
  // override, none is carried over into the copy.
  const model = orders.find(
    each => each.status === 'confirmed' && each.prescriptionId && !each.allergyOverrideReason,
  )!;
  const stock = await world.records('ehr', 'pharmacy-stock');
  const batch = stock.find(each => each.medicineName === 'Furosemide' && each.dosageForm === 'tablet')!;
  const { drugCode, strength, dosageForm } = batch;
  const others = orders.filter(each => each.patientId === model.patientId);
  // The model is among the cancelled orders too, which leaves the repeat as this patient's only
  // open one among those stored before. Its due date is far ahead, so it is early whenever the
  // test runs.
  await world.put('ehr', 'orders', [
    ...others.map(({ _id }) => ({ _id, status: 'cancelled' })),
    {
      ...model,
      _id: 'repeat',
      id: 'repeat',
      orderNumber: 'RX-1',
      prescriptionId: 'repeat',
      priority: 'urgent',
      medicationName: `Furosemide ${String(strength)}`,
      genericName: 'Furosemide',
      drugCode,
      strength,
      dosageForm,
      quantityPrescribed: 14,
      totalDispensed: 0,
      repeatDueAt: '2090-01-31T00:00:00.000Z',
      createdAt: '2020-01-01T00:00:00.000Z',
    },
  ]);
  // Forty cover the 14 prescribed and the batch has not expired, so neither can be the cause of
  // the refusal.
  await world.put('ehr', 'pharmacy-stock', [{ ...batch, quantity: 40, expiryDate: '2090-01-31' }]);
  await render(
    <VeltoProvider>
      <DispensingHub user={user} onNavigate={() => {}} onLogout={() => {}} />
    </VeltoProvider>,
  );
  await page.getByRole('button', { name: 'Dispense RX-1' }).click();
  const dialog = page.getByRole('dialog');
  await dialog.getByRole('button', { name: 'Dispense' }).click();
  await expect.element(dialog.getByText(/^This repeat is not due until/)).toBeVisible();
  await dialog.getByRole('textbox', { name: 'Reason' }).fill('Travels for two months');
  await dialog.getByRole('button', { name: 'Dispense anyway' }).click();
  // The record is written some time after the click, so it is polled for.
  await expect
    .poll(async () => (await world.records('ehr', 'dispensings')).find(each => each.orderId === 'repeat'))
    .toMatchObject({ overrideReason: 'Travels for two months' });
  await page.getByText('History', { exact: true }).click();
  await expect.element(page.getByText('Before it was due: Travels for two months')).toBeVisible();
});
