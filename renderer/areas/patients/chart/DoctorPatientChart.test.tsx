/*
 * Drives the doctor's patient chart in a browser page against test servers filled with sample
 * data. Before each test a doctor signs in and the patients with an active inpatient stay are
 * gathered; a test picks from them, puts the records it needs on a server, renders the chart, and
 * reads the page or what was stored. `world.fail` makes chosen paths fail or answer slowly until
 * `world.heal`. Where records change under an open chart, `emitDataChanged` tells it so.
 */
import type { ReactNode } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { applySettings } from '#core/config/settings';
import { emitDataChanged } from '#core/events/dataChanged';
import { raise } from '#core/events/windowEvents';
import type { Fields } from '#core/kit/answers';
import { sessionStore } from '#core/session/sessionStore';
import { type Held, openWorld, type TestWorld } from '#servers/kit/testWorld';
import { seriousFindings } from '#ui/testing/accessibility';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import type { ChartPatient } from './chartTypes';
import { DoctorPatientChart } from './DoctorPatientChart';

let world: TestWorld;
/**
 * Filled anew before each test from the records of that test's own world.
 */
let inpatients: ChartPatient[];
const onBack = vi.fn();

beforeEach(async () => {
  await page.viewport(1300, 900);
  // Cleared before the session is set up, so that nothing stored by the test before is found by
  // this one.
  localStorage.clear();
  sessionStore.setSessionScope('doctor');
  world = await openWorld({ sample: true });
  // Each test opens its own world, so its settings are applied before the login is sent.
  applySettings(world.settings);
  await sessionStore.loginWithPassword({ emailOrUsername: 'doctor', password: 'Hospital1!' });
  const stays = await world.records('ehr', 'encounters');
  // Both conditions must hold: a patient whose inpatient stay has ended, or who is only an
  // outpatient, is not picked.
  const ids = new Set(
    stays.filter(stay => stay.type === 'IPD' && stay.status === 'active').map(each => each.patientId),
  );
  const patients = await world.records<Held & ChartPatient>('ehr', 'patients');
  inpatients = patients.filter(patient => ids.has(patient._id));
});
afterEach(() => {
  // Toasts outlive the chart that raised them.
  document.querySelector('.toast-container')?.remove();
  // The mock is shared by all tests; calls left over would spoil the check that Back was not
  // carried out.
  onBack.mockClear();
  // Returned so that the runner waits until the world is closed before the next one is opened.
  return world.close();
});

const chartOf = (patient: ChartPatient, actions?: ReactNode) => (
  <VeltoProvider>
    <main>
      <DoctorPatientChart patient={patient} onBack={onBack} actions={actions} />
    </main>
  </VeltoProvider>
);
/**
 * `exact` concerns plain texts: "Continue" must be the whole name. A pattern ignores it and
 * matches as it is written.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
const open = (section: string) => page.getByRole('tab', { name: section, exact: true }).click();
/**
 * Reads the server's records, not the page, to show what was really saved.
 */
const ofPatient = async (table: string, { _id }: ChartPatient): Promise<Fields[]> =>
  (await world.records('ehr', table)).filter(row => row.patientId === _id);

/** Judged stable, with no critical result that waits for an answer, nor anything in these tables. */
async function calmPatient(...without: string[]): Promise<ChartPatient> {
  // The callers add tables to this list, such as `allergies`, when the patient must have no entry
  // there either.
  const tables = ['critical-results', 'external-criticals', ...without];
  const found = await Promise.all(tables.map(table => world.records('ehr', table)));
  // One entry in any of the tables rules a patient out, whatever the state of that entry.
  const named = new Set(found.flat().map(each => each.patientId));
  return inpatients.find(({ _id, condition }) => condition === 'stable' && !named.has(_id))!;
}

