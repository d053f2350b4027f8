import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { raise } from '#core/events/windowEvents';
import { type SamplePatient, samplePatients } from '../examples/samplePatients';
import { PatientCell } from '../people/PatientCell';
import { patientName } from '../people/patientFacts';
import { VeltoProvider } from '../theme/VeltoProvider';
import { DataTable, type DataTableProps } from './DataTable';
import type { Column } from './tableRules';

const columns: Column<SamplePatient>[] = [
  { id: 'name', title: 'Name', value: patientName },
  { id: 'age', title: 'Age', value: patient => patient.age },
];

const show = (rows: SamplePatient[], props: Partial<DataTableProps<SamplePatient>> = {}) =>
  render(
    <VeltoProvider>
      <DataTable label="Patients" rows={rows} columns={columns} {...props} />
    </VeltoProvider>,
  );

const ages = () =>
  [...document.querySelectorAll('tbody tr[data-index] td:nth-child(2)')].map(cell =>
    Number(cell.textContent),
  );

test('sorts by a click on a heading and pages through the order', async () => {
  const patients = samplePatients(30);
  await show(patients, { pageSize: 10 });
  await page.getByRole('button', { name: 'Age', exact: true }).click();
  const inOrder = patients.map(patient => patient.age).sort((a, b) => a - b);
  expect(ages()).toEqual(inOrder.slice(0, 10));
  await page.getByRole('button', { name: 'Page 3' }).click();
  expect(ages()).toEqual(inOrder.slice(20));
  await expect.element(page.getByText('21 to 30 of 30')).toBeVisible();
});

test('rows keep their order while the column that gives it has no room', async () => {
  const patients = samplePatients(8);
  const table = (shown: Column<SamplePatient>[]) => (
    <VeltoProvider>
      <DataTable label="Patients" rows={patients} columns={shown} sort={{ by: 'age', descending: true }} />
    </VeltoProvider>
  );
  const names = () =>
    page
      .getByRole('row')
      .elements()
      .slice(1)
      .map(row => row.querySelector('td')?.textContent);
  const { rerender } = await render(table(columns));
  const before = names();
  await rerender(table(columns.slice(0, 1)));
  expect(names()).toEqual(before);
});

test('what an open menu had to wait with can be pressed once that is over', async () => {
  const onClick = vi.fn();
  const table = (disabled: boolean) => (
    <VeltoProvider>
      <DataTable
        label="Patients"
        rows={samplePatients(1)}
        columns={columns}
        actions={() => [{ label: 'Send again', disabled, onClick }]}
      />
    </VeltoProvider>
  );
  const { rerender } = await render(table(true));
  await page.getByRole('button', { name: /^More actions/ }).click();
  await expect.element(page.getByRole('menuitem')).toBeDisabled();
  await rerender(table(false));
  await page.getByRole('menuitem').click();
  expect(onClick).toHaveBeenCalledOnce();
});

test('comes back from a page that no longer exists', async () => {
  function Shrinking() {
    const [count, setCount] = useState(11);
    return (
      <VeltoProvider>
        <button type="button" onClick={() => setCount(10)}>
          Remove
        </button>
        <DataTable label="Patients" rows={samplePatients(count)} columns={columns} pageSize={10} />
      </VeltoProvider>
    );
  }
  await render(<Shrinking />);
  await page.getByRole('button', { name: 'Page 2' }).click();
  expect(ages()).toHaveLength(1);
  await page.getByRole('button', { name: 'Remove' }).click();
  await expect.element(page.getByText('1 to 10 of 10')).toBeVisible();
  expect(ages()).toHaveLength(10);
});

test('is used by keyboard alone, down to a row far away', async () => {
  const onOpen = vi.fn();
  const discharge = vi.fn();
  await show(samplePatients(5000), {
    onOpen,
    actions: row => [{ label: 'Discharge', onClick: () => discharge(row.id) }],
  });
  expect(document.querySelectorAll('tbody tr').length).toBeLessThan(80);
  (document.querySelector('tr[data-index="0"]') as HTMLElement).focus();
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{Enter}');
  expect(onOpen.mock.lastCall?.[0].id).toBe('p3');
  await userEvent.keyboard('{End}');
  await vi.waitFor(() => expect(document.activeElement?.getAttribute('data-index')).toBe('4999'));
  await userEvent.keyboard('{Shift>}{F10}{/Shift}');
  await expect.element(page.getByRole('menuitem', { name: 'Discharge' })).toBeVisible();
  await userEvent.keyboard('{ArrowDown}{Enter}');
  expect(discharge).toHaveBeenCalledWith('p5000');
  await expect.element(page.getByRole('menu')).not.toBeInTheDocument();
  expect(document.activeElement?.getAttribute('data-index')).toBe('4999');
});

