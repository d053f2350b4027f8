/*
 * Drives the billing page in a real browser against a test world whose records can be read,
 * changed and made to fail. A fresh world and a function that renders the page are prepared before
 * each test, so a test can arrange its records first and open the page afterwards. Writing records
 * while the page stands open plays the part of a colleague; `world.fail` and `world.heal` play an
 * outage and its end. Results are checked on the screen and, where something is written, in the
 * records too. The last two tests walk through the sections by their tab names.
 */
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { apiClient } from '#core/http/apiClient';
import { type Fields, idOf } from '#core/kit/answers';
import type { TestWorld } from '#servers/kit/testWorld';
import { seriousFindings } from '#ui/testing/accessibility';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { BillingPage } from './BillingPage';

let world: TestWorld;
let userId: string;
/**
 * A function and not a rendered page, so that records or failures set up before the call are
 * already there at the page's first request.
 */
let open: () => Promise<unknown>;

// The three variables above are assigned anew here, so no test works on the records that another
// one has changed.
beforeEach(async () => {
  const work = await startWork('admin');
  world = work.world;
  userId = idOf(work.user);
  open = () =>
    render(
      <VeltoProvider>
        <BillingPage user={work.user} onNavigate={() => {}} onLogout={() => {}} />
      </VeltoProvider>,
    );
});

