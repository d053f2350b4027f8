/*
 * Drives the forms of a patient's record in a real browser against a simulated hospital: filling,
 * saving, amending, signing, working offline, and finding out who else changed the same entry.
 * Before each test `startWork` signs in a nurse and an active inpatient stay is picked, which the
 * tests share as `stay`. Most then put records into `world`, act on the page as a user would, and
 * check both the screen and what the server holds. Tests of lost connections call `down`, then
 * `world.heal`, then `processSyncQueue`, in that order, since only the last sends what has waited.
 */
import { Button } from '@mantine/core';
import type { ReactNode } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { emitDataChanged } from '#core/events/dataChanged';
import { raise } from '#core/events/windowEvents';
import { setAuthToken } from '#core/http/request';
import type { Fields } from '#core/kit/answers';
import { addDays, formatDateTime, today } from '#core/kit/dates';
import { db } from '#core/offline/database';
import { processSyncQueue } from '#core/offline/syncEngine';
import { fateOfTyping } from '#ui/dialogs/keptTyping';
import { seriousFindings } from '#ui/testing/accessibility';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { clinicalFormsService } from '../services/clinicalFormsService';
import { customFormsService } from '../services/customFormsService';
import { defineForm } from '../services/formDefinition';
import { refreshCustomFormsCache } from '../services/offlineForms';
import { ClinicalFormPanel } from './ClinicalFormPanel';
import { ContinuationSheetPanel } from './ContinuationSheetPanel';
import { CustomFormEntryRecorder } from './CustomFormEntryRecorder';
import { CustomFormRenderer } from './CustomFormRenderer';
import { PatientFormsTab } from './PatientFormsTab';
import { isForPatient, LABOUR_FORM_CODES } from './PrintFormsMenu';
import { printedFormHtml } from './printForm';
import { useRequiredFormsCheck } from './useRequiredFormsCheck';

let world: Awaited<ReturnType<typeof startWork>>['world'];
let work: Awaited<ReturnType<typeof startWork>>;
let stay: Fields & { _id: string; patientId: string };

// The cache in the browser's database outlives a test, so it is emptied first; otherwise forms
// stored by one test could answer for another. `work` and `world` are new each time, and `stay`
// must be an inpatient encounter that is still active, as the panels attach entries to it.
beforeEach(async () => {
  await db.genericCache.clear();
  work = await startWork('nurse');
  world = work.world;
  const stays = await world.records<typeof stay>('ehr', 'encounters');
  stay = stays.find(each => each.type === 'IPD' && each.status === 'active')!;
});

/** A moment of long ago would be asked about. */
const yesterday = addDays(today(), -1);
const show = (content: ReactNode) => render(<VeltoProvider>{content}</VeltoProvider>);
/**
 * Exact names matter: "Save" would otherwise also match "Save correction" and "Save what is
 * chosen".
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });
/**
 * Reads the server's own table, not the page, so a test can tell what was really stored for this
 * patient from what is merely displayed.
 */
const entriesOf = async (table: string) =>
  (await world.records<Fields>('ehr', table)).filter(({ patientId }) => patientId === stay.patientId);
const down = () => world.fail({ server: 'ehr', mode: 'down' });

// Goes through the whole life of a built-in form: it fails to load, is filled, is refused for a
// missing answer, is refused by the server, is saved, amended and signed off. Each failure is
// limited to one request with `times: 1`, so pressing the same button again succeeds and shows
// that nothing typed was lost on the way.
test('a built-in form is filled, and an answer that was taken back leaves its column', async () => {
  const panel = (
    <ClinicalFormPanel formCode="nursing_admission" patientId={stay.patientId} admissionId={stay._id} />
  );
  // Without the list of entries nobody knows whether there is one.
  await world.fail({
    server: 'ehr',
    mode: 'status',
    status: 500,
    path: 'NURSING_ADMISSION/instances',
    times: 1,
  });
  await show(panel);
  await expect.element(page.getByText('Could not load this form')).toBeVisible();
  await button('Try again').click();
  // The date box takes digits day first: `2026-03-09` turns into `09032026`, and with the time
  // added the text is `090320261015`.
  await page.getByLabelText('Arrived on the ward').fill(`${yesterday.split('-').reverse().join('')}1015`);
  await page.getByLabelText('Reason for admission').fill('Fever');
  await page.getByLabelText('Kept by the ward').fill('A watch');
  await button('Save').click();
  // The alert names the required question that is still empty, and choosing it there moves the
  // focus to that question. The space key then picks the focused option, which the stored entry
  // below shows to be `alert`.
  await page.getByRole('alert').getByRole('button', { name: 'Consciousness' }).click();
  await userEvent.keyboard(' ');
  await world.fail({ server: 'ehr', mode: 'status', status: 422, method: 'POST', times: 1 });
  await button('Save').click();
  await expect.element(page.getByText('Made to fail with 422')).toBeVisible();
  await button('Save').click();
  await expect.element(page.getByText('A watch')).toBeVisible();

  await button('Amend').click();
  await page.getByLabelText('Kept by the ward').fill('');
  await button('Save').click();
  await expect.element(button('Amend')).toBeVisible();
  // One entry is expected, not two: amending changes it in place. The emptied answer has to arrive
  // as `null`; had it been left out of the request, "A watch" would still stand in its column.
  expect(
    (await entriesOf('clinical-form-entries')).filter(({ formCode }) => formCode === 'NURSING_ADMISSION'),
  ).toMatchObject([{ complaint: 'Fever', state: { consciousness: 'alert' }, belongings: null }]);
  // Signing closes the entry: the note about further findings appears and "Amend" is gone.
  await button('Sign off').click();
  await expect.element(page.getByText(/^Signed off — further findings/)).toBeVisible();
  await expect.element(button('Amend')).not.toBeInTheDocument();
  expect(await seriousFindings()).toEqual([]);
});

