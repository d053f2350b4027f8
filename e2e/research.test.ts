/*
 * Walks one clinical trial through the browser, from its registration to the release of its
 * dataset. The steps build on one another, so they share a single test: screening needs approved
 * criteria and a cohort that was sent on, and the download needs the investigator's approval. goTo
 * changes the role between steps while the same page object stays in use. The pages are driven by
 * clicks, and held reads the stored records directly, to pick a fitting candidate and to check
 * what was saved. The protocol number finds the trial again on the different screens.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Fields } from '#core/kit/answers';
import { begin, button } from './kit';

/**
 * Built in memory, so the test needs no file on disk. The same paper serves twice: in the trial's
 * set-up and as the signed consent form.
 */
const PAPER = { name: 'signed.pdf', mimeType: 'application/pdf', buffer: Buffer.from('%PDF-1.4 signed') };

/**
 * The option is looked up on the whole page, not inside the combobox, so it is found wherever the
 * open list is rendered.
 */
const choose = async (page: Page, field: string, option: string | RegExp) => {
  await page.getByRole('combobox', { name: field }).click();
  await page.getByRole('option', { name: option }).click();
};
/**
 * The button in the dialog bears the same name as the one that opened it. Looking inside the
 * dialog picks the confirming one.
 */
const confirm = (page: Page, name: string) => button(page.getByRole('dialog'), name).click();