/**
 * Gives a locator, which looks for the button when it is used. It can therefore be written down
 * before the button exists, and it finds the present one after a redraw.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name });

// Follows one invoice through balances of 20, 15 and 2.5, with the dialog open across two changes
// made elsewhere and one failed payment.
test('the amount follows what is owed until somebody types; a payment that fails keeps the form', async () => {
  const rows = await world.records<Fields>('ehr', 'invoices');
  // Relies on the prepared records holding such an invoice: without one, `find` gives undefined
  // and the destructuring throws here.
  const { _id, totalAmount, invoiceNumber, facilityId } = rows.find(
    each => each.status === 'pending' && each.sourceSystem === 'hospital' && !each.insuranceProvider,
  )!;
  const total = Number(totalAmount);
  const credit = { originalInvoiceId: _id, facilityId, totalCreditAmount: 7, lineItems: [] };
  // The credit of 7 is there to be mentioned in the dialog. The balances written below are final
  // figures, so 20.00 is expected in the field and not 13.00.
  await world.put('ehr', 'credit-notes', [{ _id: 'credit', ...credit, status: 'approved' }]);
  await open();
  await page.getByRole('searchbox').fill(String(invoiceNumber));
  await expect.element(button(`Pay ${invoiceNumber}`)).toBeVisible();
  // Somebody else took the rest while this list stood open.
  await world.put('ehr', 'invoices', [{ _id, paidAmount: total - 20, balanceAmount: 20 }]);
  await button(`Pay ${invoiceNumber}`).click();
  const amount = page.getByLabelText('Amount to pay');
  // The list was drawn before the balance became 20, so this figure shows that the dialog goes by
  // the record as it is now and not by the row that was clicked.
  await expect.element(amount).toHaveValue('20.00');
  await expect.element(page.getByText(/7\.00 of this invoice was credited/)).toBeVisible();
  // Another part of it is paid while the dialog stands open.
  await world.put('ehr', 'invoices', [{ _id, paidAmount: total - 15, balanceAmount: 15 }]);
  // The button still says 20.00 while 15 is due. The press must not book the old amount but report
  // the new one, and the field moves to 15.00 because nobody has typed in it yet.
  await button(/^Record payment of \D*20\.00/).click();
  await expect.element(page.getByText(/^\D*15\.00 is due now/)).toBeVisible();
  await expect.element(amount).toHaveValue('15.00');
  expect(await seriousFindings()).toEqual([]);

  // A note of 20 was handed over, and change given back.
  await amount.fill('20');
  // 20 against the 15 that is due is 5 too much, so a question comes up in place of a payment.
  // Correcting leads back to the same form.
  await button(/^Record payment of \D*20\.00/).click();
  await expect.element(page.getByRole('dialog', { name: 'More than is due' })).toBeVisible();
  await button('Correct the amount').click();
  await amount.fill('12.5');
  // The fault is limited to the payments path, so that the rest of the dialog's requests are not
  // the reason for what follows.
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/payments' });
  await button(/^Record payment of \D*12\.50/).click();
  await expect.element(page.getByRole('dialog').getByRole('alert')).toBeVisible();
  // The typed 12.50 has to survive the failure. From here on the amount belongs to the user and no
  // longer follows the balance.
  await expect.element(amount).toHaveValue('12.50');
  // Nobody is told that a payment was not saved which may have been.
  await button('Cancel').click();
  await expect.element(page.getByText(/^This may have arrived anyway/)).toBeVisible();
  await button('Go back').click();
  // The server has to answer again before the second press, which sends the kept form without
  // anything being typed anew.
  await world.heal();
  await button(/^Record payment of \D*12\.50/).click();
  await expect.element(page.getByText(/^\D*12\.50 was paid on/)).toBeVisible();
  await button('Not now').click();
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  const paid = (await world.records<Fields>('ehr', 'invoices')).find(each => each._id === _id);
  // 15 less 12.5 leaves 2.5. If the attempt that failed had been booked as well, the balance would
  // be another one, so this also shows that the money was counted once.
  expect(paid).toMatchObject({ balanceAmount: 2.5, status: 'partially_paid' });
});

// The payers are made unavailable between opening the list and opening the dialog, so that the
// dialog has to admit what it does not know.
test('nobody takes money for an invoice without being told that others may pay a part of it', async () => {
  const invoices = await world.records<Fields>('ehr', 'invoices');
  const { _id, invoiceNumber } = invoices.find(
    each => each.status === 'pending' && each.sourceSystem === 'hospital',
  )!;
  const [payer] = await world.records<Fields>('ehr', 'invoice-payers');
  // A copy of an existing payer under a new `_id`, tied to this invoice. It makes sure that
  // somebody else really does pay a part, here 1.
  await world.put('ehr', 'invoice-payers', [{ ...payer, _id: 'payer', invoiceId: _id, coverageAmount: 1 }]);
  await open();
  await page.getByRole('searchbox').fill(String(invoiceNumber));
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/payers' });
  await button(`Pay ${invoiceNumber}`).click();
  await expect.element(page.getByText('Who else pays this invoice could not be loaded.')).toBeVisible();
  // Pressing is still possible without the payers, but it leads to a question first and not
  // straight to a payment.
  await button(/^Record payment of/).click();
  await expect.element(page.getByRole('dialog', { name: 'The patient may owe less' })).toBeVisible();
  await button('Wait for it').click();
  // Healing comes before the retry. The share is offered once the payers have been read.
  await world.heal();
  await button('Try again').click();
  await expect.element(button('Take the share')).toBeVisible();
  const after = await world.records<Fields>('ehr', 'invoices');
  // Still pending: neither the warning nor the choice to wait has recorded a payment.
  expect(after.find(each => each._id === _id)?.status).toBe('pending');
});

// Changes the invoice between opening its menu and choosing Refund, once in its amount and once in
// its status.
test('what a colleague has given back already is not offered once more', async () => {
  const rows = await world.records<Fields>('ehr', 'invoices');
  const { _id, invoiceNumber, totalAmount } = rows.find(
    each => each.status === 'paid' && each.sourceSystem === 'hospital',
  )!;
  const total = Number(totalAmount);
  // Paid 20 above the total, which is written as a balance of -20: a negative balance is what can
  // be given back.
  await world.put('ehr', 'invoices', [{ _id, paidAmount: total + 20, balanceAmount: -20 }]);
  await open();
  await page.getByRole('searchbox').fill(String(invoiceNumber));
  await button(`More actions for ${invoiceNumber}`).click();
  // The menu is open already when 15 of the 20 goes back elsewhere. The offer must be the
  // remaining 5.00, not the 20 that the list was loaded with.
  await world.put('ehr', 'invoices', [{ _id, paidAmount: total + 5, balanceAmount: -5 }]);
  await page.getByRole('menuitem', { name: 'Refund' }).click();
  await expect.element(button(/^Give back \D*5\.00/)).toBeVisible();
  // Leaves without a refund, so the second half starts from the same overpaid invoice.
  await button('Cancel').click();
  // A correction has taken its place: the money now lies on that one.
  const next = rows.find(each => each.status === 'pending')!;
  await button(`More actions for ${invoiceNumber}`).click();
  await world.put('ehr', 'invoices', [{ _id, status: 'superseded', supersededBy: next._id }]);
  await page.getByRole('menuitem', { name: 'Refund' }).click();
  await expect.element(page.getByText(`was replaced by ${next.invoiceNumber}`)).toBeVisible();
  // `elements()` looks at once and does not wait. It stands after the awaited notice, as a look at
  // a dialog that is still loading would find no button either and prove nothing.
  expect(button(/^Give back/).elements()).toEqual([]);
});

// Writes an invoice from the patient's number onwards, while the same visit is billed by somebody
// else and the answer to the first sending is lost.
test('an invoice for who is here: the newest visit, its department and doctor come by themselves', async () => {
  await open();
  await button('New invoice').click();
  const stays = await world.records<Fields>('ehr', 'encounters');
  // An active stay with a doctor is needed for the form to have something to fill in by itself.
  const stay = stays.find(each => each.type === 'IPD' && each.status === 'active' && each.doctorName)!;
  await world.put('ehr', 'encounters', [{ _id: stay._id, bedDaysBilled: true }]);
  const charge = { encounterId: stay._id, patientId: stay.patientId, facilityId: stay.facilityId };
  const charges = await world.records<Fields>('ehr', 'charge-items');
  // Charges the stay already had are set to billed, as its bed days were above, so the open sum is
  // known: 30 + 50 = 80, the figure awaited below.
  await world.put('ehr', 'charge-items', [
    ...charges.filter(each => each.encounterId === stay._id).map(({ _id }) => ({ _id, status: 'billed' })),
    { ...charge, status: 'posted', description: 'Dressing', serviceDate: '2026-01-01', netAmount: 30 },
    { ...charge, status: 'posted', category: 'consultation', serviceDate: '2026-01-01', netAmount: 50 },
  ]);
  const patients = await world.records<Fields>('ehr', 'patients');
  const who = patients.find(each => each._id === stay.patientId)!;
  await page.getByRole('combobox', { name: 'Patient' }).fill(String(who.mrn));
  await page.getByRole('option').first().click();
  // Nobody touches the visit field: choosing the patient has to be enough to fill it.
  await expect
    .element(page.getByRole('combobox', { name: /^Visit/ }))
    .toHaveValue(expect.stringMatching(/^IPD · /));
  // What the ward has charged already is not typed a second time.
  await expect.element(page.getByText(/^\D*80\.00 of this visit is charged already/)).toBeVisible();
  await button('Add line').click();
  // `last()` takes the service field of the line just added, should others stand before it.
  const service = page.getByRole('combobox', { name: /^Service/ }).last();
  await userEvent.type(service, 'Ambulance, in');
  await page.getByRole('option').first().click();
  await userEvent.type(page.getByLabelText('Discount'), '12.5');
  expect(await seriousFindings()).toEqual([]);
  // A colleague bills the same visit.
  const [other] = await world.records<Fields>('ehr', 'invoices');
  // Both `_id` and `id` are replaced, because the spread of `other` would otherwise carry over the
  // identity of the invoice it was copied from.
  const theirs = { _id: 'theirs', id: 'theirs', invoiceNumber: 'INV-77', status: 'pending' };
  const { patientId, encounterId } = charge;
  // Written while the form is open, so the form can learn of it no sooner than on saving.
  await world.put('ehr', 'invoices', [{ ...other, ...theirs, patientId, encounterId }]);
  await button('Create invoice').click();
  await expect.element(page.getByText(/^INV-77 was made while you wrote this one/)).toBeVisible();
  // Going back keeps what was written, and the other invoice can now be opened from the form.
  await button('Go back').click();
  await expect.element(button('INV-77')).toBeVisible();
  // Written, but nobody hears of it: what is sent once more is the same invoice, and no second one.
  await world.fail({ server: 'ehr', mode: 'cut', method: 'POST', path: '/invoicing/invoices', times: 1 });
  await button('Create invoice').click();
  await expect.element(button('New invoice')).toBeVisible();
  // Sends what still waits to be sent without leaving it to a timer, so that the records can be
  // read right after.
  await apiClient.syncPending({ force: true });
  // The colleague's invoice belongs to the same visit and is left out, so that what remains was
  // made by this form.
  const made = (await world.records<Fields>('ehr', 'invoices')).filter(
    each => each.encounterId === stay._id && each._id !== 'theirs',
  );
  // `toMatchObject` also compares the length of an array: a second invoice from the repeated
  // sending would fail here.
  expect(made).toMatchObject([{ patientId: who._id, discountPercentage: 12.5, status: 'pending' }]);
  expect(made[0]!.lineItems).toMatchObject([{ description: expect.stringContaining('Ambulance') }]);
});

// Edits the same invoice twice: first with nobody else at work, then with a foreign change to
// another field.
test('an invoice that a colleague has changed meanwhile is not set back, and nobody is asked without need', async () => {
  // Reads the records afresh at each call. It finds the same invoice at the end as at the start
  // because neither edit touches its status or source.
  const find = async () =>
    (await world.records<Fields>('ehr', 'invoices')).find(
      each => each.status === 'pending' && each.sourceSystem === 'hospital',
    )!;
  const { _id, invoiceNumber } = await find();
  await open();
  await page.getByRole('searchbox').fill(String(invoiceNumber));
  // Opens the form and fills in the notes but does not save, which leaves room for a change from
  // elsewhere in between.
  const edit = async (notes: string) => {
    await button(`More actions for ${invoiceNumber}`).click();
    await page.getByRole('menuitem', { name: 'Edit' }).click();
    await page.getByRole('textbox', { name: 'Notes' }).fill(notes);
  };
  await edit('Call first');
  await button('Save invoice').click();
  // The first round goes through without a question, since nothing else has changed meanwhile.
  await expect.element(button('New invoice')).toBeVisible();
  await edit('Call before ten');
  await world.put('ehr', 'invoices', [{ _id, contactNumber: '7012 3456' }]);
  await button('Save invoice').click();
  await expect.element(page.getByRole('radiogroup', { name: 'Contact number' })).toBeVisible();
  // One question, for the contact number. The notes were changed here alone, so there is nothing
  // to choose about them.
  expect(page.getByRole('dialog').getByRole('radiogroup').elements()).toHaveLength(1);
  await button('Save what is chosen').click();
  await expect.element(button('New invoice')).toBeVisible();
  // No option was clicked in the dialog, so the choice it starts with keeps the colleague's number
  // beside the notes typed here.
  expect(await find()).toMatchObject({ notes: 'Call before ten', contactNumber: '7012 3456' });
});

// Loses the answer to the closing of a shift after the server has carried it out, then presses the
// same button again.
test('a drawer whose closing nobody answered keeps its count, and pressing again tells what was found', async () => {
  const shifts = () => world.records<Fields>('ehr', 'cashier-shifts');
  const [own] = await shifts();
  // The first shift is handed to the user of this test, so that it is the one to close. The second
  // is a closed copy that serves the list of closed shifts.
  await world.put('ehr', 'cashier-shifts', [
    { _id: own!._id, cashierId: userId },
    { ...own, _id: 'uncounted', status: 'closed', closedAt: new Date().toISOString() },
  ]);
  await open();
  await button('Cashier shift').click();
  // What its server does not tell is not balanced.
  const closed = page.getByRole('list', { name: 'Closed shifts' });
  await expect.element(closed).toHaveTextContent(/closed /);
  // Follows the wait for "closed", because an empty list would not contain "Balanced" either.
  await expect.element(closed).not.toHaveTextContent('Balanced');
  await page.getByLabelText('Counted cash (day-end)').fill('1');
  await page.getByLabelText(/^Reason for variance/).fill('Till was robbed');
  // The connection is cut for one request to the closing, so the second press gets its answer
  // without a heal.
  await world.fail({ server: 'ehr', mode: 'cut', method: 'POST', path: '/close', times: 1 });
  await button('Close Shift').click();
  await expect.element(page.getByText(/It may have arrived anyway/)).toBeVisible();
  // The records already say closed while the screen could merely say that it may have arrived.
  expect((await shifts()).find(each => each._id === own!._id)).toMatchObject({ status: 'closed' });
  // The form is still filled in, and the repeated press ends in the variance that was found and
  // not in an error.
  await button('Close Shift').click();
  await expect.element(page.getByText(/^⚠️ Variance/)).toBeVisible();
});

// No path is named in the failure, so it hits the whole server, and it starts after the list is on
// the screen. The line item must therefore come from what the list has already brought.
test('an invoice of the list can be read while its server is away', async () => {
  const rows = await world.records<Fields>('ehr', 'invoices');
  const { invoiceNumber, lineItems } = rows.find(each => each.status === 'pending' && !each.deletedAt)!;
  await open();
  await page.getByRole('searchbox').fill(String(invoiceNumber));
  await expect.element(button(`Pay ${invoiceNumber}`)).toBeVisible();
  await world.fail({ server: 'ehr', mode: 'cut' });
  await page.getByRole('row', { name: String(invoiceNumber) }).click();
  const [line] = lineItems as Fields[];
  await expect.element(page.getByRole('cell', { name: String(line!.description) }).first()).toBeVisible();
});

test('the counter sees what waits for the office, and is not led to decide on it', async () => {
  // A second world with a front desk user, beside the one prepared for the admin. The shared
  // `open` would render the admin, so this test renders the page itself.
  const { world: own, user } = await startWork('frontdesk');
  // This world was started here and is closed here, even when an expectation fails. `void` drops
  // the result of `close`.
  onTestFinished(async () => void (await own.close()));
  await render(
    <VeltoProvider>
      <BillingPage user={user} onNavigate={() => {}} onLogout={() => {}} />
    </VeltoProvider>,
  );
  await show('Credit Notes');
  await page.getByRole('radiogroup', { name: 'Status' }).getByText('Pending Approval').click();
  await expect.element(page.getByRole('row', { name: /Pending Approval/ }).first()).toBeVisible();
  await expect.element(button('Raise Credit Note')).toBeVisible();
  // Comes after a row pending approval is visible: the buttons would have had their chance to
  // appear by then.
  expect(button(/^(Approve|Apply)/).elements()).toEqual([]);
  await button('Cashier shift').click();
  await expect.element(page.getByText(/ · open since /).first()).toBeVisible();
  expect(page.getByText('Open shifts of colleagues').elements()).toEqual([]);
});

/**
 * Written out by hand and not taken from the page. A new section has to be added here as well, or
 * the two tests below pass it by.
 */
