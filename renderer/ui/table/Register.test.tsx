import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { VeltoProvider } from '../theme/VeltoProvider';
import { Register } from './Register';
import type { Column } from './tableRules';
import { type FilteredHere, type RegisterQuery, useRegister } from './useRegister';

interface Invoice {
  id: string;
  number: string;
  status: string;
}

const invoices: Invoice[] = Array.from({ length: 230 }, (_, index) => ({
  id: `i${index}`,
  number: `INV-${index + 1}`,
  status: index % 2 ? 'paid' : 'overdue',
}));
const ANY = { status: 'all' };
const columns: Column<Invoice>[] = [
  { id: 'number', title: 'Number', value: row => row.number },
  { id: 'status', title: 'Status', value: row => row.status },
];

const load = vi.fn(async ({ page: number, limit, search = '', status }: RegisterQuery<typeof ANY>) => {
  const found = invoices.filter(row => (!status || row.status === status) && row.number.includes(search));
  return { rows: found.slice((number - 1) * limit, number * limit), total: found.length };
});

function Invoices({ here }: { here?: FilteredHere<Invoice, typeof ANY> }) {
  const register = useRegister({ load, filters: ANY, size: 20, here });
  return (
    <Register
      of={register}
      label="Invoices"
      columns={columns}
      search="Number"
      exportAs="invoices"
      tiles={[{ label: 'Overdue', value: 115, ...register.tile({ status: 'overdue' }) }]}
      chosen={rows => <span>{rows.map(row => row.number).join(' and ')} together</span>}
    />
  );
}

const show = (here?: FilteredHere<Invoice, typeof ANY>) =>
  render(
    <VeltoProvider>
      <Invoices here={here} />
    </VeltoProvider>,
  );

test('the file holds every page of what is filtered now', async () => {
  const saved = vi.spyOn(URL, 'createObjectURL').mockReturnValue('#');
  await show();
  await expect.element(page.getByText('1 to 20 of 230')).toBeVisible();
  await page.getByRole('button', { name: 'Overdue' }).click();
  await expect.element(page.getByText('1 to 20 of 115')).toBeVisible();
  await page.getByRole('button', { name: 'Export' }).click();
  await expect.element(page.getByText('Exported 115 rows')).toBeVisible();
  const lines = (await (saved.mock.lastCall![0] as Blob).text()).trim().split('\r\n');
  expect(lines).toHaveLength(116);
  expect(lines.slice(1).every(line => line.endsWith(',overdue'))).toBe(true);
  saved.mockRestore();
  await page.getByRole('button', { name: 'Overdue' }).click();
  await expect.element(page.getByText('1 to 20 of 230')).toBeVisible();
});

function Tabs() {
  const register = useRegister({ load, filters: { status: 'draft', year: '' }, tabs: ['status'] });
  return (
    <Register of={register} label="Invoices" columns={columns} search="Number" empty="No drafts">
      <button type="button" onClick={() => register.set({ status: 'paid' })}>
        Paid
      </button>
    </Register>
  );
}

test('an empty tab says what is not there, and clearing a search stays on its tab', async () => {
  await render(
    <VeltoProvider>
      <Tabs />
    </VeltoProvider>,
  );
  await expect.element(page.getByText('No drafts')).toBeVisible();
  await page.getByRole('button', { name: 'Paid' }).click();
  await page.getByRole('searchbox').fill('none like this');
  await page.getByRole('button', { name: 'Clear filters' }).click();
  await expect.element(page.getByText('1 to 25 of 115')).toBeVisible();
});

function OwnFirst() {
  const register = useRegister({
    load: async ({ whose }: RegisterQuery<{ whose: string }>) => {
      if (whose === 'team') await answered;
      return { rows: invoices.slice(0, 2), total: 2 };
    },
    filters: { whose: 'mine' },
  });
  const { whose } = register.filters;
  return (
    <Register
      of={register}
      label="Invoices"
      columns={columns}
      first={row => whose === 'team' && row.id === 'i1'}
    >
      <button type="button" onClick={() => register.set({ whose: 'team' })}>
        Team
      </button>
    </Register>
  );
}
let answered: Promise<void>;

test('a choice that orders rows anew leaves the former ones where they are until its own come', async () => {
  let answer = () => {};
  answered = new Promise(resolve => {
    answer = resolve;
  });
  await render(
    <VeltoProvider>
      <OwnFirst />
    </VeltoProvider>,
  );
  const rows = () => page.getByRole('row').elements().slice(1);
  await expect.element(page.getByText('INV-2')).toBeVisible();
  await page.getByRole('button', { name: 'Team' }).click();
  await expect.element(page.getByText('Loading')).toBeInTheDocument();
  expect(rows()[0]?.textContent).toContain('INV-1');
  answer();
  await expect.poll(() => rows()[0]?.textContent).toContain('INV-2');
});

test('rows that are out of sight are not acted on', async () => {
  await show();
  await page.getByRole('checkbox', { name: 'Select INV-1', exact: true }).click();
  await page.getByRole('checkbox', { name: 'Select INV-3', exact: true }).click();
  await expect.element(page.getByText('INV-1 and INV-3 together')).toBeVisible();
  await page.getByRole('button', { name: 'Page 2', exact: true }).click();
  await expect.element(page.getByText('21 to 40 of 230')).toBeVisible();
  await expect.element(page.getByText('together')).not.toBeInTheDocument();
});

test('a list in one piece is searched here, and says that it was cut', async () => {
  load.mockClear();
  await show({
    textOf: row => row.number,
    fits: (row, { status }) => status === 'all' || row.status === status,
    limit: 200,
  });
  await expect.element(page.getByText('Only the first 200 of 230 are here.', { exact: false })).toBeVisible();
  await page.getByRole('searchbox').fill('INV-19');
  await page.getByRole('button', { name: 'Overdue' }).click();
  await expect.element(page.getByText('1 to 6 of 6')).toBeVisible();
  expect(load).toHaveBeenCalledOnce();
});