// Two moments at which typing could be lost. First the panel is drawn without an admission and
// gets its id only after something was typed, which must not reset the form. Then the save is
// slowed down, and while it runs the fields have to be out of reach.
test('what is typed stays while the stay is only being found, and nothing is typed past a save', async () => {
  const panel = (admissionId?: string) => (
    <VeltoProvider>
      <ClinicalFormPanel formCode="NURSING_ADMISSION" patientId={stay.patientId} admissionId={admissionId} />
    </VeltoProvider>
  );
  const { rerender } = await render(panel());
  const reason = page.getByLabelText('Reason for admission');
  await reason.fill('Fever');
  await rerender(panel(stay._id));
  await expect.element(reason).toHaveValue('Fever');

  await page.getByLabelText('Arrived on the ward').fill(`${yesterday.split('-').reverse().join('')}1015`);
  await page.getByText('Alert', { exact: true }).click();
  await world.fail({ server: 'ehr', mode: 'slow', method: 'POST', path: 'NURSING_ADMISSION' });
  await button('Save').click();
  await expect.element(page.getByText('Saving…')).toBeVisible();
  // `inert` on an element around the field keeps focus and keys away, so no letter can be added
  // after the answers were taken for sending.
  expect(document.querySelector('#cf-complaint')?.closest('[inert]')).not.toBeNull();
  await world.heal();
  await expect.element(button('Amend')).toBeVisible();
});

// An entry from another stay, 400 days old, is shown with its date but is not continued: the new
// finding is written as an entry of its own. The connection is cut only after the form is filled,
// so the saving is what has to manage without a server.
test('what is found at another visit is an entry of its own, also without a connection', async () => {
  const { patientId } = stay;
  const former = { patientId, formCode: 'NURSING_ADMISSION', facilityId: stay.facilityId, isSigned: true };
  const entryDate = `${addDays(today(), -400)}T10:00:00.000Z`;
  await world.put('ehr', 'clinical-form-entries', [
    { _id: 'former', ...former, entryDate, complaint: 'Cough', admissionId: 'another stay' },
  ]);
  await show(<ClinicalFormPanel formCode="NURSING_ADMISSION" patientId={patientId} />);
  await expect.element(page.getByText('Cough')).toBeVisible();
  await expect.element(page.getByText(formatDateTime(entryDate))).toBeVisible();
  await button('New entry').click();
  await page.getByLabelText('Reason for admission').fill('Fever');
  await page.getByLabelText('Arrived on the ward').fill(`${yesterday.split('-').reverse().join('')}1015`);
  await page.getByText('Alert', { exact: true }).click();
  await down();
  await button('Save').click();
  await expect.element(button('Amend')).toBeVisible();
  await expect.element(page.getByText('Fever')).toBeVisible();
  // With an entry of the present visit in place there is "Amend", and no longer an offer to begin
  // another.
  await expect.element(button('New entry')).not.toBeInTheDocument();
});

// Two people fill in the same form for the same stay. The colleague's entry is written straight
// through the service while "Fever" is already typed here, and the announced change must not
// overwrite it. Saving then finds both versions and asks which answer to take where they differ.
test('what a colleague enters while somebody fills in the same form is lost to neither', async () => {
  const whose = { patientId: stay.patientId, admissionId: stay._id };
  await show(<ClinicalFormPanel formCode="NURSING_ADMISSION" {...whose} />);
  const reason = page.getByLabelText('Reason for admission');
  await reason.fill('Fever');
  const first = {
    ...whose,
    complaint: 'Cough',
    belongings: 'A watch',
    arrivedAt: `${yesterday}T10:15:00.000Z`,
  };
  await clinicalFormsService.addEntry('NURSING_ADMISSION', { ...first, state: { consciousness: 'alert' } });
  emitDataChanged('*', 'update');
  await expect.element(reason).toHaveValue('Fever');

  await page.getByLabelText('Arrived on the ward').fill(`${yesterday.split('-').reverse().join('')}1015`);
  await page.getByText('Alert', { exact: true }).click();
  await button('Save').click();
  await page
    .getByRole('radiogroup', { name: 'Reason for admission' })
    .getByRole('radio', { name: 'Yours: Fever' })
    .click();
  // The arrival is typed as local time but stored by the colleague in UTC, so the two agree or
  // differ with the zone of the computer. The loop chooses the first answer where the question is
  // put, and does nothing where it is not.
  for (const group of page.getByRole('radiogroup', { name: 'Arrived on the ward' }).elements())
    group.querySelector('input')?.click();
  await button('Save what is chosen').click();
  await expect.element(button('Amend')).toBeVisible();
  const entries = (await entriesOf('clinical-form-entries')).filter(
    ({ formCode }) => formCode === 'NURSING_ADMISSION',
  );
  // The result is one entry made of both: "Fever" as chosen here, and the colleague's "A watch",
  // which nobody here had filled in.
  expect(entries).toMatchObject([{ complaint: 'Fever', belongings: 'A watch' }]);
});

