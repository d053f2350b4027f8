/*
 * Tests the prescription composer in a real browser against a test world of servers, from the
 * search to the signed order. Before each test a doctor is signed in, a living patient gets a
 * penicillin allergy and the composer is opened for them. The tests act through `write`, `button`
 * and `field`, and then look at the screen and at the records on the server. Many of them disturb
 * the world on purpose, with slow, failing or unreachable servers or records that change
 * meanwhile, and `heal` ends this where a test goes on afterwards.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { watchSignedOrders } from '#areas/pharmacy/services/electronicSignatures';
import { forgetFormularies, searchPrescribableDrugs } from '#areas/pharmacy/services/facilityFormularyCache';
import { raise } from '#core/events/windowEvents';
import { apiClient } from '#core/http/apiClient';
import type { Held, TestWorld } from '#servers/kit/testWorld';
import { seriousFindings } from '#ui/testing/accessibility';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import type { OrderPatient } from '../shared/orderTypes';
import { PrescriptionComposer } from './PrescriptionComposer';

/**
 * Set anew by `beforeEach`; the helpers below read them when they are called, so a test must not
 * use them before that.
 */
let world: TestWorld;
let patient: Held & OrderPatient;
/**
 * Kept so that a test can unmount the composer and open it again, for the same patient or another.
 */
let screen: Awaited<ReturnType<typeof open>>;
const onClose = vi.fn();
const onPrescribed = vi.fn();

/**
 * The default is read at each call, so it is the patient of the current test.
 */
const open = (whom = patient) =>
  render(
    <VeltoProvider>
      <main>
        <PrescriptionComposer patient={whom} onPrescribed={onPrescribed} onClose={onClose} />
      </main>
    </VeltoProvider>,
  );

// The order matters: the world must be there before the patient is taken from it, and the allergy
// must be on the server before the composer is opened and reads the record.
beforeEach(async () => {
  await page.viewport(1300, 900);
  // The formulary is cached in the page, which outlives a test. A list left by the test before
  // would hide the stock and entries of this world.
  forgetFormularies();
  // The two mocks belong to the whole file; without this the counts of calls would run on from
  // test to test.
  vi.clearAllMocks();
  ({ world } = await startWork('doctor'));
  const patients = await world.records<Held & OrderPatient>('ehr', 'patients');
  patient = patients.find(each => !each.isDeceased)!;
  // Saved under the same identifier, so it changes the record of the patient who was taken.
  await world.put('ehr', 'patients', [{ _id: patient._id, allergies: ['Penicillin'] }]);
  // Rows of lists come without allergies: the record has them.
  const { allergies, ...row } = patient;
  // If the row kept its allergies, the tests would pass without the composer ever reading the
  // record.
  patient = row;
  screen = await open();
  // Vitest runs a function returned from `beforeEach` after the test. Toasts stand outside the
  // rendered tree and would otherwise still cover or confuse the next one.
  return () => {
    document.querySelector('.toast-container')?.remove();
  };
});

/**
 * A string has to match the whole name, so 'Continue' does not find a button that merely contains
 * it. For a pattern `exact` has no effect.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
const field = (name: string) => page.getByRole('textbox', { name });

/**
 * Searches, takes the first row that fits, and fills in dose and frequency. It does not press "Add
 * In Rx", and it relies on the picked entry for route and unit.
 */
async function write(search: string, row: RegExp, dose: string, frequency: string) {
  await field('Medicine').fill(search);
  await page
    .getByRole('list', { name: 'Medicines found' })
    .getByRole('button', { name: row })
    .first()
    .click();
  await field('Dose').fill(dose);
  await page.getByRole('radiogroup', { name: 'Frequency' }).getByText(frequency).click();
}

/**
 * Reads the number out of the line that begins with "Checked for": "3 current medicines" gives 3,
 * and a line without such a number gives 0. The line itself must be on the screen.
 */
const countOfCurrent = () =>
  Number(/(\d+) current medicine/.exec(page.getByText(/^Checked for/).element().textContent ?? '')?.[1] ?? 0);

