/*
 * Drives the sample collection screen in a browser, from the button of a row through the results
 * dialog to what the page or the server's records say afterwards. A fresh world of servers and a
 * scientist's session are set up before each test and shared through two module variables. Where a
 * test needs special records, it puts them into the world before it opens the screen. After a step
 * that moves the focus, the tests wait for it, since keys typed too early would go elsewhere.
 */
import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { lisClient } from '#core/lab/lisClient';
import type { StoredSessionUser } from '#core/session/sessionStore';
import type { TestWorld } from '#servers/kit/testWorld';
import { startLabWork } from '#ui/testing/startLabWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { SampleCollectionsView } from '../collection/SampleCollectionsView';
import { labRequestsService } from '../services/labRequestsService';

let world: TestWorld;
let user: StoredSessionUser;

beforeEach(async () => {
  ({ world, user } = await startLabWork('scientist'));
});

/** As a scanner does: a key each millisecond, into whatever has the focus, however busy the page is. */
function scan(code: string): void {
  // The stamps are counted, not measured: a code of eight characters gets t to t+7 and its Enter
  // t+8, even where handling one key takes much longer.
  let at = performance.now();
  const press = (key: string) => {
    const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true });
    // The browser stamps an event when it is made, and timeStamp has no setter; an own property
    // hides the inherited one.
    Object.defineProperty(event, 'timeStamp', { value: at++ });
    // Looked up anew for each key, so a handler that moves the focus also moves the rest of the
    // code.
    document.activeElement?.dispatchEvent(event);
  };
  for (const key of code) {
    press(key);
    // A keydown made by a script types nothing by itself, so the character has to be inserted
    // separately.
    document.execCommand('insertText', false, key);
  }
  press('Enter');
}

const open = () =>
  render(
    <VeltoProvider>
      <SampleCollectionsView user={user} onNavigate={() => {}} onLogout={() => {}} />
    </VeltoProvider>,
  );

test('the next tube that is scanned types nothing into the form of the one before', async () => {
  await open();
  await page
    .getByRole('button', { name: /^Enter Results/ })
    .first()
    .click();
  const form = page.getByRole('dialog');
  const value = form.getByRole('textbox').first();
  await expect.element(value).toHaveFocus();
  await value.fill('4.2');
  const shown = form.element().textContent ?? '';
  const samples = await world.records('lis', 'samples');
  // A barcode that the open form does not show belongs to another sample, which is what the alert
  // has to be about.
  const other = samples.find(
    each => each.barcode && !shown.includes(String(each.barcode)) && each.status === 'collected',
  )!;
  scan(String(other.barcode));
  // Waiting for the alert comes first: the value and the focus say something only once the scan
  // has been dealt with.
  await expect.element(form.getByRole('alert')).toHaveTextContent(/belongs to .*Close this form first/);
  await expect.element(value).toHaveValue('4.2');
  await expect.element(value).toHaveFocus();
});

test('what was noted when the sample was taken is read by whoever measures it, and on the report', async () => {
  const samples = await world.records('lis', 'samples');
  const notes = 'Taken from the arm with the drip';
  // Every sample gets the note, so it does not matter which row turns out to be the first.
  await world.put(
    'lis',
    'samples',
    samples.map(({ _id }) => ({ _id: String(_id), notes })),
  );
  await open();
  await page
    .getByRole('button', { name: /^Enter Results/ })
    .first()
    .click();
  await expect.element(page.getByRole('dialog').getByRole('note').first()).toHaveTextContent(notes);
  const report = await labRequestsService.getReport(String(samples[0]!.requestId));
  expect(report.sampleNotes).toBe(notes);
});

test('one Enter too many after a critical value was saved tells nobody of it', async () => {
  await open();
  const row = page.getByRole('row').filter({ hasText: 'Potassium' });
  await row
    .getByRole('button', { name: /^Enter Results/ })
    .first()
    .click();
  const values = page.getByRole('dialog').getByRole('table').getByRole('textbox');
  await expect.element(values.first()).toHaveFocus();
  for (const value of values.all()) await value.fill('0.1');
  await page.getByRole('button', { name: 'Save Results' }).click();
  await page.getByRole('button', { name: 'It was measured so' }).click();
  // The keys below go to whatever has the focus, so the form for telling somebody has to have it
  // before they are pressed.
  await expect.element(page.getByLabelText(/^Notified To/)).toHaveFocus();
  await userEvent.keyboard('{Enter}{Escape}');
  await expect.element(page.getByText('Nobody has been told yet')).toBeVisible();
});

test('of a walk-in without a doctor the laboratory reads whom to call about a critical value', async () => {
  // The quotes belong to the search: "K" is found as a whole code, while "CK" does not match.
  const asked = (await world.records('lis', 'requests')).filter(
    ({ status, tests }) => status === 'sample_collected' && JSON.stringify(tests).includes('"K"'),
  );
  const ana = { _id: 'ana', firstName: 'Ana', lastName: 'Vagi', phoneNumber: '7133 4499' };
  await world.put('lis', 'patients', [ana]);
  // With facility, doctor and requester emptied, the patient's own number is the one left to call.
  const alone = { patientId: 'ana', requestingFacilityId: '', doctorId: '', requestedById: '' };
  await world.put(
    'lis',
    'requests',
    asked.map(({ _id }) => ({ ...alone, _id: String(_id), requestingClinicianName: '' })),
  );
  await open();
  const row = page.getByRole('row').filter({ hasText: 'Potassium' }).filter({ hasText: 'Ana Vagi' });
  await row
    .getByRole('button', { name: /^Enter Results/ })
    .first()
    .click();
  const values = page.getByRole('dialog').getByRole('table').getByRole('textbox');
  await expect.element(values.first()).toHaveFocus();
  for (const value of values.all()) await value.fill('0.1');
  await page.getByRole('button', { name: 'Save Results' }).click();
  await page.getByRole('button', { name: 'It was measured so' }).click();
  await expect.element(page.getByText('Call the patient: 7133 4499')).toBeVisible();
});

test('whoever goes back from the question about germs in blood has alarmed nobody', async () => {
  const [wanted] = (await world.records('lis', 'requests')).filter(
    ({ status, tests }) => status === 'approved' && JSON.stringify(tests).includes('"BC"'),
  );
  const sample = { barcode: 'CULTURE1', sampleType: 'Blood' };
  // The request is only approved so far; its sample has to be collected before the screen offers
  // to enter results.
  await lisClient.post(`/laboratory/requests/${wanted!._id}/collect-sample`, sample);
  await open();
  const row = page.getByRole('row').filter({ hasText: 'Blood culture' });
  await row
    .getByRole('button', { name: /^Enter Results/ })
    .first()
    .click();
  const values = page.getByRole('dialog').getByRole('table').getByRole('textbox');
  await expect.element(values.first()).toHaveFocus();
  // All boxes get a 4 first, then the one for the culture is overwritten; the other way round the
  // finding would be lost.
  for (const value of values.all()) await value.fill('4');
  await page.getByRole('textbox', { name: 'Blood culture' }).fill('Gram-negative rods');
  await page.getByRole('button', { name: 'Save Results' }).click();
  await expect.element(page.getByRole('button', { name: 'It is critical' })).toBeVisible();
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByText('Nothing was saved yet.')).toBeVisible();
  // The message on the page is not enough: the server's records must not hold the finding either.
  expect(JSON.stringify(await world.records('lis', 'results'))).not.toContain('Gram-negative rods');
});