test('a trial finds its participant, her doctor sees it, and a dataset leaves without a name', {
  timeout: 300_000,
}, async () => {
  const { page, goTo, world, problems } = await begin({ page: 'research', as: 'coordinator' });
  // Reads the table anew at each call, so a call made after a click can see what that click
  // stored.
  const held = (table: string) => world.records<Fields>('ehr', table);

  // The coordinator registers the trial and counts who fits.
  await button(page, '+ New trial').click();
  await page.getByLabel('Trial title').fill('Walking after a stroke');
  await page.getByLabel('Protocol number').fill('PNG-ST-09');
  await button(page, 'Next').click();
  await page.getByLabel('Approval reference').fill('MRAC 26/90');
  await button(page, 'Next').click();
  for (const member of ['Naomi Pok', 'Clare Boge']) {
    await page.getByRole('combobox', { name: 'Add team member' }).fill(member);
    await page.getByRole('option', { name: member }).click();
  }
  await button(page, 'Next').click();
  await page.locator('input[type=file]').setInputFiles(PAPER);
  await button(page, 'Next').click();
  await button(page, 'Create trial and build criteria').click();
  // The name must match exactly, so that a short one such as Age can't also hit a longer menu
  // entry that contains it.
  const add = async (kind: string) => {
    await button(page, 'Add criterion').click();
    await page.getByRole('menuitem', { name: kind, exact: true }).click();
  };
  await add('Age');
  await add('Question at screening');
  await page.getByRole('textbox', { name: 'Question to confirm' }).fill('Can walk ten steps');
  await button(page, 'Run cohort').click();
  await page.getByText('How the cohort narrows').waitFor();
  await button(page, 'Save definition').click();
  await page.getByText(/^Saved as criteria version 1/).waitFor();

  // The investigator approves, and recruiting begins.
  await goTo('research', 'research');
  await button(page, 'Trials').click();
  await page.getByText('PNG-ST-09').click();
  await page.getByText('Governance').waitFor();
  await page.getByText('Criteria', { exact: true }).click();
  await button(page, 'Approve version 1').click();
  await confirm(page, 'Approve version 1');
  await page.getByText('Approved', { exact: true }).waitFor();
  await button(page, 'Start recruiting').click();
  await page.getByText('Recruiting', { exact: true }).waitFor();
  await button(page, 'Cohort').click();
  await button(page, 'Run cohort').click();
  // The number depends on the sample patients, so the pattern accepts whatever count the cohort
  // gives.
  await button(page, /^Send \d+ candidates to screening$/).click();
  await page.getByText(/new candidate\(s\) added/).waitFor();

  // One whom the doctor knows is screened and called.
  const trial = (await held('research-studies')).find(each => each.protocolNumber === 'PNG-ST-09')!;
  // The chart is opened later from this doctor's own patient list, so the candidate has to come
  // from the doctor's active IPD encounters.
  const stays = (await held('encounters')).filter(
    each => each.doctorName === 'Daniel Okuk' && each.status === 'active' && each.type === 'IPD',
  );
  // Matching on the trial's _id keeps out candidates of other trials, who may be the same
  // patients.
  const candidate = (await held('research-candidates')).find(
    each => each.studyId === trial._id && stays.some(({ patientId }) => patientId === each.patientId),
  )!;
  const patient = (await held('patients')).find(({ _id }) => _id === candidate.patientId)!;
  const code = String(candidate.studyCode);
  const name = String(patient.fullName);
  await goTo('research', 'coordinator');
  await button(page, 'Recruitment pipeline').click();
  await choose(page, 'Trial', /PNG-ST-09/);
  await button(page, code).click();
  await button(page, 'Start screening').click();
  await page.getByRole('group', { name: 'Can walk ten steps' }).getByRole('button', { name: 'Yes' }).click();
  // Until a reason is given the screen shows the study code only. The check comes before the
  // reason is filled in, or it would prove nothing.
  expect(await page.getByText(name).count()).toBe(0);
  await page.getByLabel('Why do you need them?').fill('To call about the trial');
  await button(page, 'Show identity').click();
  await page.getByText(name).waitFor();
  // The name may appear on the page once it is asked for, but not in the window's title.
  expect(await page.title()).not.toContain(name);
  await button(page, 'Move to Contacted').click();
  await confirm(page, 'Move to Contacted');

  // She signs.
  await button(page, 'Record consent').click();
  await page.getByText('3. Signature').waitFor();
  // Showing the identity doesn't carry over to the consent form: the name is hidden there again.
  expect(await page.getByText(name).count()).toBe(0);
  // all() takes the boxes present at that moment and doesn't wait for more, so the wait for the
  // signature section above has to come first.
  for (const box of await page.getByRole('checkbox').all()) await box.check();
  await page.getByText('Upload signed paper form').click();
  await page.locator('input[type=file]').setInputFiles(PAPER);
  await button(page, 'Save consent and move to Consented').click();
  await button(page, 'Move to Enrolled').click();
  await confirm(page, 'Move to Enrolled');
  await page.getByText('Enrolled', { exact: true }).first().waitFor();
  expect((await held('research-consents')).find(each => each.candidateId === candidate._id)).toMatchObject({
    status: 'valid',
    signatureMethod: 'paper',
  });

  // Her doctor sees it in the chart.
  await goTo('doctor', 'doctor');
  await button(page, 'Patients').click();
  await page.getByRole('row').filter({ hasText: name }).getByRole('button', { name: /^View/ }).click();
  await page.getByRole('tab', { name: 'Research' }).click();
  await page.getByRole('row').filter({ hasText: 'PNG-ST-09' }).getByText('Enrolled').waitFor();

  // A dataset is asked for, approved by the investigator, and released.
  await goTo('research', 'dataofficer');
  await button(page, 'Exports').click();
  await choose(page, 'Trial', /PNG-ST-09/);
  await button(page, 'Request PI approval').click();
  // A locator is looked up again at each use, so this one row serves the data officer and the
  // investigator alike, across the page changes.
  const row = page.getByRole('row').filter({ hasText: 'Deidentified dataset, PNG-ST-09' });
  await row.getByText('Waiting for approval').waitFor();
  await goTo('research', 'research');
  await button(page, 'Exports').click();
  await button(row, /^Approve/).click();
  await confirm(page, 'Approve');
  await row.getByText('Approved').waitFor();
  await goTo('research', 'dataofficer');
  await button(page, 'Exports').click();
  await button(row, /^Download/).click();
  // The click returns before the download is counted, so the record is polled. A count of 1 also
  // shows that the one click wasn't counted twice.
  await expect
    .poll(
      async () => (await held('research-exports')).find(each => each.studyId === trial._id)?.downloadCount,
    )
    .toBe(1);
  expect(problems).toEqual([]);
});
