import type { ReactNode } from 'react';
import { asText } from '#core/kit/answers';

export type CellValue = string | number | boolean | Date | null | undefined;

export interface Column<Row> {
  id: string;
  title: string;
  /** What the column holds: it is shown, sorted by and exported. A number aligns right by itself. */
  value?: (row: Row) => CellValue;
  /** For medicines, results, allergies: the text wraps and is never cut. */
  whole?: boolean;
  /** For what somebody tells in their own words: its first lines, and the whole on pointing at it or in the open record. */
  story?: boolean;
  /** How it is shown, when that is more than text: a badge, a person. Never cut. */
  cell?: (row: Row) => ReactNode;
  align?: 'left' | 'right' | 'center';
  /** In pixels; the others share what is left. */
  width?: number;
  /** False where sorting by `value` says nothing. */
  sortable?: boolean;
}

/** On which side a cell and the heading above it stand: numbers stand right unless told otherwise. */
export const alignOf = (column: Pick<Column<never>, 'align'>, value: CellValue): Column<never>['align'] =>
  column.align ?? (typeof value === 'number' ? 'right' : undefined);

export interface Sort {
  by: string;
  descending?: boolean;
}

const words = new Intl.Collator('en', { numeric: true, sensitivity: 'base' });

function compare(a: NonNullable<CellValue>, b: NonNullable<CellValue>): number {
  if (typeof a === 'string' && typeof b === 'string') return words.compare(a, b);
  return typeof a === 'string' || typeof b === 'string'
    ? words.compare(String(a), String(b))
    : Number(a) - Number(b);
}

const isMissing = (value: CellValue) =>
  value === null ||
  value === undefined ||
  value === '' ||
  ((typeof value === 'number' || value instanceof Date) && Number.isNaN(Number(value)));

/** Rows in the order of a column. Missing values come last either way, equal ones keep their order. */
export function sortRows<Row>(
  rows: readonly Row[],
  columns: readonly Column<Row>[],
  sort?: Sort,
): readonly Row[] {
  const value = sort && columns.find(column => column.id === sort.by)?.value;
  if (!value) return rows;
  const sign = sort.descending ? -1 : 1;
  // Each value is read once: reading may format a date.
  const read = rows.map(row => ({ row, value: value(row) }));
  const given = read.filter(item => !isMissing(item.value));
  given.sort((a, b) => sign * compare(a.value as NonNullable<CellValue>, b.value as NonNullable<CellValue>));
  return [...given, ...read.filter(item => isMissing(item.value))].map(item => item.row);
}

/** What needs somebody stands above the rest, what is done below it; within each the rows keep their order. */
export function byNeed<Row>(
  rows: readonly Row[],
  first?: (row: Row) => boolean,
  done?: (row: Row) => boolean,
): readonly Row[] {
  if (!first && !done) return rows;
  const groups: [Row[], Row[], Row[]] = [[], [], []];
  for (const row of rows) groups[done?.(row) ? 2 : first?.(row) ? 0 : 1].push(row);
  return groups.flat();
}

/** A click sorts ascending, the next one descending, the third restores the given order. */
export function nextSort(column: string, sort?: Sort): Sort | undefined {
  if (sort?.by !== column) return { by: column };
  return sort.descending ? undefined : { by: column, descending: true };
}

/** The chosen rows by their keys, after some of them were ticked or unticked. */
export function ticked(
  before: ReadonlySet<string> | undefined,
  keys: readonly string[],
  on: boolean,
): Set<string> {
  const next = new Set(before);
  for (const key of keys) {
    if (on) next.add(key);
    else next.delete(key);
  }
  return next;
}

export const pageCount = (total: number, size: number) => Math.max(1, Math.ceil(total / size));

/** "26 to 50 of 148"; with `more` the total is only the least that there are. */
export function pageText(page: number, size: number, total: number, more = false): string {
  if (total === 0) return 'None';
  if (more) return `${(page - 1) * size + 1} to ${page * size}, and more`;
  return `${(page - 1) * size + 1} to ${Math.min(page * size, total)} of ${total.toLocaleString('en')}`;
}

/**
 * For each column a row with one of its longest texts: with them drawn, the columns find the width that the
 * whole table needs. A thousand rows, evenly chosen, tell enough.
 */
export function widestRows<Row>(rows: readonly Row[], columns: readonly Column<Row>[]): number[] {
  const step = Math.max(1, Math.floor(rows.length / 1000));
  const widest = columns.map(({ value }) => {
    let [best, length] = [0, -1];
    for (let at = 0; value && at < rows.length; at += step) {
      const own = String(value(rows[at]!) ?? '').length;
      if (own > length) [best, length] = [at, own];
    }
    return best;
  });
  return [...new Set(widest)];
}

/** The numbers that a pager shows, with a gap where pages are left out. */
export function pageNumbers(page: number, pages: number): (number | 'gap')[] {
  if (pages <= 7) return Array.from({ length: pages }, (_, index) => index + 1);
  const from = Math.max(2, page - 1);
  const to = Math.min(pages - 1, page + 1);
  const shown = [1, ...Array.from({ length: to - from + 1 }, (_, index) => from + index), pages];
  return shown.flatMap((number, index) => {
    const before = shown[index - 1];
    return before !== undefined && number > before + 1 ? ['gap' as const, number] : [number];
  });
}

const MOMENT = /^\d{4}-\d\d-\d\dT/;

/** What the buttons of a row call it: its first value, or what follows a time, which nobody would read out. */
export function rowName<Row>(columns: readonly Column<Row>[], row: Row): string {
  const name = columns[0]?.value?.(row);
  const isTime = name instanceof Date || MOMENT.test(asText(name));
  return asText(isTime ? columns[1]?.value?.(row) : name);
}

const PERSON = /^(patient|person|mother|client|child|baby)$/;

/** Whom a new row is about: people look for a name, and for no number that stands before it. */
export const newsName = <Row>(columns: readonly Column<Row>[], row: Row): string =>
  asText(columns.find(({ id }) => PERSON.test(id))?.value?.(row)) || rowName(columns, row);
