/*
 * Takes two patients through the same record: registered, blood pressure measured, burn drawn,
 * letter attached, summary printed. Sina goes through it online; for Lela the connection is cut
 * before she is registered, and comes back once her map and letter have been refused. The helpers
 * act on whichever screen is open, so their order matters: registering needs the patient list, the
 * others an open record. Both patients must end with the same rows on the server, which isComplete
 * compares.
 */
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import type { Fields } from '#core/kit/answers';
import { begin, button } from './kit';

const SINA = { name: 'Sina Faletau', born: '03051984', phone: '79990001' };
const LELA = { name: 'Lela Masi', born: '11021971', phone: '79990002' };

const tab = (page: Page, name: string) => page.getByRole('tab', { name, exact: true }).click();

/**
 * Starts from the patient list. Two buttons bear the name "Register patient": the one on the page
 * opens the dialog, the one inside it sends the form, hence the search within the dialog. The name
 * is split at the space, so "Lela Masi" fills "Lela" and "Masi"; a third word would be dropped.
 * Skip and Done then leave the steps that follow registration.
 */
async function register(page: Page, { name, born, phone }: typeof SINA): Promise<void> {
  await button(page, 'Register patient').click();
  const dialog = page.getByRole('dialog', { name: 'Add patient' });
  const field = (label: string) => dialog.getByRole('textbox', { name: label, exact: true });
  const [first = '', last = ''] = name.split(' ');
  await dialog.getByText('New Patient', { exact: true }).click();
  await field('First name').fill(first);
  await field('Last name').fill(last);
  await field('Date of birth').fill(born);
  await dialog.getByRole('combobox', { name: 'Gender' }).click();
  await page.getByRole('option', { name: 'Female', exact: true }).click();
  await field('Phone').fill(phone);
  await dialog.getByRole('button', { name: 'Register patient' }).click();
  await button(page, 'Skip').click();
  await button(page, 'Done').click();
}

async function openRecord(page: Page, { name }: typeof SINA): Promise<void> {
  await page.getByRole('row').filter({ hasText: name }).click();
  await button(page, 'Open full record').click();
  await page.getByRole('heading', { name, level: 1 }).waitFor();
}

async function recordPressure(page: Page): Promise<void> {
  await tab(page, 'Vitals');
  await button(page, 'B.P: record vitals').click();
  // Typing goes to whatever has the focus, so the digits would be lost if they came before the
  // systolic button had it.
  await page.locator('button[aria-label^="Systolic"]:focus').waitFor();
  await page.keyboard.type('128');
  await page.keyboard.press('Enter');
  // Playwright clicks the middle of an element, and on this slider that has to give 80. The text
  // 128/80 below confirms it.
  await page.getByRole('slider', { name: 'Diastolic' }).click();
  await button(page, 'Save vitals').click();
  await page.getByText('128/80').first().waitFor();
}

/**
 * Returns without waiting for a result, because the outcome differs: online the caller waits for
 * the saved map, offline for the refusal.
 */
async function markBurn(page: Page): Promise<void> {
  await tab(page, 'Body maps');
  await button(page, '+ New burn map').click();
  await button(page, 'Shade burn: Chest and abdomen').click();
  await button(page, 'Save map').click();
}

/** As the list of maps names it: with the visit that it belongs to, once there is one. */
const savedBurn = (page: Page) => page.getByText(/^13% TBSA( ·|$)/);

async function attachLetter(page: Page): Promise<void> {
  await tab(page, 'Documents');
  await button(page, 'Upload file').click();
  // The file exists in memory alone; its content is just the start of a PDF. As with the map, the
  // caller waits for the outcome.
  const file = { name: 'Letter.pdf', mimeType: 'application/pdf', buffer: Buffer.from('%PDF-1.4') };
  await page.locator('input[type=file]').setInputFiles(file);
  await page.getByRole('combobox', { name: 'Category' }).click();
  await page.getByRole('option', { name: 'Referral Letters' }).click();
  await button(page, 'Upload').click();
}

