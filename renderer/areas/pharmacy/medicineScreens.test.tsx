/*
 * Works the pharmacy's screens in a browser, against a world of sample records that a test can
 * read, change and make fail. The usual path is to start a session for a role, put the needed
 * records in place, show a screen, act on it by role or label, and compare both the visible text
 * and the stored records. Where a test has to tell a change from what was there, it counts the
 * records beforehand.
 */
import { type ComponentType, Suspense } from 'react';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { cleanup, render } from 'vitest-browser-react';
import { emitDataChanged } from '#core/events/dataChanged';
import { db } from '#core/offline/database';
import { retryRefusedWrites } from '#core/offline/refusedWrites';
import { processSyncQueue } from '#core/offline/syncEngine';
import type { ScreenProps } from '#ui/shell/screen';
import { seriousFindings } from '#ui/testing/accessibility';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { CompoundingHub } from './compounding/CompoundingHub';
import { ControlledDrugsHub } from './controlled-drugs/ControlledDrugsHub';
import { PharmacyHome } from './home/PharmacyHome';
import { DrugMasterPage } from './medicines/DrugMasterPage';
import { PrnIntervalReview } from './medicines/PrnIntervalReview';
import { NewSaleScreen } from './money/NewSaleScreen';
import { PharmacyBillingPage } from './money/PharmacyBillingPage';
import { PrescriptionsPage } from './prescriptions/PrescriptionsPage';
import { PharmacyReferralsPage } from './referrals/PharmacyReferralsPage';
import { PharmacyReportsPage } from './reports/PharmacyReportsPage';
import { MedicationSafetyPage } from './safety/MedicationSafetyPage';
import { AntimicrobialStewardshipPage } from './stewardship/AntimicrobialStewardshipPage';

/** Everybody's of the sample hospital. */
const SAMPLE_PASSWORD = 'Hospital1!';

/**
 * Starts the session before anything is rendered, and returns the world together with a function
 * that shows a screen for that user. Navigation and logout do nothing here, so a test stays on the
 * screen it has shown.
 */
const work = async (role: string) => {
  const { world, user } = await startWork(role);
  const show = (Screen: ComponentType<ScreenProps>) =>
    render(
      <VeltoProvider>
        <Suspense>
          <Screen user={user} onNavigate={() => {}} onLogout={() => {}} />
        </Suspense>
      </VeltoProvider>,
    );
  return { world, show };
};
const button = (name: string | RegExp) => page.getByRole('button', { name });

// Each pair holds a screen and a text that appears once its content is there. The role decides
// which screens are tried in one session.
test.each([
  [
    'admin',
    [
      [DrugMasterPage, /Paracetamol/],
      [PrnIntervalReview, /paracetamol|ibuprofen|morphine|tramadol/i],
    ],
  ],
  [
    'seniorpharmacist',
    [
      [ControlledDrugsHub, /Signed in/],
      [CompoundingHub, /Morphine mouthwash/],
      [AntimicrobialStewardshipPage, /Pending/],
      [MedicationSafetyPage, /Allergy missed/],
      [PharmacyBillingPage, /PHI-20140/],
      [NewSaleScreen, /Aciclovir/],
      [PharmacyReportsPage, /Revenue/],
    ],
  ],
] as const)('the screens of %s can be read and worked by everybody', async (role, screens) => {
  const { show } = await work(role);
  for (const [Screen, text] of screens) {
    const shown = await show(Screen as ComponentType<ScreenProps>);
    // The text is awaited first; otherwise the accessibility check could run on a screen that is
    // still loading.
    await expect.element(page.getByText(text).first()).toBeVisible();
    expect(await seriousFindings(), String(text)).toEqual([]);
    // Taken away before the next one, so that neither its texts nor its findings count for the
    // following screen.
    await shown.unmount();
  }
});

