/*
 * Renders MarPanel in a browser against test servers and checks what a nurse can see and press.
 * The shared `world` holds the stored records and can make a server slow, failing or down; it is
 * set up anew with a nurse's session before each test and healed after it. Most tests put an order
 * on the first patient of the round through patientWithDose, add what speaks against the dose,
 * render, and then change or heal the world while the panel is open. Where timing is the point, a
 * MutationObserver presses in the moment the page changes.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { loadActiveShift } from '#areas/nursing/services/activeShift';
import { addDays, today } from '#core/kit/dates';
import { NetworkAvailabilityMonitor } from '#core/offline/availability';
import { db } from '#core/offline/database';
import type { StoredSessionUser } from '#core/session/sessionStore';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { MarPanel } from './MarPanel';
import { stopsOf } from './round';

let world: TestWorld;
let user: StoredSessionUser;

beforeEach(async () => {
  // The outer parentheses make this an assignment to the two variables above; without them the
  // brace would open a block.
  ({ world, user } = await startWork('nurse'));
});
afterEach(async () => {
  // Heal first, then check: the monitor is shared by the tests, and a check against a server that
  // is still down would leave it offline for the next one.
  await world.heal();
  await NetworkAvailabilityMonitor.forceCheck();
});

/**
 * Puts one dispensed order, due now, on the first patient of the round. `order` is spread last, so
 * it can replace any default, the `_id` included. The stored dose is returned so that a test can
 * write it again with changes.
 */
async function patientWithDose(order: object) {
  const { beds } = await loadActiveShift(user.id);
  // The first stop is taken each time, so two calls in one test put their orders on the same
  // patient as long as the beds stay as they are.
  const { patient } = stopsOf(beds)[0]!;
  // Looked up only for its facilityId, which the order has to carry.
  const record = (await world.records('ehr', 'patients')).find(each => each._id === patient._id)!;
  const dose = {
    _id: 'dose',
    kind: 'medication',
    medicationName: 'phenytoin',
    dosage: '5',
    dosageUnit: 'mg',
    route: 'oral',
    frequency: 'once_daily',
    doseTimes: [new Date().toISOString()],
    status: 'dispensed',
    patientId: patient._id,
    facilityId: record.facilityId,
    createdAt: new Date().toISOString(),
    ...order,
  };
  await world.put('ehr', 'orders', [dose]);
  return { patient, dose };
}

// Covers a stop that reaches the server between opening the form and pressing Record: the first
// press must store nothing, and the nurse can then say that the dose was swallowed before the
// stop.
test('a stop that comes while the form is open is told, and what was given already is recorded', async () => {
  const { patient, dose } = await patientWithDose({});
  // Only the diet request fails. The panel has to say that fasting is unknown and still let the
  // dose be opened.
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: `/patients/${patient._id}/diet` });
  const screen = await render(
    <VeltoProvider>
      <MarPanel patient={patient} />
    </VeltoProvider>,
  );
  await expect.element(screen.getByText(/^Whether they fast could not be loaded/).first()).toBeVisible();
  await screen.getByRole('button', { name: 'Administer phenytoin 5 mg, oral' }).click();
  const stop = { status: 'discontinued', discontinuedAt: new Date().toISOString() };
  // Written only now, with the form open, so the form was opened on an order that was still valid.
  await world.put('ehr', 'orders', [{ ...dose, ...stop }]);
  await screen.getByRole('button', { name: 'Record 5 mg given' }).click();
  await expect.element(screen.getByText(/^Phenytoin was stopped/)).toBeVisible();
  // Checked after the notice has appeared. Any earlier, it could pass merely because the press had
  // not been dealt with yet.
  expect(await world.records('ehr', 'medication-administrations')).not.toContainEqual(
    expect.objectContaining({ medicationOrderId: 'dose' }),
  );

  // This way asks for an explanation, and the text has to come back in the list of what was
  // recorded.
  await screen.getByLabelText('How it came that it was given').fill('He had swallowed it');
  await screen.getByRole('button', { name: 'It was given already' }).click();
  const recorded = screen.getByRole('region', { name: 'Recorded this shift' });
  await expect.element(recorded.getByText(/Given already: He had swallowed it/)).toBeVisible();
});

