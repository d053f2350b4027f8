/*
 * Runs ibuprofen through a whole stock cycle: a batch is recalled, a prescription is filled from
 * the other one, the shortage is ordered and the delivery is booked in. The setup leaves two
 * batches with stock, a large past use and one confirmed prescription. Each stage relies on the
 * one before: the recall must stand before dispensing, and dispensing brings the stock under its
 * reorder level. The quantities per batch are compared after dispensing and again after receipt.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { PURCHASE_ORDER_STATUSES as STATUS } from '#areas/pharmacy/services/pharmacyCodes';
import type { Fields } from '#core/kit/answers';
import { sampleCode } from '#servers/sample/pharmacyStock';
import { begin, button } from './kit';

const choose = (page: Page, group: string, name: string) =>
  page
    .getByRole('radiogroup', { name: group, exact: true })
    .locator('label')
    .filter({ hasText: name })
    .click();

test('a recalled batch stays on the shelf; what then runs low is ordered and received', {
  timeout: 240_000,
}, async () => {
  const { page, world, problems } = await begin({ page: 'pharmacy', as: 'pharmacist' });
  const records = (table: string) => world.records<Fields>('ehr', table);
  const drugCode = sampleCode('Ibuprofen', '400 mg');
  // Maps batch number to quantity and leaves out empty batches, so the comparisons below can be
  // exact without naming the sample batches that were set to zero.
  const quantities = async () => {
    const own = (await records('pharmacy-stock')).filter(each => each.drugCode === drugCode && each.quantity);
    return Object.fromEntries(own.map(each => [each.batchNumber, each.quantity]));
  };

  const batches = (await records('pharmacy-stock')).filter(each => each.drugCode === drugCode);
  const shelf: Fields = { ...batches[0], reorderLevel: 20, purchasePrice: 0.1 };
  // One text serves as id and as batch number, so a batch can be recognised on screen and in the
  // tables alike.
  const batch = (id: string, quantity: number, expiryDate: string) => ({
    ...shelf,
    _id: id,
    id,
    batchNumber: id,
    quantity,
    expiryDate: `${expiryDate}T00:00:00.000Z`,
  });
  await world.put('ehr', 'pharmacy-stock', [
    ...batches.map(each => ({ ...each, quantity: 0 })),
    // It would be handed out first.
    batch('BAD-1', 30, '2089-01-31'),
    batch('GOOD-1', 25, '2090-01-31'),
  ]);
  // Stock going out is booked as a negative quantity. The movement is dated now, so it counts as
  // recent use of the drug.
  const used = { drugCode, type: 'dispensed', quantity: -900, facilityId: shelf.facilityId };
  await world.put('ehr', 'stock-movements', [{ _id: 'used', ...used, createdAt: new Date().toISOString() }]);
  const orders = await records('orders');
  // Already confirmed, so the bench can take the copy without a verification step. The model
  // itself is cancelled below with the other orders of the patient, and "rx" is the one that
  // remains. What the copy might bring along, such as an amount already dispensed, is reset.
  const model = orders.find(each => each.prescriptionId && each.status === 'confirmed');
  await world.put('ehr', 'orders', [
    // What else the patient takes may speak against it.
    ...orders
      .filter(each => each.patientId === model?.patientId)
      .map(({ _id }) => ({ _id, status: 'cancelled' })),
    {
      ...model,
      _id: 'rx',
      id: 'rx',
      orderNumber: 'RX-1',
      prescriptionId: 'journey',
      drugCode,
      medicationName: 'Ibuprofen 400 mg',
      genericName: 'Ibuprofen',
      strength: '400 mg',
      dosageForm: 'tablet',
      quantityPrescribed: 20,
      totalDispensed: 0,
      priority: 'urgent',
      allergyOverrideReason: undefined,
    },
  ]);

  await button(page, 'Stock').click();
  await choose(page, 'Stock', 'Recalls');
  await button(page, 'Raise recall').click();
  const recall = page.getByRole('dialog', { name: 'Raise recall' });
  // The batch number is typed into the field for the drug, and the option offered is the drug that
  // the batch belongs to.
  await recall.getByLabel('Drug').fill('BAD-1');
  await page.getByRole('option', { name: /Ibuprofen 400 mg/ }).click();
  await recall.getByLabel('Reason').fill('Tablets break');
  await button(recall, 'Raise recall').click();
  // One batch: GOOD-1 is the same drug but must not be caught by the recall.
  await page.getByText('Recall raised. 1 batch quarantined').waitFor();

  await button(page, 'Dispensing').click();
  await page.locator('label').filter({ hasText: 'Bench' }).click();
  await button(page, /RX-1\b/).click();
  const bench = page.getByRole('form', { name: /^Prescription of/ });
  await bench.getByText('GOOD-1').waitFor();
  await button(bench, 'Dispense').click();
  await page.getByRole('status').filter({ hasText: 'Mark Collected' }).waitFor();
  // 25 less the 20 prescribed leaves 5. BAD-1 expires a year earlier and still keeps its 30, so
  // the recall outweighs the order of expiry.
  expect(await quantities()).toEqual({ 'BAD-1': 30, 'GOOD-1': 5 });

  await button(page, 'Stock').click();
  await choose(page, 'Stock', 'Replenishment');
  const ibuprofen = page.getByRole('row').filter({ hasText: drugCode });
  // The 5 usable tablets lie below the reorder level of 20, which puts the drug on this list. The
  // 30 recalled ones must not hide that.
  await ibuprofen.getByLabel('Order quantity of Ibuprofen 400 mg').fill('200');
  await ibuprofen.getByRole('checkbox').click();
  await button(page, 'Create 1 purchase order').click();
  await page.getByText('Created 1 purchase order').waitFor();
  // Once ordered, the drug has to leave the list, or it could be ordered twice.
  await ibuprofen.waitFor({ state: 'detached' });

  // Finds the order by the drug on its lines, as its number is given out by the app. Called once
  // for that number and again after receipt for the new status.
  const order = async () =>
    (await records('purchase-orders')).find(each =>
      (each.lines as Fields[]).some(line => line.drugCode === drugCode),
    );
  const { orderNumber } = (await order())!;
  await choose(page, 'Stock', 'Purchase orders');
  await button(page, `Receive goods ${String(orderNumber)}`).click();
  const receipt = page.getByRole('dialog');
  // Tried without batch and expiry first: the receipt has to be refused, name the drug and stay
  // open for the missing details.
  await button(receipt, 'Record receipt').click();
  await receipt.getByText(/missing on Ibuprofen 400 mg/).waitFor();
  await receipt.getByLabel('Batch number').fill('NEW-1');
  // Typed as day, month, year without separators: 31 January 2091.
  await receipt.getByRole('textbox', { name: 'Expiry date' }).fill('31012091');
  await button(receipt, 'Record receipt').click();
  await page.getByText('Goods received. Stock and batches updated.').waitFor();

  // The delivery becomes a batch of its own with 200 and is not added to the 5 left in GOOD-1.
  expect(await quantities()).toEqual({ 'BAD-1': 30, 'GOOD-1': 5, 'NEW-1': 200 });
  expect(await order()).toMatchObject({ status: STATUS.RECEIVED, lines: [{ quantityReceived: 200 }] });
  await choose(page, 'Stock', 'Inventory');
  await page.getByRole('searchbox').fill(drugCode);
  // The recalled batch still has stock, yet its state must read Recalled and not In stock.
  await page.getByRole('row').filter({ hasText: 'NEW-1' }).getByText('In stock').waitFor();
  await page.getByRole('row').filter({ hasText: 'BAD-1' }).getByText('Recalled').waitFor();
  expect(problems).toEqual([]);
});