// Goes through the refusals first and the success last: no reason, then the wrong witness, then a
// second person. In between, the number of entries must not change.
test('a corrected entry stays in the register beside the one that takes its place', async () => {
  const { world, show } = await work('pharmacist');
  // A function, because each comparison needs the register as it is at that moment.
  const logs = () => world.records('ehr', 'controlled-logs');
  const before = (await logs()).length;
  await show(ControlledDrugsHub);
  await page.getByPlaceholder('Medicine, patient, batch or prescriber').fill('Diazepam');
  await button(/^More actions for Diazepam/)
    .first()
    .click();
  await page.getByRole('menuitem', { name: 'Edit' }).click();
  const quantity = page.getByLabelText('Quantity');
  await quantity.fill('5');
  await button('Record the correction').click();
  // The correction without a reason is held back at the field, before a witness is asked for.
  await expect
    .element(page.getByLabelText('Reason for the correction'))
    .toHaveAttribute('aria-invalid', 'true');
  await page.getByLabelText('Reason for the correction').fill('One tablet was put back');
  await button('Record the correction').click();

  // Whoever enters it can't witness it; nothing typed is lost by trying.
  await page.getByLabelText('Witness email or username').fill('pharmacist');
  await page.getByLabelText('Witness password', { exact: true }).fill(SAMPLE_PASSWORD);
  await button('Confirm as witness').click();
  await expect.element(page.getByRole('dialog').last().getByRole('alert')).toBeVisible();
  // Compared while the witness dialog is still open: the refused signature has written nothing.
  expect(await logs()).toHaveLength(before);
  await userEvent.keyboard('{Escape}');
  await expect
    .element(page.getByText('Nothing was recorded: a second person has to witness it.'))
    .toBeVisible();
  // The form behind the dialog still holds the 5, so the correction can be sent again without
  // typing it anew.
  await expect.element(quantity).toHaveValue('5');

  // What else was changed is kept too, each under a signature of its own.
  await page.getByRole('textbox', { name: 'Batch' }).fill('B-77');
  await button('Record the correction').click();
  // The added batch completes the old entry and the changed quantity corrects it. These are two
  // steps, each with its own dialog, so the witness's details are filled in twice.
  for (const what of [/^Complete the entry/, /^Correct the entry/]) {
    await expect.element(page.getByText(what)).toBeVisible();
    await page.getByLabelText('Witness email or username').fill('seniorpharmacist');
    await page.getByLabelText('Witness password', { exact: true }).fill(SAMPLE_PASSWORD);
    await button('Confirm as witness').click();
  }
  await expect.element(page.getByText('Register entry saved')).toBeVisible();
  const after = await logs();
  // One entry more than before: the old one is voided but stays, and the new one joins it. Both
  // carry B-77, since the batch was added to the old entry before it was replaced.
  expect(after).toHaveLength(before + 1);
  expect(after.filter(each => each.isVoided)).toHaveLength(1);
  expect(after.filter(each => each.batchNumber === 'B-77')).toHaveLength(2);
});

// Follows one sale through a failed checkout, a repeated one and a part payment.
test('what the server refuses is said, and the sale stays as it was', async () => {
  const { world, show } = await work('pharmacist');
  const sales = async () => (await world.records('ehr', 'pharmacy-sales')).length;
  const before = await sales();
  await show(NewSaleScreen);
  await page.getByRole('combobox', { name: 'Patient' }).fill('Korua');
  await page.getByRole('option').first().click();
  await button('Add Aciclovir 200 mg, Zovirax').click();
  await expect.element(page.getByLabelText('Quantity of Aciclovir 200 mg')).toHaveValue('1');
  // Neither a path nor a number of times narrows this failure, so it lasts until world.heal().
  await world.fail({ server: 'ehr', mode: 'status', status: 500 });
  await button('Checkout').click();
  await expect.element(page.getByRole('alert')).toBeVisible();
  await world.heal();
  // Read after the server works again; the failed checkout must not have left a sale behind.
  expect(await sales()).toBe(before);
  // The basket survived, which is why the next checkout needs no new choice of patient or
  // medicine.
  await expect.element(page.getByLabelText('Quantity of Aciclovir 200 mg')).toHaveValue('1');
  await button('Checkout').click();
  await expect.element(page.getByText(/to be paid by the patient/)).toBeVisible();
  await button('Record Payment').click();
  // Less than the price, so that the sale is left partly paid.
  await page.getByLabelText('Amount received').fill('0.1');
  await button(/^Record payment of/).click();
  await expect.element(page.getByText('Payment recorded successfully.')).toBeVisible();
  // The rest is still owed.
  await expect.element(button('Record Payment')).toBeVisible();
});