/**
 * Only orders of this patient that have both a time of prescribing and a unit of dose, which sets
 * them apart from other orders in the same collection.
 */
const ordered = async () =>
  (await world.records('ehr', 'orders')).filter(
    order => order.patientId === patient._id && order.prescribedAt && order.dosageUnit,
  );

// Follows the whole way once: one free medicine, one that needs approval, the signature, and what
// is stored at the end.
test('two medicines are ordered and signed, one of them after its approval was asked for', async () => {
  await write('metf', /^metformin 500\smg/, '500', 'Twice daily');
  expect(await seriousFindings()).toEqual([]);
  await expect.element(page.getByText(/^Checked for/)).toBeVisible();
  // Taken before anything is ordered, to be compared with the count at the end.
  const before = countOfCurrent();
  await button('Add In Rx').click();
  await expect
    .element(page.getByRole('list', { name: 'Medicines on the prescription' }))
    .toHaveTextContent(/metformin/);
  await write('amio', /^amiodarone 200\smg/, '200', 'Once daily');
  await expect.element(page.getByText(/Needs approval from Cardiology/)).toBeVisible();
  // Pressed without a justification first: the medicine must stay in the form, as the field for it
  // is filled in only afterwards.
  await button('Add In Rx').click();
  await field('Clinical justification (required)').fill('Fast atrial fibrillation');
  await button('Add In Rx').click();
  // Without a signature this must stop with a message and order nothing.
  await button('Continue').click();
  const unsigned = page.getByText('Please add your signature before continuing.');
  await expect.element(unsigned).toBeVisible();
  await button('Sign electronically').click();
  await expect.element(unsigned).not.toBeInTheDocument();
  // Slows the server down so that the loading state lasts long enough to be seen.
  await world.fail({ server: 'ehr', mode: 'slow' });
  await button('Continue').click();
  await expect.element(button('Continue')).toHaveAttribute('data-loading');
  // The form is empty again, and nothing in it is wrong.
  expect(field('Dose').element().getAttribute('aria-invalid')).not.toBe('true');
  // The orders go through only now, so the call of `onPrescribed` is waited for.
  await world.heal();
  await expect.poll(() => onPrescribed.mock.calls.length).toBe(1);
  const orders = await ordered();
  expect(orders.map(({ medicationName }) => medicationName).sort()).toEqual([
    'Amiodarone 200 mg',
    'Metformin 500 mg',
  ]);
  // Each of the two orders carries the signature, though it was given once.
  expect(orders.every(({ signature }) => signature)).toBe(true);
  // Both new orders count as current medicines, without the composer being opened again.
  await expect.poll(countOfCurrent).toBe(before + 2);
  const asked = await world.records('ehr', 'formulary-approvals');
  // A list matches only with the same length, so this also says that metformin asked for no
  // approval and that amiodarone asked just once.
  expect(asked.filter(({ patientId, orderId }) => orderId && patientId === patient._id)).toMatchObject([
    { clinicalJustification: 'Restricted medicine (approval: Cardiology): Fast atrial fibrillation' },
  ]);
});

// While the price is on its way, the form must not claim that there is none.
test('a price that is still being looked up is not told as none', async () => {
  await field('Medicine').fill('co-tri');
  const found = page.getByRole('list', { name: 'Medicines found' }).getByRole('button', { name: /BACTRIM/ });
  await expect.element(found.first()).toBeVisible();
  // Only after the list is there: the search itself stays fast, and what is slowed down is the
  // look-up that follows the choice.
  await world.fail({ mode: 'slow', path: 'medicines' });
  await found.first().click();
  await expect.element(page.getByText('dose missing')).toBeVisible();
  // `query` looks at once and does not wait. The line with "dose missing" was seen just before, so
  // the form is already showing the medicine at this moment.
  expect(page.getByText('Price not set at this pharmacy').query()).toBeNull();
  await world.heal();
  await expect.element(page.getByText(/ each$/)).toBeVisible();
});

