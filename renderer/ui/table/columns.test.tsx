import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { vocabulary } from '../badges/vocabulary';
import { PLAIN_CSV, toCsv } from '../files/csv';
import { VeltoProvider } from '../theme/VeltoProvider';
import { badgeColumn, dayColumn, momentColumn, moneyColumn, patientColumn, personColumn } from './columns';
import { DataTable } from './DataTable';
import { type Column, sortRows } from './tableRules';

type Row = Record<string, unknown>;
const states = vocabulary({ a: ['Paid'], b: ['Open'] });
const at = (text: string) => new Date(text).toISOString();

// What the rows hold; then, in the order of the column, what the screen and what a file say.
test.each<[string, Column<Row>, unknown[], string[], string[]]>([
  [
    'days by the calendar, though the server sends moments',
    dayColumn('it', 'It', row => row.it, { missing: 'None' }),
    [at('2027-01-20T08:55'), undefined, '2026-12-27'],
    ['27 Dec 2026', '20 Jan 2027', 'None'],
    ['27/12/2026', '20/01/2027', ''],
  ],
  [
    'moments in local time',
    momentColumn('it', 'It', row => row.it),
    [at('2027-01-01T08:55'), at('2026-12-31T23:10')],
    ['31 Dec 2026, 23:10', '1 Jan 2027, 08:55'],
    ['"31/12/2026, 23:10"', '"01/01/2027, 08:55"'],
  ],
  [
    'codes by their words',
    badgeColumn('it', 'It', row => row.it, states),
    ['a', 'b', undefined],
    ['Open', 'Paid', '—'],
    ['Open', 'Paid', ''],
  ],
  [
    'amounts as numbers, also where they came as texts',
    moneyColumn('it', 'It', row => row.it),
    [1000, '20.5', undefined, 0],
    ['$0.00', '$20.50', '$1,000.00', '—'],
    ['0', '20.5', '1000', ''],
  ],
  [
    'patients by their names',
    patientColumn(row => row),
    [
      { patientName: 'Tom Taufa', mrn: 'P-2' },
      { firstName: 'Ana', lastName: 'Kila' },
    ],
    ['AKAna Kila', 'TTTom TaufaP-2'],
    ['Ana Kila', 'Tom Taufa'],
  ],
  [
    'staff by their names, with what is known of them',
    personColumn('it', 'It', row => [String(row.it), row.role, 'ICU']),
    ['Tom Taufa', 'Ana Kila'],
    ['AKAna KilaICU', 'TTTom TaufaICU'],
    ['Ana Kila', 'Tom Taufa'],
  ],
])('sorts and exports %s', async (_, column, given, shown, inFile) => {
  const rows = given.map((it): Row => (it && typeof it === 'object' ? { ...it } : { it }));
  const sorted = sortRows(rows, [column], { by: column.id });
  const { container } = await render(
    <VeltoProvider>
      <DataTable label="Rows" rows={sorted} columns={[column]} />
    </VeltoProvider>,
  );
  const cells = [...container.querySelectorAll('tbody tr[data-index] td')];
  expect(cells.map(cell => cell.textContent)).toEqual(shown);
  expect(toCsv(sorted, [column], PLAIN_CSV).split('\n').slice(1)).toEqual(inFile);
});
