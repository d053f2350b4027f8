/*
 * Tests four separate pieces of work with medicines: importing a list, the register of controlled
 * drugs, approving a restricted antibiotic, and a sale shared with an insurance. Each test opens
 * its own page and compares what it says with the stored records. Where sample data may already
 * hold similar records, the test remembers the state before and checks the difference. Several
 * steps prove that nothing is written too early, such as before an import is confirmed or before a
 * witness has signed.
 */
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Fields } from '#core/kit/answers';
import { SAMPLE_PASSWORD } from '#servers/sample/people';
import { sampleCode } from '#servers/sample/pharmacyStock';
import { begin, button } from './kit';

/**
 * The tabs are found as labels and not by a button role. The text may match in part, so the first
 * one is taken.
 */
const tab = (page: Page, name: string) => page.locator('label').filter({ hasText: name }).first();

test('an administrator tries a list of medicines, and then imports it', async () => {
  const { page, world, problems } = await begin({ page: 'admin', as: 'admin' });
  // The invented names all begin with 'Journey', which keeps the medicines that were there before
  // out of the count.
  const imported = async () =>
    (await world.records<Fields>('ehr', 'facility-drugs')).filter(each =>
      String(each.genericName).startsWith('Journey'),
    );
  await button(page, 'Drug Master').click();
  await button(page, 'Add in other ways').click();
  await page.getByRole('menuitem', { name: 'Import CSV' }).click();
  const dialog = page.getByRole('dialog');
  // Four rows follow the header. The first two are good, and the quoted name keeps its comma as
  // part of one field. The third repeats the first and the fourth has no name, which gives 2 to
  // add and 2 skipped.
  const lines = [
    'Generic Name,Strength,Dosage Form,AWaRe,Status',
    'Journeycillin,250 mg,capsule,watch,restricted',
    '"Journeymol, soluble",500 mg,tablet,,',
    'Journeycillin,250 mg,capsule,watch,restricted',
    ',5 mg,tablet,,',
  ];
  await dialog.locator('input[type=file]').setInputFiles({
    name: 'ours.csv',
    mimeType: 'text/csv',
    buffer: Buffer.from(lines.join('\r\n')),
  });
  await dialog.getByText('2 to add · 0 to update · 0 unchanged · 2 skipped').waitFor();
  // Looking at the file has stored nothing; the records appear only after 'Import 2'.
  expect(await imported()).toEqual([]);
  await button(dialog, 'Import 2').click();
  await page.getByText('Imported: 2 added, 0 updated').waitFor();
  // Sorted, so that the order in which the server lists them does not matter.
  expect((await imported()).map(each => each.genericName).sort()).toEqual([
    'Journeycillin',
    'Journeymol, soluble',
  ]);
  await page.getByRole('searchbox').fill('journeymol');
  await page.getByRole('row').filter({ hasText: 'Journeymol, soluble' }).waitFor();
  expect(problems).toEqual([]);
});

test('morphine leaves the safe before a witness, and a bottle that is missing is looked into', async () => {
  const { page, world, problems } = await begin({ page: 'pharmacy', as: 'pharmacist' });
  const code = sampleCode('Morphine', '10 mg/5 mL', 'oral solution');
  // One medicine may lie in several stock records, so their quantities are added up. Number()
  // keeps the sum from turning into joined text.
  const held = async () =>
    (await world.records<Fields>('ehr', 'pharmacy-stock'))
      .filter(each => each.drugCode === code)
      .reduce((sum, each) => sum + Number(each.quantity), 0);
  const before = await held();
  // The dialog is handed in because both the register entry and the count have such a field, while
  // the options are looked for in the whole page.
  const choose = async (dialog: Locator) => {
    await dialog.getByRole('combobox', { name: 'Medicine' }).fill('morphine 10 mg/5');
    await page.getByRole('option', { name: /^Morphine 10 mg\/5 mL/ }).click();
  };

  await button(page, 'Controlled Drugs').click();
  await button(page, 'New entry').click();
  const entry = page.getByRole('dialog', { name: 'New register entry' });
  await choose(entry);
  await entry.getByLabel('Quantity').fill('2');
  await entry.getByLabel('Patient name').fill('Ruth Journey');
  await entry.getByLabel('Prescriber').fill('Dr Somare');
  await button(entry, 'Record').click();
  const second = page.getByRole('dialog', { name: 'Witness required' });
  await second.getByLabel('Witness email or username').fill('seniorpharmacist');
  // A wrong password comes first: it has to raise an alert and leave the stock as it was, and the
  // same dialog then accepts the right one.
  await second.getByLabel('Witness password', { exact: true }).fill('wrong');
  await button(second, 'Confirm as witness').click();
  await second.getByRole('alert').waitFor();
  expect(await held()).toBe(before);
  await second.getByLabel('Witness password', { exact: true }).fill(SAMPLE_PASSWORD);
  await button(second, 'Confirm as witness').click();
  await page.getByText('Entry recorded in the register').waitFor();
  const row = page.getByRole('row').filter({ hasText: 'Ruth Journey' });
  // The row names the witness, who is a different person from the pharmacist signed in here.
  await row.getByText('Miriam Haro').waitFor();
  expect(await held()).toBe(before - 2);
  // The fifth cell holds the balance after this entry. Its comma has to go, because
  // Number('1,248') would be NaN.
  const balance = Number((await row.locator('td').nth(4).textContent())?.replace(',', ''));

  await button(page, 'Physical count').click();
  const count = page.getByRole('dialog', { name: 'Physical count' });
  await choose(count);
  // One less than the register says, so the count differs by exactly -1 and an investigation is
  // opened.
  await count.getByLabel('Counted quantity').fill(String(balance - 1));
  await button(count, 'Record count').click();
  await count.getByText('Discrepancy: -1').waitFor();
  // More than one button in the dialog may be called 'Close', and the last one is taken.
  await button(count, 'Close').last().click();
  await tab(page, 'Investigations').click();
  await page
    .getByRole('row')
    .filter({ hasText: 'Morphine 10 mg/5 mL' })
    .getByText('Open', { exact: true })
    .waitFor();
  expect(problems).toEqual([]);
});

