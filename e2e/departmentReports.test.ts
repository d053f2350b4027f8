import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { begin } from './kit';

/** Presses a button that saves, and answers what lies in the file under which name. */
async function saved(page: Page, button: string, folder: string) {
  await page.getByRole('button', { name: button, exact: true }).click();
  const dialog = page.getByRole('dialog', { name: /^Save/ });
  const field = dialog.getByLabel('File');
  const name = basename(await field.inputValue());
  await field.fill(join(folder, name));
  await dialog.getByRole('button', { name: 'Save' }).click();
  await dialog.waitFor({ state: 'detached' });
  // The dialog closes before the file stands there.
  const read = () => readFile(join(folder, name), 'latin1').catch(() => '');
  await expect.poll(read).not.toBe('');
  return { name, content: await read() };
}

test('the head of the dental clinic takes the month along: its register, a spreadsheet and the national form', async () => {
  const { page, world, problems } = await begin({ page: 'department', as: 'department' });
  const folder = await mkdtemp(join(tmpdir(), 'reports-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const button = (name: string | RegExp) => page.getByRole('button', { name });
  // On the first of a month nothing was done in it yet.
  const recordedAt = new Date().toISOString();
  const entries = (await world.records('ehr', 'dental-entries')).slice(0, 20);
  await world.put(
    'ehr',
    'dental-entries',
    entries.map(({ _id }) => ({ _id, recordedAt })),
  );
  await button('Dental').first().click();
  await button('Reports').click();
  await button(/^Dental procedures/).click();

  const count = /· ([\d,]+) records$/;
  const header = page.getByText(count);
  await header.waitFor();
  const records = Number(count.exec((await header.textContent()) ?? '')?.[1]?.replace(',', ''));
  // Files hold everything that was loaded, whatever is searched.
  await page.getByPlaceholder('Search records...').fill('nobody of this name');
  await page.getByText('No records found').waitFor();
  const csv = await saved(page, 'CSV', folder);
  expect(csv.name).toMatch(/^dental-procedures_\d{4}-\d\d-01_\d{4}-\d\d-\d\d\.csv$/);
  expect(csv.content.split('\r\n')).toHaveLength(records + 1);
  expect((await saved(page, 'XLSX', folder)).content.slice(0, 2)).toBe('PK');

  await page.getByText('Gov Form', { exact: true }).click();
  await page.getByRole('cell', { name: 'Total attendances' }).waitFor();
  const form = await saved(page, 'PDF', folder);
  expect(form.name).toMatch(/^dental-procedures-gov-form_/);
  expect(form.content.match(/\/Type \/Page\b/g)).toHaveLength(4);

  // The figures fail by themselves, and nothing else with them.
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/rows' });
  await button('Back to Report Center').click();
  await button(/^Dental monthly return/).click();
  await page.getByText('Failed to load report data').waitFor();
  await page.getByText('By Age & Gender').waitFor();
  await world.heal();
  await button('Try again').click();
  await header.waitFor();
  expect(problems).toEqual([]);
});
