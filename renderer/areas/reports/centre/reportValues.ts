import { counted } from '#core/display/counts';
import { asNumber, asText, type Fields, isBlank, isRecord } from '#core/kit/answers';
import { dateOnly, parseMoment } from '#core/kit/dates';
import { lastDays, type PeriodPreset, yearOf } from '#core/kit/periods';
import { searchForm } from '#core/kit/searchText';
import type { CellValue, Column } from '#ui/table/tableRules';
import type { ReportColumn, ReportRange } from '../services/reportCatalogue';

/** The times of one report: "7 Days" goes back by seven, and today counts too. */
export const REPORT_DETAIL_PRESETS: readonly PeriodPreset[] = [
  { value: 'today', label: 'Today', days: lastDays(1) },
  { value: '7d', label: '7 Days', days: lastDays(8) },
  { value: '14d', label: '14 Days', days: lastDays(15) },
  { value: '30d', label: '30 Days', days: lastDays(31) },
  { value: '90d', label: '90 Days', days: lastDays(91) },
  { value: 'ytd', label: 'YTD', days: day => ({ start: yearOf(day).start, end: day }) },
];

/** 0 stands for all of them. */
export const REPORT_PAGE_SIZES = [25, 50, 100, 0] as const;

type Type = ReportColumn['type'];

/** "05/03/2025", whatever a person prefers: files go to others. */
function writtenDay(value: unknown): string {
  const [year, month, day] = dateOnly(value as string).split('-');
  return day ? `${day}/${month}/${year}` : asText(value);
}

const amount = (value: number, useGrouping = true) =>
  value.toLocaleString('en', { minimumFractionDigits: 2, maximumFractionDigits: 2, useGrouping });

/** Any value as text; a record or list as JSON. */
const plain = (value: unknown): string =>
  typeof value === 'object' && !(value instanceof Date) ? JSON.stringify(value) : String(value);

/** What stands on the screen. */
export function displayValue(value: unknown, type?: Type): string {
  if (type === 'boolean' && !isBlank(value)) return value ? 'Yes' : 'No';
  if (isBlank(value)) return '—';
  if (type === 'date') return writtenDay(value);
  if (typeof value === 'number' && type === 'number') return value.toLocaleString('en');
  if (typeof value === 'number' && type === 'currency') return amount(value);
  return plain(value);
}

/** What stands in files; the text columns of a spreadsheet too. */
export function exportValue(value: unknown, type?: Type): string {
  if (isBlank(value)) return '';
  if (typeof value === 'number' && type === 'currency') return amount(value, false);
  return type === 'boolean' ? plain(value) : displayValue(value, type);
}

/** Spreadsheets reckon with numbers and days. */
export function sheetValue(value: unknown, type?: Type): CellValue {
  if (isBlank(value)) return type === 'date' ? '' : null;
  if (type === 'number' || type === 'currency') return value as CellValue;
  if (type !== 'date') return exportValue(value, type);
  return parseMoment(dateOnly(value as string)) ?? (value as CellValue);
}

const isNumeric = (type: Type) => type === 'number' || type === 'currency';

/** The columns of a report as its table shows and sorts them. */
export const tableColumns = (columns: readonly ReportColumn[]): Column<Fields>[] =>
  columns.map(({ key, label, type }) => ({
    id: key,
    title: label,
    value: row => {
      const value = row[key];
      if (isBlank(value)) return undefined;
      return isNumeric(type) ? (asNumber(value) ?? 0) : plain(value);
    },
    cell: row => displayValue(row[key], type),
    align: isNumeric(type) ? 'right' : undefined,
  }));

/** Rows in which a column holds what was typed, blanks at its ends included; accents and glottal marks don't matter. */
export function findRows(
  rows: readonly Fields[],
  columns: readonly ReportColumn[],
  typed: string,
): readonly Fields[] {
  if (!typed.trim()) return rows;
  const wanted = searchForm(typed);
  return rows.filter(row =>
    columns.some(({ key, type }) => {
      const value = row[key];
      if (isBlank(value)) return false;
      return [plain(value), displayValue(value, type)].some(text => searchForm(text).includes(wanted));
    }),
  );
}

const LISTS = ['items', 'rows', 'results', 'records', 'patients', 'entries'];

/** The rows of whatever a loader answers. */
export function rowsOfAnswer(answer: unknown): Fields[] {
  const rows = (list: unknown[]) => list.filter(isRecord);
  if (Array.isArray(answer)) return rows(answer);
  const data = (isRecord(answer) && answer.data) || answer;
  if (Array.isArray(data)) return rows(data);
  if (!isRecord(data)) return [];
  const found = LISTS.map(name => data[name]).find(Array.isArray) ?? Object.values(data).find(Array.isArray);
  return rows(found ?? []);
}

/** "bed-occupancy-daily_2025-01-01_2025-01-31.csv" */
export function reportFileName(title: string | undefined, range: ReportRange, extension: string): string {
  const name = (title || 'report')
    .replace(/[^A-Za-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
    .toLowerCase();
  const days = range.startDate ? `_${range.startDate}_${range.endDate || 'now'}` : '';
  return `${name}${days}.${extension}`;
}

export const recordCount = (count: number): string => counted(count, 'record');
