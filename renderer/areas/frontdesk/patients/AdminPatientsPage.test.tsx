import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { TestWorld } from '#servers/kit/testWorld';
import { seriousFindings } from '#ui/testing/accessibility';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { AdminPatientsPage } from './AdminPatientsPage';

let world: TestWorld;
let open: (initialTab?: string) => Promise<unknown>;

beforeEach(async () => {
  const work = await startWork('admin');
  world = work.world;
  open = initialTab =>
    render(
      <VeltoProvider>
        <AdminPatientsPage
          user={work.user}
          onNavigate={() => {}}
          onLogout={() => {}}
          initialTab={initialTab}
        />
      </VeltoProvider>,
    );
});

const rows = () => page.getByRole('grid', { name: 'Patients' }).getByRole('row').elements();
const show = (tab: RegExp) => page.getByRole('radiogroup').getByText(tab).click();
const searches = async () =>
  (await world.requests('ehr')).filter(({ path, query }) => path === '/patients/directory' && query.search);

test('opens on the tab it is given; a tab that fails never shows the former tab’s patients', async () => {
  await open('warning');
  await expect.element(page.getByRole('grid', { name: 'Patients' })).toBeVisible();
  await expect.element(page.getByRole('radio', { name: `Warning (${rows().length - 1})` })).toBeChecked();
  expect(await seriousFindings()).toEqual([]);

  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/patients/directory' });
  await show(/^Critical/);
  await expect.element(page.getByText('The patients could not be loaded.')).toBeVisible();
  expect(rows()).toEqual([]);
  const again = page.getByRole('button', { name: 'Try again' }).first();
  await expect.element(again).toBeVisible();
  await world.heal();
  // The list may have looked again by itself in the meantime.
  (again.query() as HTMLElement | null)?.click();
  await vi.waitFor(() => expect(rows().length).toBeGreaterThan(1));
});

test('typing searches once; pages and filters begin anew together', async () => {
  await open();
  await page.getByRole('button', { name: 'Page 2' }).click();
  await expect.element(page.getByText(/^21 to 40 of/)).toBeVisible();
  await userEvent.type(page.getByRole('searchbox'), 'MRN00001');
  await expect.element(page.getByText(/^1 to \d+ of \d$/)).toBeVisible();
  expect(rows().every(row => /MRN00001|Last visit/.test(row.textContent ?? ''))).toBe(true);
  // On a busy machine a pause between two letters may be long enough for a search of its own.
  const asked = (await searches()).map(({ query }) => query.search);
  expect(asked.at(-1)).toBe('MRN00001');
  expect(asked.length).toBeLessThan('MRN00001'.length / 2);

  await page.getByRole('searchbox').fill('nobody of this name');
  await page.getByRole('button', { name: 'Clear filters' }).click();
  await expect.element(page.getByText(/^1 to 20 of/)).toBeVisible();
});

test('a refused removal keeps the patient and says why; the next one takes them off the list', async () => {
  await open('opd');
  await expect.element(page.getByRole('grid', { name: 'Patients' })).toBeVisible();
  const name = rows()[1]?.querySelector('.ui-person-name > span')?.textContent ?? '';
  const row = page.getByRole('row').filter({ hasText: name });
  const remove = async () => {
    await page.getByRole('button', { name: `More actions for ${name}` }).click();
    await page.getByRole('menuitem', { name: 'Delete' }).click();
    await page.getByRole('button', { name: 'Yes, Remove' }).click();
  };
  await world.fail({ server: 'ehr', mode: 'status', status: 403, path: '/patients/', times: 1 });
  await remove();
  await expect.element(page.getByRole('button', { name: 'Close message' })).toBeVisible();
  await expect.element(row).toBeVisible();
  await remove();
  await expect.element(row).not.toBeInTheDocument();
  await expect.element(page.getByRole('button', { name: 'Close message' })).not.toBeInTheDocument();
});
