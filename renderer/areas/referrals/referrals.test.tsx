/*
 * Exercises the referral screens in a browser against a test world, and checks both what the user
 * sees and what the server has stored. A new world is started for a doctor before each test; the
 * tests then bend it, with `put` to change records and `fail` to break requests. Where the screen
 * alone could mislead, they read the records back and poll, because saving finishes later than the
 * click.
 */
import { useState } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { type PreviousUpload, previousUploadsService } from '#areas/patients/services/previousUploadsService';
import { raise } from '#core/events/windowEvents';
import type { StoredSessionUser } from '#core/session/sessionStore';
import type { TestWorld } from '#servers/kit/testWorld';
import { fateOfTyping } from '#ui/dialogs/keptTyping';
import { seriousFindings } from '#ui/testing/accessibility';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { ReferralActionCards } from './case/ReferralActionCards';
import { ReferralCaseDetail } from './case/ReferralCaseDetail';
import { CounterReferralFields } from './case/reply/CounterReferralFields';
import { OverseasSummaryFill } from './case/reply/OverseasSummaryFill';
import { ReferralComposer } from './composer/ReferralComposer';
import { ReferralInboxPanel } from './inbox/ReferralInboxPanel';
import { OverseasSummaryImportDialog } from './overseas-summary/OverseasSummaryImportDialog';
import { overseasSummariesService } from './services/overseasSummariesService';
import type { CounterReferral } from './services/referral';

/**
 * Replaced before each test, so the helpers below read them when called and not when defined.
 */
let world: TestWorld;
let user: StoredSessionUser;
let facilityId: string;

/**
 * The outer parentheses are needed: a statement that begins with a brace would be parsed as a
 * block, not as an assignment.
 */
const begin = async (role: string) => {
  ({ world, user, facilityId } = await startWork(role));
};
beforeEach(() => begin('doctor'));
// Puts back the service methods that a test has spied on, so the next one calls the real ones.
afterEach(() => {
  vi.restoreAllMocks();
});

/**
 * A string has to match the whole name, so 'Save' does not also find 'Save what is chosen'. A
 * regular expression is matched as written.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: typeof name === 'string' });
const show = (content: React.ReactNode) => render(<VeltoProvider>{content}</VeltoProvider>);
const referrals = () => world.records('ehr', 'referrals');
/**
 * Takes the first referral with this status whose number begins with REF-4. The tests count on the
 * world holding one for each status they ask for, as the result is not checked.
 */
const incoming = async (status: string) =>
  (await referrals()).find(
    each => each.status === status && String(each.referralNumber).startsWith('REF-4'),
  )!;

test('what could not be read is never an empty inbox, and a refused one says why', async () => {
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/referrals/inbox' });
  await show(<ReferralInboxPanel user={user} />);
  await expect.element(page.getByText('Could not load referrals.')).toBeVisible();
  // Looked at once the error is visible; before that, the missing text would prove nothing.
  expect(page.getByText('Nothing open here.').elements()).toEqual([]);
  // Healed while the panel is still mounted, so it is the panel's own retry that brings the
  // referrals back.
  await world.heal();
  await button('Try again').click();
  await expect.element(page.getByText('Ruptured spleen after a fall, needs theatre')).toBeVisible();
  await page.getByText('Expecting', { exact: true }).click();
  await expect.element(page.getByText('with Cathy Mondo (Nurse)')).toBeVisible();
  expect(await seriousFindings()).toEqual([]);
});

test('a transfer or a reply that could not be read is not written over', async () => {
  const referral = await incoming('arrived');
  // The reply and the allergies fail with status 500, while the transfer answers with something
  // that cannot be read. Each has to be reported as not loaded instead of passing for absent.
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/counter-referral' });
  await world.fail({ server: 'ehr', mode: 'nonsense', path: '/transfer' });
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/allergies' });
  await world.put('ehr', 'referrals', [{ _id: referral._id, priority: 'emergency' }]);
  await show(<ReferralCaseDetail referralId={referral._id} user={user} onClose={() => {}} />);
  await expect
    .element(page.getByText('The transfer could not be loaded. Nothing can be changed until it is.'))
    .toBeVisible();
  await expect.element(page.getByText('Allergies could not be loaded')).toBeVisible();
  await button(/^Complete and reply/).click();
  await expect.element(page.getByText('What was written before could not be loaded.')).toBeVisible();
  // No field for findings may appear, since saving it could overwrite a reply the user has not
  // seen. `elements()` looks once without waiting, so it follows the awaited messages.
  expect(page.getByRole('textbox', { name: 'Findings' }).elements()).toEqual([]);
  expect(page.getByRole('button', { name: 'Record arrival condition' }).elements()).toEqual([]);
});