/** Prints into a file, as on a computer without a printer. */
async function printSummary(page: Page): Promise<Buffer> {
  const folder = await mkdtemp(join(tmpdir(), 'velto-summary-'));
  // Registered before printing starts, so the folder is also removed when a later step fails.
  onTestFinished(() => rm(folder, { recursive: true }));
  await button(page, 'Issue summary').click();
  await button(page, 'Print').click();
  await page.getByRole('dialog', { name: 'Print' }).getByRole('button', { name: 'Print' }).click();
  const path = join(folder, 'summary.pdf');
  await page.getByRole('textbox', { name: 'File' }).fill(path);
  await page.keyboard.press('Enter');
  // Until the printer has written the file, reading it fails. That counts as an empty buffer, so
  // polling goes on instead of ending with an error.
  await expect.poll(() => readFile(path).catch(() => Buffer.of())).not.toHaveLength(0);
  return readFile(path);
}

test('a record is begun, measured, marked, filed and printed, also when the connection is lost meanwhile', async () => {
  const { page, world, problems } = await begin({ page: 'admin', as: 'admin' });
  // Finds the rows of a patient by way of her full name. It reads both tables anew at each call,
  // which is what allows it to be polled further down.
  const held = async (table: string, { name }: typeof SINA): Promise<Fields[]> => {
    const patient = (await world.records<Fields>('ehr', 'patients')).find(each => each.fullName === name);
    return (await world.records<Fields>('ehr', table)).filter(each => each.patientId === patient?._id);
  };
  // Matching against an array also compares its length: each table must hold exactly one row for
  // the person. A map or letter stored twice after the connection returns would fail here.
  const isComplete = async (person: typeof SINA) => {
    expect(await held('patient-vitals', person)).toMatchObject([{ systolic: 128, diastolic: 80 }]);
    expect(await held('body-maps', person)).toMatchObject([{ kind: 'burn', tbsaPercent: 13 }]);
    expect(await held('previous-uploads', person)).toMatchObject([{ fileName: 'Letter.pdf' }]);
    expect(await held('patient-summaries', person)).toMatchObject([{ preset: 'minimum', format: 'PDF' }]);
  };

  await button(page, 'Patients').click();
  await register(page, SINA);
  await openRecord(page, SINA);
  await recordPressure(page);
  await markBurn(page);
  await savedBurn(page).waitFor();
  await attachLetter(page);
  await page.getByText('File uploaded.').waitFor();
  expect((await printSummary(page)).subarray(0, 5).toString()).toBe('%PDF-');
  await isComplete(SINA);

  await page.keyboard.press('Escape');
  await button(page, 'Patients').click();
  // The list is back on screen before the connection goes, so the offline part begins from a
  // loaded page.
  await page.getByRole('row').filter({ hasText: SINA.name }).waitFor();
  await page.context().setOffline(true);
  // Waits until the app itself has noticed the loss; registering earlier could still take the
  // online path.
  await page.getByTitle(/^Offline Mode\./).waitFor();
  await register(page, LELA);
  await openRecord(page, LELA);
  await recordPressure(page);
  // Maps and files need the server: what was entered waits in its place.
  await markBurn(page);
  await page.getByText('You are offline. Body maps can only be saved online.').waitFor();
  await attachLetter(page);
  await page.getByText('This patient has not been sent to the server yet.', { exact: false }).waitFor();

  await page.context().setOffline(false);
  await page.getByTitle(/^System Online & Synchronized/).waitFor();
  // Nothing is filled in again: the upload form still holds the letter and its category. The map,
  // left on another tab in the meantime, is likewise saved as it was drawn.
  await button(page, 'Upload').click();
  await page.getByText('File uploaded.').waitFor();
  await tab(page, 'Body maps');
  await button(page, 'Save map').click();
  await savedBurn(page).waitFor();
  await tab(page, 'Documents');
  await printSummary(page);
  // She had no visit when she was measured: one is opened for the reading.
  await expect.poll(() => held('encounters', LELA)).toHaveLength(1);
  await isComplete(LELA);
  // Met once no such notice is left, so what was entered offline has gone through.
  await page.getByText('1 not saved').waitFor({ state: 'detached' });
  expect(problems).toEqual([]);
});
