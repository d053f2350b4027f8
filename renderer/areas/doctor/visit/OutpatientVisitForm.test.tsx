/*
 * Runs the visit form in a browser against a world of test servers and checks what ends up in
 * their records. Before each test a new world is started, a patient is chosen and the form is
 * opened, so a test begins with a mounted form and unmounts it first if it needs another start.
 * Failures are set with `world.fail` and lifted with `world.heal`. The tests then look at the
 * page, at the calls of `onSaved` and at the rows of the "ehr" server.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { forgetFormularies } from '#areas/pharmacy/services/facilityFormularyCache';
import { raise } from '#core/events/windowEvents';
import { apiClient } from '#core/http/apiClient';
import { addDays, today } from '#core/kit/dates';
import { NetworkAvailabilityMonitor } from '#core/offline/availability';
import { getCurrentUser } from '#core/session/sessionStore';
import type { Held, TestWorld } from '#servers/kit/testWorld';
import { seriousFindings } from '#ui/testing/accessibility';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import type { OrderPatient } from '../shared/orderTypes';
import { OutpatientVisitForm } from './OutpatientVisitForm';
import { readVisitDraft } from './visitDraft';

/**
 * Set anew before each test. `open` reads `patient` when it is called, so the patient has to be
 * chosen first.
 */
let world: TestWorld;
let patient: Held & OrderPatient;
let screen: Awaited<ReturnType<typeof open>>;
const onClose = vi.fn();
const onSaved = vi.fn();

const open = (appointmentId?: string) =>
  render(
    <VeltoProvider>
      <main>
        <OutpatientVisitForm
          patient={patient}
          appointmentId={appointmentId}
          onSaved={onSaved}
          onClose={onClose}
        />
      </main>
    </VeltoProvider>,
  );

beforeEach(async () => {
  await page.viewport(1440, 1000);
  forgetFormularies();
  // Clears the recorded calls too: a poll on `onSaved.mock.lastCall` could otherwise be met by the
  // call of an earlier test.
  vi.clearAllMocks();
  ({ world } = await startWork('doctor'));
  // Patients with an active outpatient encounter, which several tests look up again as the visit
  // in progress.
  const here = (await world.records('ehr', 'encounters'))
    .filter(({ type, status }) => type === 'OPD' && status === 'active')
    .map(({ patientId }) => patientId);
  const pregnant = (await world.records('ehr', 'pregnancies')).map(({ patientId }) => patientId);
  const patients = await world.records<Held & OrderPatient>('ehr', 'patients');
  // A woman without any pregnancy on record: one test adds a pregnancy itself, and the warning it
  // expects has to come from that one. The sample data must hold such a patient, as the `!` takes
  // for granted.
  patient = patients.find(
    ({ _id, gender }) => here.includes(_id) && gender === 'female' && !pregnant.includes(_id),
  )!;
  // Without allergies, a warning about a medicine can come only from what the test itself has set
  // up.
  await world.put('ehr', 'patients', [{ _id: patient._id, allergies: [] }]);
  screen = await open();
  // Vitest runs the returned function after the test. The toasts are removed by hand so that their
  // texts cannot be found by the next one.
  return () => {
    document.querySelector('.toast-container')?.remove();
  };
});

const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
const field = (name: string) => page.getByRole('textbox', { name, exact: true });
/**
 * Asks the server's records on each call, so it can be used in a poll and before and after a step.
 */
const ofPatient = async (table: string) =>
  (await world.records('ehr', table)).filter(({ patientId }) => patientId === patient._id);

/** The only appointments of the patient that are open, by their states. */
async function book(states: Readonly<Record<string, string>>): Promise<() => Promise<unknown>> {
  const { _id: patientId, facilityId } = patient;
  // Booked with the signed-in doctor and for the present moment, so that the appointments can
  // count as this visit's.
  const booking = { patientId, facilityId, providerId: getCurrentUser()?.id };
  const scheduledDate = new Date().toISOString();
  // The patient's earlier appointments are completed first; one left open could be ended in place
  // of those under test. The keys of `states` become the ids of the new rows.
  await world.put('ehr', 'appointments', [
    ...(await ofPatient('appointments')).map(({ _id }) => ({ _id, status: 'completed' })),
    ...Object.entries(states).map(([_id, status]) => ({ ...booking, _id, status, scheduledDate })),
  ]);
  // Returns a reader, not a snapshot, so that a test can poll it until the states are as expected,
  // such as `{ waits: 'completed' }`.
  return async () => {
    const rows = (await ofPatient('appointments')).filter(({ _id }) => _id in states);
    return Object.fromEntries(rows.map(({ _id, status }) => [_id, status]));
  };
}