test('forms that a department fills for its referrals are offered to whoever decides, not to the sender', async () => {
  const form = (await world.records('ehr', 'custom-forms')).find(each => each.status === 'active')!;
  const place = { placementId: 'triage', touchpoint: 'referral.triage', requirement: 'required' };
  await world.put('ehr', 'custom-forms', [{ _id: form._id, placements: [{ ...place, isActive: true }] }]);
  // A locator searches anew whenever it is used, so this one also serves the second drawing below.
  const offered = button(/Required$/);
  const { _id, referredFromFacility, referredToFacility } = await incoming('sent');
  const { unmount } = await show(<ReferralCaseDetail referralId={_id} user={user} onClose={() => {}} />);
  await expect.element(offered).toHaveAccessibleName(`${form.name} Required`);
  await unmount();
  // Swapping the two facilities turns the user's own side into the sender of the same referral.
  // The row holds just the id and these fields, and counts on `put` leaving the rest of the stored
  // record as it was.
  const sent = { _id, referredFromFacility: referredToFacility, referredToFacility: referredFromFacility };
  await world.put('ehr', 'referrals', [sent]);
  await show(<ReferralCaseDetail referralId={_id} user={user} onClose={() => {}} />);
  // Waiting for the cancel button shows that the sender's view has been drawn before the form is
  // looked for and not found.
  await expect.element(button(/^Cancel/)).toBeVisible();
  expect(offered.elements()).toEqual([]);
});