// An amendment made offline must carry the time of writing, not the time of sending. The entry is
// put on the server first, amended while the line is down, and sent only after the connection is
// back.
test('a correction that waited for the line is of the time at which it was written', async () => {
  const { patientId, facilityId, _id: admissionId } = stay;
  const filled = { state: { consciousness: 'alert' }, complaint: 'Cough', arrivedAt: `${yesterday}T10:15` };
  const entry = { _id: 'filled', patientId, admissionId, facilityId, formCode: 'NURSING_ADMISSION' };
  await world.put('ehr', 'clinical-form-entries', [
    { ...entry, ...filled, entryDate: new Date().toISOString() },
  ]);
  await show(
    <ClinicalFormPanel formCode="NURSING_ADMISSION" patientId={patientId} admissionId={admissionId} />,
  );
  await button('Amend').click();
  await page.getByLabelText('Reason for admission').fill('Fever');
  await down();
  await button('Save').click();
  await expect.element(button('Amend')).toBeVisible();
  // Taken after the offline save and before the queue is sent, so a time stamped during sending
  // would be later than this. Both are ISO strings in UTC, for which the order of the text is the
  // order of time, and `<=` needs no parsing.
  const savedBy = new Date().toISOString();
  await world.heal();
  await processSyncQueue({ force: true });
  const [sent] = (await entriesOf('clinical-form-entries')).filter(({ _id }) => _id === 'filled');
  expect(sent).toMatchObject({ complaint: 'Fever' });
  expect(String(sent!.amendedAt) <= savedBy).toBe(true);
});

// Follows a continuation sheet through a slow line and then none. Notes and addenda written
// offline have to appear at once among the older ones and reach the server later as entries of
// their own, with the first note left as it was.
test('notes and corrections written without a connection stay on the sheet, and nothing is rewritten', async () => {
  await show(<ContinuationSheetPanel patientId={stay.patientId} currentUserId={work.user.id} />);
  const first = page.getByText('Admitted with fever for three days. Blood film and full blood count taken.');
  await expect.element(first).toBeVisible();
  // What is written while the line is slow is the next note.
  await world.fail({ mode: 'slow', method: 'POST' });
  const note = page.getByLabelText('New entry');
  await page.getByLabelText('Designation').fill('Doctor');
  await note.fill('Seen.');
  await button('Add entry').click();
  // "Seen." is still on its way while the box already holds "Seen. Afebrile". Once it is saved,
  // just that part is taken off the front and "Afebrile" stays as the start of the next note.
  // Emptying the whole box would lose it.
  await note.fill('Seen. Afebrile');
  await world.heal();
  await expect.element(note).toHaveValue('Afebrile');
  await down();
  // The change of designation also marks what is written from here on, so that the filter below
  // finds these two entries and not the doctor's note.
  await page.getByLabelText('Designation').fill('Nurse');
  await note.fill('Slept well.');
  await button('Add entry').click();
  await expect.element(page.getByText('Slept well.')).toBeVisible();
  await button('Add addendum').first().click();
  await page.getByLabelText('Addendum', { exact: true }).fill('Two days, says her mother.');
  await button('Save addendum').click();
  await expect.element(page.getByText('Two days, says her mother.')).toBeVisible();
  await expect.element(first).toBeVisible();

  await world.heal();
  await processSyncQueue({ force: true });
  const entries = await entriesOf('clinical-form-entries');
  const [admitted] = entries.filter(({ content }) => String(content).startsWith('Admitted'));
  const written = entries.filter(({ authorDesignation }) => authorDesignation === 'Nurse');
  // Sorted by text, because the order in which the server lists them is not what is tested. The
  // addendum refers to the admission note through `parentEntryId` instead of changing it.
  expect(written.sort((a, b) => String(a.content).localeCompare(String(b.content)))).toMatchObject([
    { content: 'Slept well.', isSigned: false },
    { content: 'Two days, says her mother.', isAddendum: true, parentEntryId: admitted?._id },
  ]);
});

/**
 * A small consent form with one required question, used by the tests that are about where a form
 * is placed, how often it is filled and where it is sent, not about its fields.
 */
const once = defineForm({
  formCode: 'CF_ONCE',
  formName: 'Consent',
  sections: [
    {
      key: 's',
      title: 'Consent',
      fields: [
        { code: 'given', label: 'Consent given by', type: 'text', required: true },
        { code: 'note', label: 'Note', type: 'text' },
      ],
    },
  ],
});

