/*
 * These tests drive the whole dispensing screen in a browser against the servers of a test world,
 * and check both what the screen says and what the records hold afterwards. `beforeEach` signs in
 * a pharmacist and sets `world` and `open`, which the tests share. Nothing is rendered until a
 * test calls `open`, so records and server failures can be laid down first. Many tests call
 * `prescribe`, narrow its three orders by cancelling some, work the screen by role and name, and
 * read the result back through `held`. Where records change behind an open screen, some tests
 * raise `velto:data-changed` to tell it.
 */
import { beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { raise } from '#core/events/windowEvents';
import type { TestWorld } from '#servers/kit/testWorld';
import { seriousFindings } from '#ui/testing/accessibility';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { DispensingHub } from './DispensingHub';

/** Everybody's of the sample hospital. */
const SAMPLE_PASSWORD = 'Hospital1!';
let world: TestWorld;
let open: () => Promise<unknown>;

beforeEach(async () => {
  const work = await startWork('pharmacist');
  world = work.world;
  open = () =>
    render(
      <VeltoProvider>
        <DispensingHub user={work.user} onNavigate={() => {}} onLogout={() => {}} />
      </VeltoProvider>,
    );
});

/**
 * A string name matches any button that contains it, which is why the plain "Dispense" button is
 * looked up with `exact: true` elsewhere.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name });
/**
 * The word boundary keeps RX-10 or RX-12 from matching. RX-1-B would still match, because a hyphen
 * ends the word.
 */
const openOnBench = async () => {
  await page.getByText('Bench', { exact: true }).click();
  await page
    .getByRole('region', { name: 'Queue' })
    .getByRole('button', { name: /RX-1\b/ })
    .click();
};
/**
 * Reads the table anew on each call, so it shows the record as it is now; an id that is not there
 * gives undefined, hence the `?.` at many callers.
 */
const held = async (table: string, id: string) =>
  (await world.records('ehr', table)).find(each => each._id === id);

/** One prescription of three medicines: a controlled one, one of which there is too little, and a plain one. */
async function prescribe() {
  const all = await world.records('ehr', 'orders');
  // A confirmed order from the sample data serves as the template, so fields not set below keep
  // realistic values. One with an override reason is passed over, as its allergy question would
  // already be answered.
  const model = all.find(
    each => each.status === 'confirmed' && each.prescriptionId && !each.allergyOverrideReason,
  )!;
  // The position decides the id: o0 is Morphine, o1 Aspirin, o2 Furosemide. The tests cancel and
  // check orders by these ids, so the order of the lines must stay. The number is the quantity
  // prescribed.
  const lines = [
    ['Morphine', '10 mg', 10],
    ['Aspirin', '100 mg', 28],
    ['Furosemide', '40 mg', 14],
  ] as const;
  const stock = await world.records('ehr', 'pharmacy-stock');
  // The shared order number and `prescriptionId` make the three orders one prescription. Each
  // takes its drug code from the stock entry with the same name, strength and form, so the shelf
  // can be found for it.
  const orders = lines.map(([name, strength, quantityPrescribed], at) => ({
    ...model,
    _id: `o${at}`,
    id: `o${at}`,
    orderNumber: 'RX-1',
    prescriptionId: 'three',
    priority: 'urgent',
    medicationName: `${name} ${strength}`,
    genericName: name,
    strength,
    dosageForm: 'tablet',
    totalDispensed: 0,
    drugCode: stock.find(
      each => each.medicineName === name && each.strength === strength && each.dosageForm === 'tablet',
    )!.drugCode,
    quantityPrescribed,
    createdAt: '2020-01-01T00:00:00.000Z',
  }));
  // What else the patient takes may speak against one of the three.
  const others = all.filter(each => each.patientId === model.patientId);
  // The template order belongs to the same patient and is therefore cancelled along with the
  // others. Only `_id` and the changed field are put, here and in the tests; the remaining fields
  // are expected to stay.
  await world.put('ehr', 'orders', [...others.map(({ _id }) => ({ _id, status: 'cancelled' })), ...orders]);
  for (const [at, quantity] of [40, 5, 40].entries()) {
    // The first batch of each medicine gets the whole amount and the others zero, so the totals
    // are exactly 40, 5 and 40 however many batches there are. For Aspirin that means 5 on the
    // shelf against 28 prescribed, so 23 are short, a figure that later tests expect.
    const batches = stock.filter(each => each.drugCode === orders[at]!.drugCode);
    await world.put(
      'ehr',
      'pharmacy-stock',
      batches.map((each, nth) => ({ ...each, quantity: nth === 0 ? quantity : 0, expiryDate: '2090-01-31' })),
    );
  }
}

test('beside the strength, the quantities of a prescription name the dose', async () => {
  await prescribe();
  // Changes only the Aspirin. Its strength stays 100 mg while the dose becomes 300 mg, so the two
  // figures cannot be mistaken for each other, and `stat` is expected in words as "at once, one
  // dose".
  await world.put('ehr', 'orders', [{ _id: 'o1', dosage: '300 mg', dosageUnit: '', frequency: 'stat' }]);
  await open();
  await page
    .getByRole('row')
    .filter({ hasText: 'RX-1' })
    .getByRole('button', { name: /^Edit Quantities/ })
    .click();
  // The pattern spells out the non-breaking spaces that hold each number to its unit.
  await expect
    .element(page.getByRole('dialog').getByText(/^100\u00A0mg · dose 300\u00A0mg · at once, one dose/))
    .toBeVisible();
});

// Aspirin is asked for beyond its stock on purpose: 28 against 5. Morphine and Furosemide must
// still go out, giving 2 of 3, and the Aspirin must stay confirmed with the reason shown.
test('each medicine is handed out by itself: the witness signs in, what is short stays with its reason', async () => {
  await prescribe();
  await open();
  await openOnBench();
  await expect.element(page.getByText('5\u00A0tablets in stock')).toBeVisible();
  // Runs after the stock figure has appeared, so the accessibility check sees the filled bench and
  // not its loading state.
  expect(await seriousFindings()).toEqual([]);
  const aspirin = page.getByRole('textbox', { name: 'Quantity of Aspirin 100 mg' });
  // The field starts with what the shelf can give, 5, and not with the 28 prescribed. The test
  // then raises it to provoke the failure.
  await expect.element(aspirin).toHaveValue('5');
  await aspirin.fill('28');
  await page.getByRole('button', { name: 'Dispense', exact: true }).click();

  const dialog = page.getByRole('dialog');
  await dialog.getByRole('textbox', { name: 'Witness email or username' }).fill('seniorpharmacist');
  await dialog.getByRole('textbox', { name: 'Witness password' }).fill(SAMPLE_PASSWORD);
  await dialog.getByRole('button', { name: 'Confirm as witness' }).click();
  await expect
    .element(page.getByText(/^RX-1 for .*: Dispensed 2 of 3 medications\. Failed: Aspirin 100 mg/))
    .toBeVisible();
  await expect
    .element(
      page.getByText('Not enough stock: 5 available across all batches, 28 requested.', { exact: true }),
    )
    .toBeVisible();
  expect(
    (await Promise.all(['o0', 'o1', 'o2'].map(id => held('orders', id)))).map(each => each?.status),
  ).toEqual(['dispensed', 'confirmed', 'dispensed']);
  // The controlled medicine must also leave an entry in the register, with its full amount of 10
  // and the name of the witness who signed in.
  const register = await world.records('ehr', 'controlled-logs');
  const entry = register.find(each => each.orderId === 'o0');
  expect(entry).toMatchObject({ orderId: 'o0', quantityDispensed: 10, witnessName: 'Miriam Haro' });
});

// Morphine is moved behind the other two by a later creation time. Were the medicines handed out
// one by one before the witness is asked for, Furosemide would already be gone when the dialog is
// cancelled.
test('whoever cancels at the witness hands out nothing of the prescription', async () => {
  await prescribe();
  // Ordered after the others, which need none.
  await world.put('ehr', 'orders', [{ _id: 'o0', createdAt: '2020-01-01T00:01:00.000Z' }]);
  await open();
  await openOnBench();
  await expect.element(page.getByText('5\u00A0tablets in stock')).toBeVisible();
  // A part amount brings up a question about what is owed, as the part fill test shows. The full
  // 28 leads on to the witness dialog.
  await page.getByRole('textbox', { name: 'Quantity of Aspirin 100 mg' }).fill('28');
  await page.getByRole('button', { name: 'Dispense', exact: true }).click();
  await page
    .getByRole('dialog', { name: 'Witness required' })
    .getByRole('button', { name: 'Cancel' })
    .click();
  await expect
    .element(page.getByText(/^RX-1 for .*: Dispensed 0 of 3 medications\. .*stopped at the witness/))
    .toBeVisible();
  // `totalDispensed` was set to 0 by `prescribe`, so three zeros prove that no part amount was
  // booked either.
  const orders = await Promise.all(['o0', 'o1', 'o2'].map(id => held('orders', id)));
  expect(orders.map(each => each?.totalDispensed)).toEqual([0, 0, 0]);
});

test('at the bench nothing is handed out before its batch stands there', async () => {
  await prescribe();
  // Must come before `open`, so that the first reading of the stock is already slow and the
  // waiting state can be seen.
  await world.fail({ mode: 'slow', path: 'stock' });
  await open();
  await openOnBench();
  await expect.element(page.getByText('Looking…')).toBeVisible();
  const dispense = page.getByRole('button', { name: 'Dispense', exact: true });
  await expect.element(dispense).toBeDisabled();
  // Ends the slowness; the button may become usable only now that the batch can be shown.
  await world.heal();
  await expect.element(dispense).toBeEnabled();
  await expect.element(page.getByText('5\u00A0tablets in stock')).toBeVisible();
});

test('what was dispensed stands in the place of its row, and no other patient comes under the pointer', async () => {
  await prescribe();
  // Leaves only the 14 Furosemide tablets, so a single dispensing finishes the prescription.
  await world.put('ehr', 'orders', [
    { _id: 'o0', status: 'cancelled' },
    { _id: 'o1', status: 'cancelled' },
  ]);
  await open();
  const dispense = button('Dispense RX-1');
  await expect.element(dispense).toBeEnabled();
  // Measures the second row of the list. `toJSON` turns the rectangle into a plain object, so the
  // comparison below is by numbers: position and size must both be unchanged.
  const placeOfNext = () =>
    document.querySelector('tr[data-index="1"]')?.getBoundingClientRect().toJSON() as unknown;
  const before = placeOfNext();
  await dispense.click();
  await page.getByRole('dialog').getByRole('button', { name: 'Dispense' }).click();
  await expect.element(page.getByText(/dispensed 14.tablets of Furosemide 40.mg$/)).toBeVisible();
  // The record is polled because the click returns before the server has written it.
  await expect.poll(async () => (await held('orders', 'o2'))?.status).toBe('dispensed');
  await button('Mark Collected').click();
  await expect.element(page.getByText('Collected', { exact: true })).toBeVisible();
  expect(placeOfNext()).toEqual(before);
  // The notice that took the place of the finished row must not keep the list from counting as
  // empty when a search finds nothing.
  await page.getByPlaceholder('Patient or prescription').fill('Nobody of that name');
  await expect.element(page.getByText('No prescription matches this search.')).toBeVisible();
});

test('what is left of a prescription comes back into its place in the queue', async () => {
  await prescribe();
  // With Morphine gone no witness is needed. Aspirin goes out with the 5 in stock, and 28 less 5
  // leaves the 23 that the button and the row name.
  await world.put('ehr', 'orders', [{ _id: 'o0', status: 'cancelled' }]);
  await open();
  const dispense = button('Dispense RX-1');
  await dispense.click();
  await button('Dispense, 23 owing').click();
  // Until this is pressed the notice stands where the row was; afterwards the row must be back
  // with its own Dispense button.
  await button('Show the rest').click();
  await expect.element(page.getByText('5/28 dispensed — 23 owing')).toBeVisible();
  await expect.element(dispense).toBeVisible();
});

test('whoever lies on the bench stays there when somebody more urgent comes before them, who is next', async () => {
  // Opened before `prescribe`, so that somebody else already lies on the bench when the urgent
  // prescription arrives.
  await open();
  await page.getByText('Bench', { exact: true }).click();
  const onBench = () => document.querySelector('form.dq-card')?.getAttribute('aria-label');
  // The card appears only after the queue has loaded. Without this wait `before` could be
  // undefined, and the later comparison would prove nothing.
  await expect.poll(onBench).toBeTruthy();
  const before = onBench();
  await prescribe();
  // Tells the open screen that orders changed behind its back, so that it reads the queue again.
  raise('velto:data-changed', { collections: ['orders'] });
  await expect
    .element(page.getByRole('region', { name: 'Queue' }).getByRole('button', { name: /RX-1\b/ }))
    .toBeVisible();
  expect(onBench()).toBe(before);

  const patients = await world.records('ehr', 'patients');
  // Builds the same label as the card's form, which is the only link from what is on screen back
  // to the patient in the records.
  const labelOf = (id: unknown) => `Prescription of ${patients.find(each => each._id === id)?.fullName}`;
  const orders = await world.records('ehr', 'orders');
  // Every order of the patient on the bench is marked dispensed, so that nothing of theirs can
  // hold the place. The urgent newcomer must then be next.
  const handedOut = orders.filter(({ patientId }) => labelOf(patientId) === before);
  await world.put(
    'ehr',
    'orders',
    handedOut.map(({ _id }) => ({ _id, status: 'dispensed' })),
  );
  raise('velto:data-changed', { collections: ['orders'] });
  await expect.poll(onBench).toBe(labelOf((await held('orders', 'o0'))?.patientId));
});

test('a search on the bench begins with the first that it finds, whoever stood there', async () => {
  await prescribe();
  await open();
  await openOnBench();
  // The digit in the pattern picks out the buttons that stand for a prescription, leaving aside
  // others in the region.
  const queue = page.getByRole('region', { name: 'Queue' }).getByRole('button', { name: /RX-\d/ });
  // Skips the first button and takes the order number from the text of the second, so the test
  // does not depend on which sample prescription stands there.
  const [, second = ''] = queue.elements().map(each => /RX-\d+/.exec(each.textContent ?? '')?.[0]);
  const { prescriptionId } = (await world.records('ehr', 'orders')).find(
    each => each.orderNumber === second,
  )!;
  // All orders of that prescription are renamed together, so it stays one entry. The search for
  // "RX-1" then finds exactly two: RX-1 and RX-1-B.
  const own = (await world.records('ehr', 'orders')).filter(each => each.prescriptionId === prescriptionId);
  await world.put(
    'ehr',
    'orders',
    own.map(({ _id }) => ({ _id, orderNumber: 'RX-1-B' })),
  );
  // Puts the last of the queue on the bench, so that the search has to move away from it to its
  // own first hit.
  await queue.last().click();
  const search = page.getByPlaceholder('Patient or prescription');
  await search.fill('RX-1');
  await expect.poll(() => queue.elements().length).toBe(2);
  await expect.element(queue.first()).toHaveAttribute('aria-current', 'true');

  // Whoever stays on the bench through a search is followed by the next, not by those passed over.
  await queue.last().click();
  // With the search cleared the full queue is back, and RX-1-B stands second again with others
  // before and after it.
  await search.fill('');
  await expect.poll(() => queue.elements().length).toBeGreaterThan(2);
  await world.put(
    'ehr',
    'orders',
    own.map(({ _id }) => ({ _id, status: 'dispensed' })),
  );
  raise('velto:data-changed', { collections: ['orders'] });
  await expect.poll(() => queue.elements().some(each => each.textContent?.includes('RX-1-B'))).toBe(false);
  // Once RX-1-B has left index 1, the one that stood at index 2 moves up into it and must be
  // current. Index 0 would mean the bench had jumped back to the start.
  await expect.element(queue.nth(1)).toHaveAttribute('aria-current', 'true');
});

test('a code that leads to another medicine is shown, and nothing leaves the shelf before somebody says so', async () => {
  await prescribe();
  const { drugCode } = (await held('orders', 'o1'))!;
  // The Furosemide order now carries the drug code and strength of Aspirin, so the shelf answers
  // with a medicine of another name. Three tablets are within the 5 in stock, so no shortage
  // interferes.
  await world.put('ehr', 'orders', [
    { _id: 'o0', status: 'cancelled' },
    { _id: 'o1', status: 'cancelled' },
    { _id: 'o2', drugCode, strength: '100 mg', quantityPrescribed: 3 },
  ]);
  await open();
  await openOnBench();
  await expect.element(page.getByText('Not called what was ordered:')).toBeVisible();
  const dispense = page.getByRole('button', { name: 'Dispense', exact: true });
  await dispense.click();
  await button('Do not dispense').click();
  await expect
    .element(page.getByText(/was not confirmed as the medicine that was ordered/).first())
    .toBeVisible();
  // A refusal must leave the order untouched, so that the same button can be pressed again and
  // answered the other way.
  expect((await held('orders', 'o2'))?.status).toBe('confirmed');
  await dispense.click();
  await button('Dispense Aspirin 100 mg tablet').click();
  await expect.poll(async () => (await held('orders', 'o2'))?.status).toBe('dispensed');
});

// The string fills the test's name and also decides below whether the allergy is recorded before
// or after the screen opens.
test.each(['after the approval', 'while it lies on the bench'])(
  'an allergy that was recorded %s is asked about before anything is handed out',
  async when => {
    await prescribe();
    await world.put('ehr', 'orders', [
      { _id: 'o0', status: 'cancelled' },
      { _id: 'o2', status: 'cancelled' },
      { _id: 'o1', quantityPrescribed: 3 },
    ]);
    const { patientId } = (await held('orders', 'o1'))!;
    const record = () => world.put('ehr', 'patients', [{ _id: String(patientId), allergies: ['Aspirin'] }]);
    if (when === 'after the approval') await record();
    await open();
    await openOnBench();
    const dispense = page.getByRole('button', { name: 'Dispense', exact: true });
    await expect.element(dispense).toBeEnabled();
    // The bench is already filled and no change event is raised, so the question has to come up
    // although the screen was not told of the allergy.
    if (when !== 'after the approval') await record();
    await dispense.click();
    await expect.element(page.getByRole('alert').filter({ hasText: /^Aspirin allergy/ })).toBeVisible();
    await button('Go back').click();
    expect((await held('orders', 'o1'))?.status).toBe('confirmed');
  },
);

test('what lies ready is not given against an allergy that was recorded since, unless somebody says why', async () => {
  const { _id, patientId } = (await world.records('ehr', 'dispensings')).find(each => !each.collectedAt)!;
  // Rewrites a dispensing that nobody has collected yet, giving it a number to search for and a
  // medicine that the new allergy speaks against.
  await world.put('ehr', 'dispensings', [
    { _id: String(_id), drugName: 'Ibuprofen 400 mg', orderNumber: 'RX-7', batchAllocations: [] },
  ]);
  // This allergy is a record of its own in the `allergies` table, unlike the list on the patient
  // that the test above fills.
  await world.put('ehr', 'allergies', [
    { patientId, allergen: 'Ibuprofen', type: 'medication', severity: 'severe', status: 'active' },
  ]);
  await open();
  await page.getByText('Collection', { exact: true }).click();
  await page.getByRole('searchbox').fill('RX-7');
  const give = button(/^Mark Collected/);
  await give.click();
  await button('Keep it here').click();
  await expect.element(page.getByText(/^Ibuprofen 400 mg stays here/)).toBeVisible();
  // Keeping it here must not book a collection. The second attempt below does so, but only with a
  // reason.
  expect((await held('dispensings', String(_id)))?.collectedAt).toBeUndefined();
  await give.click();
  await page.getByRole('textbox', { name: 'Reason' }).fill('It was aspirin');
  await button('Give it anyway').click();
  await expect.poll(async () => (await held('dispensings', String(_id)))?.status).toBe('collected');
  // The array must match in length as well, so exactly one note is written, and none for the
  // attempt that was broken off.
  expect(await world.records('ehr', 'override-notes')).toMatchObject([{ note: 'It was aspirin' }]);
});

test('after a part fill the rest is owed, and handed out only once its amount is entered', async () => {
  await prescribe();
  await world.put(
    'ehr',
    'orders',
    ['o0', 'o1'].map(_id => ({ _id, status: 'cancelled' })),
  );
  const { drugCode } = (await held('orders', 'o2'))!;
  const batches = (await world.records('ehr', 'pharmacy-stock')).filter(each => each.drugCode === drugCode);
  // Blanks the batch numbers. Such stock must be named as a batch without a number and still count
  // as usable.
  await world.put(
    'ehr',
    'pharmacy-stock',
    batches.map(({ _id }) => ({ _id, batchNumber: '' })),
  );
  await open();
  await openOnBench();
  await expect.element(page.getByText('Batch without a number')).toBeVisible();
  // `elements()` looks once and does not wait, so it has to follow the line above, which waits
  // until the shelf has been read.
  expect(page.getByText('Nothing usable in stock').elements()).toEqual([]);
  const amount = page.getByRole('textbox', { name: 'Quantity of Furosemide 40 mg' });
  const dispense = page.getByRole('button', { name: 'Dispense', exact: true });
  await amount.fill('4');
  await dispense.click();
  await button('Dispense, 10 owing').click();
  await expect.element(page.getByText(/4 of 14 already dispensed, 10 owing/)).toBeVisible();
  await expect.element(amount).toBeEnabled();
  // Of 14 tablets 4 are gone and 10 are owed, but the field stays empty instead of offering the
  // 10. A second press by habit can therefore hand out nothing.
  await expect.element(amount).toHaveValue('');
  await expect.element(dispense).toBeDisabled();
  await amount.fill('10');
  await dispense.click();
  await expect.poll(async () => (await held('orders', 'o2'))?.status).toBe('dispensed');
});

test.each(['read', 'unreadable'])(
  'nobody hands out the same medicine twice where an answer is lost, with the queue %s',
  async queue => {
    await prescribe();
    await world.put(
      'ehr',
      'orders',
      ['o1', 'o2'].map(_id => ({ _id, status: 'cancelled' })),
    );
    await open();
    await openOnBench();
    // Only 4 of 10 are given, so the order stays open with 6 owing and a repeated dispensing would
    // be possible.
    await page.getByRole('textbox', { name: 'Quantity of Morphine 10 mg' }).fill('4');
    await button('Record witness').click();
    const dialog = page.getByRole('dialog');
    await dialog.getByRole('textbox', { name: 'Witness email or username' }).fill('seniorpharmacist');
    await dialog.getByRole('textbox', { name: 'Witness password' }).fill(SAMPLE_PASSWORD);
    await dialog.getByRole('button', { name: 'Confirm as witness' }).click();
    await expect.element(page.getByText('Miriam Haro')).toBeVisible();

    // Cuts the connection for one dispensing call only: the server books it, but its answer never
    // arrives. A repeat gets through.
    await world.fail({ server: 'ehr', mode: 'cut', path: '/pharmacy/dispensing', method: 'POST', times: 1 });
    // With the queue failing too, the screen cannot look up what became of the call and has to say
    // that it does not know.
    if (queue === 'unreadable')
      await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/dispensing/pending' });
    const dispense = async () => {
      await page.getByRole('button', { name: 'Dispense', exact: true }).click();
      await page.getByRole('button', { name: /^Dispense, \d+ owing/ }).click();
    };
    await dispense();
    if (queue === 'unreadable') {
      await expect.element(page.getByText(/^The server did not say whether "Morphine/)).toBeVisible();
      // Pressed again without a new witness. The repeat is reported as a success, yet the records
      // below must hold one dispensing only.
      await dispense();
      await expect.element(page.getByText(/4.tablets of Morphine 10.mg$/)).toBeVisible();
    } else {
      await expect
        .element(page.getByText(/^4.tablets of Morphine 10 mg were dispensed for .*: only the answer/))
        .toBeVisible();
      await expect.element(page.getByRole('textbox', { name: 'Quantity of Morphine 10 mg' })).toHaveValue('');
    }
    const handedOut = (await world.records('ehr', 'dispensings')).filter(each => each.orderId === 'o0');
    // One entry of 4 in both cases; a second booking would make the array longer and fail the
    // match.
    expect(handedOut).toMatchObject([{ quantityDispensed: 4 }]);
  },
);

test('a queue that cannot be read is not an empty one; what is held without a connection says so and stays', async () => {
  await prescribe();
  // The queue's answer is unusable once, so "Try again" succeeds, while the recalls keep failing
  // and need their own warning.
  await world.fail({ server: 'ehr', mode: 'nonsense', path: '/dispensing/pending', times: 1 });
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/pharmacy/recalls' });
  await open();
  await expect.element(page.getByText('The queue could not be loaded.')).toBeVisible();
  await expect.element(page.getByText(/recalled stock is not marked here/)).toBeVisible();
  expect(page.getByText('No Prescriptions in Queue').elements()).toEqual([]);
  await button('Try again').click();
  await expect.element(button('Dispense RX-1')).toBeVisible();

  // Without a path the cut applies to the whole server, so the hold can only be queued locally.
  // The row must nevertheless show as held, with Continue offered.
  await world.fail({ server: 'ehr', mode: 'cut' });
  await button('More actions for RX-1').click();
  await page.getByRole('menuitem', { name: 'Hold' }).click();
  await expect.element(page.getByText(/^No connection — holding "RX-1" was queued locally/)).toBeVisible();
  await expect.element(button('Continue RX-1')).toBeVisible();
});
