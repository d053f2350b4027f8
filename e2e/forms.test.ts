/*
 * Takes the admission assessment from the patient list to the stored entries, first with the
 * server up and then with it down. One helper opens a patient's Forms tab, another fills and saves
 * the form and hands back its dialog, and the test goes on from there to sign, correct and print.
 * What the screen says is then compared with the records of the test world. The first patient is
 * finished before the server goes down, because the second is registered, assessed and signed
 * without it.
 */
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import type { Fields } from '#core/kit/answers';
import { begin, button, registerPatient, seeOnReturn } from './kit';

/**
 * The patient list must already be on the screen, as registerPatient leaves it, because the row is
 * looked up by name there.
 */
async function openForms(page: Page, name: string): Promise<void> {
  await page.getByRole('row').filter({ hasText: name }).click();
  await button(page, 'Open full record').click();
  await page.getByRole('tab', { name: 'Forms', exact: true }).click();
}

/**
 * Each pair holds the name of a question group and the exact text of its answer. 'Knows own
 * limits' is not among them: fillAdmission answers it only after the first save has been turned
 * back.
 */
const RISKS = [
  ['Fell in the last 3 months', 'Yes'],
  ['More than one diagnosis', 'No'],
  ['Walks with', 'Stick or frame'],
  ['Drip or cannula', 'No'],
  ['Gait', 'Weak'],
] as const;

/** Everything but the last question of the score, which is asked for before the form can be saved. */
async function fillAdmission(page: Page): Promise<Locator> {
  await page.getByRole('button', { name: /^Admission assessment/ }).click();
  const form = page.getByRole('dialog').filter({ hasText: 'Admission assessment' });
  // Yes and No occur under several questions, so an answer is looked up only inside the group of
  // its own question.
  const choose = (question: string, answer: string) =>
    form.getByRole('group', { name: question }).getByText(answer, { exact: true }).click();
  await choose('Came from', 'Home');
  await form.getByLabel('Reason for admission').fill('Fever for three days');
  await form.getByLabel('Weight (kg)').fill('62.5');
  await form.getByLabel('Height (cm)').fill('160');
  // 62.5 kg at 160 cm gives 62.5 / (1.6 × 1.6) = 24.41, shown as 24.4 before anything is saved.
  await form.getByRole('status', { name: 'Body mass index' }).getByText('24.4').waitFor();
  for (const [question, answer] of RISKS) await choose(question, answer);
  await choose('Wounds or sores', 'No');
  await form.getByRole('status', { name: 'Risk of falling' }).getByText('Worked out when saved').waitFor();
  // This save is held up by the open question: the alert offers a button with the question's name,
  // and the answer follows.
  await button(form, 'Save').click();
  await form.getByRole('alert').getByRole('button', { name: 'Knows own limits' }).click();
  await choose('Knows own limits', 'Yes');
  await form.getByRole('status', { name: 'Risk of falling' }).getByText('50').waitFor();
  // A high risk asks what is done against it.
  await form.getByRole('group', { name: 'What is done against falls' }).getByText('Bed low').click();
  // The outcome is left to the caller to await, since its wording depends on the connection:
  // 'Saved.' with the server, 'Saved on this device' without it.
  await button(form, 'Save').click();
  return form;
}

/** Without the server this device prints by itself; here into a file, as on a computer without a printer. */
async function printHere(page: Page, form: Locator): Promise<Buffer> {
  const folder = await mkdtemp(join(tmpdir(), 'velto-form-'));
  // Registered before the printing starts, so the folder is removed even when a later step fails.
  onTestFinished(() => rm(folder, { recursive: true }));
  await button(form, 'Print').click();
  await page
    .getByRole('dialog', { name: 'Print', exact: true })
    .getByRole('button', { name: 'Print' })
    .click();
  const path = join(folder, 'form.pdf');
  await page.getByRole('textbox', { name: 'File' }).fill(path);
  await page.keyboard.press('Enter');
  // While the file does not exist readFile rejects, which counts here as an empty buffer, so the
  // poll goes on until there are bytes to read.
  await expect.poll(() => readFile(path).catch(() => Buffer.of())).not.toHaveLength(0);
  return readFile(path);
}

test('an admission is assessed, signed, corrected and printed; without a connection it arrives later', {
  timeout: 240_000,
}, async () => {
  const { page, world, problems } = await begin({ page: 'admin', as: 'admin' });
  // Reads both tables anew at each call, which is what lets the last check poll it until the entry
  // has arrived.
  const entriesOf = async (name: string): Promise<Fields[]> => {
    const patient = (await world.records<Fields>('ehr', 'patients')).find(each => each.fullName === name);
    const all = await world.records<Fields>('ehr', 'custom-form-entries');
    return all.filter(each => each.patientId === patient?._id);
  };
  await registerPatient(page, 'Sina', 'Faletau', '79990001');
  await openForms(page, 'Sina Faletau');
  const form = await fillAdmission(page);
  await form.getByText('Saved.', { exact: true }).waitFor();
  await button(form, 'Sign').click();
  await form.getByText('Signed.', { exact: true }).waitFor();

  await button(form, 'Amend').click();
  await form.getByLabel('Weight (kg)').fill('65.2');
  await form.getByLabel('Reason for the correction').fill('Weighed again without shoes');
  await button(form, 'Save correction').click();
  await form.getByText('Correction saved. The earlier entry is kept in the history.').waitFor();
  // The wait for the popup starts before the click; the other way round, a window that opens at
  // once could be missed.
  const [sheet] = await Promise.all([page.waitForEvent('popup'), button(form, 'Print').click()]);
  expect(sheet.url()).toMatch(/^blob:/);
  await sheet.close();
  await button(form, 'Close').first().click();
  // Matching a list also fixes its length and order: the signed entry keeps 62.5 but is no longer
  // current, and the correction stands beside it as a second, unsigned entry.
  expect(await entriesOf('Sina Faletau')).toMatchObject([
    { current: false, isSigned: true, data: { weight: 62.5, bmi: 24.4, fall_score: 50 } },
    { current: true, isSigned: false, reason: 'Weighed again without shoes', data: { weight: 65.2 } },
  ]);

  await button(page, 'Patients').click();
  await page.getByRole('row').filter({ hasText: 'Sina Faletau' }).waitFor();
  await world.fail({ mode: 'down' });
  await seeOnReturn(page, page.getByTitle(/^Offline Mode\./));
  await registerPatient(page, 'Lela', 'Masi', '79990002');
  await openForms(page, 'Lela Masi');
  const waiting = await fillAdmission(page);
  await waiting.getByText(/^Saved on this device\. It will be sent when the connection is back/).waitFor();
  await button(waiting, 'Sign').click();
  await waiting.getByText(/^Signed on this device\. The signature is sent right after the entry/).waitFor();
  expect((await printHere(page, waiting)).subarray(0, 5).toString()).toBe('%PDF-');
  await button(waiting, 'Close').first().click();
  await page.getByRole('row').filter({ hasText: 'Admission assessment' }).getByText('Sync Pending').waitFor();

  // Entry and signature are sent one after the other, so the poll below may see the entry unsigned
  // at first and has to go on until both are there.
  await world.heal();
  await button(page, 'Patients').click();
  await expect
    .poll(() => entriesOf('Lela Masi'))
    .toMatchObject([{ current: true, isSigned: true, data: { weight: 62.5, fall_score: 50 } }]);
  // Drawing a sheet of paper tries to set an address that the page's policy refuses, and does without.
  expect(problems.filter(text => !text.includes('base-uri'))).toEqual([]);
});