test('a medicine that the patient is allergic to is not sold over the counter without a reason', async () => {
  const { world, show } = await work('pharmacist');
  // All patients of that name get the allergy, because the test later picks the first option found
  // for it.
  const named = (await world.records('ehr', 'patients')).filter(each => /Korua/.test(String(each.fullName)));
  // Just the id and the allergies are put. The search by name further down relies on the other
  // fields being kept.
  await world.put(
    'ehr',
    'patients',
    named.map(({ _id }) => ({ _id, allergies: ['Penicillin'] })),
  );
  const sales = () => world.records('ehr', 'pharmacy-sales');
  const before = (await sales()).length;
  await show(NewSaleScreen);
  await page.getByRole('combobox', { name: 'Patient' }).fill('Korua');
  await page.getByRole('option').first().click();
  // The patient's allergies must be on the screen before a medicine is added, or the warning would
  // have nothing to go by.
  await expect.element(page.getByRole('region', { name: 'Allergies' })).toHaveTextContent(/Penicillin/);
  await page.getByRole('searchbox').fill('Amoxicillin 500');
  await button(/^Add Amoxicillin 500 mg/)
    .first()
    .click();
  await expect.element(page.getByText(/^Penicillin allergy\./)).toBeVisible();
  await button('Checkout').click();
  // The first answer to the warning is no: the number of sales stays, and the basket can be
  // checked out again.
  await button('Do not sell').click();
  await expect.element(page.getByText(/^Nothing was sold\./)).toBeVisible();
  expect(await sales()).toHaveLength(before);
  await button('Checkout').click();
  await page.getByLabelText('Why it is sold anyway').fill('Took it last year without harm');
  await button('Sell it anyway').click();
  await expect.element(page.getByText(/to be paid by the patient/)).toBeVisible();
  // The newest sale is the last record. The reason typed in the dialog has to be kept with it,
  // behind a fixed opening.
  expect((await sales()).at(-1)).toMatchObject({
    notes: 'Sold despite a warning: Took it last year without harm',
  });
  const told = (await world.records('ehr', 'notifications')).filter(
    ({ title }) => title === 'Sold against an allergy',
  );
  // The notification names the medicine and ends with the same reason, so whoever reads it needn't
  // open the sale.
  expect(told[0]?.message).toMatch(/Amoxicillin.* says: Took it last year without harm$/);
});

test('what was recalled is not offered as stock that could be sold', async () => {
  const { world, show } = await work('pharmacist');
  // An open recall without batch numbers is chosen, since it concerns the whole medicine; one with
  // batches could leave other stock to sell.
  const [recall] = (await world.records('ehr', 'stock-recalls')).filter(
    each => each.status === 'open' && !(each.batchNumbers as string[]).length,
  );
  await show(NewSaleScreen);
  await page.getByPlaceholder('Name, strength or barcode').fill(String(recall?.drugCode));
  // The pattern ends at the zero, so that a text that goes on after it does not pass.
  await expect.element(page.getByText(/Stock: 0$/)).toBeVisible();
});

test('an approval that is refused names its prescription, whose dialog has gone', async () => {
  const { world, show } = await work('pharmacist');
  await show(PrescriptionsPage);
  await page.getByRole('searchbox').fill('RX-20900');
  await button('Review RX-20900').click();
  // A colleague was quicker, and the queue doesn't show it yet.
  const body = { message: 'This order is returned already' };
  // Limited to the approval's path, so that the screen can still read its data. The message in the
  // body is what the notice must repeat.
  await world.fail({ server: 'ehr', mode: 'status', status: 422, body, path: '/approve' });
  // Enalapril for somebody who is pregnant.
  await expect.element(button('Approve')).toBeDisabled();
  // The warning keeps the approval locked until this box is ticked; without the click no request
  // would be sent.
  await page.getByRole('checkbox', { name: 'I have settled this with the prescriber' }).click();
  await button('Approve').click();
  // The notice stands outside the closed dialog, so it has to name the prescription and the
  // patient itself.
  await expect
    .element(page.getByText(/^RX-20900 for .+ was not approved: This order is returned already/))
    .toBeVisible();
});