// When the form closes, the rows move and another Administer button may come to lie under the
// pointer. The test makes that second press as early as a page can.
test('the second press of a double click on “Record” opens no other dose, which comes up as the form closes', async () => {
  // Its own `_id` keeps this order apart from the next one, which takes the default "dose".
  await patientWithDose({ _id: 'other' });
  const asNeeded = { medicationName: 'ondansetron', frequency: 'as_needed', doseTimes: [] };
  const { patient } = await patientWithDose(asNeeded);
  const screen = await render(
    <VeltoProvider>
      <MarPanel patient={patient} />
    </VeltoProvider>,
  );
  await screen.getByRole('button', { name: 'Administer ondansetron 5 mg, oral' }).click();
  const record = screen.getByRole('button', { name: 'Record 5 mg given' });
  await expect.element(record).toBeEnabled();
  // The element itself is fetched beforehand, because the observer below has to press at once and
  // cannot wait for a locator.
  const other = screen.getByRole('button', { name: 'Administer phenytoin 5 mg, oral' }).element();
  // Resolves once the form has left the page and the other button has been pressed. Observer
  // callbacks run right after the change to the page, before a real second click could arrive. It
  // disconnects before the press so that changes caused by the press do not set it off again.
  const closed = new Promise<void>(resolve => {
    const changes = new MutationObserver(() => {
      if (document.querySelector('.mr-form')) return;
      changes.disconnect();
      (other as HTMLElement).click();
      resolve();
    });
    changes.observe(document.body, { childList: true, subtree: true });
  });
  // The observer is watching already; started after this click, it could miss the form closing.
  await record.click();
  await closed;
  const recorded = screen.getByRole('region', { name: 'Recorded this shift' });
  await expect.element(recorded.getByText(/ondansetron/)).toBeVisible();
  // Looked at only after the record is on the page, so a form opened by the second press would
  // have had time to show.
  expect(document.querySelector('.mr-form')).toBeNull();
});

