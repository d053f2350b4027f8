import { type Fields, isRecord } from '#core/kit/answers';
import { capital, withLetters } from '#core/kit/words';
import type { CellValue, Column } from '#ui/table/tableRules';

/** "avgWaitMinutes" as "Avg Wait Minutes", "no_show" as "No show", "done12m" as "Done 12m"; "p90" stays. */
export const humanizeFieldKey = (key: string): string =>
  capital(
    withLetters(
      key
        .replace(/[A-Z]|(?<=[a-z]{2})\d/g, start => ` ${start}`)
        .replaceAll('_', ' ')
        .replace(/\b(asa|edd|mam|sam|tat|tnm)\b/gi, letters => letters.toUpperCase()),
    ),
  );

const isOwn = (key: string) => key.startsWith('_') || key === 'id';
/** How servers name records; nobody can read it. */
export const IDENTIFIER = /^[0-9a-f]{8}-[0-9a-f]{4}-/;
const isAbsent = (value: unknown) => value === undefined || value === null;

/** What a cell of any record says. */
const reportCell = (value: unknown): CellValue => {
  if (isAbsent(value)) return 'N/A';
  if (typeof value === 'number') return value;
  return typeof value === 'object' ? JSON.stringify(value) : String(value);
};

/** A figure as people read it; a year is no amount. */
export function figureText(key: string, value: unknown): string {
  if (typeof value === 'boolean') return value ? 'Yes' : 'No';
  return typeof value === 'number' && !/year/i.test(key) ? value.toLocaleString('en') : String(value);
}

/** The columns of any rows: the fields of the first one, without those that only name records. */
export function reportColumns(rows: readonly Fields[]): Column<Fields>[] {
  return Object.keys(rows[0] ?? {})
    .filter(key => {
      if (isOwn(key)) return false;
      if (!/id$/i.test(key)) return true;
      return !rows.every(
        row => isAbsent(row[key]) || (typeof row[key] === 'string' && IDENTIFIER.test(row[key])),
      );
    })
    .map(key => ({
      id: key,
      title: humanizeFieldKey(key),
      value: row => reportCell(row[key]),
      cell: row => figureText(key, reportCell(row[key])),
    }));
}

/** The fields of a record that say something by themselves. */
export const summaryEntries = (data: Fields): [string, unknown][] =>
  Object.entries(data).filter(
    ([key, value]) => !isOwn(key) && !isAbsent(value) && !isRecord(value) && !Array.isArray(value),
  );
