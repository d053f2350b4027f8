/*
 * Checks the report centre from two sides. The first test follows a figure that misses its target
 * to the report behind it, and saves that report and the briefing as files. The second makes two
 * report requests fail before the screen opens, expects the failure to be shown openly, then heals
 * the server and follows warnings to the people concerned. Both go in through openReports; the
 * saved files pass through save, which returns the path to read.
 */
import { readFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { begin } from './kit';

/** The host asks where a file shall lie; answers where it was put. */
async function save(page: Page, name: string): Promise<string> {
  // The time in the name keeps a file from an earlier run from being taken for the new one.
  const file = join(tmpdir(), `velto-${Date.now()}-${name}`);
  const dialog = page.getByRole('dialog', { name: /^Save/ });
  await dialog.getByLabel('File').fill(file);
  await dialog.getByRole('button', { name: 'Save' }).click();
  await dialog.waitFor({ state: 'detached' });
  // The dialog closes before the file stands there.
  await expect.poll(() => readFile(file).catch(() => Buffer.of())).not.toHaveLength(0);
  return file;
}

const openReports = async (page: Page) => {
  await page.getByRole('button', { name: 'Reports & Analytics' }).click();
  await page.getByRole('heading', { name: 'Reports & Analytics' }).waitFor();
};

test('a director sees that people wait too long, takes the report behind it along, and the briefing', async () => {
  const { page, problems } = await begin({ as: 'admin' });
  await openReports(page);
  const wait = page.getByRole('button', { name: /^Emergency wait/ });
  // The tile is on screen before its figure is, so its text is asked for repeatedly.
  await expect.poll(() => wait.textContent()).toContain('Above the target of 30 min');

  await wait.click();
  await page.getByRole('heading', { name: 'Emergency waits' }).waitFor();
  await page.getByText(/Data Table \(\d+\)/).waitFor();
  await page.getByRole('button', { name: 'XLSX' }).click();
  const sheet = await readFile(await save(page, 'waits.xlsx'));
  // An XLSX workbook is a ZIP archive, and those begin with the letters PK. This tells a real
  // workbook from an error page saved under its name.
  expect(sheet.subarray(0, 2).toString()).toBe('PK');

  await page.getByRole('button', { name: 'Back to Report Center' }).click();
  await page.getByRole('button', { name: 'Export briefing' }).click();
  const briefing = await readFile(await save(page, 'briefing.pdf'));
  expect(briefing.subarray(0, 5).toString()).toBe('%PDF-');
  await page.getByText('Briefing saved').waitFor();
  expect(problems).toEqual([]);
});

test('what fails says so by itself, and whoever is in danger is found from there', async () => {
  const { page, world, problems } = await begin({ as: 'admin' });
  // Set before the screen is opened, so that the very first load meets the errors.
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/reports/theatre-utilisation' });
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/reports/needs-attention' });
  await openReports(page);
  const theatre = page.getByRole('button', { name: /^Theatre use/ });
  await expect.poll(() => theatre.textContent()).toContain('Could not be loaded');
  // A figure that could not be loaded must not look like a measured zero.
  expect(await theatre.textContent()).not.toContain('0');
  await page.getByRole('button', { name: 'Retry' }).waitFor();
  // Checked once Retry is there, so loading has ended. A failed list of dangers must not read as
  // if there were none.
  expect(await page.getByText('All clear').count()).toBe(0);

  // The server has to recover before Retry is pressed, or the second attempt would fail like the
  // first.
  await world.heal();
  await page.getByRole('button', { name: 'Retry' }).click();
  await page.getByRole('button', { name: /critical results that nobody has answered/ }).click();
  await page.getByRole('grid', { name: 'Critical results that nobody has answered' }).waitFor();
  await page.getByText('Overview', { exact: true }).first().click();
  await page.getByRole('button', { name: 'Retained vaginal pack not recorded as removed' }).click();
  const row = page.getByRole('row').filter({ hasText: 'Maternity Ward' });
  // Read before the click, since the row may be gone afterwards; the same name must then appear on
  // the screen it leads to.
  const name = await row.getByRole('button').textContent();
  await row.getByRole('button').click();
  await page.getByText(String(name)).first().waitFor();
  expect(problems).toEqual([]);
});