test('a pregnancy that becomes known while a prescription is reviewed speaks against it', async () => {
  const { world, show } = await work('pharmacist');
  const patients = await world.records('ehr', 'patients');
  // Dates of birth are compared as text: "2004-12-31" is before "2005", "2005-01-01" is not. This
  // leaves out patients born in 2005 or later.
  const patient = patients.find(
    ({ gender, isDeceased, dateOfBirth }) => gender === 'female' && !isDeceased && `${dateOfBirth}` < '2005',
  )!;
  const model = (await world.records('ehr', 'orders')).find(
    each => each.prescriptionId && each.status === 'confirmed',
  )!;
  const order = { _id: 'doxy', id: 'doxy', medicationName: 'Doxycycline', orderNumber: 'RX-DOXY' };
  const waits = { prescriptionId: 'doxy', status: 'pending', patientId: patient._id };
  // The later parts win: the model gives a complete order, which then gets its own id, medicine,
  // patient and the pending status.
  await world.put('ehr', 'orders', [{ ...model, ...order, ...waits }]);
  await show(PrescriptionsPage);
  await page.getByRole('searchbox').fill('RX-DOXY');
  await button('Review RX-DOXY').click();
  // Shows that nothing speaks against the medicine yet, so the lock further down can be put down
  // to the pregnancy.
  await expect.element(button('Approve')).toBeEnabled();
  // Delivery in 70 days is 10 weeks away; counted from 40 weeks, that makes week 30, as the
  // warning says.
  const estimatedDeliveryDate = new Date(Date.now() + 70 * 86_400_000).toISOString().slice(0, 10);
  const pregnancy = { patientId: patient._id, status: 'active', ancVisits: [], estimatedDeliveryDate };
  await world.put('ehr', 'pregnancies', [{ _id: 'known now', ...pregnancy }]);
  // Putting the record changes the server alone. This event makes the open screen read again.
  emitDataChanged('prescriptions');
  await expect.element(page.getByText(/^Pregnant, week 30: doxycycline harms/)).toBeVisible();
  await expect.element(button('Approve')).toBeDisabled();
});

// Opens the same prescription twice: first while the fresh reading fails, then after a new
// laboratory value has arrived.
test('nobody approves before what became known since the list was read has come, or is said to be missing', async () => {
  const { world, show } = await work('pharmacist');
  // With a male patient no pregnancy warning can lock the approval of enalapril, so the lock at
  // the end comes from the potassium.
  const patient = (await world.records('ehr', 'patients')).find(
    ({ gender, isDeceased, dateOfBirth }) => gender === 'male' && !isDeceased && `${dateOfBirth}` < '2005',
  )!;
  const model = (await world.records('ehr', 'orders')).find(
    each => each.prescriptionId && each.status === 'confirmed',
  )!;
  const order = { _id: 'ace', id: 'ace', medicationName: 'Enalapril', orderNumber: 'RX-ACE' };
  const waits = { prescriptionId: 'ace', status: 'pending', patientId: patient._id };
  await world.put('ehr', 'orders', [{ ...model, ...order, ...waits }]);
  await show(PrescriptionsPage);
  // Counts what is on the page at this instant without waiting, which is why it is polled.
  const listed = () => page.getByRole('button', { name: /^Review / }).elements().length;
  // The full list has to be there first; otherwise a count of 1 might come from a list still
  // filling and not from the search.
  await expect.poll(listed).toBeGreaterThan(1);
  await page.getByRole('searchbox').fill('RX-ACE');
  // It stands there before the search has been answered, too.
  await expect.poll(listed).toBe(1);
  await expect.element(button('Review RX-ACE')).toBeEnabled();

  // Set after the list has been read and before the review is opened, so the reading at the
  // opening is what fails.
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: 'pending' });
  await button('Review RX-ACE').click();
  await expect.element(page.getByText(/^Allergies and interactions not checked/)).toBeVisible();
  await world.heal();
  const resultedAt = new Date().toISOString();
  const potassium = { testName: 'Potassium', value: '6.8 mmol/L', resultedAt };
  // Stored after the list was read, so the warning can appear only if opening the review reads
  // again.
  await world.put('ehr', 'critical-results', [
    { _id: 'k', patientId: patient._id, facilityId: model.facilityId, ...potassium },
  ]);
  await button('Close').last().click();
  await button('Review RX-ACE').click();
  await expect.element(page.getByText(/^Potassium 6\.8.*enalapril/i)).toBeVisible();
  await expect.element(button('Approve')).toBeDisabled();
});

