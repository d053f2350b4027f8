/*
 * Runs the research screens in a real browser page against a test world of servers, mostly to
 * check what happens when data changes, fails or comes late. Before each test `begin` starts a
 * session, and `show` renders a screen inside the theme and the research profile of that session.
 * Tests read and change records through `researchService` or directly through `world`, then look
 * at what the screen says. `world.fail` makes chosen requests slow or broken until `world.heal`,
 * which opens the gap in which a second action can overtake a save.
 */
import type { ReactNode } from 'react';
import { beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { StoredSessionUser } from '#core/session/sessionStore';
import type { TestWorld } from '#servers/kit/testWorld';
import { seriousFindings } from '#ui/testing/accessibility';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { PatientResearchPanel } from './clinical/PatientResearchPanel';
import { CohortBuilder } from './cohort/CohortBuilder';
import { RecordConsent } from './consent/RecordConsent';
import { ResearchHome } from './home/ResearchHome';
import { CandidateView } from './pipeline/CandidateView';
import { RecruitmentPipeline } from './pipeline/RecruitmentPipeline';
import { researchService } from './services/researchService';
import { ResearchSettings } from './settings/ResearchSettings';
import { NOBODY, ResearchProfileContext } from './shared/researchProfile';
import { TrialForm } from './trials/TrialForm';

/**
 * Both are replaced by each `begin`, so helpers read them when called and must not keep a copy
 * from before.
 */
let world: TestWorld;
let user: StoredSessionUser;
const begin = async (role: string) => {
  ({ world, user } = await startWork(role));
};
// Tests that need another role call `begin` again, which replaces this session.
beforeEach(() => begin('coordinator'));

const screen = () => ({ user, onNavigate: () => {}, onLogout: () => {} });
const inResearch = async (content: ReactNode) => {
  // A session for which `me` fails still gets its screen, with the profile `NOBODY`.
  const me = await researchService.me().catch(() => NOBODY);
  return (
    <VeltoProvider>
      <ResearchProfileContext value={me}>{content}</ResearchProfileContext>
    </VeltoProvider>
  );
};
const show = async (content: ReactNode) => render(await inResearch(content));
/**
 * A string must match the whole name, so "Yes" does not find a longer label; a pattern decides for
 * itself.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: typeof name === 'string' });

/**
 * The first recruiting trial and its board; the tests rely on the test data having one, with
 * candidates in the stages they pick from.
 */
const recruiting = async () => {
  const [trial] = await researchService.listStudies({ status: 'recruiting' });
  return { trial: trial!, stages: await researchService.board(trial!._id) };
};

/** As whoever takes down a consent on paper. */
async function fillConsent(): Promise<void> {
  // The form has to be on the page first, as `all()` takes the checkboxes that exist at that
  // moment and does not wait for more.
  await expect.element(page.getByText('3. Signature')).toBeVisible();
  for (const box of page.getByRole('checkbox').all()) await box.click();
  await page.getByText('Upload signed paper form').click();
  const scan = new File(['signed'], 'scan.pdf', { type: 'application/pdf' });
  const input = document.querySelector<HTMLInputElement>('input[type=file]')!;
  // A file input takes only a FileList, which cannot be constructed directly; a DataTransfer
  // supplies one.
  const files = new DataTransfer();
  files.items.add(scan);
  input.files = files.files;
  // Setting `files` from a script fires no event. It has to bubble because React listens at the
  // root, not on the input.
  input.dispatchEvent(new Event('change', { bubbles: true }));
}

test('a child in a trial for adults: a guardian signs, and whoever enrols it is told and says why', async () => {
  const { stages } = await recruiting();
  const [candidate] = stages.contacted;
  // The patient's ID is looked up in the stored record, so that the date of birth can be changed
  // behind the screen's back.
  const rows = await world.records<{ _id: string; patientId: string }>('ehr', 'research-candidates');
  const { patientId } = rows.find(({ _id }) => _id === candidate!._id)!;
  const patient = (await world.records('ehr', 'patients')).find(({ _id }) => _id === patientId)!;
  // 500 days ago makes the patient 1 year old, which is the "1 y" in the warnings below. The slice
  // keeps the date and drops the time.
  const born = new Date(Date.now() - 500 * 86_400_000).toISOString().slice(0, 10);
  await world.put('ehr', 'patients', [{ ...patient, dateOfBirth: born }]);
  const { unmount } = await show(<RecordConsent {...screen()} candidateId={candidate!._id} />);
  await expect.element(page.getByText(/speaks? against taking part: Age 18 to 80 \(1 y\)/)).toBeVisible();
  await expect.element(page.getByText(/a parent or guardian signs/)).toBeVisible();
  await fillConsent();
  await button('Save consent and move to Consented').click();
  // The save runs on after the click, so the stored notes are polled until the guardian's
  // signature appears there.
  await expect
    .poll(async () => (await researchService.getCandidate(candidate!._id)).notes)
    .toMatchObject([{ text: 'Signed by a parent or guardian' }]);
  await unmount();

  await show(<CandidateView {...screen()} candidateId={candidate!._id} backTo="pipeline" />);
  await button('Move to Enrolled').click();
  const dialog = page.getByRole('dialog');
  await expect.element(dialog.getByText(/Age 18 to 80 \(1 y\)/)).toBeVisible();
  // The first attempt leaves the note empty on purpose: the dialog has to ask for it.
  await dialog.getByRole('button', { name: 'Move to Enrolled' }).click();
  await expect.element(dialog.getByText('Please write a note.')).toBeVisible();
  // The refusal must hold in the stored record too, not just in the dialog.
  expect((await researchService.getCandidate(candidate!._id)).stage).toBe('consented');
});

test('a form that was replaced while it was being signed is recorded as the one that was signed', async () => {
  const { trial, stages } = await recruiting();
  const [candidate] = stages.contacted;
  const { unmount } = await show(<RecordConsent {...screen()} candidateId={candidate!._id} />);
  // The form is filled in before the new version is added, so the screen still holds the version
  // it was opened with.
  await fillConsent();
  // Meanwhile a colleague adds the next version.
  await researchService.addConsentForm(trial._id, {
    version: '9',
    languages: ['English'],
    fileKey: 'research/9.pdf',
    fileName: '9.pdf',
  });
  await button('Save consent and move to Consented').click();
  // The save does not go through silently: the screen asks which version was signed, and the
  // answer is what gets recorded.
  await button('Version 1.1 was signed').click();
  await expect
    .poll(async () => (await researchService.studyConsents(trial._id)).items)
    .toContainEqual(expect.objectContaining({ studyCode: candidate!.studyCode, formVersion: '1.1' }));
  await unmount();

  await show(<CandidateView {...screen()} candidateId={candidate!._id} backTo="pipeline" />);
  await button('Move to Enrolled').click();
  // Version 9 is current by now while 1.1 was signed, so enrolling has to point this out.
  await expect
    .element(page.getByRole('dialog').getByText(/^The current consent form is not signed/))
    .toBeVisible();
});

test('who said no is not called, and a name is gone once another candidate is open', async () => {
  const { stages } = await recruiting();
  const { screening } = stages;
  // Both come from the screening stage, so the contact answer is what sets them apart for this
  // test.
  const declined = screening.find(({ contact }) => contact?.status === 'no')!;
  const agreed = screening.find(({ contact }) => contact?.status === 'yes')!;
  const view = (id: string) => <CandidateView {...screen()} candidateId={id} backTo="pipeline" />;
  const { rerender } = await show(view(agreed._id));
  await page.getByRole('textbox', { name: 'Why do you need them?' }).fill('To call');
  await button('Show identity').click();
  await expect.element(page.getByText('Hide again')).toBeVisible();
  // The name is read while it is shown, so that the test knows exactly what has to be gone later.
  const name = document.querySelector('.rs-name')!.textContent!;
  // `rerender` keeps the same component in place without a key, so a name held in its state would
  // survive unless the screen lets go of it.
  await rerender(await inResearch(view(declined._id)));
  await expect.element(page.getByText(/^Asked not to be contacted about research/)).toBeVisible();
  expect(document.body.textContent).not.toContain(name);
  await expect.element(button('Move to Contacted')).toBeDisabled();
});

test('whoever is faster than the server loses nothing: answers at screening, criteria changed during their save', async () => {
  const { stages } = await recruiting();
  // More than one open question is needed for answers to overtake each other, and a "yes" to
  // contact so that the move is not barred for that reason.
  const open = stages.screening.find(
    each => (each.openQuestions ?? 0) > 1 && each.contact?.status === 'yes',
  )!;
  const { unmount } = await show(<CandidateView {...screen()} candidateId={open._id} backTo="pipeline" />);
  await expect.element(page.getByText('To confirm at screening')).toBeVisible();
  await world.fail({ mode: 'slow', path: '/research/candidates' });
  // The buttons are collected once and clicked natively without waiting, so that all answers are
  // given while the first save is still under way.
  const yes = page.getByRole('button', { name: 'Yes', exact: true }).elements() as HTMLElement[];
  for (const each of yes) each.click();
  await world.heal();
  // Enabled only if no answer was lost on the way.
  await expect.element(button('Move to Contacted')).toBeEnabled();
  await unmount();

  const draft = (await researchService.listStudies()).find(({ status }) => status === 'draft')!;
  await show(<CohortBuilder {...screen()} studyId={draft._id} />);
  const addVisit = async () => {
    await button('Add exclusion').click();
    await page.getByRole('menuitem', { name: 'Visit' }).click();
  };
  await addVisit();
  // Slows only the POST to this study, so that the second visit is added while the first is being
  // saved.
  await world.fail({ mode: 'slow', method: 'POST', path: `/research/studies/${draft._id}` });
  await button('Save definition').click();
  await addVisit();
  await world.heal();
  await expect.element(page.getByText(/^Saved as criteria version/)).toBeVisible();
  // The user's own save must not be taken for somebody else's.
  await expect.element(page.getByText(/was saved meanwhile/)).not.toBeInTheDocument();
  // Two are expected: the visit that was saved and the one added during the save.
  expect(page.getByText('Visit in the last 12 months').elements()).toHaveLength(2);
});

test('a cohort without criteria says what is missing in one place, and nothing moves', async () => {
  await show(<CohortBuilder {...screen()} />);
  const criteria = page.getByRole('heading', { name: 'Inclusion criteria' });
  await expect.element(criteria).toBeVisible();
  // The heading's position is noted before the message appears; an equal value afterwards shows
  // that the alert pushed nothing down.
  const before = criteria.element().getBoundingClientRect().top;
  await button('Run cohort').click();
  await expect.element(page.getByRole('alert')).toHaveTextContent(/^Add at least one inclusion criterion/);
  expect(criteria.element().getBoundingClientRect().top).toBe(before);
});

test('a rule that is changed while another one is being saved stays changed', async () => {
  await begin('admin');
  await show(<ResearchSettings {...screen()} />);
  // A rule is found by its full label or by the start of it; both boxes belong to the same form
  // and are saved together.
  const [never, only] = ['Never show in Emergency or during triage', /^Only for patients who agreed/].map(
    name => page.getByRole('checkbox', { name }),
  );
  await never!.click();
  await world.fail({ mode: 'slow', path: '/research/settings' });
  await button('Save changes').click();
  // Clicked while the save of the first rule is on its way; the server's answer does not know of
  // this change and must not undo it.
  await only!.click();
  await world.heal();
  await expect.element(page.getByText('Settings saved.')).toBeVisible();
  await expect.element(button('Save changes')).toBeEnabled();
  await expect.element(never!).not.toBeChecked();
  await expect.element(only!).not.toBeChecked();
});

test('what is chosen for one patient never stands under the next', async () => {
  await begin('doctor');
  const kept = await world.records<{ _id: string; status: string }>('ehr', 'research-contact-preferences');
  // One patient for each answer, as the panel has to differ between the two.
  const [yes, no] = ['yes', 'no'].map(status => kept.find(each => each.status === status)!._id);
  const { rerender } = await show(<PatientResearchPanel patientId={yes!} />);
  await button('Change preference').click();
  await expect.element(page.getByRole('radio', { name: 'Yes' })).toBeChecked();
  // The choice was left open for the first patient. The same panel now gets another ID, and no
  // radio button may remain.
  await rerender(await inResearch(<PatientResearchPanel patientId={no!} />));
  await expect.element(page.getByText('Declined')).toBeVisible();
  expect(page.getByRole('radio').elements()).toEqual([]);
});

test('a trial that could not be read is not written over', async () => {
  const { trial } = await recruiting();
  // Set only after `recruiting` has read the trial, as that needs the same service to work.
  await world.fail({ mode: 'status', status: 500, path: `/research/studies/${trial._id}` });
  await show(<TrialForm {...screen()} studyId={trial._id} />);
  await expect.element(page.getByText('The trial could not be loaded.')).toBeVisible();
  // Without the stored values the form would be empty, and saving it would overwrite the trial, so
  // there must be no button for it.
  expect(button('Save changes').elements()).toEqual([]);
});

test('every screen can be read aloud', async () => {
  const { trial, stages } = await recruiting();
  // Each screen comes with a text that shows only once its data is there; checking earlier would
  // judge a page that is still loading.
  const screens = [
    [<ResearchHome key="1" {...screen()} />, 'Needs attention'],
    [<RecruitmentPipeline key="2" {...screen()} studyId={trial._id} />, stages.screening[0]!.studyCode],
    [<CohortBuilder key="3" {...screen()} studyId={trial._id} />, 'Exclude ANY'],
    [
      <CandidateView key="4" {...screen()} candidateId={stages.screening[0]!._id} backTo="pipeline" />,
      'From the record',
    ],
  ] as const;
  for (const [content, sign] of screens) {
    const { unmount } = await show(content);
    await expect.element(page.getByText(sign).first()).toBeVisible();
    // `sign` is the message of a failure, so that it tells which screen was at fault.
    expect(await seriousFindings(), sign).toEqual([]);
    await unmount();
  }
});
