/*
 * Holds the rules for aggregates that need no screen: which filters are sent, how rows become a
 * CSV file, and how a server answer becomes the text of a FHIR file. The list and the export both
 * pass their filters through setFilters, so they select alike. The two file builders return text
 * only, and saving it is left to the caller.
 */
import { counted } from '#core/display/counts';
import { asNumber, inside, isRecord } from '#core/kit/answers';
import { forSpreadsheets } from '#core/kit/spreadsheets';
import { withoutFormula } from '#ui/files/csv';
import type { AggregateRow } from '../services/surveillanceAggregate';

/**
 * An empty string means that the filter is not set, and setFilters drops it by exactly that test.
 */
export interface AggregateFilters {
  periodType: string;
  programCode: string;
  indicatorCode: string;
  geographyLevel: string;
  geographyCode: string;
  from: string;
  to: string;
}

export const PERIOD_TYPES = [
  { value: 'daily', label: 'Daily' },
  { value: 'weekly', label: 'Weekly' },
  { value: 'monthly', label: 'Monthly' },
];

/** Only what is set is sent. */
export const setFilters = (filters: AggregateFilters): Partial<AggregateFilters> =>
  Object.fromEntries(Object.entries(filters).filter(([, value]) => value !== ''));

/**
 * The limit stands outside the filters, because it bounds the file and does not choose what fits.
 */
export const buildFhirExportQuery = (filters: AggregateFilters, limit: number) => ({
  limit,
  ...setFilters(filters),
});

const HEADINGS = [
  'Period Type',
  'Period Start',
  'Programme',
  'Indicator',
  'Geo Level',
  'Geo Code',
  'Count',
  'Refreshed',
];
/**
 * Numbers skip withoutFormula and keep their form, so 0 becomes "0" while a missing value becomes
 * "". Quotes inside a text are doubled as CSV demands: A "B" turns into "A ""B""".
 */
const quoted = (value: string | number | undefined) =>
  `"${(typeof value === 'number' ? String(value) : withoutFormula(value ?? '')).replace(/"/g, '""')}"`;

/** The file that other programs of the ministry read: headings bare, every value in quotes. */
export function aggregatesCsv(rows: readonly AggregateRow[]): string {
  // The order of these fields has to match HEADINGS, since nothing but the position ties a value
  // to its heading.
  const lines = rows.map(row =>
    [
      row.periodType,
      row.periodStart,
      row.programCode,
      row.indicatorCode,
      row.geographyLevel,
      row.geographyCode,
      row.countValue,
      row.refreshedAt,
    ]
      .map(quoted)
      .join(','),
  );
  return forSpreadsheets([HEADINGS.join(','), ...lines].join('\n'));
}

/** The Bundle alone: what stands around it, or what this device noted in it, would make it no FHIR. */
export function fhirText(answer: unknown): { text: string; total: number } {
  if (typeof answer === 'string') return { text: answer, total: 0 };
  const root = inside(answer);
  // The Bundle may come bare or wrapped in data. The wrapper is opened only if what lies in it has
  // a resourceType, otherwise the answer itself is tested.
  const bundle = isRecord(root.data) && root.data.resourceType ? root.data : root;
  if (!bundle.resourceType) throw new Error('The server sent no FHIR Bundle.');
  // Only names at the top level of the Bundle are filtered. Its entries are written as they came.
  const own = Object.fromEntries(Object.entries(bundle).filter(([name]) => !name.startsWith('_')));
  const entries = Array.isArray(own.entry) ? own.entry.length : 0;
  // The Bundle's own total goes first, even when it is 0. The number of entries stands in only
  // where there is none.
  return { text: JSON.stringify(own, null, 2), total: asNumber(own.total) ?? entries };
}

export const exportedText = (total: number): string =>
  `✓ Exported ${counted(total, 'MeasureReport resource')} as FHIR R4 Bundle`;
