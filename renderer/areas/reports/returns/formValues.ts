import { asNumber, asText, type Fields, isRecord } from '#core/kit/answers';
import { reportColumns } from '../shared/reportRows';
import type {
  FormColumn,
  FormFigure,
  FormPage,
  FormTable,
  GovernmentFormDefinition,
} from './forms/formParts';

/** The rows of a field. Some services send a single row by itself. */
export function rowsOf(value: unknown): Fields[] {
  const all = Array.isArray(value) ? value : [value];
  return all.filter(isRecord);
}

/** What stands under "totals.male". */
const valueAt = (answer: Fields, place: string): unknown =>
  place.split('.').reduce<unknown>((holder, name) => (isRecord(holder) ? holder[name] : undefined), answer);

const isGiven = (value: unknown) => value !== undefined && value !== null && value !== '';
const plain = (value: unknown): string =>
  typeof value === 'number' && Number.isFinite(value)
    ? value.toLocaleString('en', { maximumFractionDigits: 20 })
    : asText(value);
/** With one decimal, halves upward: 4.25 is 4.3. */
const decimal = (number: number) => (Math.round(number * 10) / 10).toFixed(1);

/** A figure as the return writes it. One that the service did not give counts 0, as the department wants it. */
export function figureText(answer: Fields, { of, as }: FormFigure): string {
  const value = valueAt(answer, of);
  const number = asNumber(value);
  const unit = { rate: '%', percent: '%', days: ' days' }[as as string] ?? '';
  if (!isGiven(value)) return `0${unit}`;
  if (number === undefined) return asText(value) || `0${unit}`;
  if (as === 'whole' || as === 'percent') return `${plain(Math.round(number))}${unit}`;
  return as ? `${decimal(number)}${unit}` : plain(number);
}

/** A rate that nobody worked out is written "0%" and looks like a finding. */
export const isUnreportedRate = (answer: Fields, { of, as }: FormFigure): boolean =>
  as === 'rate' && !isGiven(valueAt(answer, of));

function cellText(row: Fields, column: FormColumn, index: number): string {
  if (column.of.length === 0) return String(index + 1);
  const value = column.of.map(name => row[name]).find(isGiven);
  if (column.isDecimal) {
    const number = asNumber(value);
    return number === undefined ? asText(value) || '0' : decimal(number);
  }
  return (column.isCount ? plain(value) : asText(value)) || (column.missing ?? '');
}

export interface DrawnTable {
  headings: { label: string; isCount: boolean }[];
  rows: string[][];
  total?: string[];
  /** Said in place of rows. */
  empty?: string;
}

/** Rows that bring their own columns. */
function openTable(rows: readonly Fields[]): DrawnTable {
  const columns = reportColumns(rows);
  const isCount = ({ value }: (typeof columns)[number]) =>
    rows.every(row => typeof value?.(row) === 'number' || value?.(row) === 'N/A');
  return {
    headings: columns.map(column => ({ label: String(column.title), isCount: isCount(column) })),
    rows: rows.map(row => columns.map(({ value }) => String(value?.(row) ?? ''))),
    empty: 'No data available.',
  };
}

/** A table of a return as it is drawn, on the screen and on paper. */
export function drawTable(answer: Fields, table: FormTable): DrawnTable {
  const { list = '', columns, figures, empty, total } = table;
  const rows: Fields[] = figures
    ? figures.map(figure => ({ label: figure.label, value: figureText(answer, figure) }))
    : rowsOf(valueAt(answer, list));
  if (!columns) return openTable(rows);
  return {
    headings: columns.map(({ label, isCount = false }) => ({ label, isCount })),
    rows: rows.map((row, index) => columns.map(column => cellText(row, column, index))),
    total: total && ['Total', ...total.map(of => (of ? figureText(answer, { label: '', of }) : '—'))],
    empty,
  };
}

const isLeftOut = (answer: Fields, place: string) => (valueAt(answer, place) ?? null) === null;
/** What the form adds up itself is no part of the answer. */
const isWorkedOut = (place: string) => place === '' || place.startsWith('sums.');

const totalOf = (column = 'Total') => (column === 'Total' ? 'the total' : `the total of ${column}`);

/** What a printed page shows as 0 or empty though nobody counted it: a ministry would read "no cases". */
export function uncountedOn({ sections, figures = [] }: FormPage, answer: Fields): string[] {
  const places = [
    ...sections.flatMap(({ title = 'the table', list, columns, total = [], figures: lines = [] }) => [
      ...(list ? [{ label: title, of: list }] : []),
      ...total.map((of, at) => ({ label: totalOf(columns?.[at + 1]?.label), of })),
      ...lines,
    ]),
    // A rate without a value says so in its own place.
    ...figures.filter(({ as }) => as !== 'rate'),
  ];
  const absent = places.filter(({ of }) => !isWorkedOut(of) && isLeftOut(answer, of));
  return [...new Set(absent.map(({ label }) => label))];
}

/** The figures and lists of a form that an answer leaves out, also those on paper alone: their zeros are nobody's count. */
export function unreported(
  form: GovernmentFormDefinition,
  answer: Fields,
): { missing: string[]; isAll: boolean } {
  const cards = form.cards.flat();
  const sections = form.pages.flatMap(page => page.sections);
  const figures = [
    ...form.tiles,
    ...[...cards, ...sections].flatMap(table => table.figures ?? []),
    ...form.pages.flatMap(page => page.figures ?? []),
  ];
  const parts = new Map<string, { label: string; isOptional?: boolean }>();
  for (const { title, list } of cards) if (list) parts.set(list, { label: title });
  for (const { label, of, as } of figures) {
    // A rate without a value says so in its own place.
    if (!isWorkedOut(of) && !parts.has(of)) parts.set(of, { label, isOptional: as === 'rate' });
  }
  const absent = [...parts].filter(([place]) => isLeftOut(answer, place));
  return {
    missing: absent.flatMap(([, { label, isOptional }]) => (isOptional ? [] : [label])),
    isAll: absent.length === parts.size,
  };
}