test('a visit that waited on this device ends the appointment from which it was opened, and no other', async () => {
  // The appointment in progress is the tempting wrong choice. The form is opened from the other
  // one, and that id has to survive the wait on the device.
  const states = await book({ runs: 'in_progress', opened: 'checked_in' });
  await screen.unmount();
  screen = await open('opened');
  await field('Chief complaint').fill('Cough');
  await field('In your own words').fill('Bronchitis');
  await world.fail({ server: 'ehr', mode: 'down' });
  // Makes the monitor notice the outage now; the same call after `heal` makes it notice that the
  // server is back.
  await NetworkAvailabilityMonitor.forceCheck();
  await button('Save and end visit').click();
  // The form reports the visit as saved and ended although the server is down: what was written
  // waits on the device.
  await expect.poll(() => onSaved.mock.lastCall).toEqual([{ keptOpen: false }]);
  await world.heal();
  await NetworkAvailabilityMonitor.forceCheck();
  // Sends what has waited; only after this can the appointment change on the server.
  await apiClient.syncPending({ force: true });
  await expect.poll(states).toEqual({ runs: 'in_progress', opened: 'completed' });
});

test('a visit is recorded whole; a prescription that failed is sent again without the rest', async () => {
  // Saved with nothing filled in, to see the refusal, which has to go away as soon as a complaint
  // is written.
  await button('Save and end visit').click();
  const refusal = page.getByText('Please enter a Chief Complaint or select a category.');
  await expect.element(refusal).toBeVisible();
  await field('Chief complaint').fill('Cough for 4 days');
  await expect.element(refusal).not.toBeInTheDocument();
  await field('Heart rate').fill('104');
  await field('In your own words').fill('Pneumonia');
  await button(/^Confirm Pneumonia/).click();
  // A pregnancy is reckoned as 280 days to the due date. With 100 days to go, 180 have passed,
  // which is 25 full weeks and 5 days: hence "week 25" in the warning below.
  const estimatedDeliveryDate = addDays(today(), 100);
  const pregnancy = { _id: 'now', patientId: patient._id, status: 'active', estimatedDeliveryDate };
  // Recorded while the form is already open, so the check of the medicine has to take in what was
  // added since.
  await world.put('ehr', 'pregnancies', [pregnancy]);
  await button(/^Doxycycline 100 mg/).click();
  await expect.element(page.getByText(/^Pregnant, week 25: doxycycline/)).toBeVisible();
  expect(await seriousFindings()).toEqual([]);
  await field('Why it is given anyway').fill('Scrub typhus');
  await button('Add In Rx').click();
  await button('Sign electronically').click();
  // Fails once only: the first attempt to prescribe is refused, and the second goes through
  // without a `heal`.
  await world.fail({ server: 'ehr', mode: 'status', status: 422, path: '/prescribe-medication', times: 1 });
  const states = await book({ waits: 'checked_in' });
  await button('Save and end visit').click();
  await expect.element(page.getByText(/^Visit saved, but not 1 prescription/)).toBeVisible();
  expect(onClose).not.toHaveBeenCalled();
  // They have left the room, though their medicine is still to be prescribed.
  expect(await states()).toEqual({ waits: 'completed' });
  await button('Save what is left').click();
  await expect.poll(() => onSaved.mock.lastCall).toEqual([{ keptOpen: false }]);

  // Leaves the encounters with a written complaint. A second one here would mean that the retry
  // had recorded the visit again.
  const visits = (await ofPatient('encounters')).filter(({ chiefComplaints }) => chiefComplaints);
  // An array must match in length too, so this also proves that there is exactly one such visit.
  expect(visits).toMatchObject([
    { status: 'completed', icdCode: 'J18.9', reasonForVisit: 'Cough for 4 days' },
  ]);
  const orders = (await ofPatient('orders')).filter(({ signature }) => signature);
  // The order belongs to the visit saved in the first attempt, and the reason for giving it in
  // spite of the warning is kept with it.
  expect(orders).toMatchObject([
    {
      medicationName: 'Doxycycline 100 mg',
      encounterId: visits[0]!._id,
      interactionOverrideReason: 'Scrub typhus',
    },
  ]);
  const readings = (await ofPatient('patient-vitals')).filter(
    ({ encounterId }) => encounterId === visits[0]!._id,
  );
  // Only the heart rate was measured.
  expect(readings.filter(({ rate }) => rate === 104)).toHaveLength(1);
});

