import { expect, test } from 'vitest';
import { parseCsv } from '#core/kit/readCsv';
import { PLAIN_CSV, toCsv } from './csv';
import { fileText } from './fileText';

interface Row {
  name: string;
  stock: number | null;
}

const columns = [
  { title: 'Name', value: (row: Row) => row.name },
  { title: 'Stock', value: (row: Row) => row.stock },
  { title: 'Picture' },
];

const csvOf = (...names: string[]) =>
  toCsv(
    names.map(name => ({ name, stock: null })),
    columns,
  );

test('writes what spreadsheets read: names in UTF-8, commas and quotes kept, nothing for what is missing', () => {
  const text = toCsv(
    [
      { name: 'Zoë "Z" Kila, Dr', stock: -4 },
      { name: '', stock: null },
    ],
    columns,
  );
  expect(text).toBe('\ufeffName,Stock\r\n"Zoë ""Z"" Kila, Dr",-4\r\n,\r\n');
});

test.each(['=HYPERLINK("http://x")', '+cmd|calc', '-2+3', '@SUM(A1)', ' =1+1', '\t=1', '+675 7123 4567'])(
  'makes %j a text, and reads it back as it was',
  dangerous => {
    const text = csvOf(dangerous);
    expect(text).toContain(`'${dangerous.replaceAll('"', '""')}`);
    expect(parseCsv(text).rows[0]?.Name).toBe(dangerous.trim());
  },
);

test('leaves plain numbers and harmless signs alone; a number stands before its unit as people type it', () => {
  expect(csvOf('-12.5', 'O-negative', "'quoted'", '71\u00a0y')).toBe(
    "\ufeffName,Stock\r\n-12.5,\r\nO-negative,\r\n'quoted',\r\n71 y,\r\n",
  );
});

test('reads the files of other programs, and says which line is wrong', () => {
  const { fields, rows, problems } = parseCsv(
    '\ufeff Name ;Dose\r\nAmoxicillin;500\r\n\r\nToo;many;cells\r\n',
  );
  expect(fields).toEqual(['Name', 'Dose']);
  expect(rows).toEqual([
    { Name: 'Amoxicillin', Dose: '500' },
    { Name: 'Too', Dose: 'many' },
  ]);
  expect(problems).toEqual([expect.stringMatching(/^Line 4: /)]);
  // All that stands behind a quote without its end would be one cell.
  const open = parseCsv('Name,Note\nTaro,"5 kg\nRice,2 kg\n');
  expect(open.problems).toEqual([expect.stringMatching(/^Line 2: /)]);
});

test.each([
  [
    'Name;Low;High\r\nSodium;"135,5";145,2\r\nPotassium;3,5;5,1',
    { Name: 'Potassium', Low: '3,5', High: '5,1' },
  ],
  ['"Name; or other";Price, K\n"A ""B""";1,5', { 'Name; or other': 'A "B"', 'Price, K': '1,5' }],
  ['Name\tNote\nIron\twith food, daily', { Name: 'Iron', Note: 'with food, daily' }],
  ['Name,Note\nIron,"a;b;c;d"', { Name: 'Iron', Note: 'a;b;c;d' }],
  ['Name\nPain, severe', { Name: 'Pain, severe' }],
  ['sep=;\r\nName;Note\r\nIron;1,5', { Name: 'Iron', Note: '1,5' }],
  ['"Name"\nPain, severe', { Name: 'Pain, severe' }],
])('takes no comma of a text or a number for the end of a cell: %j', (text, last) => {
  expect(parseCsv(text).rows.at(-1)).toEqual(last);
});

test('other programs get line feeds alone', () => {
  expect(toCsv([{ name: 'Ada', stock: 2 }], columns, PLAIN_CSV)).toBe('Name,Stock\nAda,2');
  expect(toCsv([], columns, PLAIN_CSV)).toBe('Name,Stock');
});

test('a file keeps its letters, whichever character set a spreadsheet has written', async () => {
  const read = (...bytes: number[]) => fileText(new Blob([new Uint8Array(bytes)]));
  expect(await read(0x53, 0xe9)).toBe('Sé');
  expect(await read(0xef, 0xbb, 0xbf, 0x53, 0xc3, 0xa9)).toBe('Sé');
});
