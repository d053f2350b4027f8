import { formatOpsDateShort } from '#core/display/facilityTime';
import { forSpreadsheets } from '#core/kit/spreadsheets';
import { csvText } from './csv';
import type { PrintedTable } from './printedPdf';

/** A cell that people read on paper, and that a spreadsheet reckons and sorts with: "K1,540.00" and 1540. */
export class Printed {
  constructor(
    private readonly text: string,
    readonly value: string | number,
  ) {}

  toString(): string {
    return this.text;
  }
}

/** An amount of money, in the currency's own words. */
export const printedMoney = (text: string, amount: unknown): Printed | string =>
  text && new Printed(text, Number(amount));

/** "Fri 1 Jan": a list has no room for the year, which a file needs. */
export const printedDay = (day: unknown): Printed | string =>
  day ? new Printed(formatOpsDateShort(String(day)), String(day).slice(0, 10)) : '';

/** The tables of a paper as one file, each under its heading. */
export const paperCsv = (parts: readonly (PrintedTable | string)[]): string =>
  forSpreadsheets(
    parts
      .filter(part => typeof part !== 'string')
      .map(({ heading, columns, rows }) =>
        csvText([
          ...(heading ? [[heading]] : []),
          columns.map(([name]) => name),
          ...rows.map(row => row.map(cell => (cell instanceof Printed ? cell.value : cell))),
        ]),
      )
      .join('\r\n\r\n'),
  );
