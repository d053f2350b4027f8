/*
 * Writes two rows with `toXlsx`, loads the bytes back through exceljs and checks what a reader of
 * the file would find in the cells.
 */
import { Workbook } from 'exceljs';
import { expect, test } from 'vitest';
import { toXlsx } from './xlsx';

test('a spreadsheet holds numbers, the days that people read, and texts that run nothing', async () => {
  const rows = [{ name: '=HYPERLINK("http://x")', born: new Date(2026, 2, 5), paid: 12.5 as number | null }];
  const bytes = await toXlsx(
    [...rows, { name: 'Ada', born: new Date(2026, 2, 6, 23, 30), paid: null }],
    [
      { title: 'Name', value: row => row.name },
      { title: 'Born', value: row => row.born },
      { title: 'Paid', value: row => row.paid },
    ],
    'Report',
  );
  const book = new Workbook();
  await book.xlsx.load(bytes.buffer as never);
  const sheet = book.getWorksheet('Report')!;
  // exceljs counts columns from 1, so the first slot of the row's values is undefined.
  expect(sheet.getRow(1).values).toEqual([undefined, 'Name', 'Born', 'Paid']);
  expect(sheet.getCell('A2').value).toBe('=HYPERLINK("http://x")');
  expect(sheet.getCell('B2').value).toEqual(new Date('2026-03-05T00:00:00Z'));
  // Cells are read back in UTC, so a local 23:30 must return as 23:30 UTC in whatever zone the
  // test runs.
  expect(sheet.getCell('B3').value).toEqual(new Date('2026-03-06T23:30:00Z'));
  expect([sheet.getCell('C2').value, sheet.getCell('C3').value]).toEqual([12.5, null]);
});