test('an allergy that was found since a referral was sent is read where it is received, also without its history', async () => {
  const { _id: referralId, patientId } = await incoming('sent');
  // These sharing records are moved to another patient and referral below, so the receiving side
  // has no shared history to read the allergy from.
  const shares = (await world.records('ehr', 'data-sharing')).filter(each => each.patientId === patientId);
  const other = { patientId: 'other', referralId: 'other' };
  await world.put(
    'ehr',
    'data-sharing',
    shares.map(({ _id }) => ({ _id, ...other })),
  );
  // Added after the referral was sent, so it cannot be part of what was sent with it.
  const found = { _id: 'since', allergen: 'Latex', reaction: 'hives', status: 'active' };
  await world.put('ehr', 'allergies', [{ ...found, patientId }]);
  await show(<ReferralCaseDetail referralId={referralId} user={user} onClose={() => {}} />);
  await expect.element(page.getByText(/Latex: hives \(as of/)).toBeVisible();
});

test('a reply being written outlives its dialog, but not its author', async () => {
  const referral = await incoming('arrived');
  // One element drawn three times, so a difference between the drawings comes from the kept draft
  // and not from the props.
  const detail = <ReferralCaseDetail referralId={referral._id} user={user} onClose={() => {}} />;
  const findings = page.getByRole('textbox', { name: 'Findings' });
  const first = await show(detail);
  await button('Write now').click();
  await findings.fill('Gallstones');
  await first.unmount();
  const second = await show(detail);
  await expect.element(findings).toHaveValue('Gallstones');
  // Cancelling asks first, and choosing to keep editing must leave the text as it was.
  await button('Cancel').click();
  await button('Keep editing').click();
  await expect.element(findings).toHaveValue('Gallstones');
  await second.unmount();
  // Raised while no dialog is mounted, so the draft has to be dropped without the form's help. The
  // offer to write a reply, in place of a filled field, then shows that it is gone.
  raise('velto:logout');
  await show(detail);
  await expect.element(button('Write now')).toBeVisible();
});

test.each([
  ['is there again after the session has ended', false],
  ['leaves nothing on the device where the clinic is confidential', true],
])('what was being answered to a referral %s', async (_, confidential) => {
  // Made by hand and not stored in the world: the cards work from the referral they are given, and
  // `availableActions` is what offers the appointment.
  const referral = { _id: 'r1', status: 'accepted', availableActions: ['schedule'], confidential };
  await show(<ReferralActionCards referral={referral} onDone={() => {}} />);
  await button(/^Give an appointment/).click();
  await page.getByRole('textbox', { name: 'Note' }).fill('After her tablets');
  raise('velto:session-expired', { message: 'Session expired' });
  // Searches the whole of the storage, so the check does not depend on the key the text is kept
  // under. An ordinary referral must leave the text there, a confidential one must not.
  expect(JSON.stringify(localStorage).includes('After her tablets')).toBe(!confidential);
});

test('a reply is not saved without a date that was left half typed', async () => {
  const referral = await incoming('arrived');
  await show(<ReferralCaseDetail referralId={referral._id} user={user} onClose={() => {}} />);
  await button('Write now').click();
  await page.getByRole('textbox', { name: 'Findings' }).fill('Gallstones');
  const review = page.getByRole('textbox', { name: 'Review date' });
  // Three digits are not yet a date, so saving has to stop and ask for the rest instead of
  // dropping the field silently.
  await review.fill('120');
  await button('Save').click();
  await expect.element(page.getByText(/^Enter the full date/)).toBeVisible();
  // Typed as day, month, year: 05 04 2050 is stored as 2050-04-05.
  await review.fill('05042050');
  await button('Save').click();
  // A reply is stored under the id of its referral, which is how it is found here.
  const reply = async () =>
    (await world.records('ehr', 'counter-referrals')).find(each => each._id === referral._id);
  await expect.poll(reply).toMatchObject({ findings: 'Gallstones', reviewDate: '2050-04-05' });
});

test('nobody gets an appointment on a day that has gone', async () => {
  const referral = await incoming('accepted');
  await show(<ReferralCaseDetail referralId={referral._id} user={user} onClose={() => {}} />);
  await page.getByText('When the patient should come.').click();
  // The British format gives day/month/year, the order in which the field is filled. 86,400,000 ms
  // back is yesterday.
  const yesterday = new Date(Date.now() - 86_400_000).toLocaleDateString('en-GB');
  await page.getByRole('textbox', { name: 'Appointment' }).fill(`${yesterday} 10:00`);
  // The card that opens the form and the button that submits it can bear the same name; the last
  // one is meant.
  await button('Give an appointment').last().click();
  await expect.element(page.getByText(/^Can't be before/)).toBeVisible();
  // The refusal has to hold on the server too: the stored status must not have moved on.
  expect((await referrals()).find(each => each._id === referral._id)?.status).toBe('accepted');
});

test('what is written while a summary from abroad is read stays', async () => {
  // Replaced by the promise's own resolve function below. The promise runs its callback at once,
  // so this is ready before the button is clicked, and the test decides when the draft arrives.
  let answer = (_draft: Record<string, unknown>) => {};
  vi.spyOn(previousUploadsService, 'list').mockResolvedValue([
    { id: 'd1', mimeType: 'application/fhir+json' } as PreviousUpload,
  ]);
  vi.spyOn(overseasSummariesService, 'counterReferralDraft').mockReturnValue(
    new Promise(resolve => {
      answer = resolve;
    }),
  );
  // Holds one form for both components, so the fill and the typing change the same state, as they
  // would in a reply.
  function Reply() {
    const [form, setForm] = useState<CounterReferral>({});
    return (
      <>
        <OverseasSummaryFill patientId="p1" form={form} onFill={setForm} />
        <CounterReferralFields form={form} onChange={setForm} />
      </>
    );
  }
  await show(<Reply />);
  await button('Fill from the overseas summary').click();
  // Typed between the request and its answer, which is the moment when a late draft could replace
  // it.
  await page.getByRole('textbox', { name: 'Findings' }).fill('Gallstones');
  answer({ findings: 'Seen in Brisbane', treatment: 'Cholecystectomy' });
  await expect.element(page.getByRole('textbox', { name: 'Treatment given' })).toHaveValue('Cholecystectomy');
  // The draft brought findings as well, yet it may fill just what was still empty, here the
  // treatment.
  await expect.element(page.getByRole('textbox', { name: 'Findings' })).toHaveValue('Gallstones');
});

test("a colleague's reply is not replaced by one that was begun before it", async () => {
  const referral = await incoming('arrived');
  await show(<ReferralCaseDetail referralId={referral._id} user={user} onClose={() => {}} />);
  await button('Write now').click();
  await page.getByRole('textbox', { name: 'Findings' }).fill('Gallstones');
  await page.getByRole('textbox', { name: 'Follow-up plan' }).fill('Review in a month');
  // Stored after the user began writing and before the save, so the two replies meet when the
  // button is clicked.
  await world.put('ehr', 'counter-referrals', [
    { _id: referral._id, findings: 'Appendicitis', treatment: 'Appendectomy', authorName: 'Ruth Kave' },
  ]);
  await button('Save').click();
  // Findings were written by both, so the user is asked to choose between the two versions.
  const findings = page.getByRole('radiogroup', { name: 'Findings' });
  await findings.getByRole('radio', { name: /Gallstones/ }).click();
  await button('Save what is chosen').click();
  // The question names her treatment too: only the server tells that the answer was saved.
  const reply = async () =>
    (await world.records('ehr', 'counter-referrals')).find(each => each._id === referral._id);
  // A merge of both: the findings are the ones chosen, the treatment comes from the colleague
  // because the user wrote none, and the follow-up plan from the user because the colleague wrote
  // none.
  await expect.poll(reply).toMatchObject({
    findings: 'Gallstones',
    treatment: 'Appendectomy',
    followUpPlan: 'Review in a month',
  });
  await expect.element(page.getByText('Appendectomy')).toBeVisible();
});

test('a referral written without a connection says that it waits', async () => {
  // An active inpatient stay with a bed at this facility, since the composer is expected to show
  // the ward the patient is in.
  const stay = (await world.records('ehr', 'encounters')).find(
    each => each.facilityId === facilityId && each.type === 'IPD' && each.status === 'active' && each.bedId,
  )!;
  const patient = (await world.records('ehr', 'patients')).find(each => each._id === stay.patientId)!;
  let closed = 0;
  await show(
    <ReferralComposer
      patient={{ id: patient._id, name: String(patient.fullName) }}
      preset={{ mode: 'internal', reasonForReferral: 'Blurred vision' }}
      onClose={() => {
        closed += 1;
      }}
    />,
  );
  await button('Next').click();
  await expect.element(page.getByText(new RegExp(`^Patient currently in: .*${stay.ward}`))).toBeVisible();
  await page.getByRole('combobox', { name: 'Department' }).click();
  await page.getByRole('option', { name: 'Eye Clinic' }).click();
  await button('Next').click();
  // Cut off after the departments have loaded, so that it is the sending that meets the lost
  // connection.
  await world.fail({ server: 'ehr', mode: 'down' });
  await button('Send referral').click();
  await expect.element(page.getByText(/^Referral saved on this device only/)).toBeVisible();
  // Counted instead of noted as true or false, so that closing twice would fail as well.
  expect(closed).toBe(1);
});

test.each([
  ['Eye Clinic', true],
  ['Sexual Health Clinic', false],
])(
  'of a referral to the %s that the end of a session cuts off the device keeps the text: %s',
  async (name, keeps) => {
    const [patient] = await world.records('ehr', 'patients');
    await show(
      <ReferralComposer
        patient={{ id: patient!._id, name: String(patient!.fullName) }}
        preset={{ mode: 'internal', priority: 'routine' }}
        onClose={() => {}}
      />,
    );
    await page.getByLabelText(/^Reason for referral/).fill('Ulcer since Friday');
    await button('Next').click();
    await page.getByRole('combobox', { name: 'Department' }).click();
    await page.getByRole('option', { name }).click();
    // Which clinic is chosen decides whether the text may be kept. The session must not end before
    // that has taken effect, so the test polls for it first.
    await expect.poll(fateOfTyping).toBe(keeps ? 'kept' : 'lost');
    raise('velto:session-expired', { message: 'Session expired' });
    // For the confidential clinic the text must be absent from the whole storage, even though it
    // was typed before the clinic was chosen.
    expect(JSON.stringify(localStorage).includes('Ulcer since Friday')).toBe(keeps);
  },
);

test('nobody passes by what is shared, and an emergency that nobody there knows of is no toast', async () => {
  const patient = (await world.records('ehr', 'patients')).find(
    each => each.facilityId === facilityId && !each.isDeceased,
  )!;
  await show(
    <ReferralComposer
      patient={{ id: patient._id, name: String(patient.fullName) }}
      preset={{ mode: 'facility', priority: 'emergency', reasonForReferral: 'Stroke' }}
      onClose={() => {}}
    />,
  );
  await button('Next').click();
  await button(/^Hilltop District Hospital/).click();
  await page.getByRole('combobox', { name: 'Department' }).click();
  await page.getByRole('option', { name: 'Internal Medicine' }).click();
  // The first click leads to the patient's agreement and not straight to the last step; the same
  // button below then goes on.
  await button(/Review & send/).click();
  await expect.element(page.getByRole('checkbox', { name: /^The patient agrees/ })).toBeChecked();
  await button(/Review & send/).click();
  await expect.element(page.getByText(/^This episode .*agreed verbally$/)).toBeVisible();
  // Cut off at the last step, so the emergency is written in full but cannot reach the other
  // hospital. The user must then be told to phone.
  await world.fail({ server: 'ehr', mode: 'down' });
  await button('Send referral').click();
  await expect.element(page.getByText(/Phone them now/)).toBeVisible();
});

/**
 * A small FHIR bundle with a title, a patient and one allergy. The birth date is fixed and the
 * name is given by the test, so both can be set against the patient in the world.
 */
const summary = (name: string) => ({
  resourceType: 'Bundle',
  entry: [
    { resource: { resourceType: 'Composition', title: 'Discharge summary', date: '2026-11-02' } },
    { resource: { resourceType: 'Patient', name: [{ text: name }], birthDate: '1984-05-03' } },
    { resource: { resourceType: 'AllergyIntolerance', code: { text: 'Ibuprofen' } } },
  ],
});

test('a summary from abroad adds nothing before somebody knows whose it is', async () => {
  // The name matches the document but the birth date is one day later, 4 May against 3 May 1984.
  // That is too uncertain for a match, so a person has to confirm.
  await world.put('ehr', 'patients', [
    { _id: 'p1', fullName: 'Mary Kila', dateOfBirth: '1984-05-04T00:00:00.000Z', facilityId },
  ]);
  await show(<OverseasSummaryImportDialog patientId="p1" onClose={() => {}} onChanged={() => {}} />);
  const input = document.querySelector<HTMLInputElement>('input[type=file]')!;
  // A script cannot write a path into a file input, so the files go in through a DataTransfer and
  // the change event is sent by hand. The file has no MIME type and an upper-case extension, so it
  // has to be recognised as JSON by its name whatever the case.
  const choose = (name: string) => {
    const files = new DataTransfer();
    files.items.add(new File([JSON.stringify(summary(name))], 'summary.JSON'));
    input.files = files.files;
    input.dispatchEvent(new Event('change', { bubbles: true }));
  };
  choose('Mary Kila');
  const allergy = page.getByRole('checkbox', { name: 'Ibuprofen' });
  // The item is already shown but cannot be ticked; the confirmation in the next step is what
  // opens it.
  await expect.element(allergy).toBeDisabled();
  await page.getByRole('checkbox', { name: /^I have checked/ }).click();
  await allergy.click();
  await button('Add 1 to the record').click();
  await expect.element(page.getByText(/^1 added to the record/)).toBeVisible();
  // Read from the world, since the notice on screen does not prove that the allergy was stored for
  // this patient.
  const held = await world.records('ehr', 'allergies');
  expect(held.find(each => each.patientId === 'p1')).toMatchObject({ allergen: 'Ibuprofen' });
});