test('a new reading shows at once and becomes an alert when it is critical', async () => {
  const patient = inpatients[0]!;
  await render(chartOf(patient));
  // Waits for a reading with digits, so the accessibility check runs on a loaded chart and not on
  // its placeholders.
  await expect.element(button(/^Heart Rate \d+ bpm/)).toBeVisible();
  expect(await seriousFindings()).toEqual([]);
  // The first click is on the reading itself, which brings up the button to record a new one.
  await button(/^Heart Rate/).click();
  await button('Heart Rate: record vitals').click();
  const dialog = page.getByRole('dialog');
  await dialog.getByPlaceholder('--').fill('230');
  await dialog.getByRole('button', { name: 'Save vitals' }).click();
  await expect.element(page.getByText('Vitals recorded successfully')).toBeVisible();
  await expect.element(button(/^Heart Rate 230 bpm Critical/)).toBeVisible();
  // `\s` also matches a non-breaking space between number and unit, which a plain space in the
  // pattern would not.
  await expect.element(page.getByText(/Critical Heart rate: 230\sbpm/)).toBeVisible();
});

test('what others find, hold and decide meanwhile stands in the open chart', async () => {
  const patient = inpatients[0]!;
  // `ChartPatient` does not declare `facilityId`, hence the cast.
  const [patientId, facilityId] = [patient._id!, (patient as Fields).facilityId];
  // Gives a time relative to now, so that the records do not age: `hoursAgo(48)` lies 172,800,000
  // ms back.
  const hoursAgo = (hours: number) => new Date(Date.now() - hours * 3_600_000).toISOString();
  const order = { kind: 'medication', patientId, facilityId, status: 'active', startDate: hoursAgo(48) };
  await world.put('ehr', 'orders', [
    { ...order, _id: 'amox', medicationName: 'Amoxicillin', dosage: '500 mg', frequency: 'as needed' },
  ]);
  // Two doses of the same order: given 30 hours ago and held just now. The line in the chart has
  // to name both, the held one with its reason and the last one given.
  const dose = { medicationOrderId: 'amox', patientId, recordedByName: 'Ana Kila' };
  await world.put('ehr', 'medication-administrations', [
    { ...dose, _id: 'd1', status: 'given', actualTime: hoursAgo(30) },
    { ...dose, _id: 'd2', status: 'held', actualTime: hoursAgo(0), reasonCode: 'vomited' },
  ]);
  await world.put('ehr', 'critical-results', [
    { _id: 'c1', patientId, facilityId, testName: 'Potassium', value: '7.4 mmol/L', resultedAt: hoursAgo(0) },
  ]);
  await render(chartOf(patient));
  await expect.element(page.getByText(/^Held .*: Vomited · last given /)).toBeVisible();
  await expect
    .element(page.getByLabelText('Critical results').getByText('Potassium 7.4 mmol/L'))
    .toBeVisible();

  // From here on the records change while the chart is open, and it is told only which kinds of
  // data changed.
  await world.put('ehr', 'allergies', [{ _id: 'a1', patientId, facilityId, allergen: 'Penicillin' }]);
  const [stay] = (await ofPatient('encounters', patient)).filter(each => each.status === 'active');
  // The stay is spread first, so that its other fields are written back unchanged beside the new
  // ward and bed.
  await world.put('ehr', 'encounters', [{ ...stay, ward: 'High Dependency Unit', bedNumber: 'HDU-11' }]);
  emitDataChanged(['allergies', 'admissions']);
  await expect.element(page.getByText('Penicillin allergy').first()).toBeVisible();
  await expect.element(page.getByText(/High Dependency Unit, Bed HDU-11/)).toBeVisible();

  // Seen first, so that its absence after the death is recorded is a change and not a button that
  // had yet to appear.
  await expect.element(button('Record vitals')).toBeVisible();
  await world.put('ehr', 'patients', [{ _id: patientId, isDeceased: true }]);
  emitDataChanged(['patients']);
  await expect.element(button('Record vitals')).not.toBeInTheDocument();
});

