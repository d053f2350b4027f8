/*
 * Drives the stock hub in a browser as a pharmacist would, against the records of a test world.
 * `beforeEach` signs in and leaves the world and a way to open a tab in two module variables,
 * which the tests share. A test puts its records in place before it opens a tab, works through the
 * page by roles and labels, and then reads the records again, so what was stored is checked as
 * well as what is shown. Failing requests are arranged with `world.fail`, and `world.heal` ends
 * those that have no limit.
 */
import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { TestWorld } from '#servers/kit/testWorld';
import { seriousFindings } from '#ui/testing/accessibility';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { StockHub } from './StockHub';
import type { StockHubTab } from './stockTabs';

/** Everybody's of the sample hospital. */
const SAMPLE_PASSWORD = 'Hospital1!';
let world: TestWorld;
/**
 * Set anew before each test, but rendered only when a test calls it: records that are put before
 * that call are there when the tab first loads.
 */
let open: (tab: StockHubTab) => Promise<unknown>;

beforeEach(async () => {
  const work = await startWork('pharmacist');
  world = work.world;
  open = tab =>
    render(
      <VeltoProvider>
        <StockHub user={work.user} onNavigate={() => {}} onLogout={() => {}} initialTab={tab} />
      </VeltoProvider>,
    );
});