// The warning alone does not stop anybody, but adding does until a reason is given, and the reason
// is stored with the order.
test('a medicine that the patient is allergic to is only ordered with a reason', async () => {
  await write('amox', /^amoxicillin 500\smg capsule/, '500', 'Three times daily');
  await expect.element(page.getByText(/^Penicillin allergy/).last()).toBeVisible();
  await button('Add In Rx').click();
  // The first attempt was made without a reason and is refused with this message.
  await expect.element(page.getByText('Say why it is given anyway, or choose another')).toBeVisible();
  await field('Why it is given anyway').fill('Tested: no allergy');
  await button('Add In Rx').click();
  await button('Sign electronically').click();
  await button('Continue').click();
  await expect.poll(ordered).toMatchObject([{ allergyOverrideReason: 'Tested: no allergy' }]);
});

// The medicine was harmless when it was added, so only a second check on "Continue" can find the
// allergy.
test('an allergy that was recorded after the medicine was written is asked about before it is signed', async () => {
  await write('metf', /^metformin 500\smg/, '500', 'Twice daily');
  await button('Add In Rx').click();
  await button('Sign electronically').click();
  // Changed on the server behind the open composer, which still holds the earlier allergies.
  await world.put('ehr', 'patients', [{ _id: patient._id, allergies: ['Penicillin', 'Metformin'] }]);
  await button('Continue').click();
  await expect
    .element(page.getByText(/Metformin allergy.*recorded after the medicine was written/))
    .toBeVisible();
  // The question has to come before anything is ordered, not after.
  expect(await ordered()).toEqual([]);
  // The line goes back into the form, where the reason is asked for, and returns with "Update Rx".
  // The signature is not given a second time.
  await button(/^Edit metformin/i).click();
  await field('Why it is given anyway').fill('Only a bad taste');
  await button('Update Rx').click();
  await button('Continue').click();
  await expect.poll(ordered).toMatchObject([{ allergyOverrideReason: 'Only a bad taste' }]);
});

// The first "Continue" must stop and tell of the discharge; the second one confirms and orders.
test('an order for somebody who was discharged from their ward meanwhile is asked about', async () => {
  const patients = await world.records<Held & OrderPatient>('ehr', 'patients');
  // Dates as text compare from the left: '1989-12-31' is before '1990', while '1990-01-01' is not.
  // A missing date compares as false, so such a patient is left out.
  const adults = new Map(patients.filter(each => each.dateOfBirth! < '1990').map(each => [each._id, each]));
  const stay = (await world.records('ehr', 'encounters')).find(
    ({ type, status, patientId }) => type === 'IPD' && status === 'active' && adults.has(String(patientId)),
  )!;
  // The composer from `beforeEach` has to go first, or there would be two of each field on the
  // page.
  await screen.unmount();
  screen = await open(adults.get(String(stay.patientId)));
  await write('zinc', /^zinc/, '20', 'Once daily');
  await button('Add In Rx').click();
  await button('Sign electronically').click();
  // The stay ends after the signature and before "Continue", so the composer was opened while it
  // was still active.
  await world.put('ehr', 'encounters', [{ _id: stay._id, status: 'completed' }]);
  await button('Continue').click();
  await expect.element(page.getByText(/has left the ward meanwhile/)).toBeVisible();
  expect(onPrescribed).not.toHaveBeenCalled();
  // Pressed again after the notice, with nothing else changed.
  await button('Continue').click();
  await expect.poll(() => onPrescribed.mock.calls.length).toBe(1);
});