const SECTIONS = [
  ...[
    'Invoices',
    'Deposits',
    'Charges',
    'Credit Notes',
    'Write-Offs',
    'Payment Plans',
    'Claims',
    'Estimates',
  ],
  ...['Fee Schedule', 'Packages'],
];

/**
 * Looks inside the group of tabs and for the exact text, since words like "Invoices" may stand
 * elsewhere on the page too. The tests above can call it because their bodies run after the module
 * has been evaluated.
 */
const show = (name: string) =>
  page.getByRole('radiogroup', { name: 'Section' }).getByText(name, { exact: true }).click();

test('every section can be used by everybody', async () => {
  await open();
  const findings: string[] = [];
  for (const section of SECTIONS) {
    await show(section);
    // `nth` counts from 0 and the header is the first row, so this waits for a row of data before
    // the accessibility check looks at the section.
    await expect.element(page.getByRole('row').nth(1)).toBeVisible();
    // Collected under the name of the section and compared after the loop, so one run reports the
    // findings of all sections.
    findings.push(...(await seriousFindings()).map(each => `${section}: ${each}`));
  }
  expect(findings).toEqual([]);
});

test('no section takes a failure for an empty list', async () => {
  // Set before the page opens, so that no section has earlier rows to show.
  await world.fail({ server: 'ehr', mode: 'status', status: 500 });
  await open();
  for (const section of SECTIONS) {
    await show(section);
    await expect.element(button('Try again').first()).toBeVisible();
    // The name stands on both sides so that a mismatch tells which section it was. The count is
    // taken after "Try again" is visible, when the section has settled on its failure.
    expect([section, page.getByText(/^No /).elements().length]).toEqual([section, 0]);
  }
});
