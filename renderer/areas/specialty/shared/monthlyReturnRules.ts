import type { Month } from '#areas/departments/services/workspace/clinics';
import { asNumber, asText, type Fields, idOf, inside, isRecord, listOf } from '#core/kit/answers';
import { MONTHS, parseDay, timeNow, today } from '#core/kit/dates';
import { flag, number, type RecordBy, recordReader, text } from '#core/kit/records';
import { humanizeKey } from './clinicHelpers';

const versionOf = recordReader('version', {
  version: number('version'),
  submittedAt: text('submittedAt', 'createdAt'),
  officer: text('reportingOfficerName', 'officer'),
  designation: text('designation'),
  /** "submitted" is the one that counts. */
  status: text('status'),
  approvedAt: text('approvedAt'),
  approver: text('approverName', 'approvedByName'),
  approverDesignation: text('approverDesignation'),
  /** What was written beside the figures. */
  remarks: version => [text('narrative')(version), text('note')(version)].filter(Boolean),
  narrative: text('narrative'),
  manual: ({ manual }) => inside(manual),
});
export type ReturnVersion = RecordBy<typeof versionOf>;

/** A figure that differs from what was submitted. */
export interface ChangedCell {
  /** "attendance.symptoms.F": section, row and column. */
  cell: string;
  was: string;
  now: string;
}

/** One clinic's return of one month, as the server has it. */
export interface ReturnState {
  /** Undefined while the server has not counted the month. */
  report: Fields | undefined;
  /** The whole answer: some returns name their rows there. */
  answer: Fields;
  gaps: readonly { code: string; message: string; count: number | undefined }[];
  changed: readonly ChangedCell[];
  submitted: ReturnVersion | undefined;
  /** The newest first. */
  versions: readonly ReturnVersion[];
  maySubmit: boolean;
  mayApprove: boolean;
  hasEnded: boolean;
}

/** By the servers' clock: this computer may be in another month. */
const present = () => parseDay(today()) ?? timeNow();

const isOver = ({ year, month }: Month, now: Date) =>
  year * 12 + month < now.getFullYear() * 12 + now.getMonth() + 1;

export function returnStateOf(answer: Fields, month: Month, now = present()): ReturnState {
  const versions = listOf<Fields>(answer.versions)
    .map(versionOf)
    .sort((a, b) => (b.version ?? 0) - (a.version ?? 0));
  const told = isRecord(answer.submitted) ? versionOf(answer.submitted) : undefined;
  return {
    report: isRecord(answer.report) ? answer.report : undefined,
    answer,
    gaps: listOf<Fields>(answer.dataQuality).map(each => ({
      code: asText(each.code),
      message: asText(each.message) || humanizeKey(each.code),
      count: asNumber(each.count),
    })),
    changed: listOf<Fields>(answer.amendedSinceSubmission ?? answer.amendments).map(each => ({
      cell: asText(each.cell),
      was: asText(each.was),
      now: asText(each.now),
    })),
    submitted: told ?? versions.find(({ status }) => status === 'submitted'),
    versions,
    maySubmit: answer.canSubmit !== false,
    mayApprove: answer.canApprove !== false,
    hasEnded: answer.monthEnded === undefined ? isOver(month, now) : flag('monthEnded')(answer),
  };
}

/** Returns are filed for the month before. */
export function previousMonth(now = present()): Month {
  const date = new Date(now.getFullYear(), now.getMonth() - 1, 1);
  return { year: date.getFullYear(), month: date.getMonth() + 1 };
}

/** This year and so many before it, and the chosen one; the newest first. */
export const yearsOffered = (before: number, chosen: number, now = present()): number[] => {
  const years = Array.from({ length: before + 1 }, (_, index) => now.getFullYear() - index);
  return [...new Set([...years, chosen])].sort((a, b) => b - a);
};

export const monthText = ({ year, month }: Month): string => `${MONTHS[month - 1]} ${year}`;

export interface ReturnColumn {
  /** Of the server's count sets: "M", "F", "total". An empty one keeps the others in line with the table above. */
  key: string;
  label: string;
}

export interface ReturnRow {
  label: string;
  /** Names it in changed cells: "hiv.tested". */
  cell: string;
  /** A number, or a count set with one for each column; undefined where nobody has counted. */
  counts: unknown;
  /** Columns in which it can't occur. */
  void?: readonly string[];
  total?: boolean;
}