/**
 * A text has to be the whole name, so 'Add stock' does not find a longer label that contains it. A
 * pattern is left to match as it is written.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: typeof name === 'string' });

test('an order that is refused holds up none of the others, and is the only one to be sent again', async () => {
  const orders = async () => (await world.records('ehr', 'purchase-orders')).map(each => each.supplier);
  const before = await orders();
  await open('replenishment');
  const rowOf = (supplier: string) => page.getByRole('row').filter({ hasText: supplier }).first();
  for (const supplier of ['Coral Generics', 'Pacific Pharma Wholesale'])
    await rowOf(supplier).getByRole('checkbox').click();
  // With `times: 1` the first of the two orders to arrive is refused and the other goes through.
  // Which supplier is hit is left open, and the checks below hold for either.
  await world.fail({
    server: 'ehr',
    method: 'POST',
    path: '/purchase-orders',
    mode: 'status',
    status: 422,
    times: 1,
  });
  await button('Create 2 purchase orders').click();
  await expect.element(page.getByRole('alert').filter({ hasText: 'Failed for' })).toBeVisible();
  // One of the two was stored although the other failed, so the failure did not stop the rest.
  expect(await orders()).toHaveLength(before.length + 1);

  // The label now counts 1: only the refused order is still chosen. Were the stored one sent again
  // too, its supplier would turn up twice in the list below.
  await button('Create 1 purchase order').click();
  await expect.element(button(/^Create/)).not.toBeInTheDocument();
  // New orders are expected after the former ones, so the slice leaves just those of this test.
  // They are sorted because the refused one is stored last, whichever supplier that was.
  const added = (await orders()).slice(before.length).sort();
  expect(added).toEqual(['Coral Generics', 'Pacific Pharma Wholesale']);
  expect(await seriousFindings()).toEqual([]);
});

test('whoever reorders a medicine finds it on top and chosen, or an order for it where none is suggested', async () => {
  const stock = await world.records('ehr', 'pharmacy-stock');
  const aspirin = stock.filter(each => each.medicineName === 'Aspirin' && each.strength === '100 mg');
  // Gives all batches of Aspirin 100 mg the same quantity and a far expiry date, so that the
  // quantity decides what the row offers and no other batch of that strength stands in the way.
  const hold = (quantity: number) =>
    world.put(
      'ehr',
      'pharmacy-stock',
      aspirin.map(({ _id }) => ({ _id, quantity, expiryDate: '2090-01-31T00:00:00.000Z' })),
    );
  // At 0 the batch is out of stock, and the inventory offers Reorder as the button of the row
  // itself.
  await hold(0);
  await open('inventory');
  await page.getByRole('searchbox').fill(String(aspirin[0]!.drugCode));
  const row = page.getByRole('row').filter({ hasText: 'Aspirin 100 mg' }).first();
  await row.getByRole('button', { name: /^Reorder/ }).click();
  await expect.element(button('Create 1 purchase order')).toBeVisible();
  // Row 0 is the header, so `nth(1)` is the first medicine of the list.
  await expect.element(page.getByRole('row').nth(1)).toHaveTextContent('Aspirin 100 mg');

  // With 90,000 in stock the row is no longer short: Reorder moves into the menu of further
  // actions, and Replenishment has no suggestion to put on top.
  await hold(90_000);
  await page.getByText('Inventory', { exact: true }).first().click();
  // Waits until the row shows the new quantity. Before that it could still have the actions of the
  // empty batch, and the menu below would be opened on an outdated row.
  await expect.element(row).toHaveTextContent('90,000');
  await row.getByRole('button', { name: /^More actions/ }).click();
  await page.getByRole('menuitem', { name: 'Reorder' }).click();
  await button('Order it all the same').click();
  await expect.element(page.getByLabelText('Drug code of Aspirin')).toHaveValue(String(aspirin[0]!.drugCode));
});

test('a controlled drug is written off once, with somebody who has seen it', async () => {
  const held = async () => {
    const stock = await world.records('ehr', 'pharmacy-stock');
    return stock.find(each => each._id === 'm');
  };
  const [morphine] = (await world.records('ehr', 'pharmacy-stock')).filter(
    each => each.medicineName === 'Morphine' && each.strength === '10 mg',
  );
  // A copy of the sample's morphine under an id of its own: 12 left, expired in 2020, with a batch
  // number that the search below can find.
  await world.put('ehr', 'pharmacy-stock', [
    {
      ...morphine,
      _id: 'm',
      id: 'm',
      batchNumber: 'OLD-9',
      quantity: 12,
      expiryDate: '2020-01-31T00:00:00.000Z',
    },
  ]);
  await open('expiry-horizons');
  await page.getByRole('searchbox').fill('OLD-9');
  await page
    .getByRole('row')
    .filter({ hasText: 'OLD-9' })
    .getByRole('button', { name: /^Write off/ })
    .click();
  await page.getByRole('dialog').getByRole('button', { name: 'Write off' }).click();
  // This second dialog comes after the write-off has been confirmed in the first, so its fields
  // are looked up within the dialog of that name.
  const witness = page.getByRole('dialog', { name: 'Witness required' });
  await witness.getByLabelText('Witness email or username').fill('seniorpharmacist');
  await witness.getByLabelText('Witness password', { exact: true }).fill(SAMPLE_PASSWORD);
  await witness.getByRole('button', { name: 'Confirm as witness' }).click();
  await expect.element(page.getByText(/^Written off: 12 Morphine/)).toBeVisible();
  expect(await held()).toMatchObject({ quantity: 0 });
  // `toMatchObject` compares the length of an array too, so a second write-off of this batch would
  // fail the next check.
  const written = (await world.records('ehr', 'write-offs')).filter(each => each.batchNumber === 'OLD-9');
  expect(written).toMatchObject([{ quantity: 12, reason: 'expired', witnessName: 'Miriam Haro' }]);
});

test('a delivery of a recalled batch, or one with another expiry date than its batch has here, is asked about', async () => {
  const stock = await world.records('ehr', 'pharmacy-stock');
  const [batch] = stock.filter(each => each.medicineName === 'Furosemide' && each.dosageForm === 'tablet');
  const { drugCode } = batch!;
  await world.put('ehr', 'pharmacy-stock', [
    { _id: String(batch!._id), batchNumber: 'FU-1', expiryDate: '2090-01-31T00:00:00.000Z' },
  ]);
  // The recall names 'FU 2' and the delivery 'FU2', just as the stock has 'FU-1' and the delivery
  // 'fu1'. Both are found only if spaces, hyphens and capitals don't count.
  await world.put('ehr', 'stock-recalls', [{ drugCode, batchNumbers: ['FU 2'], status: 'open' }]);
  const before = await world.records('ehr', 'goods-receipts');
  await open('purchase-orders');
  await button('Receive without an order').click();
  await page.getByLabelText('Add what has come').fill(String(drugCode));
  await page.getByText(`Code: ${drugCode}`).click();
  await page.getByLabelText('Received now').fill('5');
  await page.getByRole('textbox', { name: 'Expiry date' }).fill('31/12/2091');
  // FU2 is doubted for the recall. fu1 is doubted for its date: the form says 31/12/2091, the
  // stock 31 Jan 2090.
  for (const [number, doubt] of [
    ['FU2', /batch FU2 is recalled/],
    ['fu1', /batch fu1 expires on 31 Jan 2090 by the stock/],
  ] as const) {
    await page.getByLabelText('Batch number').fill(number);
    await button('Record receipt').click();
    await expect.element(page.getByText(doubt)).toBeVisible();
    // Goes back to the form with its entries kept, so the second round has to fill in only another
    // batch number.
    await button('Correct it').click();
  }
  expect(await world.records('ehr', 'goods-receipts')).toEqual(before);
});

test('what was scanned for one medicine is not saved as the code of another', async () => {
  const stock = await world.records('ehr', 'pharmacy-stock');
  const known = stock.find(each => each.medicineName === 'Furosemide')!;
  await open('inventory');
  await button('Add stock').click();
  const dialog = page.getByRole('dialog');
  await dialog.getByRole('textbox', { name: 'Barcode' }).fill(String(known.barcode));
  await userEvent.keyboard('{Enter}');
  await expect.element(dialog.getByText(/Add this delivery's batch/)).toBeVisible();
  await dialog.getByLabelText('Expiry date').fill('31/12/2091');
  await dialog.getByLabelText('Quantity').fill('5');
  await dialog.getByLabelText('Selling price, each').fill('1');
  // The barcode in the form is still that of Furosemide, while the name is now another one. This
  // is the mismatch that has to be refused.
  await dialog.getByLabelText('Medicine').first().fill('Frusol');
  await dialog.getByRole('button', { name: 'Add stock' }).click();
  await expect.element(dialog.getByText(/already belongs to/)).toBeVisible();
  // Nobody could compare it: whoever holds the pack has to.
  await world.fail({ server: 'ehr', method: 'GET', path: '/pharmacy/stock', mode: 'status', status: 500 });
  await dialog.getByRole('button', { name: 'Add stock' }).click();
  await expect
    .element(page.getByText(/could not be checked. Look whether the pack says Frusol/))
    .toBeVisible();
  await button('Correct it').click();
  await world.heal();
  expect(await world.records('ehr', 'pharmacy-stock')).toHaveLength(stock.length);
  // The right name in small letters is accepted, as names are compared without regard to capitals.
  await dialog.getByLabelText('Medicine').first().fill('furosemide');
  await dialog.getByRole('button', { name: 'Add stock' }).click();
  // The click returns before the item is stored, so the count is polled instead of read once.
  await expect.poll(async () => (await world.records('ehr', 'pharmacy-stock')).length).toBe(stock.length + 1);
});

test('an item that a colleague corrects meanwhile keeps their price, and asks about what both have changed', async () => {
  const stock = await world.records('ehr', 'pharmacy-stock');
  const batch = stock.find(each => each.medicineName === 'Aspirin');
  const other = stock.find(each => each.medicineName === 'Furosemide');
  const held = async () =>
    (await world.records('ehr', 'pharmacy-stock')).find(each => each._id === batch!._id);
  // Gives the batch a number to search for, and empty remarks as the common starting point that
  // both sides change later.
  await world.put('ehr', 'pharmacy-stock', [{ _id: batch!._id, batchNumber: 'ASP-1', remarks: '' }]);
  await open('inventory');
  await page.getByRole('searchbox').fill('ASP-1');
  await page.getByRole('row').filter({ hasText: 'ASP-1' }).getByRole('button', { name: /^Edit/ }).click();
  await page.getByLabelText('Remarks').fill('Second shelf');
  await page.getByLabelText('Manufacturer').fill('Coral');
  const barcode = page.getByRole('textbox', { name: 'Barcode' });
  await barcode.fill(String(other!.barcode));
  await world.fail({ server: 'ehr', mode: 'down', path: '/pharmacy/stock' });
  await button('Save changes').click();
  // The barcode is checked before anything is sent, so a failed check leaves the form open with
  // its entries.
  await expect.element(page.getByText(/another medicine has barcode .* could not be checked/)).toBeVisible();
  await world.heal();
  await button('Save changes').click();
  await expect.element(page.getByText(/already belongs to .*If that is wrong/)).toBeVisible();
  // With the former code back, the barcode no longer counts as changed and is neither checked nor
  // sent.
  await barcode.fill(String(batch!.barcode));
  // The colleague's change arrives while the form is open. The price was changed by them alone,
  // the remarks by both, so only the remarks are asked about.
  await world.put('ehr', 'pharmacy-stock', [
    { _id: batch!._id, sellingPrice: 9, remarks: 'Moved to the fridge' },
  ]);
  await button('Save changes').click();
  const remarks = page.getByRole('radiogroup', { name: 'Remarks' });
  await remarks.getByRole('radio', { name: /Moved to the fridge/ }).click();
  await button('Save what is chosen').click();
  await expect.element(page.getByText('Stock item updated')).toBeVisible();
  // The price stays 9 because the form sends only the fields that were changed in it. The
  // manufacturer comes from the form, the remarks from the choice.
  expect(await held()).toMatchObject({
    sellingPrice: 9,
    remarks: 'Moved to the fridge',
    manufacturer: 'Coral',
  });
});