test('nobody at risk of suicide, or with too little air, goes home unasked', async () => {
  const risk = { _id: 'now', patientId: patient._id, riskToSelf: 'high', assessedOn: today() };
  // Both dangers are on record before the save and neither is typed into the form, so the form has
  // to find them itself.
  await world.put('ehr', 'psych-risk-assessments', [risk]);
  const low = { kind: 'oxygen-saturation', value: 82, saturation: 82, unit: '%' };
  const recordedAt = new Date().toISOString();
  await world.put('ehr', 'patient-vitals', [{ ...low, _id: 'low', patientId: patient._id, recordedAt }]);
  // Whoever counts the pulse has not measured the saturation anew.
  await field('Heart rate').fill('80');
  await field('Chief complaint').fill('Skin rash');
  await field('In your own words').fill('Scabies');
  await button('Save and end visit').click();
  const dialog = page.getByRole('dialog');
  await expect.element(dialog.getByText(/SpO₂ 82 %.*High risk of suicide/)).toBeVisible();
  // Going on here means going on with the visit, not with sending the patient home: nothing may be
  // recorded afterwards.
  await dialog.getByRole('button', { name: 'Go on with it' }).click();
  await expect.element(page.getByText('Not saved: the visit is still open.')).toBeVisible();
  expect((await ofPatient('encounters')).filter(({ chiefComplaints }) => chiefComplaints)).toEqual([]);
});

test('whoever ended the visit or ordered the same meanwhile is named before it is done twice', async () => {
  await field('Chief complaint').fill('Cough');
  await field('In your own words').fill('Pneumonia');
  await button(/^Confirm Pneumonia/).click();
  await button(/^Doxycycline 100 mg/).click();
  await button('Add In Rx').click();
  await button('Sign electronically').click();
  const now = new Date().toISOString();
  const { _id: patientId, facilityId } = patient;
  const medicine = { kind: 'medication', medicationName: 'Doxycycline 100 mg', doctorName: 'Paul Gande' };
  // A colleague's order for the same medicine, made after this form was opened.
  await world.put('ehr', 'orders', [
    { ...medicine, patientId, facilityId, status: 'active', createdAt: now },
  ]);
  // Has no `times`, so it fails until `heal`. The save must stop rather than assume that nobody
  // has ordered anything.
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/medications/orders/patient' });
  await button('Save and end visit').click();
  await expect
    .element(page.getByText(/^What colleagues have ordered meanwhile could not be loaded/))
    .toBeVisible();
  await world.heal();
  await button('Save and end visit').click();
  // The first save after the recovery names the colleague's order and stops. Saving again counts
  // as the answer, so the next save gets past it and meets the visit added below.
  await expect.element(page.getByText(/^Paul Gande has ordered doxycycline.*save again/)).toBeVisible();

  const visit = { type: 'OPD', status: 'completed', doctorName: 'Paul Gande', reasonForVisit: 'Fever' };
  const seen = { ...visit, patientId, facilityId, startedAt: now, endedAt: now };
  // Whoever gets a bed before anybody has written something has no other visit by that.
  const empty = { ...seen, reasonForVisit: '', endedAt: new Date(Date.now() + 1_000).toISOString() };
  // The empty visit ends one second later than the other, so a rule that took just the latest
  // would name it. The dialog has to show the one with a reason.
  await world.put('ehr', 'encounters', [seen, empty]);
  await button('Save and end visit').click();
  const dialog = page.getByRole('dialog');
  await expect.element(dialog.getByText(/with Paul Gande ended at .*Fever/)).toBeVisible();
  await dialog.getByRole('button', { name: 'Go back' }).click();
  await expect.element(page.getByText('Not saved: the patient was seen meanwhile.')).toBeVisible();
  // Going back leaves nothing half done: no order has been signed.
  expect((await ofPatient('orders')).filter(({ signature }) => signature)).toEqual([]);
});

test('a visit without medicines is saved without the orders of colleagues', async () => {
  await field('Chief complaint').fill('Cough');
  await field('In your own words').fill('Bronchitis');
  // The same lasting failure as in the test before. Here no medicine is ordered, so the save has
  // to succeed in spite of it.
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/medications/orders/patient' });
  await button('Save and end visit').click();
  await expect
    .poll(async () => (await ofPatient('encounters')).filter(({ chiefComplaints }) => chiefComplaints))
    .toHaveLength(1);
});

