import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { seriousFindings } from '#ui/testing/accessibility';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { ClinicalLibraryPage } from './ClinicalLibraryPage';

async function open(role: string) {
  const { world, user } = await startWork(role);
  await render(
    <VeltoProvider>
      <ClinicalLibraryPage user={user} onNavigate={() => {}} onLogout={() => {}} />
    </VeltoProvider>,
  );
  return world;
}
const view = (name: string) => page.getByText(name, { exact: true }).first().click();
const button = (name: string | RegExp) => page.getByRole('button', { name });

test('every view of the library can be read and worked by everybody', async () => {
  await open('library');
  for (const [name, text] of [
    ['Reference lists', /Typhoid fever/],
    ['Treatment guidelines', /Metformin/],
    ['Code sets', /fully approved/],
    ['This facility', /past records with a code/],
    ['Country defaults', /Set which code lists/],
    ['DHIS2', /Connection settings/],
  ] as const) {
    await view(name);
    await expect.element(page.getByText(text).first()).toBeVisible();
    expect(await seriousFindings(), name).toEqual([]);
  }
});

test.each([
  { fault: { mode: 'cut' }, held: 1 },
  { fault: { mode: 'status', status: 502 }, held: 0 },
] as const)(
  'of an import that ends in $fault nobody says that nothing was imported',
  async ({ fault, held }) => {
    const world = await open('library');
    await view('Code sets');
    await button('Import codes…').click();
    const sheet = new File(['code,display\n200,Heat stroke'], 'codes.csv', { type: 'text/csv' });
    await userEvent.upload(page.getByLabelText('CSV file'), sheet);
    await expect.element(button('Import 1 rows')).toBeVisible();
    await world.fail({ server: 'ehr', path: '/import', ...fault });
    await button('Import 1 rows').click();
    await expect.element(page.getByText(/^Nobody knows yet whether codes.csv was imported/)).toBeVisible();
    const codes = await world.records('ehr', 'code-set-entries');
    expect(codes.filter(({ code }) => code === '200')).toHaveLength(held);
  },
);

test('a setting of which no answer came is shown as the server has it', async () => {
  const world = await open('admin');
  await view('This facility');
  const mixed = page.getByRole('radio', { name: /^Mixed/ });
  await mixed.click();
  await world.fail({ server: 'ehr', mode: 'cut', method: 'PUT', path: '/code-set-settings', times: 1 });
  await button('Apply').click();
  await expect.element(mixed).toBeChecked();
  await expect.element(button('Code past records')).toBeVisible();
});

test('what was typed of a new list is not thrown away unasked', async () => {
  await open('library');
  await view('Code sets');
  await button('New').click();
  await page.getByRole('textbox', { name: 'Name' }).fill('Short list');
  await button('Back to the code sets').click();
  await button('Keep editing').click();
  await expect.element(page.getByRole('textbox', { name: 'Name' })).toHaveValue('Short list');
});

test('a mapping that is typed by half is not called saved', async () => {
  await open('library');
  await view('DHIS2');
  await page.getByRole('combobox', { name: 'Code set' }).click();
  await page.getByRole('option', { name: /^PNG morbidity/ }).click();
  await page.getByRole('textbox', { name: 'ICD code' }).fill('011');
  await button('Save mappings').click();
  await expect.element(page.getByText('Mappings saved, without the unfinished one.')).toBeVisible();
});

test('a diagnosis that is saved without a connection stands in its list', async () => {
  const world = await open('admin');
  await expect.element(page.getByText('Typhoid fever')).toBeVisible();
  await world.fail({ server: 'ehr', mode: 'down' });
  await button('Add diagnosis').click();
  await page.getByRole('textbox', { name: 'Name' }).fill('Box jellyfish sting');
  await button('Save').click();
  const row = page.getByRole('row').filter({ hasText: 'Box jellyfish sting' });
  await page.getByPlaceholder('Name or code').fill('jellyfish');
  await expect.element(row.getByText('Sync Pending')).toBeVisible();
  await world.heal();
});