// The form may be filled once per patient, and an answer by "Her mother" is recorded before the
// recorder opens. Saving "Herself" therefore makes no second entry but opens the existing one.
// What was typed must not vanish with that: "Amend" starts with "Herself" laid over the stored
// answer, and closing asks first.
test('a form that is filled already is opened, and what was entered for it is not lost', async () => {
  const place = { touchpoint: 'patient.chart', placementId: 'p1', frequency: 'once_per_patient' };
  const form = {
    formCode: 'CF_ONCE',
    name: 'Consent',
    status: 'active',
    currentVersion: 1,
    versions: [once],
  };
  await world.put('ehr', 'custom-forms', [
    { ...form, _id: 'once', placements: [place], facilityId: work.facilityId },
  ]);
  await customFormsService.record('CF_ONCE', {
    patientId: stay.patientId,
    touchpoint: 'patient.chart',
    data: { given: 'Her mother' },
  });
  const recorder = {
    formCode: 'CF_ONCE',
    formName: 'Consent',
    patientId: stay.patientId,
    ctx: { touchpoint: 'patient.chart' },
    onClose: vi.fn(),
  };
  await show(<CustomFormEntryRecorder {...recorder} />);
  await page.getByLabelText('Consent given by').fill('Herself');
  await button('Save').click();
  await expect.element(page.getByText(/^This form is already filled for this visit/)).toBeVisible();
  await expect.element(page.getByText('Her mother')).toBeVisible();
  await button('Amend').click();
  await expect.element(page.getByLabelText('Consent given by')).toHaveValue('Herself');
  await button('Close').first().click();
  await button('Keep editing').click();
  expect(recorder.onClose).not.toHaveBeenCalled();
  expect(await seriousFindings()).toEqual([]);
});

// The same form is placed at two points with different roles, and the signed-in nurse is offered
// the one for nursing, marked as required. The test then fills a repeating section: an empty row
// is refused, two rows are saved, and one is removed in a correction.
test('the record offers what the places of the present stay ask for, and a table of rows is kept and corrected', async () => {
  const turns = defineForm({
    formCode: 'CF_TURNS',
    formName: 'Turning chart',
    sections: [
      {
        key: 'turns',
        title: 'Turns',
        repeating: true,
        fields: [{ code: 'side', label: 'Lies on', type: 'text', required: true }],
      },
    ],
  });
  const places = [
    { touchpoint: 'ipd.ward_round', placementId: 'round', requirement: 'optional', roles: ['doctor'] },
    { touchpoint: 'ipd.nursing', placementId: 'nursing', requirement: 'required', roles: ['nurse'] },
  ];
  const form = { formCode: 'CF_TURNS', name: 'Turning chart', status: 'active', currentVersion: 1 };
  await world.put('ehr', 'custom-forms', [
    { ...form, _id: 'turns', versions: [turns], placements: places, facilityId: work.facilityId },
  ]);
  await show(<PatientFormsTab patientId={stay.patientId} encounterId={stay._id} encounterType="IPD" />);
  await page.getByRole('button', { name: 'Turning chart Required' }).click();
  // Every row repeats the label, so a row is found by its place, counted from 0, while the button
  // "Remove row 1" counts from 1.
  const side = (row: number) => page.getByLabelText('Lies on').nth(row);
  await button('+ Add observation').click();
  await button('Save').click();
  await expect.element(page.getByText('Lies on is required')).toBeVisible();
  await side(0).fill('Left');
  await button('+ Add observation').click();
  await side(1).fill('Back');
  await button('Save').click();
  await expect.element(page.getByText('Saved.', { exact: true })).toBeVisible();
  await button('Amend').click();
  await button('Remove row 1').click();
  await button('Save correction').click();
  await expect.element(page.getByText(/^Correction saved\./)).toBeVisible();
  await expect.element(page.getByRole('dialog').getByText('Back', { exact: true })).toBeVisible();
  const filled = (await entriesOf('custom-form-entries')).filter(({ formCode }) => formCode === 'CF_TURNS');
  // Rows also carry a `_key` of their own, hence the loose comparison by `side` alone.
  const row = (text: string) => expect.objectContaining({ side: text });
  // The correction is a second entry that is marked as current; the first keeps both of its rows.
  // So the record still shows what was written before "Left" was taken out.
  expect(filled).toMatchObject([
    { touchpoint: 'ipd.nursing', placementId: 'nursing', data: { turns: [row('Left'), row('Back')] } },
    { touchpoint: 'ipd.nursing', current: true, data: { turns: [row('Back')] } },
  ]);
});

// Saving an entry and sending its request to a department are two steps, and the second may fail
// after the first has worked. The message has to say both, and as an alert, or the nurse would
// believe that the department knows.
test('a request that was not sent does not look like a success', async () => {
  const form = { formCode: 'CF_ONCE', name: 'Consent', status: 'active', currentVersion: 1 };
  await world.put('ehr', 'custom-forms', [
    {
      ...form,
      _id: 'once',
      versions: [once],
      placements: [],
      requestTo: { departmentId: 'closed' },
      facilityId: work.facilityId,
    },
  ]);
  const recorder = { formCode: 'CF_ONCE', formName: 'Consent', patientId: stay.patientId };
  await show(<CustomFormEntryRecorder {...recorder} onClose={vi.fn()} />);
  await page.getByLabelText('Consent given by').fill('Herself');
  await button('Save').click();
  await expect
    .element(page.getByRole('alert').filter({ hasText: 'Saved, but the request was not sent' }))
    .toBeVisible();
});