// Runs the same situation twice, with and without an allergy, to show that the missing offer comes
// from the allergy.
test('of the similar medicines in stock none is offered that the patient is allergic to', async () => {
  // The page has read its list before the stock changes.
  await searchPrescribableDrugs('metf');
  // Takes the 500 mg strength of both medicines out of stock, in whatever case their names are
  // written.
  const drugs = await world.records('ehr', 'facility-drugs');
  const gone = drugs.filter(
    ({ genericName, strength }) =>
      strength === '500 mg' && ['amoxicillin', 'metformin'].includes(String(genericName).toLowerCase()),
  );
  await world.put(
    'ehr',
    'facility-drugs',
    gone.map(({ _id }) => ({ _id, quantityOnHand: 0 })),
  );
  const similar = page.getByRole('region', { name: 'Similar medicines in stock' });
  await write('amox', /^amoxicillin 500\smg capsule/, '500', 'Three times daily');
  // The medicines are counted together with the reason, instead of being left out in silence.
  await expect.element(similar.getByText(/^\d held back: Penicillin allergy$/)).toBeVisible();
  // The region has no button, so nothing in it can be chosen.
  expect(similar.getByRole('button').elements()).toEqual([]);
  // The counterpart: metformin meets no allergy here, and another strength of it is offered.
  await write('metf', /^metformin 500\smg/, '500', 'Twice daily');
  await expect.element(similar.getByRole('button', { name: /^metformin 850\smg/i })).toBeVisible();
});

// Covers the same medicine twice and two different ones that affect each other.
test('medicines of one prescription are checked against each other', async () => {
  await write('warf', /^warfarin/, '5', 'Once daily');
  await button('Add In Rx').click();
  // Also where the server only knows what the patient takes already.
  await world.fail({ server: 'ehr', mode: 'status', status: 400, path: '/check-warnings', times: 1 });
  // The failing answer applies to one request only. Even so, the duplicate has to be found from
  // the lines of the prescription itself, and the check must not be shown as not done.
  await write('warf', /^warfarin/, '3', 'Once daily');
  await expect.element(page.getByText(/^Warfarin is on this prescription already/i)).toBeVisible();
  await expect.element(page.getByText('Allergies and interactions not checked')).not.toBeInTheDocument();
  // Empties the form only; the first warfarin stays on the prescription and meets the next
  // medicine.
  await button('Clear').click();
  await write('ibup', /^ibuprofen/, '400', 'Three times daily');
  await expect.element(page.getByText(/strengthens warfarin.*Warfarin is prescribed with it/)).toBeVisible();
  // A serious interaction asks for a reason just as an allergy does.
  await button('Add In Rx').click();
  await expect.element(page.getByText('Say why it is given anyway, or choose another')).toBeVisible();
});

// Goes through the answers of the dialog that comes when a medicine is picked while another one is
// still in the form.
test('a medicine that was written is not lost when another one is taken up', async () => {
  // Looked for inside the dialog, so that a button of the form behind it cannot be hit.
  const answer = (name: string) => page.getByRole('dialog').getByRole('button', { name });
  const lines = page.getByRole('list', { name: 'Medicines on the prescription' });
  // Like `write`, but it stops after picking, since the dialog comes before the fields can be
  // filled in.
  const find = async (search: string, row: RegExp) => {
    await field('Medicine').fill(search);
    await page
      .getByRole('list', { name: 'Medicines found' })
      .getByRole('button', { name: row })
      .first()
      .click();
  };
  // Filled in but not added, so picking another medicine would lose it.
  await write('metf', /^metformin 500\smg/, '500', 'Twice daily');
  await find('ibup', /^ibuprofen/);
  await answer('Go back to it').click();
  await expect.element(field('Dose')).toHaveValue('500');
  await button('Add In Rx').click();
  await expect.element(lines.getByText(/metformin/i)).toBeVisible();

  // Whoever looks at a line and goes on to the next medicine means to add it, not to replace the line.
  await lines.getByRole('button', { name: /^Edit metformin/i }).click();
  // The same pick, while an existing line is open for editing: here "Keep it" leaves the line in
  // the form with its dose.
  await find('ibup', /^ibuprofen/);
  await answer('Keep it').click();
  await expect.element(field('Dose')).toHaveValue('500');
  await find('ibup', /^ibuprofen/);
  // Only this answer lets the new medicine into the form, and the dose of the old one must not
  // come along.
  await answer('Replace it').click();
  await expect.element(field('Dose')).toHaveValue('');
});

