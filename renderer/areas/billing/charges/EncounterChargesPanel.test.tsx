/*
 * Runs the charges panel and the account view in a real browser page against a test world whose
 * records can be read and written. Each test first puts its records in place, then renders, acts
 * as a user would and checks the page or the stored records. Slow or cut answers are switched on
 * at a chosen moment and ended with heal, so the order of these calls is part of what is tested.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { today } from '#core/kit/dates';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { billingPatientOf } from '../services/facilityPatients';
import { AccountView } from './AccountView';
import { EncounterChargesPanel } from './EncounterChargesPanel';

// Both cases must end alike: the patient may be picked after the accounts have loaded or while
// they are still on their way.
test.each([
  ['once the accounts are there', false],
  ['before they have come', true],
])(
  'whoever has gone home without a bill is found with what is open at their next visit, %s',
  async (_, isEarly) => {
    const { world } = await startWork('billing');
    const stays = await world.records('ehr', 'encounters');
    // A stay in a bed is needed, because the old account is later recognised by the place column,
    // which adds "left" and a time.
    const stay = stays.find(each => each.type === 'IPD' && each.status === 'active' && each.bedId)!;
    const { fullName, mrn } = (await world.records('ehr', 'patients')).find(
      each => each._id === stay.patientId,
    )!;
    // Ends the ward stay and starts an outpatient visit for the same patient. The new visit has no
    // charges, so the old stay is the only account to be found.
    await world.put('ehr', 'encounters', [
      { _id: stay._id, status: 'discharged', endedAt: new Date().toISOString() },
      {
        _id: 'next',
        type: 'OPD',
        status: 'active',
        patientId: stay.patientId,
        facilityId: stay.facilityId,
        startedAt: new Date().toISOString(),
      },
    ]);
    // Has to come before the render, or the accounts could load before the patient is picked.
    if (isEarly) await world.fail({ server: 'ehr', mode: 'slow', path: '/invoicing/charge-accounts' });
    await render(
      <VeltoProvider>
        <EncounterChargesPanel />
      </VeltoProvider>,
    );
    // Waits for a sixth row, which shows that the full list is there before the search begins.
    if (!isEarly) await expect.element(page.getByRole('row').nth(5)).toBeVisible();
    await page.getByPlaceholder(/^Search patient/).fill(String(mrn));
    await page.getByRole('option', { name: String(fullName) }).click();
    // Lets the delayed accounts through in the early case. In the other case nothing was held
    // back.
    await world.heal();
    // Two rows are the header and the one old stay: the list has narrowed to the chosen patient
    // instead of opening the new visit at once.
    await expect.poll(() => page.getByRole('row').elements().length).toBe(2);
    await expect.element(page.getByRole('row', { name: new RegExp(`${mrn}.* left .*Open`) })).toBeVisible();
    // The button is offered because the new visit is in no account yet, and the view behind it is
    // empty.
    await page.getByRole('button', { name: 'Open the active encounter' }).click();
    await expect.element(page.getByText('No charges', { exact: false })).toBeVisible();
  },
);

// Covers the early choice that has to wait: opening the account at once would remove the dialog
// along with what was typed.
test('a charge that is being typed stays open when the accounts come', async () => {
  const { world } = await startWork('billing');
  const { patientId } = (await world.records('ehr', 'encounters')).find(
    each => each.type === 'IPD' && each.status === 'active' && each.bedId,
  )!;
  const { fullName, mrn } = (await world.records('ehr', 'patients')).find(each => each._id === patientId)!;
  await world.fail({ server: 'ehr', mode: 'slow', path: '/invoicing/charge-accounts' });
  await render(
    <VeltoProvider>
      <EncounterChargesPanel />
    </VeltoProvider>,
  );
  await page.getByPlaceholder(/^Search patient/).fill(String(mrn));
  await page.getByRole('option', { name: String(fullName) }).click();
  await page.getByRole('button', { name: 'Post charge' }).click();
  const dialog = page.getByRole('dialog');
  await expect.element(dialog).toBeVisible();
  await world.heal();
  // The table appears only when the accounts have arrived, so the next check really looks at the
  // dialog after that moment.
  await expect.poll(() => document.querySelector('table')).not.toBeNull();
  await expect.element(dialog).toBeVisible();
  // Closing the dialog lets the waiting choice go ahead. The account view then takes the place of
  // the panel, and the search field goes with it.
  await dialog.getByRole('button', { name: 'Cancel' }).click();
  await expect.element(page.getByPlaceholder(/^Search patient/)).not.toBeInTheDocument();
});

// A voided bed day must not come back silently. The user is asked, and the two answers are tried
// in turn on the same stay.
test('a bed day that was given up is charged again only by whoever has read which one', async () => {
  const { world } = await startWork('billing', { sample: false });
  const { facilityId } = (await world.records('ehr', 'staff'))[0]!;
  const stay = { encounterId: 'lone', patientId: 'p1', facilityId };
  await world.put('ehr', 'beds', [{ _id: 'lone-bed', dailyRate: 150, facilityId }]);
  // The stay begins now, so there is just one bed day to decide on, and it is the one voided
  // below.
  const startedAt = new Date().toISOString();
  const lies = { type: 'IPD', status: 'active', bedId: 'lone-bed', startedAt };
  await world.put('ehr', 'encounters', [{ _id: 'lone', patientId: 'p1', facilityId, ...lies }]);
  await world.put('ehr', 'charge-items', [{ ...stay, bedDay: today(), status: 'voided' }]);
  // Counts posted items only, so the voided one put in above doesn't raise the number.
  const posted = async () =>
    (await world.records('ehr', 'charge-items')).filter(({ status }) => status === 'posted').length;
  await world.put('ehr', 'patients', [{ _id: 'p1', firstName: 'Grace', lastName: 'Kila', facilityId }]);
  const patient = billingPatientOf({ ...stay, patientName: 'Grace Kila', encounterType: 'inpatient' });
  await render(
    <VeltoProvider>
      <AccountView patient={patient} onBack={() => {}} />
    </VeltoProvider>,
  );
  const press = (name: string) => page.getByRole('button', { name }).click();
  await press('Post bed days');
  await press('Leave voided');
  await expect.element(page.getByText(/already up to date/)).toBeVisible();
  // The message is already visible, so the count can be read once. It is still 0 because the day
  // was left voided.
  expect(await posted()).toBe(0);
  await press('Post bed days');
  await press('Charge again');
  // Polled, as the charge is written some time after the click. The count goes from 0 to 1.
  await expect.poll(posted).toBe(1);
});

// Covers an invoice that is written although its answer is lost. The reload then shows no charges
// left, and the dialog still has to say what happened.
test('whoever hears nothing of the invoice that they made is told so, though nothing is left to bill', async () => {
  const { world } = await startWork('billing', { sample: false });
  const { facilityId } = (await world.records('ehr', 'staff'))[0]!;
  const own = {
    patientId: 'p1',
    facilityId,
    status: 'posted',
    serviceDate: today(),
    quantity: 1,
    unitPrice: 40,
  };
  await world.put('ehr', 'patients', [{ _id: 'p1', fullName: 'Mary Kila', facilityId }]);
  await world.put('ehr', 'encounters', [
    { _id: 'visit', type: 'OPD', status: 'active', patientId: 'p1', facilityId, startedAt: today() },
  ]);
  await world.put('ehr', 'charge-items', [
    { ...own, _id: 'c', encounterId: 'visit', description: 'Dressing', netAmount: 40 },
  ]);
  const patient = billingPatientOf({ patientId: 'p1', patientName: 'Mary Kila', encounterId: 'visit' });
  await render(
    <VeltoProvider>
      <AccountView patient={patient} onBack={() => {}} />
    </VeltoProvider>,
  );
  await page.getByRole('button', { name: 'Generate invoice' }).click();
  // Switched on after the dialog was opened and before it is confirmed, and only for the POST, so
  // the reads around it still work.
  await world.fail({ server: 'ehr', mode: 'cut', method: 'POST', path: 'consolidate' });
  const dialog = page.getByRole('dialog');
  await dialog.getByRole('button', { name: 'Generate Invoice' }).click();
  // Falling to 0 shows that the server did bill the charge of 40, even though the page got no
  // answer.
  await expect.poll(() => document.body.textContent).toMatch(/Charges to bill\s*0/);
  await expect.element(dialog.getByText(/may have arrived/)).toBeVisible();
  await world.heal();
  // Pressing again once the connection is back has to report the invoice as generated, while the
  // count below proves that no second one was written.
  await dialog.getByRole('button', { name: 'Generate Invoice' }).click();
  await expect.element(page.getByText(/^Invoice .* generated successfully/)).toBeVisible();
  expect(await world.records('ehr', 'invoices')).toHaveLength(1);
});