// A form that asks another department is saved offline, so at first nothing more can be said than
// that it is on this device. After the queue is sent, the open dialog has to take up the server's
// answer by itself, with the number of the referral. Signing and withdrawing then work on the
// entry that came of it.
test('what waited for the line says what came of it once it is sent, and who has signed it', async () => {
  const departments = await world.records<{ _id: string; name: string }>('ehr', 'departments');
  const eyes = departments.find(({ name }) => name === 'Eye Clinic')!;
  const asking = defineForm({
    formCode: 'CF_ASK',
    formName: 'Eyes',
    sections: [
      {
        key: 's',
        title: 'Eyes',
        fields: [
          { code: 'why', label: 'Question', type: 'text' },
          { code: 'by', label: 'Signature of the nurse', type: 'signature' },
        ],
      },
    ],
  });
  const form = { formCode: 'CF_ASK', name: 'Eyes', status: 'active', currentVersion: 1, versions: [asking] };
  // `reasonField` names the question whose answer becomes the reason of the request, here the one
  // with the code `why`.
  const requestTo = { departmentId: eyes._id, reasonField: 'why' };
  await world.put('ehr', 'custom-forms', [
    { ...form, _id: 'ask', placements: [], requestTo, facilityId: work.facilityId },
  ]);
  const recorder = { formCode: 'CF_ASK', formName: 'Eyes', patientId: stay.patientId };
  await show(<CustomFormEntryRecorder {...recorder} onClose={vi.fn()} />);
  await page.getByLabelText('Question').fill('Cataract?');
  await down();
  await button('Save').click();
  await expect.element(page.getByText(/^Saved on this device/)).toBeVisible();
  await world.heal();
  await processSyncQueue({ force: true });
  await expect.element(page.getByText(/^Saved and sent to Eye Clinic as referral REF-/)).toBeVisible();
  await expect.element(page.getByText('Not signed yet')).toBeVisible();
  await button('Sign').click();
  await expect.element(page.getByText(new RegExp(`^${work.user.name}, .*\\d\\d:\\d\\d$`))).toBeVisible();

  const [referral] = (await world.records<Fields>('ehr', 'referrals')).filter(
    ({ formEntry }) => (formEntry as Fields | undefined)?.formCode === 'CF_ASK',
  );
  // The referral is turned into an accepted one directly on the server. Marking the entry as
  // entered in error comes after that, so the message must send the user to the clinic that is
  // already acting on it.
  await world.put('ehr', 'referrals', [{ ...referral, status: 'accepted' }]);
  await button('Entered in error…').click();
  // The question for the reason opens as a dialog over that of the entry, so the last one is
  // meant.
  const reason = page.getByRole('dialog').last();
  await reason.getByRole('textbox').fill('Wrong patient');
  await button('Mark as entered in error').click();
  await expect.element(page.getByText(/was accepted already: tell Eye Clinic\.$/)).toBeVisible();
});

// A coded question stores a code, not words. "bad cough" is text without a choice and holds back
// the save with a message, instead of being dropped silently. "i10" matches a code, and leaving
// the field with Tab is enough to take it over as `I10` of `icd10`.
test('a diagnosis that was typed and not chosen is not lost on the way to saving', async () => {
  const definition = defineForm({
    formCode: 'CODED',
    formName: 'Coded',
    sections: [{ key: 'a', title: 'A', fields: [{ code: 'why', label: 'Diagnosis', type: 'coded' }] }],
  });
  const save = vi.fn().mockResolvedValue({});
  await show(<CustomFormRenderer definition={definition} onSubmit={save} />);
  await page.getByLabelText('Diagnosis').fill('bad cough');
  await button('Save').click();
  await expect.element(page.getByText(/^Not entered yet: choose a diagnosis/)).toBeVisible();
  expect(save).not.toHaveBeenCalled();
  await page.getByLabelText('Diagnosis').fill('i10');
  await userEvent.keyboard('{Tab}');
  await button('Save').click();
  await vi.waitFor(() => expect(save).toHaveBeenCalled());
  expect(save.mock.lastCall).toMatchObject([{ data: { why: { system: 'icd10', code: 'I10' } } }]);
});

// The only question of "Test 2" depends on the result of "Test 1". While it is hidden its section
// must not be drawn either, or an empty heading would stand there; the answer "reactive" brings
// both.
test('a section comes with the first question that is asked in it', async () => {
  const conditional = { field: 'first', operator: 'equals', value: 'reactive' };
  const definition = defineForm({
    formCode: 'TESTS',
    formName: 'Tests',
    sections: [
      { key: 'a', title: 'Test 1', fields: [{ code: 'first', label: 'Result', type: 'text' }] },
      { key: 'b', title: 'Test 2', fields: [{ code: 'second', label: 'Again', type: 'text', conditional }] },
    ],
  });
  await show(<CustomFormRenderer definition={definition} onSubmit={vi.fn()} />);
  const second = page.getByRole('group', { name: 'Test 2' });
  await expect.element(page.getByRole('group', { name: 'Test 1' })).toBeVisible();
  expect(second.query()).toBeNull();
  await page.getByLabelText('Result').fill('reactive');
  await expect.element(second.getByLabelText('Again')).toBeVisible();
});

// Born on 2 March 2001 and assessed on 1 June 2012, the patient was 11. Worked out for today the
// age would be higher, so `recordedAt` has to reach the calculation both in the form on the screen
// and in the printed one.
test('what hangs on the age stays as it was recorded, on the screen and on paper', async () => {
  const age = { code: 'age_then', label: 'Age at assessment', type: 'calculated', formula: 'age_years()' };
  const definition = defineForm({
    formCode: 'AGE',
    formName: 'Age',
    sections: [{ key: 'a', title: 'A', fields: [{ code: 'note', label: 'Note', type: 'text' }, age] }],
  });
  const context = { patient: { dateOfBirth: '2001-03-02' } };
  const old = { definition, context, recordedAt: '2012-06-01T10:00:00Z' };
  await show(<CustomFormRenderer {...old} readOnly initialValues={{ note: 'Well' }} />);
  await expect.element(page.getByText('11', { exact: true })).toBeVisible();
  expect(printedFormHtml({ ...old, answers: { note: 'Well' } })).toContain('<b>11</b>');
});

