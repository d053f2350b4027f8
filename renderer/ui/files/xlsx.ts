import { Workbook } from 'exceljs';
import type { CellValue, Column } from '#ui/table/tableRules';

/** The writer takes a moment as that of Greenwich; people mean the day and hour that they read. */
const asRead = (date: Date): Date =>
  new Date(
    Date.UTC(
      date.getFullYear(),
      date.getMonth(),
      date.getDate(),
      date.getHours(),
      date.getMinutes(),
      date.getSeconds(),
    ),
  );

const isMidnight = (date: Date) => date.getHours() + date.getMinutes() + date.getSeconds() === 0;

const lengthOf = (value: CellValue): number =>
  value === null || value === undefined ? 0 : String(value).length;

/** A spreadsheet with one sheet. Texts stay texts, whatever sign they begin with: nothing in them runs. */
export async function toXlsx<Row>(
  rows: readonly Row[],
  columns: readonly Pick<Column<Row>, 'title' | 'value'>[],
  sheet = 'Sheet1',
): Promise<Uint8Array<ArrayBuffer>> {
  const shown = columns.filter(column => column.value);
  const book = new Workbook();
  const page = book.addWorksheet(sheet, { views: [{ state: 'frozen', ySplit: 1 }] });
  const widths = shown.map(({ title }) => title.length);
  page.addRow(shown.map(({ title }) => title)).font = { bold: true };
  for (const row of rows) {
    const values = shown.map(({ value }) => value?.(row) ?? null);
    const line = page.addRow(values.map(value => (value instanceof Date ? asRead(value) : value)));
    values.forEach((value, at) => {
      widths[at] = Math.max(widths[at]!, lengthOf(value));
      if (value instanceof Date)
        line.getCell(at + 1).numFmt = isMidnight(value) ? 'dd/mm/yyyy' : 'dd/mm/yyyy hh:mm';
    });
  }
  widths.forEach((width, at) => {
    page.getColumn(at + 1).width = Math.min(40, Math.max(10, width + 2));
  });
  // People wait for it: the hardest compression costs a fifth more time, and saves little.
  const zip = { compression: 'DEFLATE', compressionOptions: { level: 1 } } as const;
  return new Uint8Array(await book.xlsx.writeBuffer({ zip })) as Uint8Array<ArrayBuffer>;
}