test('a visit that was saved though a gateway said otherwise is gone on with, unasked', async () => {
  await field('Chief complaint').fill('Cough');
  await field('In your own words').fill('Bronchitis');
  await field('Heart rate').fill('91');
  // The form is told once that creating the visit failed and cannot know whether the server has
  // done it.
  await world.fail({ server: 'ehr', mode: 'status', status: 502, path: '/create-visit/new', times: 1 });
  await button('Save and end visit').click();
  await expect.element(page.getByRole('alert')).toBeVisible();
  const visits = await ofPatient('encounters');
  // The active encounter is then completed by hand, with this doctor and this complaint, as if the
  // refused request had gone through after all.
  const { _id } = visits.find(({ type, status }) => type === 'OPD' && status === 'active')!;
  const endedAt = new Date().toISOString();
  const saved = { status: 'completed', reasonForVisit: 'Cough', doctorId: getCurrentUser()?.id, endedAt };
  await world.put('ehr', 'encounters', [{ ...saved, _id }]);
  // While the patient's encounters cannot be read, the form has no way to find out whether the
  // visit was saved, so it has to ask.
  await world.fail({ server: 'ehr', mode: 'status', status: 403, path: '/encounters/patient' });
  await button('Save and end visit').click();
  const dialog = page.getByRole('dialog');
  await expect.element(dialog.getByText(/^Your last try may have saved it already/)).toBeVisible();
  await dialog.getByRole('button', { name: 'Go back' }).click();
  await world.heal();
  // Now the encounters can be read. The form recognises its own visit and goes on without a
  // question.
  await button('Save and end visit').click();
  await expect.poll(() => onSaved.mock.lastCall).toEqual([{ keptOpen: false }]);
  // As many encounters as before: the visit was continued, not created a second time.
  expect(await ofPatient('encounters')).toHaveLength(visits.length);
  // The pulse had not been saved in the first try. It has to be added now, under the id of the
  // visit that was found.
  const [reading] = (await ofPatient('patient-vitals')).filter(({ rate }) => rate === 91);
  expect(reading).toMatchObject({ encounterId: _id });
});

test('a session that ends in the middle of a save loses nothing, and nothing is saved twice', async () => {
  await field('Chief complaint').fill('Cough');
  await field('In your own words').fill('Pneumonia');
  await button(/^Confirm Pneumonia/).click();
  await button(/^Doxycycline 100 mg/).click();
  await button('Add In Rx').click();
  await button('Sign electronically').click();
  // Only the signing fails, so the order already exists on the server, still unsigned.
  await world.fail({ server: 'ehr', mode: 'status', status: 422, path: '/sign', times: 1 });
  await button('Save and end visit').click();
  await expect.element(page.getByText(/^Visit saved, but not 1 prescription/)).toBeVisible();
  raise('velto:session-expired', { message: 'Session expired' });
  // The form goes away with all its state, so whatever the next one offers must have been kept
  // outside the component.
  await screen.unmount();

  screen = await open();
  // The signature is given anew in the new form; the notes and the medicine are not entered again.
  await button('Sign electronically').click();
  await button('Save what is left').click();
  await expect.poll(() => onSaved.mock.lastCall).toEqual([{ keptOpen: false }]);
  const made = (await ofPatient('orders')).filter(
    ({ medicationName }) => medicationName === 'Doxycycline 100 mg',
  );
  // One order, and signed: the one already made was completed instead of a second being added.
  expect(made).toMatchObject([{ signature: expect.anything() }]);
  expect((await ofPatient('encounters')).filter(({ chiefComplaints }) => chiefComplaints)).toHaveLength(1);
});

test('a visit that is kept open is gone on with, and none of its notes are lost', async () => {
  await field('Chief complaint').fill('Cough');
  await field('Heart rate').fill('90');
  await field('In your own words').fill('Bronchitis');
  await button('Save, keep open').click();
  await expect.poll(() => onSaved.mock.lastCall).toEqual([{ keptOpen: true }]);
  const visit = (await ofPatient('encounters')).find(({ isOpenVisit }) => isOpenVisit);
  expect(visit).toMatchObject({ status: 'active', reasonForVisit: 'Cough' });
  // The draft comes back without vital signs although a pulse of 90 was entered; left in, it would
  // be there to be saved once more.
  expect(readVisitDraft(visit?.draft)).toMatchObject({
    notes: { complaint: 'Cough', diagnosisText: 'Bronchitis' },
    vitals: {},
    reported: ['Bronchitis'],
  });
});