// An entry that has not been sent yet has no facts from the server, so its author and time must
// have been stored with it. The name of the signed-in user is changed after recording; if the view
// took the present user, it would show "Somebody Else".
test('an entry that waits here tells who recorded it, and when, whoever opens it', async () => {
  // The forms are fetched while the server still answers, so that the device can offer and record
  // them once the line is down.
  await customFormsService.available({ touchpoint: 'patient.chart', patientId: stay.patientId });
  await refreshCustomFormsCache({ force: true });
  await down();
  const { patientId } = stay;
  const { id } = await customFormsService.record('CF_HEAD_INJURY', { patientId, data: {} }, 'Head injury');
  const stored = JSON.parse(localStorage.getItem('velto_auth_user')!) as Fields;
  // Read before the stored name is changed, so it holds the author and time to compare with.
  const [entry] = await customFormsService.patientEntries(patientId);
  localStorage.setItem('velto_auth_user', JSON.stringify({ ...stored, name: 'Somebody Else' }));
  const recorder = { formCode: 'CF_HEAD_INJURY', formName: 'Head injury', entryId: id, patientId };
  await show(<CustomFormEntryRecorder {...recorder} onClose={vi.fn()} />);
  const facts = page.getByRole('region', { name: 'Record details' });
  await expect.element(facts).toHaveTextContent(String(entry!.submittedByName));
  await expect.element(facts).toHaveTextContent(formatDateTime(entry!.submittedAt, 'short'));
});

// The session ends while the form holds an unsaved value. The first recorder is taken away as the
// sign-in would do, and a second one for the same form and patient has to find the value again.
test('what is filled in when a session ends is there again for its author, and the sign-in says so', async () => {
  const form = { formCode: 'CF_HEAD_INJURY', formName: 'Head injury', patientId: stay.patientId };
  const recorder = <CustomFormEntryRecorder {...form} onClose={vi.fn()} />;
  const pupil = page.getByLabelText('Right pupil (mm)');
  const first = await show(recorder);
  await pupil.fill('4');
  // Keeping follows the typing with a delay or at least a render, so the test waits for it before
  // the session ends; otherwise it might end with nothing kept.
  await expect.poll(fateOfTyping).toBe('kept');
  raise('velto:session-expired', { message: '' });
  await first.unmount();
  await show(recorder);
  await expect.element(pupil).toHaveValue('4');
  // Still nothing that closing would lose without a question.
  await button('Close').first().click();
  // Restored typing is still unsaved: it lies over the starting values and is not part of them, so
  // closing has to ask.
  await expect.element(button('Keep editing')).toBeVisible();
});

// Runs once for plain questions and once for a repeating section, since answers and rows are
// stripped of sensitive content separately. The ordinary answer has to come back after the
// session, the sensitive one must not, and the author has to be told to enter it again.
test.each([
  ['form', false],
  ['row', true],
])('sensitive answers of a %s stay on no computer, and their author is told', async (_, repeating) => {
  const versions = [
    defineForm({
      formCode: 'CF_HOME',
      formName: 'Home',
      sections: [
        {
          key: 'home',
          title: 'Home',
          repeating,
          fields: [
            { code: 'people', label: 'People at home', type: 'text' },
            { code: 'fear', label: 'Afraid of', type: 'text', sensitive: true },
          ],
        },
      ],
    }),
  ];
  const home = { formCode: 'CF_HOME', name: 'Home', status: 'active', currentVersion: 1, versions };
  await world.put('ehr', 'custom-forms', [
    { ...home, _id: 'home', placements: [], facilityId: work.facilityId },
  ]);
  const form = { formCode: 'CF_HOME', formName: 'Home', patientId: stay.patientId };
  const recorder = <CustomFormEntryRecorder {...form} onClose={vi.fn()} />;
  const [people, fear] = [page.getByLabelText('People at home'), page.getByLabelText('Afraid of')];
  const first = await show(recorder);
  if (repeating) await button('+ Add observation').click();
  await fear.fill('her uncle');
  // With nothing but a sensitive answer there is nothing left to keep, so the typing counts as
  // lost. An added row is a change in itself, whatever it holds, which is why this is asked only
  // of the plain form.
  if (!repeating) await expect.poll(fateOfTyping).toBe('lost');
  await people.fill('5');
  await expect.poll(fateOfTyping).toBe('kept');
  raise('velto:session-expired', { message: '' });
  await first.unmount();
  // Looks through the whole of local storage, not one key, so the text may not turn up under any
  // name.
  expect(JSON.stringify({ ...localStorage })).not.toContain('her uncle');
  await show(recorder);
  await expect.element(people).toHaveValue('5');
  await expect.element(fear).toHaveValue('');
  await expect.element(page.getByText(/Sensitive answers are kept on no computer/)).toBeVisible();
});

