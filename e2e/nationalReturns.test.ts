/*
 * Opens two monthly returns as an administrator and saves them as PDF files, one with chosen pages
 * and one whole. The attendance total on screen is compared with a count taken from the server's
 * encounters. `saved` then writes each file into a temporary folder, where its name and number of
 * sheets can be checked.
 */
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { toIsoDay } from '#core/kit/dates';
import { begin } from './kit';

interface Visit {
  type: string;
  startedAt: string;
  facilityId: string;
}

/** Presses a button that saves, keeps the file under the name that is suggested, and counts its sheets. */
async function saved(page: Page, { form, button, folder }: { form: string; button: string; folder: string }) {
  await page.getByRole('button', { name: button }).click();
  const dialog = page.getByRole('dialog', { name: 'Save PDF' });
  const field = dialog.getByLabel('File');
  // The suggested name is part of what the test checks, so it is kept and just the folder is
  // exchanged.
  const name = basename(await field.inputValue());
  const file = join(folder, name);
  await field.fill(file);
  await dialog.getByRole('button', { name: 'Save' }).click();
  // That of the form before may still stand there.
  await page.getByText(new RegExp(`^${form}.* saved$`)).waitFor();
  // Latin-1 turns each byte into one character, so a binary file can be searched as text. The `\b`
  // keeps `/Type /Pages`, the node above the pages, out of the count. With no match the result is
  // undefined, not 0.
  const sheets = (await readFile(file, 'latin1')).match(/\/Type \/Page\b/g)?.length;
  return { name, sheets };
}

test('a clerk checks the emergency return, saves two of its pages, then all of the malaria return', async () => {
  const { page, world, problems } = await begin({ page: 'admin', as: 'admin' });
  const button = (name: string | RegExp) => page.getByRole('button', { name });
  const folder = await mkdtemp(join(tmpdir(), 'returns-'));
  // Registered as soon as the folder exists, so that it is removed even if a later step fails.
  onTestFinished(() => rm(folder, { recursive: true }));
  await button('Reports & Analytics').click();
  await page.getByText('Facility Reports', { exact: true }).first().click();
  await page.getByPlaceholder('Search reports...').fill('A&E Statistics');
  await button(/^A&E Statistics/).click();

  // It opens with the last whole month, and counts what the hospital's records hold of it.
  await page.getByRole('heading', { name: 'Daily Attendance by Gender' }).waitFor();
  const now = new Date();
  // The 15th keeps clear of both ends of the month. In January the month index is -1, which `Date`
  // takes as December of the year before: 10 January 2025 gives 2024-12.
  const month = toIsoDay(new Date(now.getFullYear(), now.getMonth() - 1, 15)).slice(0, 7);
  const { facilityId } = await world.signIn('admin');
  const visits = (await world.records<Visit>('ehr', 'encounters')).filter(
    each =>
      each.type === 'ED' &&
      each.facilityId === facilityId &&
      toIsoDay(new Date(each.startedAt)).startsWith(month),
  );
  const total = page
    .getByRole('row', { name: /^Total/ })
    .getByRole('cell')
    .last();
  expect(await total.textContent()).toBe(String(visits.length));

  await button('Pages: 7 of 7').click();
  // Unchecking these five of the seven leaves 1 and 3, hence "Save 2 pages" on the button and
  // "pages-1-3" in the file name.
  for (const unwanted of [2, 4, 5, 6, 7])
    await page.getByRole('checkbox', { name: new RegExp(`^${unwanted} · `) }).uncheck();
  const emergency = await saved(page, { form: 'A&E Statistics', button: 'Save 2 pages as PDF', folder });
  expect(emergency).toEqual({
    name: expect.stringMatching(new RegExp(`Statistics-${month}-01-to-${month}-\\d\\d-pages-1-3\\.pdf$`)),
    sheets: 2,
  });

  await button('Malaria Monthly Report').click();
  await page.getByRole('heading', { name: 'By Malaria Species' }).waitFor();
  const malaria = await saved(page, { form: 'Malaria', button: 'Save 1 page as PDF', folder });
  expect(malaria).toEqual({
    name: expect.stringMatching(/^Malaria Monthly Report-.*-all-pages\.pdf$/),
    sheets: 1,
  });
  // What draws the paper names an address that the page's policy keeps out, and does without.
  expect(problems.filter(text => !text.includes('base-uri'))).toEqual([]);
});
