/*
 * Plays both sides of ward supply in a real browser: a nurse asks for a medicine, and a pharmacist
 * issues part of what was asked. Each test starts through `begin`, which gives the test world and
 * the ward. The tests then act on the page through roles and labels, and at the end compare the
 * stored records with what the page showed. The second test writes its own stock and requisition
 * first, so its amounts are known.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { Fields } from '#core/kit/answers';
import { seriousFindings } from '#ui/testing/accessibility';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { WardStockPage } from './WardStockPage';
import { WardSupplyDialog } from './WardSupplyDialog';

/**
 * A string has to be the whole name of the button, so a longer name that contains it isn't hit; a
 * pattern decides for itself.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: typeof name === 'string' });

/**
 * The ward is looked up by name because its id is known only to the records; both tests need a
 * "Medical Ward" there.
 */
async function begin(username: string) {
  const { world } = await startWork(username);
  const wards = await world.records('ehr', 'wards');
  const ward = wards.find(each => each.name === 'Medical Ward')!;
  return { world, ward: { id: String(ward._id), name: 'Medical Ward' } };
}

test('a ward asks its pharmacy for a medicine', async () => {
  const { world, ward } = await begin('nurse');
  await render(
    <VeltoProvider>
      <WardSupplyDialog ward={ward} wardData={[ward]} onClose={() => {}} />
    </VeltoProvider>,
  );
  await button('Request supply').click();
  // Sent empty on purpose: the form has to refuse, stay open and still work for the real request
  // below.
  await button('Submit Request').click();
  await expect.element(page.getByText('Please add at least one medication')).toBeVisible();
  await page.getByLabelText('Add Medications').fill('metformin 500');
  await page.getByRole('option').first().click();
  await page.getByLabelText(/^Quantity of/).fill('30');
  await button('Submit Request').click();
  // Row 0 is the heading, so the first request is row 1.
  await expect.element(page.getByRole('row').nth(1)).toHaveTextContent(/1 item.*Submitted/);
  const asked = (await world.records('ehr', 'ward-requisitions')).at(-1);
  expect(asked).toMatchObject({ wardId: ward.id, items: [{ quantityRequested: 30, quantityIssued: 0 }] });
});

test('the pharmacy issues a part of it, and the rest stays open', async () => {
  const { world, ward } = await begin('pharmacist');
  // An existing requisition is the model for the new one; its `pharmacyId` also decides from which
  // facility the batch is taken.
  const [model] = await world.records('ehr', 'ward-requisitions');
  const stock = await world.records('ehr', 'pharmacy-stock');
  const batch = stock.find(each => !each.isControlledDrug && each.facilityId === model!.pharmacyId)!;
  const { drugCode, medicineName } = batch;
  // The far expiry date keeps this batch usable whenever the test runs.
  const good = {
    ...batch,
    _id: 'g',
    id: 'g',
    batchNumber: 'G',
    quantity: 50,
    expiryDate: '2090-01-31T00:00:00.000Z',
  };
  // The other batches of the medicine are emptied, so the 15 can come from batch G alone.
  const others = stock.filter(each => each.drugCode === drugCode).map(each => ({ ...each, quantity: 0 }));
  await world.put('ehr', 'pharmacy-stock', [...others, good]);
  const item = { id: 'i', drugCode, medicineName, quantityRequested: 40, quantityIssued: 0 };
  const requisition = {
    ...model,
    _id: 'r',
    id: 'r',
    requisitionNumber: 'WR-X',
    status: 'submitted',
    items: [item],
  };
  await world.put('ehr', 'ward-requisitions', [
    { ...requisition, wardId: ward.id, wardName: ward.name, createdAt: new Date().toISOString() },
  ]);
  // The wards fail to load at first, so the test also shows that the page says so and recovers
  // with "Try again" without being opened anew.
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/pharmacy/wards' });
  await render(
    <VeltoProvider>
      <WardStockPage />
    </VeltoProvider>,
  );
  await expect.element(page.getByText('The wards could not be loaded.')).toBeVisible();
  await world.heal();
  await button('Try again').click();
  await expect.element(page.getByText('The wards could not be loaded.')).not.toBeInTheDocument();
  await button('Fulfill WR-X').click();
  // 15 of 40 leaves 25 open, which is why the row has to read "Partially Issued" and not "Issued".
  await page.getByLabelText(`Qty of ${String(medicineName)}`).fill('15');
  await button('Issue stock').click();
  await expect
    .element(page.getByRole('row').filter({ hasText: 'WR-X' }))
    .toHaveTextContent('Partially Issued');
  // Reads the table anew at each call, so it sees what is stored after the issue and not the
  // objects made above.
  const held = async (table: string, id: string): Promise<Fields | undefined> =>
    (await world.records('ehr', table)).find(each => each._id === id);
  // 50 − 15 = 35 in the batch, and the same 15 on the item below: stock and requisition have to
  // move together.
  expect(await held('pharmacy-stock', 'g')).toMatchObject({ quantity: 35 });
  expect(await held('ward-requisitions', 'r')).toMatchObject({ items: [{ quantityIssued: 15 }] });
  expect(await seriousFindings()).toEqual([]);
});