test('rows that come later push none away from under the pointer or the keyboard', async () => {
  const onOpen = vi.fn();
  const [first, second, third] = samplePatients(3);
  const table = (rows: SamplePatient[], growing = false) => (
    <VeltoProvider>
      <DataTable label="Patients" rows={rows} columns={columns} onOpen={onOpen} growing={growing} />
      <button type="button">Elsewhere</button>
    </VeltoProvider>
  );
  const { rerender } = await render(table([second!], true));
  await page.getByText(patientName(second!), { exact: true }).hover();
  await rerender(table([first!, second!], true));
  await rerender(table([first!, third!, second!]));
  expect(ages()).toEqual([second!.age, first!.age, third!.age]);
  await page.getByRole('button', { name: 'Elsewhere' }).hover();
  await expect.poll(ages).toEqual([first!.age, third!.age, second!.age]);

  document.querySelector<HTMLElement>('tr[data-index="0"]')?.focus();
  await rerender(table([third!, first!, second!]));
  await userEvent.keyboard('{Enter}');
  expect(onOpen.mock.lastCall?.[0].id).toBe(first!.id);
});

test('what others change moves no row under the pointer; what somebody did here themselves does at once', async () => {
  const [first, second, third, other] = samplePatients(4) as [SamplePatient, ...SamplePatient[]];
  const fourth = { ...other!, condition: 'critical' };
  const onOpen = vi.fn();
  const table = (...rows: (SamplePatient | undefined)[]) => (
    <VeltoProvider>
      <DataTable
        label="Patients"
        rows={rows.flatMap(row => row ?? [])}
        columns={columns}
        onOpen={onOpen}
        critical={({ condition }) => condition === 'critical' && 'Glucose 2.1 mmol/L'}
      />
      <button type="button">Elsewhere</button>
    </VeltoProvider>
  );
  const agesOf = (...rows: (SamplePatient | undefined)[]) => rows.map(row => row?.age);
  const { rerender } = await render(table(first, second, third));
  await page.getByText(patientName(second!), { exact: true }).hover();
  await rerender(table(third, fourth, first));
  expect(ages()).toEqual(agesOf(first, second, third, fourth));
  await expect.element(page.getByText(`New: ${patientName(fourth)} · critical`)).toBeVisible();
  await rerender(table({ ...third!, condition: 'critical' }, fourth, first));
  const both = [third!, fourth].map(patientName).join(', ');
  await expect.element(page.getByText(`New: ${both} · critical`)).toBeVisible();
  await page.getByText(patientName(second!), { exact: true }).click({ force: true });
  expect(onOpen).not.toHaveBeenCalled();
  await page.getByRole('button', { name: 'Elsewhere' }).hover();
  await expect.poll(ages).toEqual(agesOf(third, fourth, first));

  await page.getByRole('button', { name: 'Elsewhere' }).click();
  await page.getByText(patientName(first), { exact: true }).hover();
  await rerender(table(first, third));
  expect(ages()).toEqual(agesOf(first, third));
});

test('whom somebody is done with, by the menu of the row, stays in place until the pointer has left the rows', async () => {
  const [first, second, third] = samplePatients(3) as [SamplePatient, ...SamplePatient[]];
  const table = (...rows: (SamplePatient | undefined)[]) => (
    <VeltoProvider>
      <DataTable
        label="Patients"
        rows={rows.flatMap(row => row ?? [])}
        columns={columns}
        done={({ condition }) => condition === 'left'}
        actions={() => [{ label: 'Complete', onClick: () => {} }]}
      />
      <button type="button">Elsewhere</button>
    </VeltoProvider>
  );
  const { rerender } = await render(table(first, second, third));
  await page.getByRole('button', { name: `More actions for ${patientName(first)}` }).click();
  await page.getByRole('menuitem', { name: 'Complete' }).click();
  await rerender(table({ ...first, condition: 'left' }, second, third));
  expect(ages()).toEqual([first.age, second?.age, third?.age]);
  await page.getByRole('button', { name: 'Elsewhere' }).hover();
  await expect.poll(ages).toEqual([second?.age, third?.age, first.age]);
});