test('a colleague’s medicine is stopped from the chart, and one of a former stay goes on when a doctor says so', async () => {
  const patient = inpatients[0]!;
  const { _id: patientId, facilityId } = patient as Fields;
  // Both orders carry a `doctorId` of `x`, so they are not the signed-in doctor's own. One is
  // active and can be stopped, the other is paused and can be continued.
  const order = { kind: 'medication', patientId, facilityId, isDispensed: true };
  await world.put('ehr', 'orders', [
    { ...order, _id: 'dig', medicationName: 'Digitoxin', dosage: '0.1 mg', doctorId: 'x', status: 'active' },
    { ...order, _id: 'mor', medicationName: 'Oxycodone', dosage: '5 mg', doctorId: 'x', status: 'paused' },
  ]);
  // Asks the server each time, because an order's status changes only some time after the click;
  // `expect.poll` repeats it until it fits.
  const statusOf = async (id: string) =>
    (await ofPatient('orders', patient)).find(({ _id }) => _id === id)?.status;
  await render(chartOf(patient));
  const dialog = page.getByRole('dialog');

  // The pattern ignores case, so the test does not depend on how the chart capitalises the name.
  await button(/^Actions for digitoxin$/i).click();
  await page.getByRole('menuitem', { name: 'Discontinue' }).click();
  // The menu item and the button that confirms have the same name; looking inside the dialog picks
  // the second.
  await dialog.getByRole('button', { name: 'Discontinue' }).click();
  await expect.poll(() => statusOf('dig')).toBe('discontinued');

  await button('Continue').click();
  await dialog.getByRole('button', { name: 'Continue' }).click();
  await expect.poll(() => statusOf('mor')).toBe('active');
});

test('what could not be loaded is never shown as none', async () => {
  // The patient is handed over with nothing in these fields. A chart that relied on them after a
  // failed load would claim that there is nothing.
  const patient = { ...inpatients[0]!, allergies: [], chronicConditions: '', clinical: {} };
  // Each path fails by itself while the other requests are still answered, so the chart opens and
  // every section has to report its own failure.
  for (const path of ['/allergies', '/all-summary', '/visits', '/admissions'])
    await world.fail({ server: 'ehr', mode: 'status', status: 500, path });
  await render(chartOf(patient));
  const allergies = page.getByRole('region', { name: 'Allergies' });
  await expect.element(allergies).toHaveTextContent('Allergies could not be loaded');
  await expect.element(page.getByText('Further conditions could not be loaded.')).toBeVisible();
  // Checked after the failure message is visible, when the section has settled.
  await expect.element(page.getByText('No conditions recorded')).not.toBeInTheDocument();
  await open('Visits');
  await expect.element(page.getByText('The visits could not be loaded.')).toBeVisible();
  await open('Admissions');
  await expect.element(page.getByText('The admissions could not be loaded.')).toBeVisible();
  // Healing the server changes nothing on the page by itself; the section loads again through its
  // button.
  await world.heal();
  // Intensive care below it may say the same by now.
  await page.getByRole('tabpanel').getByRole('button', { name: 'Try again' }).first().click();
  await expect.element(page.getByText(/^Admitted \d/).first()).toBeVisible();
});

test('a late answer never lands in the chart of the next patient', async () => {
  // The test needs two inpatients in the sample data; the cast takes that for granted.
  const [first, second] = inpatients as [ChartPatient, ChartPatient];
  await world.put('ehr', 'conditions', [
    { _id: 'c1', patientId: first._id, condition: 'Haemophilia', status: 'active' },
    { _id: 'c2', patientId: second._id, condition: 'Epilepsy', status: 'active' },
    { _id: 'c3', patientId: second._id, condition: 'Lupus (suspected)', status: 'active' },
  ]);
  // Only paths with the first patient's id are slow, so the second patient's answers overtake
  // them.
  await world.fail({ server: 'ehr', mode: 'slow', path: `/${first._id}/` });
  // `rerender` keeps the same chart mounted and swaps the patient. A second `render` would start
  // with fresh state and could not show a mix-up.
  const { rerender } = await render(chartOf(first));
  await rerender(chartOf(second));
  await expect.element(page.getByText(/^Epilepsy/)).toBeVisible();
  // The entry stored as "Lupus (suspected)" has to stand in a list of its own, apart from the
  // confirmed epilepsy.
  await expect.element(page.getByRole('list', { name: 'Suspected' })).toHaveTextContent('Lupus');
  await world.heal();
  // Opening another section and waiting for its count gives the first patient's answers time to
  // arrive before their absence is checked.
  await open('Visits');
  await expect.element(page.getByText(/^\d+ visits?/)).toBeVisible();
  await expect.element(page.getByText(/Haemophilia/)).not.toBeInTheDocument();
});