// Both sides begin at left 3 and right 3. Here the right is set to 5, while a colleague saves left
// 4. The refused correction opens the colleague's version, and only the answer that was changed
// here is laid over it: left 4 and right 5. Sending the whole old form would have put the left
// back to 3.
test('a correction that a colleague was faster with opens theirs, with what was changed here laid over it', async () => {
  const versions = [
    defineForm({
      formCode: 'CF_EYES',
      formName: 'Pupils',
      sections: [
        {
          key: 's',
          title: 'Pupils',
          fields: ['Left', 'Right'].map(label => ({ code: label.toLowerCase(), label, type: 'text' })),
        },
      ],
    }),
  ];
  const form = { formCode: 'CF_EYES', name: 'Pupils', status: 'active', currentVersion: 1, versions };
  await world.put('ehr', 'custom-forms', [
    { ...form, _id: 'eyes', placements: [], facilityId: work.facilityId },
  ]);
  const whose = { patientId: stay.patientId };
  const { id } = await customFormsService.record('CF_EYES', { ...whose, data: { left: '3', right: '3' } });
  await show(
    <CustomFormEntryRecorder
      formCode="CF_EYES"
      formName="Pupils"
      entryId={id}
      {...whose}
      onClose={vi.fn()}
    />,
  );
  await button('Amend').click();
  await page.getByLabelText('Right').fill('5');
  await customFormsService.amend('CF_EYES', id, { left: '4', right: '3' });
  await button('Save correction').click();
  await expect.element(page.getByText(/^A colleague has corrected this entry/)).toBeVisible();
  await button('Amend').click();
  await expect.element(page.getByLabelText('Right')).toHaveValue('5');
  await expect.element(page.getByLabelText('Left')).toHaveValue('4');
  await button('Save correction').click();
  await expect.element(page.getByText(/^Correction saved/)).toBeVisible();
  expect((await entriesOf('custom-form-entries')).filter(({ current }) => current)).toContainEqual(
    expect.objectContaining({ data: expect.objectContaining({ left: '4', right: '5' }) }),
  );
});

// A weight is put among the patient's vitals, so the form opens with 61 already in the box and a
// note that it comes from the record. Typing 58 makes it somebody's own answer, and the note has
// to go.
test('what the record fills in says so until somebody has entered it: a weight may be of last year', async () => {
  const form = { formCode: 'CF_ADMISSION_ASSESSMENT', formName: 'Admission', patientId: stay.patientId };
  const reading = { kind: 'weight', value: 61, recordedAt: new Date().toISOString() };
  await world.put('ehr', 'patient-vitals', [{ _id: 'w', patientId: stay.patientId, ...reading }]);
  await show(<CustomFormEntryRecorder {...form} onClose={vi.fn()} />);
  const weight = page.getByLabelText('Weight (kg)');
  await expect.element(weight).toHaveValue('61');
  const notes = page.getByText(/^From the record.*Check it\.$/);
  // Other questions may be filled in from the record too, so the notes are counted, and exactly
  // one of them must disappear.
  const before = notes.elements().length;
  await weight.fill('58');
  await expect.poll(() => notes.elements().length).toBe(before - 1);
});

// A counselling entry is stored and then looked at by a doctor for whom the list shows only that
// something restricted exists, and whose department it belongs to. Its content opens after a
// reason was given.
test('an entry that a department keeps to itself opens in an emergency, for a reason', async () => {
  await world.put('ehr', 'custom-form-entries', [
    {
      _id: 'kept',
      patientId: stay.patientId,
      formCode: 'CF_COUNSELLING',
      formName: 'Counselling session',
      version: 1,
      data: { notes: 'Afraid of going home' },
      submittedAt: '2026-01-05T10:00:00.000Z',
      submittedById: 'somebody',
      current: true,
      status: 'recorded',
      facilityId: work.facilityId,
    },
  ]);
  // The nurse of `beforeEach` is replaced by a doctor before anything is drawn, so all requests of
  // the tab run under the doctor's rights.
  setAuthToken((await world.signIn('doctor')).token);
  await show(<PatientFormsTab patientId={stay.patientId} />);
  const rows = page.getByRole('row').filter({ hasText: 'Restricted entry (Obstetrics & Gynaecology)' });
  await rows.last().getByRole('button', { name: 'Break glass…' }).click();
  const reason = page.getByLabelText('Why do you need it now?');
  // "Too short" has nine characters, one less than the ten that are asked for: the nearest length
  // that must be refused.
  await reason.fill('Too short');
  await button('Break the glass').click();
  await expect.element(page.getByText('Say why in at least 10 characters.', { exact: false })).toBeVisible();
  await reason.fill('Unconscious, need to know what happened');
  await button('Break the glass').click();
  await expect.element(page.getByText('Afraid of going home')).toBeVisible();
});

/**
 * Stands for any place that ends a stay: it hands the step it wants to take to `check`, and must
 * draw `dialog` itself, or the question about missing forms would never appear.
 */
function Leaving({ onLeave }: { onLeave: () => void }) {
  const forms = useRequiredFormsCheck();
  const encounter = { patientId: stay.patientId, encounterId: stay._id, encounterType: 'IPD' };
  return (
    <>
      <Button onClick={() => forms.check(encounter, onLeave)}>Leave</Button>
      {forms.dialog}
    </>
  );
}