// The dialog shows two medicines while one of them is approved elsewhere. Approving must then
// leave the other one untouched as well.
test('a medicine that a colleague has left out is not approved by whoever had the prescription open', async () => {
  const { world, show } = await work('pharmacist');
  const model = (await world.records('ehr', 'orders')).find(
    each => each.prescriptionId && each.status === 'confirmed',
  )!;
  // Two orders with one prescriptionId make up one prescription. What is passed as more comes last
  // and so can replace the pending status.
  const line = (id: string, medicationName: string, more = {}) => ({
    ...model,
    _id: id,
    id,
    medicationName,
    orderNumber: 'RX-TWO',
    prescriptionId: 'two',
    status: 'pending',
    ...more,
  });
  await world.put('ehr', 'orders', [line('one', 'Cetirizine'), line('other', 'Loratadine')]);
  await show(PrescriptionsPage);
  await page.getByRole('searchbox').fill('RX-TWO');
  await button('Review RX-TWO').click();
  const approved = { status: 'confirmed', verifiedByName: 'Miriam Haro' };
  // Changed on the server with no event sent, so the open dialog still shows both medicines as
  // pending.
  await world.put('ehr', 'orders', [line('one', 'Cetirizine', approved)]);
  await button('Approve').click();
  await expect
    .element(
      page.getByText(
        /^RX-TWO for .+ was not approved: .+Cetirizine confirmed \(before: pending\).+Miriam Haro/,
      ),
    )
    .toBeVisible();
  const orders = await world.records('ehr', 'orders');
  // The approval is refused as a whole: the medicine that was still pending has not been approved
  // on its own.
  expect(orders.find(({ _id }) => _id === 'other')).toMatchObject({ status: 'pending' });

  // What is left of it is reviewed anew.
  await expect.element(page.getByRole('row').getByText(/^Cetirizine/)).not.toBeInTheDocument();
  // A new review offers just what is still pending, here one medicine of the two.
  await button('Review RX-TWO').click();
  await expect.element(page.getByRole('checkbox', { name: 'Loratadine' })).toBeVisible();
  await expect.element(page.getByRole('checkbox', { name: 'Cetirizine' })).not.toBeInTheDocument();
});

// Both medicines are ticked at the start, so one click on Morphine leaves Aspirin alone to be
// returned.
test('of a prescription only the medicines that are ticked go back to the prescriber', async () => {
  const { world, show } = await work('pharmacist');
  const model = (await world.records('ehr', 'orders')).find(
    each => each.prescriptionId && each.status === 'confirmed',
  )!;
  const lines = ['Aspirin', 'Morphine'].map(medicationName => ({
    ...model,
    _id: medicationName,
    id: medicationName,
    medicationName,
    orderNumber: 'RX-PART',
    prescriptionId: 'part',
    status: 'pending',
  }));
  await world.put('ehr', 'orders', lines);
  await show(PrescriptionsPage);
  await page.getByRole('searchbox').fill('RX-PART');
  await button('Review RX-PART').click();
  await page.getByRole('checkbox', { name: 'Morphine' }).click();
  await button('Return 1 of 2').click();
  await page.getByRole('textbox', { name: 'Reason' }).fill('Allergy');
  // The last such button belongs to the dialog, which was opened after the one on the page behind
  // it.
  await button('Return').last().click();
  const statuses = async () =>
    (await world.records('ehr', 'orders'))
      .filter(each => each.prescriptionId === 'part')
      .map(({ _id, status }) => `${_id} ${status}`);
  // Polled, because the return reaches the records some time after the click. Morphine must still
  // be pending.
  await expect.poll(statuses).toEqual(['Aspirin returned', 'Morphine pending']);
});