// In the first case the form is given the open visit and its draft. In the second it is not told
// of it, and has to discover it when saving.
test.each([
  ['known', true],
  ['opened since', false],
])('what was written in another window into a visit %s is asked about', async (_, isKnown) => {
  const visit = (await ofPatient('encounters')).find(
    ({ type, status }) => type === 'OPD' && status === 'active',
  )!;
  // Passing the notes through `readVisitDraft` gives a draft of the full shape, with the fields
  // that are not named here.
  const draftOf = (notes: object) => ({ ...readVisitDraft({ notes }), reported: [] });
  const begun = draftOf({ complaint: 'Itch', diagnosisText: 'Scabies' });
  await world.put('ehr', 'encounters', [{ _id: visit._id, isOpenVisit: true, draft: begun }]);
  await screen.unmount();
  screen = await render(
    <VeltoProvider>
      <main>
        <OutpatientVisitForm
          patient={patient}
          openVisit={isKnown ? { id: visit._id, draft: begun } : undefined}
          onSaved={onSaved}
          onClose={onClose}
        />
      </main>
    </VeltoProvider>,
  );
  // Written after the form was mounted, so the form's idea of the visit is now older than the one
  // on the server.
  await world.put('ehr', 'encounters', [
    { _id: visit._id, draft: draftOf({ ...begun.notes, plan: 'Calamine, review in one week' }) },
  ]);
  // Without a draft the form starts empty and needs its own complaint and diagnosis; otherwise the
  // save would stop at these and not reach the question.
  if (!isKnown) await field('Chief complaint').fill('Red arm');
  if (!isKnown) await field('In your own words').fill('Cellulitis');
  await field('Subjective').fill('Worse at night');
  await button('Save and end visit').click();
  const dialog = page.getByRole('dialog');
  await expect.element(dialog.getByText('Calamine, review in one week')).toBeVisible();
  // Until the question is answered, the visit stays open on the server.
  expect((await ofPatient('encounters')).find(({ _id }) => _id === visit._id)).toMatchObject({
    status: 'active',
  });
});

test('without a server, a diagnosis that this device does not know is not said to be none', async () => {
  // The outage begins after the form has opened, and the name searched for is one that the device
  // does not hold.
  await world.fail({ server: 'ehr', mode: 'down' });
  await page.getByPlaceholder('Add by name or code').fill('zygomycosis');
  await expect.element(page.getByText(/^Offline — showing cached results/)).toBeVisible();
  await world.heal();
});

test('the usual diagnoses stay where they are while several are chosen, and one is taken back alone', async () => {
  const usual = page.getByRole('group', { name: 'Frequent diagnoses' });
  await expect.element(usual).toBeVisible();
  // Queried again on each use, so that the elements are those of the latest render.
  const chips = () => usual.getByRole('checkbox').elements() as HTMLInputElement[];
  // The position is taken from the label, as that is the part of a chip which one sees and
  // presses.
  const places = () => chips().map(each => each.labels![0]!.getBoundingClientRect().top);
  const before = places();
  const chosen = page.getByRole('list', { name: 'Chosen diagnoses' }).getByRole('listitem');
  for (const at of [0, 1]) {
    chips()[at]!.click();
    await expect.poll(() => chosen.elements().length).toBe(at + 1);
    // Compared after each press, with one row and then two rows chosen: a list growing above the
    // chips would push them down under the doctor's finger.
    expect(places()).toEqual(before);
  }
  chips()[0]!.click();
  await expect.poll(() => chosen.elements().length).toBe(1);
  // The first checked chip is the one at index 1, so the chip at 0 was released and its neighbour
  // kept.
  expect(
    chips()
      .map(({ checked }) => checked)
      .indexOf(true),
  ).toBe(1);
});

test('a complaint that could be pressed is never replaced by one that the server names late', async () => {
  await screen.unmount();
  // Counts only requests that have a status, which means answered ones; those still held back by
  // the slow server are left out.
  const asked = async () =>
    (await world.requests('ehr')).filter(({ path, status }) => path.includes('trending') && status).length;
  const before = await asked();
  // Set before the form is opened, so that its first choices are drawn while the answers are still
  // on their way.
  await world.fail({ mode: 'slow', path: 'trending' });
  screen = await open();
  const usual = page.getByText('Respiratory', { exact: true });
  await expect.element(usual).toBeVisible();
  await world.heal();
  // At least three more answers must have arrived. If two were counted before, the poll waits for
  // five, so the second look cannot come too early.
  await expect.poll(asked).toBeGreaterThan(before + 2);
  // Gives the page a frame to draw what the late answers might have changed; without it the old
  // chip could be seen just before its replacement.
  await new Promise(requestAnimationFrame);
  await expect.element(usual).toBeVisible();
});