test('allergies do not wait until the rest of the record has come', async () => {
  await render(chartOf(await calmPatient()));
  await expect.element(button(/^Heart Rate \d+ bpm/)).toBeVisible();
  // Keeps the last part of each path in the order in which the server was asked.
  const asked = (await world.requests('ehr')).map(({ path }) => path.split('/').pop());
  // Needed before the comparison: a missing entry has the index -1, which is less than any other,
  // so the next line would pass without allergies having been asked for.
  expect(asked).toContain('allergies');
  expect(asked.indexOf('allergies')).toBeLessThan(asked.indexOf('lab-results'));
});

test('a critical result that is found late moves nothing below it', async () => {
  // There is no room for it beside the allergies, nor beside the buttons.
  await page.viewport(1060, 900);
  // A patient without allergies, critical results or a worrying condition, so that the result put
  // below is the one that turns up late.
  const patient = await calmPatient('allergies');
  const { _id: patientId, facilityId } = patient as Fields;
  const resultedAt = new Date().toISOString();
  await world.put('ehr', 'critical-results', [
    { _id: 'c1', patientId, facilityId, testName: 'Potassium', value: '7.4 mmol/L', resultedAt },
  ]);
  // Holds back the alerts while the rest of the chart loads, so that the places can be measured
  // without them.
  await world.fail({ mode: 'slow', path: '/critical-lab-alerts' });
  // The wide box stands for a full row of buttons and takes up the space beside them.
  await render(chartOf(patient, <div style={{ width: 600 }} />));
  await expect.element(button(/^Heart Rate \d+ bpm/)).toBeVisible();
  // Measures the top edges of the allergies and of the first tab. The function is called twice, so
  // both measurements are taken in the same way.
  const places = () =>
    [page.getByRole('region', { name: 'Allergies' }), page.getByRole('tab', { name: 'Overview' })].map(
      each => each.element().getBoundingClientRect().top,
    );
  const before = places();
  await world.heal();
  await expect.element(page.getByLabelText('Critical results').getByText('Potassium')).toBeVisible();
  // Compared exactly: a shift by a single pixel in either place fails the test.
  expect(places()).toEqual(before);
});

test('a refused condition goes back, an accepted one stays', async () => {
  const patient = await calmPatient();
  await render(chartOf(patient));
  // `times: 1` limits the failure to the first change, so the later choices in this test are
  // accepted.
  await world.fail({ mode: 'status', status: 500, path: '/condition', method: 'PATCH', times: 1 });
  const choose = async (word: string) => {
    await button(/^Condition: /).click();
    await page.getByRole('menuitem', { name: word }).click();
  };
  await choose('Critical');
  await expect.element(page.getByRole('alert').first()).toBeVisible();
  // The picker returns to the former word and can be used again; without that, the next choice
  // could not be made.
  await expect.element(button(/^Condition: Stable/)).toBeEnabled();
  await choose('Warning');
  await expect.element(button(/^Condition: Warning/)).toBeEnabled();
  // Reads the patient from the server, because the button alone would not show that the word was
  // saved.
  const saved = async () => (await world.records('ehr', 'patients')).find(row => row._id === patient._id);
  const first = await saved();
  expect(first?.condition).toBe('warning');
  // Judged once more, and no other word: it is of now.
  await choose('Warning');
  // The word is the same as before, so only a new `conditionAt` proves that the second judgement
  // was stored. It is asked for repeatedly until the save is through.
  await vi.waitFor(async () => expect((await saved())?.conditionAt).not.toBe(first?.conditionAt));
});

