/*
 * Turns a server answer about regions, districts or facilities into uniform table rows, and writes
 * such rows as CSV. `comparisonRows` finds the list inside the answer and passes its records to
 * `normalizeRegionalComparisonRow`, which collects the facility, metric and alert texts from small
 * helpers. Columns are defined apart from the rows: a metric's key links its heading to the cell
 * stored under `metrics`. Choosing a programme therefore narrows the columns and leaves the rows
 * as they are.
 */
import { counted } from '#core/display/counts';
import { asNumber, asText, type Fields, firstOf, inside, isRecord } from '#core/kit/answers';
import { inCapitals } from '#core/kit/words';
import { csvCell } from './programmeRules';

export type MetricKey = 'ncd' | 'communicable' | 'immunization' | 'mch' | 'lab';

interface MetricColumn {
  key: MetricKey;
  label: string;
  sub: string;
}

/**
 * The order here is the order of the metric columns in the CSV, also after filtering.
 */
export const REGIONAL_COMPARISON_METRICS: readonly MetricColumn[] = [
  { key: 'communicable', label: 'COMMUNICABLE', sub: 'Active cases' },
  { key: 'ncd', label: 'NCD', sub: 'Consultations' },
  { key: 'immunization', label: 'IMMUNIZATION', sub: 'Children covered' },
  { key: 'mch', label: 'MCH', sub: 'Antenatal visits' },
  { key: 'lab', label: 'LAB', sub: 'Pending tests' },
];

export type StatusType = 'critical' | 'alert' | 'watch' | 'normal';

export interface RegionalComparisonRow {
  region: string;
  sub: string;
  facilities: string;
  coverage: number;
  metrics: Record<MetricKey, { text: string; status: string; note: string }>;
  alerts: string;
  status: string;
  statusType: StatusType;
  /** Nobody said how the area stands: its usual word is no finding. */
  isStatusTold: boolean;
}

/**
 * Where a metric arrives as a record, its figure is looked up under this field before the general
 * `value`.
 */
const FIELDS: Record<MetricKey, string> = {
  ncd: 'consults',
  communicable: 'activeCases',
  immunization: 'coverage',
  mch: 'ancVisits',
  lab: 'pending',
};

/**
 * A metric may be a record or a bare figure. The number 1234 is written "1,234", but for
 * immunization the number 85 becomes "85%". A text gets no sign added, so "85%" does not turn into
 * "85%%".
 */
function metricOf(row: Fields, key: MetricKey) {
  const told = row[key];
  const record = inside(told);
  const value = isRecord(told) ? firstOf(record[FIELDS[key]], record.value) : firstOf(told);
  const text =
    value === undefined ? '—' : typeof value === 'number' ? value.toLocaleString('en') : asText(value);
  return {
    text: key === 'immunization' && typeof value === 'number' ? `${value}%` : text,
    status: asText(record.status),
    note: key === 'mch' ? '' : asText(record.note),
  };
}

/**
 * A record with 8 reporting of 10 gives "8 / 10"; "?" stands for a half that is not told.
 */
function facilitiesText({ facilities, facilityCount }: Fields): string {
  if (isRecord(facilities)) {
    const reporting = firstOf(facilities.reporting, facilities.active) ?? '?';
    return `${asText(reporting)} / ${asText(facilities.total ?? '?')}`;
  }
  const count = asText(facilityCount);
  return count ? `${count} / ${count}` : asText(facilities) || '—';
}

function alertsText({ alerts, alertCount }: Fields): string {
  // Compared with undefined rather than tested for truth, so that a count of 0 still wins over
  // `alerts`.
  const count = asNumber(alertCount);
  if (count !== undefined) return counted(count, 'alert');
  if (isRecord(alerts)) return `${asNumber(alerts.count) ?? 0} alerts`;
  return asText(alerts) || 'None';
}

/**
 * "normal" is left out without effect, because the caller falls back to it anyway.
 */
const isStatusType = (status: string): status is StatusType =>
  ['critical', 'alert', 'watch'].includes(status);

export function normalizeRegionalComparisonRow(row: Fields): RegionalComparisonRow {
  const status = asText(row.status) || 'Normal';
  // Lower case serves the matching alone: "Critical" gets the type "critical" and keeps its
  // spelling in `status`. An unlisted word such as "Elevated" stays as text while its type is
  // "normal".
  const type = status.toLowerCase();
  return {
    region:
      asText(
        firstOf(row.regionName, row.region, row.districtName, row.district, row.facilityName, row.name),
      ) || '—',
    sub: asText(firstOf(row.subRegion, row.subDistrict, row.description)),
    facilities: facilitiesText(row),
    coverage: asNumber(row.coverage) ?? (Number.parseFloat(asText(row.coverage)) || 0),
    metrics: {
      ncd: metricOf(row, 'ncd'),
      communicable: metricOf(row, 'communicable'),
      immunization: metricOf(row, 'immunization'),
      mch: metricOf(row, 'mch'),
      lab: metricOf(row, 'lab'),
    },
    alerts: alertsText(row),
    status,
    statusType: isStatusType(type) ? type : 'normal',
    isStatusTold: asText(row.status) !== '',
  };
}

const NAMES = [
  'regions',
  'districts',
  'facilities',
  'comparison',
  'groups',
  'result',
  'rows',
  'items',
] as const;

/**
 * Takes a bare array, an array under `data`, or a list under one of NAMES. Anything else gives an
 * empty array, and entries that are not records are dropped.
 */
export function comparisonRows(answer: unknown): RegionalComparisonRow[] {
  const root = inside(answer);
  const body = Array.isArray(answer) ? answer : (root.data ?? answer);
  const list = Array.isArray(body) ? body : firstOf(...NAMES.map(name => inside(body)[name]));
  return Array.isArray(list) ? list.filter(isRecord).map(normalizeRegionalComparisonRow) : [];
}

export const GROUPINGS = {
  Regions: { groupBy: 'region', label: 'REGION', sub: 'DISTRICT' },
  Districts: { groupBy: 'district', label: 'DISTRICT', sub: 'DISTRICT' },
  Facilities: { groupBy: 'facility', label: 'FACILITY', sub: 'TYPE' },
} as const;
export type Grouping = keyof typeof GROUPINGS;

/** The columns of a programme; all of them where none is chosen. */
export function metricColumns(filter: string): readonly MetricColumn[] {
  if (filter === 'All') return REGIONAL_COMPARISON_METRICS;
  const chosen = filter.toLowerCase();
  // The match works both ways: "Laboratory" finds LAB because it contains the key "lab", though
  // the label does not contain the filter.
  return REGIONAL_COMPARISON_METRICS.filter(
    ({ key, label }) => label.toLowerCase().includes(chosen) || chosen.includes(key),
  );
}

export function comparisonCsv(
  rows: readonly RegionalComparisonRow[],
  grouping: Grouping,
  columns: readonly MetricColumn[],
): string {
  const header = [
    GROUPINGS[grouping].label,
    'FACILITIES',
    'COVERAGE',
    ...columns.map(({ label }) => label),
    'ALERTS',
    'STATUS',
  ];
  // The cells must keep the order of the header. Metric texts go through `csvCell` because one
  // like "1,234" carries a comma.
  const lines = rows.map(row => [
    csvCell(row.sub ? `${row.region} (${row.sub})` : row.region),
    csvCell(row.facilities),
    String(row.coverage),
    ...columns.map(({ key }) => csvCell(row.metrics[key].text)),
    csvCell(row.alerts),
    csvCell(inCapitals(row.status)),
  ]);
  return [header, ...lines].map(line => line.join(',')).join('\n');
}