// 120 mg for 3.2 kg is 37.5 mg per kg, and the row has to name the weight it reckons with.
test('a child’s weight stands beside its name, and what is too much for it beside the dose', async () => {
  const { patient } = await patientWithDose({ medicationName: 'paracetamol', dosage: '120' });
  const { _id: patientId } = patient;
  // Twelve days old today, reckoned from the current day so that the age stays the same whenever
  // the test runs.
  const dateOfBirth = addDays(today(), -12);
  await world.put('ehr', 'patients', [{ _id: patientId, dateOfBirth }]);
  const recordedAt = new Date().toISOString();
  await world.put('ehr', 'patient-vitals', [
    { _id: 'weighed', patientId, kind: 'weight', value: 3.2, weight: 3.2, unit: 'kg', recordedAt },
  ]);
  // The patient object was read before the birth date was changed, so the panel is handed the new
  // date as well.
  const screen = await render(
    <VeltoProvider>
      <MarPanel patient={{ ...patient, dateOfBirth }} />
    </VeltoProvider>,
  );
  // `\s` also matches a non-breaking space between number and unit, which a plain space in the
  // pattern would not.
  await expect.element(screen.getByText(/Weight 3\.2\skg \(/)).toBeVisible();
  await expect.element(screen.getByText(/^120\smg: usually .* 3\.2\skg/)).toBeVisible();
});

// Renders the panel twice: first with the bookings slow, where the late news must not shift the
// doses, then with them quick, where it may stand in the open above them.
test('what was given in theatre stands above the doses, in their head where it comes late and would push them away', async () => {
  const { patient } = await patientWithDose({});
  // Two hours ago, 2 × 3,600,000 ms. Start and end are both set to it, so the operation is over by
  // now.
  const begun = new Date(Date.now() - 2 * 3_600_000).toISOString();
  const [booking] = await world.records('ehr', 'theatre-bookings');
  const operation = {
    status: 'completed',
    scheduledStart: begun,
    actualStartTime: begun,
    actualEndTime: begun,
  };
  await world.put('ehr', 'theatre-bookings', [{ ...booking, ...operation, patientId: patient._id }]);
  // Slowing the bookings alone lets the doses appear while the theatre part is still loading.
  await world.fail({ server: 'ehr', mode: 'slow', path: '/bookings' });
  const panel = () =>
    render(
      <VeltoProvider>
        <MarPanel patient={patient} />
      </VeltoProvider>,
    );
  const screen = await panel();
  // A locator looks the button up anew at each use, so this one serves for the second panel too.
  const press = screen.getByRole('button', { name: 'Administer phenytoin 5 mg, oral' });
  await expect.element(screen.getByText('Given in theatre: still loading')).toBeVisible();
  const top = (of: typeof press) => of.element().getBoundingClientRect().top;
  // Measured while the theatre line is still loading, to compare with the place after it has
  // arrived.
  const before = top(press);
  await world.heal();
  const late = screen.getByRole('button', { name: /^Given in theatre: / });
  await expect.element(late).toBeVisible();
  // Exactly equal, not roughly: a shift of one pixel counts as pushing the dose away.
  expect(top(press)).toBe(before);
  expect(top(late)).toBeLessThan(before);
  // The late line is a button; the full account opens in a dialog, which takes no room from the
  // doses.
  await late.click();
  const whole = screen.getByRole('dialog', { name: 'Given in theatre' });
  await expect.element(whole.getByText(String(booking!.procedureNameSnapshot))).toBeVisible();
  // The first panel has to go, or the locators would find two of each button.
  await screen.unmount();

  await panel();
  await expect.element(press).toBeVisible();
  const note = screen.getByText(`Given in theatre: ${booking!.procedureNameSnapshot}`);
  await expect.element(note).toBeVisible();
  expect(top(note)).toBeLessThan(top(press));
  // Known in time, it is plain text above the doses, and the button used for late news does not
  // appear.
  await expect.element(late).not.toBeInTheDocument();
});

// The fasting line makes rows taller and moves the buttons. A press in that moment must be
// ignored, and one made after it must work.
test('a fast that becomes known late moves the doses: a press that was on its way opens none', async () => {
  const { patient } = await patientWithDose({});
  const { _id: patientId } = patient;
  const fast = { fasting: true, fastingFrom: null, fastingUntil: null, fastingUntilMode: null };
  await world.put('ehr', 'patient-diets', [{ _id: patientId, patientId, ...fast }]);
  // The diet comes late while the order loads at its usual speed, so the button is there before
  // the fast is known.
  await world.fail({ server: 'ehr', mode: 'slow', path: `/patients/${patientId}/diet` });
  const screen = await render(
    <VeltoProvider>
      <MarPanel patient={patient} />
    </VeltoProvider>,
  );
  const dose = screen.getByRole('button', { name: 'Administer phenytoin 5 mg, oral' });
  await expect.element(dose).toBeVisible();
  const press = dose.element() as HTMLElement;
  // Presses in the moment the fasting text is on the page. characterData is watched too, since the
  // text may arrive by a change to an existing text node and not as a new element.
  const pressed = new Promise<void>(resolve => {
    const changes = new MutationObserver(() => {
      if (!document.body.textContent.includes('Fasting: nothing by mouth')) return;
      changes.disconnect();
      press.click();
      resolve();
    });
    changes.observe(document.body, { childList: true, subtree: true, characterData: true });
  });
  await world.heal();
  await pressed;
  // Waits until the button takes presses again. By then a form opened by the early press would be
  // there, so the next check means something.
  await expect.element(dose).not.toHaveAttribute('aria-disabled');
  expect(document.querySelector('.mr-form')).toBeNull();
  // The block was only for the moment: fasting warns, but does not keep the form shut.
  await dose.click();
  await expect.element(screen.getByRole('button', { name: 'Record 5 mg given' })).toBeVisible();
});

// The allergies are held back, so the form opens without knowing them. It must offer no way to
// record until they have come, and then ask.
test('nobody records a dose before it is known whether the patient is allergic to it', async () => {
  const { patient } = await patientWithDose({ medicationName: 'ampicillin' });
  const { _id: patientId } = patient;
  const penicillin = { allergen: 'Penicillin', reaction: 'anaphylaxis', status: 'active' };
  await world.put('ehr', 'allergies', [{ _id: 'penicillin', patientId, ...penicillin }]);
  await world.fail({ server: 'ehr', mode: 'slow', path: 'allergies' });
  const screen = await render(
    <VeltoProvider>
      <MarPanel patient={patient} />
    </VeltoProvider>,
  );
  await screen.getByRole('button', { name: 'Administer ampicillin 5 mg, oral' }).click();
  // The heading proves that the form is open; otherwise the missing Record button could simply
  // mean that nothing was drawn yet.
  await expect.element(screen.getByRole('heading', { name: /^Give ampicillin/ })).toBeVisible();
  // query() gives null for a missing element, where element() would throw.
  expect(screen.getByRole('button', { name: 'Record 5 mg given' }).query()).toBeNull();
  await world.heal();
  await expect.element(screen.getByRole('alert').getByText('Penicillin allergy: anaphylaxis')).toBeVisible();
});

// Runs twice, with the allergy once under the patient's own record and once under an older record
// of the same person.
test.each(['own', 'older'])(
  'without a server, an allergy in the %s record stops a dose before it waits on this device',
  async which => {
    const { beds } = await loadActiveShift(user.id);
    const { patient } = stopsOf(beds)[0]!;
    const { _id: patientId } = patient;
    const record = (await world.records('ehr', 'patients')).find(each => each._id === patientId)!;
    // Somebody came without papers, and has their number by now.
    const [nationalId, older] = ['N7', 'older'];
    // The older record is a copy under another `_id`, and the shared nationalId is what ties the
    // two. The keys after the spread win, so the copy carries no allergies in itself.
    await world.put('ehr', 'patients', [
      { _id: patientId, nationalId },
      { ...record, _id: older, nationalId, allergies: [] },
    ]);
    await world.put('ehr', 'allergies', [
      {
        _id: 'penicillin',
        patientId: which === 'own' ? patientId : older,
        allergen: 'Penicillin',
        reaction: 'anaphylaxis',
        status: 'active',
      },
    ]);
    await world.put('ehr', 'orders', [
      {
        _id: 'dose',
        kind: 'medication',
        medicationName: 'ampicillin',
        dosage: '500',
        dosageUnit: 'mg',
        route: 'oral',
        frequency: 'once_daily',
        doseTimes: [new Date().toISOString()],
        status: 'dispensed',
        patientId,
        facilityId: record.facilityId,
        createdAt: new Date().toISOString(),
      },
    ]);
    const screen = await render(
      <VeltoProvider>
        <MarPanel patient={patient} />
      </VeltoProvider>,
    );
    // Dose and allergy have to be on the page before the server goes down, so that the panel has
    // loaded them by then.
    const administer = screen.getByRole('button', { name: 'Administer ampicillin 500 mg, oral' });
    await expect.element(administer).toBeVisible();
    await expect.element(screen.getByText('Penicillin allergy: anaphylaxis')).toBeVisible();
    await world.fail({ server: 'ehr', mode: 'down' });
    // Makes the monitor notice the outage now, so the next press happens offline.
    await NetworkAvailabilityMonitor.forceCheck();

    // Asked about before anything is given, and whoever gives it all the same says why.
    await administer.click();
    await expect
      .element(screen.getByRole('alert').getByText('Penicillin allergy: anaphylaxis'))
      .toBeVisible();
    await expect.element(screen.getByText(/Who is on duty now could not be loaded/)).toBeVisible();
    await screen.getByLabelText('Reason to give it anyway').fill('Tolerated last month');
    await screen.getByRole('button', { name: 'Give anyway' }).click();
    await expect.element(screen.getByText(/^Allergies and interactions not checked/)).toBeVisible();
    // Giving a reason queues nothing by itself; only the Record press below does.
    expect(await db.syncQueue.count()).toBe(0);
    await screen.getByRole('button', { name: 'Record 500 mg given' }).click();
    await expect.element(screen.getByText('On this device, not sent yet')).toBeVisible();
    // The reason has to travel with the queued dose. Searching the whole queue as text keeps the
    // test independent of how an entry is built.
    expect(JSON.stringify(await db.syncQueue.toArray())).toContain('Tolerated last month');
  },
);

// Puts three things against one dose: low platelets, a fast and a pregnancy. All have to show in
// the panel, and the bleeding question must still be asked once the server is gone.
test('bleeding is asked about before a blood thinner, whoever has noted the platelets; who fasts swallows nothing', async () => {
  const { patient, dose } = await patientWithDose({ medicationName: 'warfarin' });
  const { _id: patientId } = patient;
  const { facilityId } = dose;
  // The result is acknowledged already, which must not take it out of the warnings.
  const noted = { acknowledgedAt: new Date().toISOString(), acknowledgedByName: 'Paul Ravu' };
  const platelets = { testName: 'Platelets', value: '14', unit: 'x10^9/L', resultedAt: noted.acknowledgedAt };
  await world.put('ehr', 'critical-results', [{ patientId, facilityId, ...platelets, ...noted }]);
  // At some hours this patient fasts for an operation already.
  const fast = { fasting: true, fastingFrom: null, fastingUntil: null, fastingUntilMode: null };
  await world.put('ehr', 'patient-diets', [{ _id: patientId, patientId, ...fast }]);
  // Due in 70 days: 280 − 70 = 210 days, which makes the 30 weeks expected below.
  const pregnancy = {
    patientId,
    status: 'active',
    ancVisits: [],
    estimatedDeliveryDate: addDays(today(), 70),
  };
  await world.put('ehr', 'pregnancies', [{ _id: 'known since', ...pregnancy }]);
  const screen = await render(
    <VeltoProvider>
      <MarPanel patient={patient} />
    </VeltoProvider>,
  );
  await expect.element(screen.getByText(/^Platelets 14 ×10⁹\/L, noted .* by Paul Ravu$/)).toBeVisible();
  await expect.element(screen.getByText('Fasting: nothing by mouth').first()).toBeVisible();
  await expect.element(screen.getByText(/^Pregnant, week 30: warfarin/)).toBeVisible();
  // Only after the three texts have been seen, so the question that follows rests on what was
  // loaded before.
  await world.fail({ server: 'ehr', mode: 'down' });
  await NetworkAvailabilityMonitor.forceCheck();
  await screen.getByRole('button', { name: 'Administer warfarin 5 mg, oral' }).click();
  const question = screen.getByRole('alert').getByText(/Warfarin makes a bleeding more likely/);
  await expect.element(question).toBeVisible();
  await screen.getByLabelText('Reason to give it anyway').fill('Dr Ravu wants it');
  await screen.getByRole('button', { name: 'Give anyway' }).click();
  // `exact` keeps the locator from matching longer texts that contain the word.
  await screen.getByText('Missed', { exact: true }).click();
  await screen.getByRole('combobox', { name: 'Reason' }).click();
  // For a patient who fasts, that reason has to be the first one offered.
  await expect.element(screen.getByRole('option').first()).toHaveTextContent('Fasting');
});

// Both orders are due, and the warning concerns the pair. Once it is answered for warfarin,
// metronidazole must not ask again.
test('an interaction is asked about before the first dose, and its answer stands beside the next', async () => {
  const { patient, dose } = await patientWithDose({ medicationName: 'warfarin' });
  // The same order under a second `_id` and another name, so that both belong to the same patient
  // and time.
  await world.put('ehr', 'orders', [{ ...dose, _id: 'other', medicationName: 'metronidazole' }]);
  const screen = await render(
    <VeltoProvider>
      <MarPanel patient={patient} />
    </VeltoProvider>,
  );
  await screen.getByRole('button', { name: 'Administer warfarin 5 mg, oral' }).click();
  const question = screen.getByRole('alert').getByText(/Metronidazole strengthens warfarin/);
  await expect.element(question).toBeVisible();
  await screen.getByLabelText('Reason to give it anyway').fill('INR is watched');
  await screen.getByRole('button', { name: 'Give anyway' }).click();
  await screen.getByRole('button', { name: 'Record 5 mg given' }).click();
  await expect.element(screen.getByText(/Given anyway: INR is watched/).first()).toBeVisible();
  await screen.getByRole('button', { name: 'Administer metronidazole 5 mg, oral' }).click();
  // The Record button is there straight after opening, with no reason asked for in between.
  await expect.element(screen.getByRole('button', { name: 'Record 5 mg given' })).toBeVisible();
});

// The count of 1.1 lies under the limit of 1.5 named in the question, so the form has to ask
// before it lets the dose be recorded.
test('chemotherapy is asked about before it is hung where the last blood count makes a cycle wait', async () => {
  const { patient, dose } = await patientWithDose({ medicationName: 'doxorubicin', route: 'intravenous' });
  const counted = { resultedAt: new Date().toISOString(), status: 'completed', facilityId: dose.facilityId };
  const count = { testName: 'Neutrophils', value: 1.1, unit: 'x10^9/L', patientId: patient._id, ...counted };
  await world.put('ehr', 'lab-results', [{ _id: 'count', ...count }]);
  const screen = await render(
    <VeltoProvider>
      <MarPanel patient={patient} />
    </VeltoProvider>,
  );
  await screen.getByRole('button', { name: /^Administer doxorubicin/ }).click();
  const question = screen.getByRole('alert').getByText(/^Neutrophils 1\.1 ×10⁹\/L: under 1\.5 a cycle waits/);
  await expect.element(question).toBeVisible();
  // Holding is an answer that records the dose at once: it appears under what was recorded without
  // a press on Record.
  await screen.getByRole('button', { name: 'Hold the dose' }).click();
  const recorded = screen.getByRole('region', { name: 'Recorded this shift' });
  await expect.element(recorded.getByText(/doxorubicin/)).toBeVisible();
});