test('a calm word reassures nobody with a colour, and names the critical result that waits for an answer', async () => {
  const patient = await calmPatient();
  // Stored before the chart is rendered, so the stable condition on record is older than this
  // result.
  await world.put('ehr', 'critical-results', [
    {
      _id: 'c1',
      patientId: patient._id,
      facilityId: (patient as Fields).facilityId,
      testName: 'Potassium',
      value: '7.4 mmol/L',
      resultedAt: new Date().toISOString(),
    },
  ]);
  await render(chartOf(patient));
  // The label tells the two states apart: "Earlier condition" for a judgement made before the
  // result, "Judged" once it is repeated. The title names the danger in both.
  const picker = button(/^Earlier condition: Stable/);
  await expect.element(picker).toHaveAttribute('title', 'Dangerous now: Potassium 7.4 mmol/L');
  expect(await seriousFindings()).toEqual([]);
  // Computed colours are given in `rgb()` form; this one is plain white.
  expect(getComputedStyle(picker.element()).backgroundColor).toBe('rgb(255, 255, 255)');
  // Said once more by somebody who could know of it.
  await picker.click();
  await page.getByRole('menuitem', { name: 'Stable' }).click();
  await expect
    .element(button(/^Judged: Stable/))
    .toHaveAttribute('title', 'Dangerous now: Potassium 7.4 mmol/L');
});

test('a typed note survives other sections, the way back and a failed save, and is saved once', async () => {
  const patient = inpatients[0]!;
  await render(chartOf(patient));
  await open('Notes');
  await button('Add note').click();
  // The text holds a "PLAN:" mark on purpose: once saved, the note must show a heading "Plan" with
  // "home tomorrow" under it.
  await page.getByRole('textbox', { name: 'New note' }).fill('Walks again. PLAN: home tomorrow');
  await open('Medicines');
  // With an unsaved note, Back asks first. "Keep editing" stays in the chart, so `onBack` must not
  // have been called.
  await button('Back').click();
  await button('Keep editing').click();
  expect(onBack).not.toHaveBeenCalled();
  await open('Notes');
  // Only the first attempt fails. The second click saves without anything being typed again, so
  // the text must have outlived the error.
  await world.fail({ mode: 'status', status: 500, path: '/notes', method: 'POST', times: 1 });
  await button('Save note').click();
  await expect.element(page.getByRole('alert')).toBeVisible();
  await button('Save note').click();
  await expect.element(page.getByRole('textbox', { name: 'New note' })).not.toBeInTheDocument();
  await expect.element(page.getByRole('heading', { name: 'Plan' }).first()).toBeVisible();
  await expect.element(page.getByLabelText('Clinical notes').getByText('home tomorrow')).toBeVisible();
  const notes = await ofPatient('patient-notes', patient);
  // Exactly one record: the failed attempt left none behind, and the repeated one made no double.
  expect(notes.filter(note => String(note.note).includes('home tomorrow'))).toHaveLength(1);
});

test('a note that was cut short by the end of the session stands there again', async () => {
  const before = await render(chartOf(inpatients[0]!));
  await open('Notes');
  await button('Add note').click();
  // The locator searches the page at each use, so it also finds the field of the chart that is
  // rendered later.
  const note = page.getByRole('textbox', { name: 'New note' });
  await note.fill('Walks again');
  // Raised while the note is still open and before the chart is unmounted, as the draft can only
  // be kept while it exists.
  raise('velto:session-expired', { message: 'Session expired' });
  await before.unmount();
  await render(chartOf(inpatients[0]!));
  await open('Notes');
  await expect.element(note).toHaveValue('Walks again');
});