// The check may delay the end of a stay but not block it for good. A missing required form is
// named with the place that asks for it, and going back leaves the stay open. When the check
// itself fails with an error, the step is taken all the same, with a message that says the forms
// could not be checked.
test('missing forms are named before a stay ends; where they could not be checked it goes on and says so', async () => {
  const places = [{ touchpoint: 'ipd.nursing', requirement: 'required', frequency: 'once_per_encounter' }];
  const form = {
    formCode: 'CF_ONCE',
    name: 'Consent',
    status: 'active',
    currentVersion: 1,
    versions: [once],
  };
  await world.put('ehr', 'custom-forms', [
    { ...form, _id: 'once', placements: places, facilityId: work.facilityId },
  ]);
  const onLeave = vi.fn();
  await show(<Leaving onLeave={onLeave} />);
  await button('Leave').click();
  await expect.element(page.getByText('Consent — Nursing')).toBeVisible();
  await button('Go back and fill them').click();
  expect(onLeave).not.toHaveBeenCalled();
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/fill/required' });
  // Pressed twice while it is being asked, it happens once.
  const leave = button('Leave').element() as HTMLElement;
  // Native clicks follow each other at once, without the waiting that the page's own `click` does.
  // The second therefore falls into the time of the first request, and `onLeave` must still run
  // just once.
  leave.click();
  leave.click();
  await expect.element(page.getByText(/^The required forms could not be checked/)).toBeVisible();
  expect(onLeave).toHaveBeenCalledOnce();
});

// Goes through what a device can do alone: list the same forms as the server did, give a form the
// patient and the ward, and warn that facts from the record are of an earlier time. What is stored
// belongs to one facility, so after switching to another the device has nothing to offer and the
// request fails as an offline one.
test('the device offers the forms of the facility when the server is out of reach, each facility its own', async () => {
  const place = { touchpoint: 'patient.chart', patientId: stay.patientId };
  const online = await customFormsService.available(place);
  await refreshCustomFormsCache({ force: true });
  // The second refresh finds forms from the first on the device and names them in `since`, which
  // is read from the last request below.
  await refreshCustomFormsCache({ force: true });
  const asked = (await world.requests('ehr')).filter(({ path }) => path.endsWith('/offline-bundle'));
  expect(asked.at(-1)?.query.since).toContain('CF_HEAD_INJURY');

  await down();
  const offline = await customFormsService.available({ ...place, encounterType: 'IPD' });
  // Offline nobody can tell which required forms are still missing, so the list is empty and
  // `offline` marks the answer as one from the device.
  expect(offline).toMatchObject({ offline: true, requiredMissing: [] });
  expect(offline.forms.map(({ formCode }) => formCode)).toEqual(online.forms.map(({ formCode }) => formCode));
  const context = await customFormsService.formContext('CF_HEAD_INJURY', { patientId: stay.patientId });
  expect(context).toMatchObject({ patient: { id: stay.patientId }, admission: { wardName: stay.ward } });

  // An old weight must not pass for today's.
  const filling = {
    formCode: 'CF_ADMISSION_ASSESSMENT',
    formName: 'Filled in',
    patientId: stay.patientId,
    onClose: vi.fn(),
  };
  const { unmount } = await show(<CustomFormEntryRecorder {...filling} />);
  await expect.element(page.getByText(/^Some answers were filled in from the record as of/)).toBeVisible();
  await unmount();

  // Somebody whose record nobody has opened on this device: the form must say whose it is all the same.
  const other = { fullName: 'Sione Mondo', mrn: 'MRN009999', gender: 'male', dateOfBirth: '1980-05-12' };
  // Nothing about this patient is stored here, so the heading can only come from the `patient`
  // handed to the tab.
  const list = await show(<PatientFormsTab patientId="never-opened" encounterType="IPD" patient={other} />);
  await page.getByRole('button', { name: /^Head injury observation/ }).click();
  const head = page.getByRole('dialog').getByRole('heading').first();
  await expect.element(head).toHaveTextContent(/Sione Mondo.*12 May 1980.*Male.*MRN009999/);
  await list.unmount();

  // Changes the facility while the server is still down: the refresh gives null, and the forms
  // stored for the first facility are not offered to the second.
  localStorage.setItem('velto_facility_id', 'another');
  expect(await refreshCustomFormsCache()).toBeNull();
  await expect(customFormsService.available(place)).rejects.toMatchObject({ isOffline: true });
});

// Age and sex decide together. A newborn of either sex gets the neonatal observation and none of
// the mother's forms, and a girl of six or a man gets none. An unknown age hides nothing from a
// woman, because a missing form would be worse noticed than one too many; `Female` with a capital
// counts as well.
test.each([
  ['a woman', 'female', 24, LABOUR_FORM_CODES],
  ['somebody whose age nobody knows', 'Female', undefined, LABOUR_FORM_CODES],
  ['a newborn girl', 'female', 0, ['NEONATAL_OBSERVATION']],
  ['a newborn boy', 'male', 0, ['NEONATAL_OBSERVATION']],
  ['a girl', 'female', 6, []],
  ['a man', 'male', 40, []],
])('of the forms about a birth %s has their own', (_, gender, years, forms) => {
  expect(LABOUR_FORM_CODES.filter(code => isForPatient(code, gender, years))).toEqual(forms);
});