// Runs the same offline approval twice: once with nothing changed meanwhile, and once with one of
// three medicines approved by a colleague.
test('an approval that waited for a connection does not approve what a colleague has left out meanwhile', async () => {
  const { world, show } = await work('pharmacist');
  const model = (await world.records('ehr', 'orders')).find(
    each => each.prescriptionId && each.status === 'confirmed',
  )!;
  // The model is a confirmed order, so a verifier it may carry is cleared; the pending lines must
  // not look as if somebody had checked them.
  const line = (id: string, medicationName: string, more = {}) => ({
    ...model,
    _id: id,
    id,
    medicationName,
    orderNumber: 'RX-LATE',
    prescriptionId: 'late',
    status: 'pending',
    verifiedById: undefined,
    ...more,
  });
  const statuses = async () => {
    const orders = await world.records('ehr', 'orders');
    // A fixed order of ids, so that the expected lists don't depend on how the server sorts its
    // records.
    return ['one', 'other', 'third'].map(id => orders.find(({ _id }) => _id === id)?.status);
  };
  const medicines = () => [line('one', 'Cetirizine'), line('other', 'Loratadine'), line('third', 'Zinc')];
  // The order matters: the review is opened while the server answers, the approval is given while
  // it is down, and the colleague's change is made before the connection returns.
  const approveWithoutLine = async (...meanwhile: Parameters<typeof world.put>[2]) => {
    await world.put('ehr', 'orders', medicines());
    await show(PrescriptionsPage);
    await page.getByRole('searchbox').fill('RX-LATE');
    await button('Review RX-LATE').click();
    await world.fail({ mode: 'down' });
    await button('Approve').click();
    // One write is queued for each of the three medicines. Going on earlier could let the change
    // overtake an approval that isn't queued yet.
    await expect.poll(() => db.syncQueue.count()).toBe(3);
    await world.put('ehr', 'orders', meanwhile);
    await world.heal();
  };

  // Alone, all of them go out: none is taken for a colleague's doing by the next.
  await approveWithoutLine();
  // Each poll runs the queue once more and then reads the statuses, until all three writes have
  // gone out.
  await expect
    .poll(() => processSyncQueue({ force: true }).then(statuses))
    .toEqual(['confirmed', 'confirmed', 'confirmed']);

  // Takes the first screen away; two of them at once would make the search box and the buttons
  // ambiguous.
  await cleanup();
  const approved = { status: 'confirmed', verifiedById: 'miriam', verifiedByName: 'Miriam Haro' };
  await approveWithoutLine(line('other', 'Loratadine', approved));
  const refusals = async () => {
    await processSyncQueue({ force: true });
    return (await db.syncQueue.toArray()).map(({ refusal }) => refusal?.message);
  };
  // All three writes are refused, also those for the two unchanged medicines, and each names the
  // colleague's change. They stay in the queue with their refusal.
  await expect
    .poll(refusals)
    .toEqual(
      Array(3).fill(
        expect.stringMatching(/Loratadine confirmed \(before: pending\).+Miriam Haro.+was not sent/),
      ),
    );
  expect(await statuses()).toEqual(['pending', 'confirmed', 'pending']);

  // Its author decides on the rest.
  const refused = await db.syncQueue.toArray();
  // Just the write for "one" is released, by its key. "third" keeps its refusal, and so it is
  // still pending at the end.
  await retryRefusedWrites(refused.filter(({ itemId }) => itemId === 'one').map(each => each.idempotencyKey));
  await expect
    .poll(() => processSyncQueue({ force: true }).then(statuses))
    .toEqual(['confirmed', 'confirmed', 'pending']);
});

// Puts 120 prescriptions in each of two states, more than a hundred, and then looks for the very
// last one on three screens.
test('with more than a hundred waiting, the last one is told of, exported and can be referred', async () => {
  const { world, show } = await work('pharmacist');
  const orders = await world.records('ehr', 'orders');
  const model = orders.find(each => each.prescriptionId && each.status === 'confirmed')!;
  const many = (status: string) =>
    Array.from({ length: 120 }, (_, at) => {
      const id = `${status}-${at}`;
      // The first is an hour old and each next one a second younger, so number 119 is the newest.
      const createdAt = new Date(Date.now() - 3_600_000 + at * 1000).toISOString();
      return { ...model, _id: id, id, orderNumber: `RX-${id}`, prescriptionId: id, status, createdAt };
    });
  // A patient other than the model's, so that the allergy does not touch the 119 other confirmed
  // orders.
  const [patient] = (await world.records('ehr', 'patients')).filter(each => each._id !== model.patientId);
  await world.put('ehr', 'patients', [{ ...patient, allergies: ['Penicillin'] }]);
  const confirmed = many('confirmed');
  // Changes the last confirmed order alone: its warning appears only if the screen has read beyond
  // the first hundred.
  Object.assign(confirmed.at(-1)!, { patientId: patient?._id, medicationName: 'Amoxicillin 500 mg' });
  await world.put('ehr', 'orders', [...confirmed, ...many('pending')]);

  const issues = await show(MedicationSafetyPage);
  const last = page.getByRole('row').filter({ hasText: String(patient?.fullName) });
  await expect
    .element(last.getByText(/Amoxicillin .*belongs to the same family: penicillins/i))
    .toBeVisible();
  await issues.unmount();

  const home = await show(PharmacyHome);
  // The button is locked while no rows are there, so this click waits for the list.
  await button('Export').click();
  // From 100 to 199 are accepted: the 120 added here and the sample's own. The table's ten rows
  // would not pass.
  await expect.element(page.getByText(/^Exported 1\d\d prescriptions$/)).toBeVisible();
  await home.unmount();

  await show(PharmacyReferralsPage);
  await button('Send Referral').click();
  // The last pending one, searched for by its number, must be among the options and keep its
  // prescriber once chosen.
  await page.getByLabelText('Prescription to refer').fill('RX-pending-119');
  await page.getByRole('option', { name: /RX-pending-119/ }).click();
  await expect.element(page.getByText(/RX-pending-119 · prescribed by/)).toBeVisible();
});