test('a vaccination needs its fields, and a blood request can be cancelled with a reason', async () => {
  const patient = inpatients[0]!;
  // A request that is ready but not yet closed, so it can still be cancelled in the second half of
  // the test.
  await world.put('ehr', 'blood-bank/transfusion-requests', [
    {
      _id: 'b1',
      patientId: patient._id,
      bloodGroupRequired: 'A_POS',
      componentRequired: 'platelets',
      unitsRequested: 2,
      status: 'ready',
      facilityId: sessionStore.getFacilityId(),
      createdAt: new Date().toISOString(),
    },
  ]);
  await render(chartOf(patient));
  await open('Immunisations');
  await button('Record vaccination').click();
  // Saved while still empty, to see the message; the same form is then filled in and saved.
  await button('Save vaccination').click();
  await expect.element(page.getByText('Please fill in all required fields.')).toBeVisible();
  // `exact` is needed because "Vaccine" is also the beginning of "Vaccine code".
  const fill = (name: string, text: string) => page.getByRole('textbox', { name, exact: true }).fill(text);
  await fill('Vaccine', 'Tetanus toxoid');
  await fill('Vaccine code', 'TT');
  // Typed as bare digits, day first: 01 06 2025 is stored as 1 June 2025, which the record below
  // confirms.
  await fill('Date given', '01062025');
  await fill('Site', 'Left upper arm');
  await page.getByRole('combobox', { name: 'Route' }).click();
  await page.getByRole('option', { name: 'Intramuscular' }).click();
  await button('Save vaccination').click();
  await expect.element(page.getByText('Tetanus toxoid — Dose 1')).toBeVisible();
  const [given] = (await ofPatient('immunization', patient)).filter(row => row.vaccineCode === 'TT');
  // No dose was entered, and yet the record has dose 1, as a text.
  expect(given).toMatchObject({ administeredDate: '2025-06-01T00:00:00.000Z', doseNumber: '1' });

  await open('Blood');
  // The stored `A_POS` and `platelets` have to appear as "A+ Platelets", with the two units
  // requested.
  await expect.element(page.getByText('A+ Platelets — 2 units')).toBeVisible();
  await button('Cancel Request').first().click();
  const dialog = page.getByRole('dialog');
  await dialog.getByRole('textbox', { name: 'Reason' }).fill('No longer needed');
  // The button in the dialog has the same name as the one that opened it, hence the search inside
  // the dialog.
  await dialog.getByRole('button', { name: 'Cancel Request' }).click();
  await expect.element(page.getByText('Blood request cancelled')).toBeVisible();
  const request = (await ofPatient('blood-bank/transfusion-requests', patient)).find(row => row._id === 'b1');
  expect(request).toMatchObject({ status: 'cancelled', cancelReason: 'No longer needed' });
});

test('whoever has to call the family at night finds whom, and adds somebody', async () => {
  const patient = inpatients[0]!;
  const contact = { emergencyContactName: 'Rose Wari', emergencyContactPhone: '71234567' };
  // Written to the server alone: the chart still gets the former `patient` object, so the new
  // number can only come from what it loads.
  await world.put('ehr', 'patients', [{ ...patient, _id: patient._id!, ...contact }]);
  await render(chartOf(patient));
  await open('Family and contacts');
  await expect.element(page.getByText('71234567')).toBeVisible();
  await button('Add next of kin').click();
  // Only a name and the other phone are filled in, which has to be enough to save a next of kin.
  await page.getByRole('dialog').getByLabelText('Name').fill('Moses Wari');
  await page.getByRole('dialog').getByLabelText('Other phone').fill('72345678');
  await button('Save').click();
  await expect.element(page.getByText('Other · 72345678')).toBeVisible();
});

