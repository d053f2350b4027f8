/*
 * Follows one prescription through the pharmacy: approved, half dispensed at the bench, the
 * patient notified, the medicine collected, the rest listed as owing. The sample stock is first
 * rearranged so that two batches of metformin have units left, one of them recalled, and a
 * prescription for 60 tablets is added. The test then works the screens and compares the stored
 * rows after the approval and after the collection.
 */
import { expect, test } from 'vitest';
import type { Fields } from '#core/kit/answers';
import { sampleCode } from '#servers/sample/pharmacyStock';
import { begin, button } from './kit';

test('a prescription is verified, half of it dispensed without the recalled batch, and collected', {
  timeout: 240_000,
}, async () => {
  const { page, world, problems } = await begin({ page: 'pharmacy', as: 'pharmacist' });
  const records = (table: string) => world.records<Fields>('ehr', table);
  // Reads the table afresh at each call, so it shows a row as it stands after the latest step.
  const held = async (table: string, id: unknown) => (await records(table)).find(each => each._id === id);

  const metformin = sampleCode('Metformin', '500 mg');
  const recall = (await records('stock-recalls')).find(each => each.drugCode === metformin)!;
  const batches = (await records('pharmacy-stock')).filter(each => each.drugCode === metformin);
  // The recall lists batch numbers, not ids, so the batch is looked up by its number. The sample
  // data must hold such a recall and batch, or the setup breaks here.
  const recalled = batches.find(each =>
    (recall.batchNumbers as string[]).includes(String(each.batchNumber)),
  )!;
  // A copy of the recalled batch, so drug and place agree and what differs is identity, expiry and
  // amount. It expires in 2090, the others in 2089; sorting by expiry alone would therefore choose
  // the recalled one. The remaining batches are set to zero and cannot help out.
  const good = {
    ...recalled,
    _id: 'good',
    id: 'good',
    batchNumber: 'GOOD',
    expiryDate: '2090-01-31',
    quantity: 500,
  };
  // The recalled batch would be the next one: it expires first.
  await world.put('ehr', 'pharmacy-stock', [
    ...batches.map(each => ({ ...each, quantity: each === recalled ? 60 : 0, expiryDate: '2089-01-31' })),
    good,
  ]);
  const [model] = (await records('orders')).filter(
    each => each.prescriptionId && each.status === 'pending' && !each.referralStatus,
  );
  const patient = (await held('patients', model!.patientId))!;
  // Built on a pending sample prescription to keep its links to patient and facility. The creation
  // time lies ten minutes back (600,000 ms).
  const order = {
    ...model,
    _id: 'rx',
    id: 'rx',
    orderNumber: 'RX-1',
    prescriptionId: 'journey',
    priority: 'urgent',
    medicationName: 'Metformin 500 mg',
    genericName: 'Metformin',
    strength: '500 mg',
    dosageForm: 'tablet',
    drugCode: metformin,
    quantityPrescribed: 60,
    createdAt: new Date(Date.now() - 600_000).toISOString(),
  };
  await world.put('ehr', 'orders', [order]);

  await button(page, 'Prescriptions').click();
  // The home screen lists it too, and goes a moment later.
  await page.getByRole('heading', { name: 'Prescriptions', exact: true }).waitFor();
  await button(page, 'Review RX-1').click();
  await button(page.getByRole('dialog'), 'Approve').click();
  await page.getByText(`Approved for ${patient.fullName}`).waitFor();
  // Read from the server, since the message on screen does not prove that the approval was stored.
  expect(await held('orders', 'rx')).toMatchObject({ status: 'confirmed', verifiedByName: 'Joseph Mek' });

  await button(page, 'Dispensing').click();
  await page.locator('label').filter({ hasText: 'Bench' }).click();
  await button(page, /RX-1\b/).click();
  const bench = page.getByRole('form', { name: `Prescription of ${patient.fullName}` });
  await bench.getByText('GOOD').waitFor();
  await bench.getByLabel('Quantity of Metformin 500 mg').fill('30');
  // 60 prescribed less the 30 typed leaves 30. A no-break space joins number and unit.
  await bench.getByText('30\u00A0tablets owing').first().waitFor();
  await button(bench, 'Dispense').click();
  await button(page.getByRole('dialog'), 'Dispense, 30 owing').click();

  const notice = page.getByRole('status').filter({ hasText: 'Mark Collected' });
  // Notify comes first, while the notice still offers both; the count of one notification is
  // checked below.
  await button(notice, 'Notify').click();
  await page.getByText('Patient notified that the medication is ready.').waitFor();
  await button(notice, 'Mark Collected').click();
  await page.getByText('Collected: RX-1').waitFor();

  const [handedOut] = (await records('dispensings')).filter(each => each.orderId === 'rx');
  expect(handedOut).toMatchObject({ quantityDispensed: 30, status: 'collected', notificationCount: 1 });
  expect(handedOut?.batchAllocations).toMatchObject([{ batchNumber: 'GOOD', quantity: 30 }]);
  // 500 less 30 is 470, while the recalled batch keeps its 60. The order stays confirmed and does
  // not count as finished, because 30 tablets are still owed.
  expect(await held('pharmacy-stock', 'good')).toMatchObject({ quantity: 470 });
  expect(await held('pharmacy-stock', recalled._id)).toMatchObject({ quantity: 60 });
  expect(await held('orders', 'rx')).toMatchObject({ status: 'confirmed', totalDispensed: 30 });

  await page.locator('label').filter({ hasText: 'Owings' }).click();
  const owed = page.getByRole('row').filter({ hasText: 'RX-1' }).filter({ hasText: 'Metformin' });
  await owed.getByText('30\u00A0tablets').waitFor();
  expect(problems).toEqual([]);
});