test('a restricted antibiotic is approved for five days', async () => {
  const { page, world, problems } = await begin({ page: 'pharmacy', as: 'seniorpharmacist' });
  // Approvals for five days may exist already, so the test expects one more than before and not a
  // fixed number.
  const approved = async () =>
    (await world.records<Fields>('ehr', 'formulary-approvals')).filter(
      each => each.status === 'approved' && each.approvedDurationDays === 5,
    );
  const before = await approved();
  await button(page, 'Stewardship').click();
  // Cards that are already decided have no such button, so this is the first one that still waits.
  // The inner locator is searched within each article.
  const card = page
    .getByRole('article')
    .filter({ has: button(page, 'Approve') })
    .first();
  await button(card, 'Approve').click();
  const dialog = page.getByRole('dialog');
  await dialog.getByLabel('Approved duration (days)').fill('5');
  await button(dialog, 'Approve').click();
  await page.getByText(/ approved for /).waitFor();
  expect(await approved()).toHaveLength(before.length + 1);
  expect(problems).toEqual([]);
});

test('a sale that an insurance shares is paid at the counter and claimed', async () => {
  const { page, world, problems } = await begin({ page: 'pharmacy', as: 'seniorpharmacist' });
  await button(page, 'Billing').click();
  await button(page, 'New sale').click();
  await page.getByRole('combobox', { name: 'Patient' }).fill('Korua');
  await page.getByRole('option').first().click();
  await page.getByRole('searchbox').fill('Aciclovir 400');
  await button(page, 'Add Aciclovir 400 mg, Zovirax').click();
  const quantity = page.getByLabel('Quantity of Aciclovir 400 mg');
  await quantity.fill('10');
  // Enter confirms the typed quantity before the payer is chosen, as the shares are worked out
  // from it.
  await quantity.press('Enter');
  await page.getByRole('combobox', { name: 'Search payer schemes…' }).fill('Public');
  await page.getByRole('option', { name: /Public Servants Plan/ }).click();
  await page.getByText('Patient share').waitFor();
  await button(page, 'Checkout').click();
  await button(page, 'Record Payment').click();
  await button(page.getByRole('dialog'), /^Record payment of/).click();
  await page.getByText('Payment recorded successfully.').waitFor();

  const sales = await world.records<Fields>('ehr', 'pharmacy-sales');
  // Newest first, so the sale just made is at the front. Comparing as text is enough for dates
  // written from year to second.
  const sale = sales.sort((a, b) => String(b.createdAt).localeCompare(String(a.createdAt)))[0]!;
  const [payer] = sale.payers as Fields[];
  expect(payer).toMatchObject({ payerName: 'Pacific Health Insurance' });
  // What the patient paid and what the insurance covers have to make up the whole price. Compared
  // loosely, because adding decimal amounts can leave a tiny remainder.
  expect(Number(sale.paidAmount) + Number(payer!.coveredAmount)).toBeCloseTo(Number(sale.totalAmount));

  await button(page, 'Billing').first().click();
  await tab(page, 'Claims').click();
  await button(page, 'New batch').click();
  const claiming = page.getByRole('dialog');
  await claiming.getByRole('combobox', { name: 'Payer scheme' }).click();
  await page.getByRole('option', { name: /Public Servants Plan/ }).click();
  await button(claiming, 'Create batch').click();
  await page.getByText('Claim batch created.').waitFor();
  // Read again by its id, as the batch was created after the sale was first looked up.
  const [claimed] = (await world.records<Fields>('ehr', 'pharmacy-sales')).filter(
    each => each._id === sale._id,
  );
  // The claim is noted on the payer within the sale, which ties that share to the batch.
  expect((claimed!.payers as Fields[])[0]!.claimBatchId).toBeTruthy();
  expect(problems).toEqual([]);
});