test('a visit tells what was found and ordered then, and nothing of another one', async () => {
  const patient = inpatients[0]!;
  const [stay] = (await ofPatient('encounters', patient)).filter(each => each.status === 'active');
  await world.put('ehr', 'encounters', [{ ...(stay as Held), symptoms: [{ symptomName: 'Night sweats' }] }]);
  // Shared by both imaging requests, which differ in the encounter they belong to: one is of the
  // active stay, the other of a different one.
  const request = { patientId: patient._id, facilityId: stay?.facilityId, status: 'requested' };
  await world.put('ehr', 'imaging-requests', [
    { ...request, _id: 'now', encounterId: stay?._id, studyDescription: 'Skull X-ray' },
    { ...request, _id: 'before', encounterId: 'another', studyDescription: 'Ankle X-ray' },
  ]);
  await render(chartOf(patient));
  await open('Visits');
  // Every visit has this title, so the list is narrowed to inpatient stays and the first is
  // opened.
  await page.getByTitle('See everything from this visit').filter({ hasText: 'Inpatient' }).first().click();
  const dialog = page.getByRole('dialog');
  await expect.element(dialog.getByText(/Skull X-ray/)).toBeVisible();
  await expect.element(dialog.getByText('Night sweats')).toBeVisible();
  // Comes after the findings of this visit are visible; before that, the absence would prove
  // nothing.
  await expect.element(dialog.getByText(/Ankle X-ray/)).not.toBeInTheDocument();
});

test('whoever waits for a report reads that its sample is spoiled, or that none will come', async () => {
  const patient = inpatients[0]!;
  const order = {
    patientId: patient._id,
    requestDate: new Date().toISOString(),
    tests: [{ name: 'Lactate' }],
  };
  // The request is approved although its sample was rejected: the chart has to go by the sample
  // and not by the status alone.
  const spoiled = { status: 'approved', specimenRejected: true, specimenCondition: 'clotted' };
  // Laboratory requests are put on the `lis` server, unlike the other records of these tests.
  await world.put('lis', 'requests', [
    { ...order, ...spoiled, _id: 'again' },
    { ...order, _id: 'off', status: 'cancelled' },
  ]);
  await render(chartOf(patient));
  await open('Laboratory');
  await expect.element(page.getByText('The sample has to be taken again. Clotted')).toBeVisible();
  await expect.element(page.getByText('Called off: there will be no report').first()).toBeVisible();
});

test('what was found on a picture stands in the overview, and its card says that it is abnormal', async () => {
  const patient = inpatients[0]!;
  const { _id: patientId, facilityId } = patient as Fields;
  // Takes the sample imaging requests away from this patient by emptying their `patientId`, so
  // that the three put below are the only ones.
  await world.put(
    'ehr',
    'imaging-requests',
    (await ofPatient('imaging-requests', patient)).map(({ _id }) => ({ _id: String(_id), patientId: '' })),
  );
  // Relative to now, so that the reports stay equally old: 90 days are 7,776,000,000 ms.
  const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString();
  const report = { patientId, facilityId, status: 'dispatched', reportedAt: daysAgo(2) };
  const abnormal = { ...report, resultStatus: 'abnormal', impression: 'Right lower lobe pneumonia' };
  // Of the three only the first belongs in the overview: the second is abnormal but 90 days old,
  // the third is recent but normal.
  await world.put('ehr', 'imaging-requests', [
    { ...abnormal, _id: 'chest', studyDescription: 'Chest X-ray' },
    { ...abnormal, _id: 'old', studyDescription: 'Skull X-ray', reportedAt: daysAgo(90) },
    { ...report, _id: 'healthy', studyDescription: 'Ankle X-ray', resultStatus: 'normal' },
  ]);
  await render(chartOf(patient));
  // The locator must match a single item, so the check also fails if the old or the normal report
  // is listed.
  const found = page.getByRole('list', { name: 'Imaging with findings' }).getByRole('listitem');
  // The text of the item is read without gaps between its parts, hence "X-rayAbnormalRight" in the
  // pattern.
  await expect.element(found).toHaveTextContent(/^Chest X-rayAbnormalRight lower lobe pneumonia/);
  await open('Imaging');
  const card = page.getByRole('article').filter({ hasText: 'Chest X-ray' });
  await expect.element(card).toHaveTextContent('Report dispatched — available Abnormal');
  await expect
    .element(page.getByRole('article').filter({ hasText: 'Ankle' }))
    .not.toHaveTextContent('Abnormal');
});