test('a click opens the row, a click on its controls does not', async () => {
  const onOpen = vi.fn();
  await show(samplePatients(3), { onOpen, selected: new Set(), onSelect: () => {} });
  await page.getByRole('checkbox', { name: 'Select Peter Kaupa' }).click();
  expect(onOpen).not.toHaveBeenCalled();
  await page.getByText('Peter Kaupa', { exact: true }).click();
  await page.getByRole('button', { name: 'View Grace Tamba' }).click();
  expect(onOpen.mock.calls.map(([row]) => row.id)).toEqual(['p2', 'p1']);
});

test('chooses rows one by one and all at once', async () => {
  const seen: string[][] = [];
  function Choosing() {
    const [selected, setSelected] = useState<ReadonlySet<string>>(new Set());
    seen.push([...selected]);
    return (
      <VeltoProvider>
        <DataTable
          label="Patients"
          rows={samplePatients(3)}
          columns={columns}
          selected={selected}
          onSelect={setSelected}
        />
      </VeltoProvider>
    );
  }
  await render(<Choosing />);
  await page.getByRole('checkbox', { name: 'Select Peter Kaupa' }).click();
  await page.getByRole('checkbox', { name: 'Select Miriam Aihi' }).click();
  expect(seen.at(-1)).toEqual(['p2', 'p3']);
  await page.getByRole('checkbox', { name: 'Select all' }).click();
  expect(new Set(seen.at(-1))).toEqual(new Set(['p1', 'p2', 'p3']));
  await page.getByRole('checkbox', { name: 'Select all' }).click();
  expect(seen.at(-1)).toEqual([]);
});

test('tells "none yet" from "nothing matches"', async () => {
  const onClearFilters = vi.fn();
  const { rerender } = await show([], { empty: 'No patients yet' });
  await expect.element(page.getByText('No patients yet')).toBeVisible();
  await rerender(
    <VeltoProvider>
      <DataTable
        label="Patients"
        rows={[]}
        columns={columns}
        empty="No patients yet"
        filtered
        onClearFilters={onClearFilters}
      />
    </VeltoProvider>,
  );
  await expect.element(page.getByText('No patients yet')).not.toBeInTheDocument();
  await page.getByRole('button', { name: 'Clear filters' }).click();
  expect(onClearFilters).toHaveBeenCalledOnce();
});

test('a list comes back as it was left, and not for the next person', async () => {
  const names = Array.from({ length: 60 }, (_, index) => ({ _id: `${index}`, name: `Person ${index + 1}` }));
  const columns: Column<{ _id: string; name: string }>[] = [
    { id: 'name', title: 'Name', value: row => row.name },
  ];
  const open = () =>
    render(
      <VeltoProvider>
        <DataTable name="people" label="People" rows={names} columns={columns} pageSize={25} />
      </VeltoProvider>,
    );
  const first = await open();
  await page.getByRole('button', { name: 'Name' }).click();
  await page.getByRole('button', { name: 'Name' }).click();
  await page.getByRole('button', { name: 'Page 2' }).click();
  await expect.element(page.getByText('Person 35')).toBeVisible();
  await first.unmount();
  const second = await open();
  await expect.element(page.getByText('Person 35')).toBeVisible();
  await second.unmount();
  raise('velto:logout');
  await open();
  await expect.element(page.getByText('Person 1', { exact: true })).toBeVisible();
});

test('a long name wraps whole, also far down a long list', async () => {
  const long = 'Maximilian Alexander Kaupa Namaliu Tamate of the Northern Islands';
  const people = samplePatients(400).map((patient, index) =>
    index % 3 === 0 ? { ...patient, firstName: long, lastName: `${index}` } : patient,
  );
  const cells: Column<SamplePatient>[] = [
    { id: 'patient', title: 'Patient', value: patientName, cell: row => <PatientCell patient={row} /> },
  ];
  await render(
    <VeltoProvider>
      <div style={{ width: 300 }}>
        <DataTable label="Patients" rows={people} columns={cells} people maxHeight={400} />
      </div>
    </VeltoProvider>,
  );
  const scroller = document.querySelector('.ui-table-scroll')!;
  await vi.waitFor(() => {
    scroller.scrollTop = scroller.scrollHeight;
    const last = document.querySelector<HTMLElement>('tr[data-index="399"]');
    expect(last?.getBoundingClientRect().bottom).toBeCloseTo(scroller.getBoundingClientRect().bottom, -1);
    expect(last?.textContent).toContain(long);
    expect(last!.offsetHeight).toBeGreaterThan(60);
  });
});
