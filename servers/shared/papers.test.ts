import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs';
import { expect, test } from 'vitest';
import { letter } from './letter';
import { paperCsv, printedDay, printedMoney } from './paperCsv';
import { labelsPdf, printedPdf } from './printedPdf';

async function textOf(file: Uint8Array): Promise<string> {
  const document = await getDocument({ data: new Uint8Array(file), verbosity: 0 }).promise;
  const { items } = await (await document.getPage(1)).getTextContent();
  return items.map(item => ('str' in item ? item.str : '')).join(' ');
}

const NAME = 'ʻOkusitino Māhina-Ñuñez Tōfā';

test.each([
  ['a letter', () => letter('Summary', [[NAME, ['eGFR ≥ 60,\tK⁺ 4']]])],
  [
    'a list',
    () =>
      printedPdf({
        from: 'Kitchen',
        title: 'Trays',
        parts: [{ columns: [['Name', 1]], rows: [[NAME], ['eGFR ≥ 60,\tK⁺ 4']] }],
      }),
  ],
  ['a label', () => labelsPdf([{ head: 'CW-1', large: 'Lunch', lines: [NAME, 'eGFR ≥ 60,\tK⁺ 4'] }])],
])('%s prints a name with every sign that it has', async (_, make) => {
  const text = await textOf(await make());
  expect(text).toContain(NAME);
  expect(text).toContain('eGFR ≥ 60, K⁺ 4');
});

test('a spreadsheet gets the amounts of a paper as numbers and its days with their year', () => {
  const row = [printedDay('2027-01-01'), printedMoney('K 1,540.00', 1540), printedMoney('', null)];
  const columns = ['Day', 'Cost', 'Open'].map(name => [name, 1] as const);
  expect(paperCsv(['Total', { heading: 'Laundry', columns, rows: [row] }])).toBe(
    '\uFEFFLaundry\r\nDay,Cost,Open\r\n2027-01-01,1540,',
  );
  expect(row.map(String)).toEqual(['Fri 1 Jan', 'K 1,540.00', '']);
});