/** A section of the figures. */
export interface ReturnTable {
  title: string;
  rows: readonly ReturnRow[];
  /** One column of totals when left out. */
  columns?: readonly ReturnColumn[];
  note?: string;
  /** Said where it has no rows. */
  empty?: string;
}

const TOTAL: ReturnColumn = { key: 'total', label: 'Total' };
export const TOTAL_ONLY: readonly ReturnColumn[] = [TOTAL];
export const BY_SEX: readonly ReturnColumn[] = [
  { key: 'M', label: 'Male' },
  { key: 'F', label: 'Female' },
  TOTAL,
];

/** The rows of a section whose counts stand side by side: `rowsOf(report, 'hiv', { tested: 'Tests done' })`. */
export const rowsOf = (
  report: Fields,
  section: string,
  labels: Readonly<Record<string, string>>,
  ...totals: string[]
): ReturnRow[] =>
  Object.entries(labels).map(([key, label]) => ({
    label,
    cell: `${section}.${key}`,
    counts: inside(report[section])[key],
    total: totals.includes(key),
  }));

/** What stands in a cell; a column that a count set leaves out is 0, a count that is missing is not. */
export function figureIn({ counts }: ReturnRow, column: string): number | undefined {
  if (!isRecord(counts)) return column === 'total' ? asNumber(counts) : undefined;
  return asNumber(counts[column]) ?? 0;
}

const columnsOf = ({ columns = TOTAL_ONLY }: ReturnTable) => columns;

/** A figure that has changed since, whether its code names the column or not. */
export const changeOf = (changed: readonly ChangedCell[], { cell }: ReturnRow, column: string) =>
  changed.find(each => each.cell === `${cell}.${column}` || (column === 'total' && each.cell === cell));

/** "Attendance · Symptoms · F" */
export function cellName(code: string, tables: readonly ReturnTable[]): string {
  for (const table of tables)
    for (const row of table.rows) {
      const column = code === row.cell ? 'total' : code.slice(row.cell.length + 1);
      if (code !== row.cell && !code.startsWith(`${row.cell}.`)) continue;
      const place = [humanizeKey(row.cell.split('.')[0]), row.label];
      if (columnsOf(table).length > 1) place.push(column === 'total' ? 'Total' : column);
      return place.join(' · ');
    }
  return code.split('.').map(humanizeKey).join(' · ');
}

/** The figures that a version was submitted with: those of now, with what they were where they have changed. */
function submittedFigures(tables: readonly ReturnTable[], changed: readonly ChangedCell[]) {
  const figures = new Map<string, string>();
  for (const table of tables)
    for (const row of table.rows)
      for (const { key } of columnsOf(table))
        figures.set(
          `${row.cell}.${key}`,
          changeOf(changed, row, key)?.was ?? asText(figureIn(row, key) ?? '—'),
        );
  return figures;
}

interface Read {
  tables: readonly ReturnTable[];
  changed: readonly ChangedCell[];
}

/** What was typed into a version, as a section beside the counted ones: whoever approves it has to see it, too. */
export function typedTable(
  figures: readonly { key: string; label: string }[] = [],
  { submitted, versions }: Pick<ReturnState, 'submitted' | 'versions'>,
): ReturnTable[] {
  const whole = versions.find(({ version }) => version === submitted?.version) ?? submitted;
  if (!whole || figures.length === 0) return [];
  const rows = figures.map(({ key, label }) => ({ label, cell: `typed.${key}`, counts: whole.manual[key] }));
  return [{ title: `Typed in for version ${whole.version}`, rows }];
}

/** In what a version differs from the one that somebody has read. */
export function betweenVersions(read: Read, newer: Read): ChangedCell[] {
  const before = submittedFigures(read.tables, read.changed);
  return [...submittedFigures(newer.tables, newer.changed)].flatMap(([cell, now]) => {
    const was = before.get(cell) ?? '—';
    return was === now ? [] : [{ cell, was, now }];
  });
}

/** What surveillance said about a return; an empty text where it was not to get it. */
export function surveillanceText(answer: Fields): string {
  const { surveillance } = answer;
  if (!isRecord(surveillance) || surveillance.skipped === true) return '';
  if (surveillance.failed === true) return ' Surveillance: not sent yet, it will be retried.';
  return ` Sent to surveillance (${asText(surveillance.sent) || 0}).`;
}

export const versionId = (version: ReturnVersion): string => idOf(version) || String(version.version);
