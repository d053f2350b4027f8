/*
 * Drives the billing screens in a browser from posted charges to a closed cash drawer, as one long
 * test whose steps build on each other. The cashier's page does the daily work, and a second
 * session for the admin opens on the same world to approve and apply the credit note. After the
 * main steps the test reads the stored records through `held` and compares them with what the
 * screens were told. The deposit found at the start fixes the patient and the stay for all that
 * follows.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Fields } from '#core/kit/answers';
import { begin, button } from './kit';

const section = (page: Page, name: string) =>
  page.getByRole('radiogroup', { name: 'Section' }).getByText(name, { exact: true }).click();

test('a stay: charged, billed, a wrong line credited, paid by deposit and instalment, the drawer counted', {
  timeout: 240_000,
}, async () => {
  const cashier = await begin({ page: 'admin', as: 'billing' });
  const { page, world } = cashier;
  // Reads the whole table anew at each call and filters it here, so a result shows the records as
  // they stood at that moment and has to be fetched again after a change.
  const held = (table: string, fits: (row: Fields) => unknown) =>
    world.records<Fields>('ehr', table).then(rows => rows.filter(fits));
  const [charged, [shift]] = await Promise.all([
    held('charge-items', charge => charge.encounterType === 'inpatient'),
    held('cashier-shifts', each => each.cashierName === 'James Korua'),
  ]);
  const stays = new Set(charged.map(charge => charge.encounterId));
  // The deposit must belong to a stay that already has inpatient charges, so that there is
  // something to invoice. It is kept to 100 at most because the bill has to be left partly unpaid
  // for the payment plan.
  const [deposit] = await held('advance-deposits', each => {
    return each.status === 'collected' && stays.has(each.encounterId) && Number(each.amount) <= 100;
  });
  const name = String(deposit!.patientName);
  const invoices = () => held('invoices', each => each.encounterId === deposit!.encounterId);

  await button(page, 'Billing & Finance').click();
  await section(page, 'Charges');
  await page.getByRole('combobox', { name: 'Search patient by name or ID…' }).fill(name);
  await page.getByRole('option').filter({ hasText: 'Active' }).first().click();
  await button(page, 'Post bed days').click();
  await page.getByText(/^Posted \d+ bed-day charge/).waitFor();
  await button(page, 'Post charge').click();
  const charging = page.getByRole('dialog');
  // This is the line that gets credited later. Its price of 400 is the amount by which the
  // subtotal has to fall.
  await charging.getByRole('combobox', { name: 'Description' }).fill('Scan of somebody else');
  await charging.getByLabel('Unit Price').fill('400');
  await button(charging, 'Post Charge').click();
  await page.getByRole('row', { name: /Scan of somebody else/ }).waitFor();
  await button(page, 'Generate invoice').click();
  await button(page.getByRole('dialog'), 'Generate Invoice').click();
  await page.getByText(/^Invoice INV-\S+ generated successfully/).waitFor();
  const [first] = await invoices();
  expect(first).toMatchObject({ status: 'pending', patientId: deposit!.patientId });

  await section(page, 'Credit Notes');
  await button(page, '+ Raise Credit Note').click();
  const crediting = page.getByRole('dialog');
  await crediting.getByRole('combobox', { name: 'Original Invoice' }).fill(String(first!.invoiceNumber));
  await page.getByRole('option').first().click();
  const wrong = crediting.locator('.ad-line').filter({ hasText: 'Scan of somebody else' });
  await wrong.getByLabel(/^Credit qty/).fill('1');
  await button(crediting, 'Raise Credit Note').click();
  await page.getByText('Credit note raised').waitFor();

  const admin = await begin({ page: 'admin', as: 'admin', world });
  await button(admin.page, 'Billing & Finance').click();
  await section(admin.page, 'Credit Notes');
  // A locator is looked up again at each use, so the same `note` finds Approve first and Apply
  // once the row has changed.
  const note = admin.page.getByRole('row').filter({ hasText: String(first!.invoiceNumber) });
  await button(note, /^Approve/).click();
  await button(admin.page.getByRole('dialog'), 'Approve').click();
  await button(note, /^Apply/).click();
  await button(admin.page.getByRole('dialog'), 'Apply & Generate Corrected Invoice').click();
  await admin.page.getByText('Credit note applied').waitFor();
  // The credited invoice stays in the table as superseded, so the corrected one is found by being
  // the other one of the same stay.
  const bill = (await invoices()).find(each => each.status !== 'superseded')!;
  // Tax counts on what is left of the lines.
  expect(bill.subtotal).toBeCloseTo(Number(first!.subtotal) - 400, 2);

  await section(page, 'Invoices');
  await page.getByRole('searchbox', { name: 'Invoice, patient or number' }).fill(String(bill.invoiceNumber));
  await button(page, `Pay ${bill.invoiceNumber}`).click();
  await button(page.getByRole('dialog'), 'Apply to Invoice').first().click();
  // The first click opens a second dialog with a button of the same name, and `last()` takes the
  // one on top.
  await button(page.getByRole('dialog').last(), 'Apply to Invoice').click();
  await page.getByText(`of the deposit paid on ${bill.invoiceNumber}`).waitFor();
  const [paidInPart] = await held('invoices', each => each._id === bill._id);
  expect(paidInPart).toMatchObject({ status: 'partially_paid', paidAmount: deposit!.amount });
  await button(page.getByRole('dialog'), 'Cancel').click();

  // Ten days ahead, written day first as the field takes it, for example 05/03/2027.
  const soon = new Date(Date.now() + 10 * 86_400_000).toLocaleDateString('en-GB');
  await section(page, 'Payment Plans');
  await button(page, '+ Create Plan').click();
  const planning = page.getByRole('dialog');
  await planning.getByRole('combobox', { name: 'Invoice' }).fill(String(bill.invoiceNumber));
  await page.getByRole('option').first().click();
  await planning.getByLabel('Number of Installments').fill('3');
  await planning.getByLabel('Start Date').fill(soon);
  await planning.getByText('Total payable').waitFor();
  await button(planning, 'Create Plan').click();
  await page.getByText('Payment plan created').waitFor();
  await button(page.getByRole('row', { name: String(bill.invoiceNumber) }), /^View/).click();
  await button(page, /^Pay 1/).click();
  await button(page.getByRole('dialog'), /^Record payment of/).click();
  await button(page.getByRole('dialog'), 'Not now').click();
  await page.getByText('1 of 3 instalments').waitFor();
  const [plan] = await held('payment-plans', each => each.invoiceId === bill._id);
  // `toMatchObject` compares numbers exactly, so the difference is rounded to cents: 0.3 - 0.1
  // gives 0.19999999999999998 and rounds back to 0.2. The invoice was read before the first
  // instalment, which is therefore still part of the total.
  const owed = Math.round((Number(paidInPart!.totalAmount) - Number(deposit!.amount)) * 100) / 100;
  expect(plan).toMatchObject({ status: 'active', totalAmount: owed });

  await button(page, 'Cashier shift').click();
  const drawer = page.getByRole('dialog', { name: 'Cashier Shift' });
  // Every div around the label matches the filter. The last one in document order is the
  // innermost, whose `dd` holds the amount.
  const expected = await drawer
    .locator('div')
    .filter({ has: page.getByText('Expected cash in drawer', { exact: true }) })
    .last()
    .locator('dd')
    .innerText();
  // Keeps digits and the point, so K1,234.50 is typed as 1234.50. Counting just what is expected
  // makes the variance 0.
  await drawer.getByLabel('Counted cash (day-end)').fill(expected.replace(/[^\d.]/g, ''));
  await drawer.getByText('Balanced ✓').waitFor();
  await button(drawer, 'Close Shift').click();
  await drawer.getByText('Shift balanced').waitFor();
  expect((await held('cashier-shifts', each => each._id === shift!._id))[0]).toMatchObject({
    status: 'closed',
    cashVariance: 0,
  });
  expect([...cashier.problems, ...admin.problems]).toEqual([]);
});