/**
 * Leaves one order on the server that has no signature: the order is taken, and the signing is
 * refused. Both tests below begin from here.
 */
async function orderUnsigned() {
  await write('metf', /^metformin 500\smg/, '500', 'Twice daily');
  await button('Add In Rx').click();
  // Set before "Continue" and valid for one request only, so a later attempt to sign goes through.
  await world.fail({ server: 'ehr', mode: 'status', status: 422, path: '/sign', times: 1 });
  await button('Sign electronically').click();
  await button('Continue').click();
  // Waited for, so that the refusal has arrived before the test goes on.
  await expect.element(page.getByText(/^0 of 1 prescription\(s\) sent successfully/)).toBeVisible();
}

// The order left without a signature is kept for its patient and signed later, instead of being
// made anew.
test('what could not be signed is not ordered twice, also after the session has ended', async () => {
  await orderUnsigned();
  // Raised before the composer goes away. This is what differs from the next test, where leaving
  // the form withdraws the order.
  raise('velto:session-expired', { message: 'Session expired' });
  await screen.unmount();
  // Whoever is opened first is somebody else: nothing of it stands there.
  const other = (await world.records<Held & OrderPatient>('ehr', 'patients')).find(
    each => !each.isDeceased && each._id !== patient._id,
  )!;
  // Somebody else must find an empty prescription, although an order is still waiting for its
  // signature.
  screen = await open(other);
  await expect.element(page.getByText('No medicine added yet.')).toBeVisible();
  await screen.unmount();
  screen = await open();
  // Nothing is written or added again, only signed.
  await button('Sign electronically').click();
  await button('Continue').click();
  // Exactly one order in the list, now signed; a second one would make the lengths differ.
  await expect.poll(ordered).toMatchObject([{ signature: expect.anything() }]);
});

// Here the session goes on, so nobody would come back to the order by signing in again.
test('an order without a signature is withdrawn when the form is left for another view', async () => {
  await orderUnsigned();
  await screen.unmount();
  // The order stays in the records and is marked as discontinued, rather than being deleted.
  await expect.poll(ordered).toMatchObject([{ status: 'discontinued' }]);
});

// Order and signature are both kept on the device, and the signature must find its order once the
// server has given that order an identifier.
test('without a connection the order and its signature wait, and belong together once they are sent', async () => {
  // Waits until the allergies are loaded, because the record cannot be read once the connection is
  // gone.
  await expect.element(page.getByRole('region', { name: 'Allergies' })).toHaveTextContent('Penicillin');
  // Fills the cache of the formulary, from which the search works without a connection.
  await searchPrescribableDrugs('metf');
  await world.fail({ mode: 'down' });
  await write('metf', /^metformin 500\smg/, '500', 'Twice daily');
  await expect.element(page.getByText('Allergies and interactions not checked')).toBeVisible();
  await button('Add In Rx').click();
  await button('Sign electronically').click();
  await button('Continue').click();
  await expect.element(page.getByText(/on this device only/)).toBeVisible();
  // Waiting to be sent counts as prescribed, so the caller hears of it before the server has
  // anything.
  expect(onPrescribed).toHaveBeenCalled();
  await world.heal();
  // Has to run before the waiting requests are sent, so that it sees the order arrive; it returns
  // the function that ends it.
  const stop = watchSignedOrders();
  await expect
    .poll(async () => {
      // Sent again at each turn of the poll, since the order has to be there before its signature
      // can follow.
      await apiClient.syncPending({ force: true });
      return ordered();
    })
    .toMatchObject([{ signature: expect.stringMatching(/^data:image/) }]);
  const [order] = await ordered();
  // The signature is noted under the identifier that the order has on the server, and under no
  // other key.
  await expect
    .poll(() => Object.keys(JSON.parse(localStorage.getItem('velto_esig_orders') ?? '{}')))
    .toEqual([order!._id]);
  // Ends the watching that was started in this test.
  stop();
});
