/*
 * Plays the laboratory's supervisor through one long visit: results typed under a failed glucose
 * control, the control itself, and then the billing. The control is measured again while the
 * laboratory server is down, so the page and the server disagree for a while (5 measurements
 * against 4) until the page sends what it kept. The override works on that same run, which is
 * followed by its id because its status changes on the way. The invoice at the end is independent
 * of the control and is checked against the sum the page showed.
 */
import { expect, test } from 'vitest';
import type { Fields } from '#core/kit/answers';
import { begin, button } from './kit';

test('a failed control keeps results back, is measured again without a connection and taken on; the work is billed', {
  timeout: 180_000,
}, async () => {
  const { page, world, problems } = await begin({ page: 'laboratory', as: 'laboratory' });
  const records = (name: string) => world.records<Fields>('lis', name);
  const dialog = page.getByRole('dialog');

  // A value of unknown origin may come from the instrument whose control has failed.
  const isGlucose = ({ status, tests }: Fields) =>
    status === 'sample_collected' && /^\[[^\]]*"GLU"/.test(JSON.stringify(tests));
  // The pattern wants "GLU" before the first closing bracket of the list as JSON. A list like
  // [["GLU"],["K"]] fits, while [["K"],["GLU"]] does not, so glucose has to belong to the first
  // test.
  const { _id: measuring } = (await records('requests')).find(isGlucose)!;
  const sample = (await records('samples')).find(each => each.requestId === measuring)!;
  // The home page has a button of that name too, once it has loaded.
  await button(page.getByRole('navigation'), /^Sample collections/).click();
  await page.getByPlaceholder('Scan or type an ID').fill(String(sample.barcode));
  await page.keyboard.press('Enter');
  await button(page, 'Enter Results').first().click();
  await dialog.getByText(/^The control of Glucose has failed on Chemistry analyser/).waitFor();
  for (const value of await dialog.locator('input[data-result]').all()) await value.fill('5');
  await button(dialog, 'Save Results').click();
  // The first save is refused because no instrument has been named. With the analyser chosen, the
  // second one is accepted, but the results stay unreleased.
  await dialog.getByText(/^Choose the instrument: the control of Glucose/).waitFor();
  await dialog.getByRole('combobox', { name: 'Instrument' }).click();
  await page.getByRole('option', { name: 'Chemistry analyser', exact: true }).click();
  await button(dialog, 'Save Results').click();
  await page.getByText(/are saved, but not released$/).waitFor();

  await button(page, 'Quality control').click();
  await button(page, /^Override Glucose/).click();
  await page.getByText('REPORTING BLOCKED').waitFor();
  // Taken while the run still counts as failed. Later lookups go by its id, since a search for
  // 'failed' would miss it once it is overridden.
  const before = (await records('qc-runs')).find(each => each.status === 'failed')!;
  const measured = async () => (await records('qc-runs')).find(each => each._id === before._id)!.results;

  // Here the server goes down while the browser stays online, unlike a lost connection of the
  // whole device.
  await world.fail({ server: 'lis', mode: 'down' });
  await button(page, '+ Add Measurement').click();
  await dialog.getByRole('textbox', { name: 'Measured Value' }).fill('9.9');
  await page.keyboard.press('Enter');
  await page.getByText(/^Measurement added on this device only/).waitFor();
  // Far off as this device sees it: the server has not judged it yet.
  await page.getByRole('img', { name: '5 measurements around the target, 3 flagged' }).waitFor();
  // The page already draws five measurements while the server still holds four: the new one exists
  // on this device alone.
  expect(await measured()).toHaveLength(4);
  await world.heal();
  // As when the line comes back; by itself the page looks for it once a minute.
  await page.evaluate(() => window.dispatchEvent(new Event('online')));
  // Sending takes a moment after the event, so the server is asked until the fifth measurement is
  // there.
  await expect.poll(measured).toHaveLength(5);

  await button(page, 'Override').click();
  await dialog.getByRole('textbox', { name: 'Clinical Justification' }).fill('Lot changed, repeated by hand');
  await button(dialog, 'Override Run').click();
  await page.getByText('Run overridden: results can be reported again').waitFor();
  expect((await records('qc-runs')).find(each => each._id === before._id)).toMatchObject({
    status: 'overridden',
    overriddenByName: 'Steven Aopi',
  });

  await button(page, 'Billing').click();
  await button(page, 'New invoice').click();
  await dialog.getByRole('combobox', { name: 'Patient' }).click();
  const choice = page.getByRole('option').first();
  // The option shows several details divided by ' · ', and the first is the name, which finds the
  // invoice afterwards.
  const [name = ''] = (await choice.innerText()).split(' · ');
  await choice.click();
  await button(dialog, 'Select All Completed').click();
  await dialog.getByRole('textbox', { name: 'Discount' }).fill('10');
  const create = button(dialog, /^Create invoice of/);
  // Read from the button after the discount is entered, so it is the reduced sum. 'Create invoice
  // of K90.00' leaves '90.00', which names the payment button as text and is compared with the
  // paid amount as a number.
  const total = (await create.innerText()).replace('Create invoice of K', '');
  await create.click();
  await button(dialog, 'Record payment').click();
  await button(dialog, `Record payment of K${total}`).click();
  await page.getByText(/^Payment recorded successfully. Receipt: R-/).waitFor();
  const invoice = (await records('invoices')).find(each => each.patientName === name && each.contact)!;
  expect(invoice).toMatchObject({ status: 'PAID', balanceAmount: 0, paidAmount: Number(total) });
  expect(problems).toEqual([]);
});
