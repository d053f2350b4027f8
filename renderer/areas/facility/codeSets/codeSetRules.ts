/*
 * Works out, from the values passed in, what the code-list screens show and send. A sheet goes
 * from text to rows through parseSheet, steered by a table of columns, and an import report
 * becomes lines to read. The settings functions take rows and return a new array, so changes can
 * be chained; validateCodeSetSettings then judges the outcome before toFacilitySetRows shapes it
 * for sending. A new list goes the same way: newCodeSetProblem first, then newCodeSetOf, which
 * checks nothing itself.
 */
import type { Fields } from '#core/kit/answers';
import { readFilledRows } from '#core/kit/csvRows';
import {
  type CodeSetCoverage,
  type CodeSetImportReport,
  type CodeSetRecord,
  type CodeSetSettingRow,
  type CodeSetSettings,
  formatCodeRanges,
  type ImportRemark,
} from '../services/codeSetsService';

export { formatCodeRanges };

export const CODES_PER_PAGE = 50;

interface SheetColumn {
  /** The field that is sent, and the template's heading. */
  key: string;
  /**
   * Without this column the whole sheet is refused; an empty cell under it is not checked here.
   */
  required?: boolean;
  /** Other headings that people use for it. */
  also?: readonly string[];
}

/**
 * The order is that of the template's headings, and the first column that knows a heading takes
 * it, so a name should stand under one column only. Names are compared after headingOf, which
 * makes "icd-10" and "icd10" equal.
 */
export const CODE_LIST_COLUMNS: readonly SheetColumn[] = [
  { key: 'code', required: true, also: ['icd10', 'icd-10', 'icdcode'] },
  { key: 'display', required: true, also: ['description', 'name', 'term'] },
  { key: 'section' },
  { key: 'subsection' },
  { key: 'range', also: ['ranges'] },
  { key: 'secondaryCode', also: ['secondary'] },
  { key: 'secondaryRule' },
  { key: 'isSecondaryOnly', also: ['secondaryonly'] },
  { key: 'reviewStatus', also: ['status', 'review'] },
  { key: 'sourceRef', also: ['source'] },
  { key: 'notes', also: ['note'] },
  { key: 'sortOrder', also: ['order'] },
];

export const SEARCH_WORD_COLUMNS: readonly SheetColumn[] = [
  { key: 'term', required: true, also: ['searchword', 'word'] },
  { key: 'code', also: ['icd10', 'icdcode'] },
  { key: 'secondaryCode', also: ['secondary'] },
  { key: 'reviewStatus', also: ['status', 'review'] },
  { key: 'sourceRef', also: ['source'] },
  { key: 'notes', also: ['note'] },
];

const templateOf = (columns: readonly SheetColumn[]) => `${columns.map(({ key }) => key).join(',')}\n`;
export const codeListTemplate = (): string => templateOf(CODE_LIST_COLUMNS);
export const searchWordsTemplate = (): string => templateOf(SEARCH_WORD_COLUMNS);

export interface ParsedSheet {
  rows: Fields[];
  error: string | null;
}

/** "Secondary Code", "secondary_code" and "SECONDARY-CODE" are one heading. */
const headingOf = (cell: string) =>
  cell
    .trim()
    .toLowerCase()
    .replace(/[\s_-]+/g, '');

/**
 * A sign is allowed and a decimal point is not: "-3" and "12" pass, "12.5" doesn't.
 */
const WHOLE = /^[+-]?\d+$/;

function cellValue(key: string, text: string): unknown {
  // Any other filled cell means no, so a misspelt "yess" is sent as false. Empty cells don't get
  // this far and leave the field out.
  if (key === 'isSecondaryOnly') return ['true', 'yes', 'y', '1'].includes(text.toLowerCase());
  // What isn't a whole number is dropped without an error; the rest of the row is kept.
  if (key === 'sortOrder') return WHOLE.test(text) ? Number(text) : undefined;
  return text;
}

function parseSheet(text: string, columns: readonly SheetColumn[]): ParsedSheet {
  const refused = (error: string) => ({ rows: [], error });
  // The first filled row is taken as the headings, whatever it holds.
  const [heading, ...lines] = readFilledRows(text);
  if (!heading) return refused('The file is empty.');
  // One entry for each heading cell, undefined where the heading is unknown. The gaps must stay,
  // because the rows below find their key by position.
  const keys = heading.map(
    cell =>
      columns.find(({ key, also = [] }) => [key, ...also].map(headingOf).includes(headingOf(cell)))?.key,
  );
  // Checked before the rows are counted, so a wrong heading is what people hear of first. With
  // both code and display gone the text names both.
  const missing = columns.filter(({ key, required }) => required && !keys.includes(key));
  if (missing.length > 0) {
    const labels = missing.map(({ key }) => key).join(' or ');
    return refused(`The file has no ${labels} column. Use the template's column names.`);
  }
  if (lines.length === 0) return refused('The file has no rows under the column names.');
  const rows = lines.map(cells => {
    const row: Fields = {};
    // When two headings lead to the same key, the later filled cell wins; an empty one overwrites
    // nothing.
    keys.forEach((key, at) => {
      // A row may be shorter than the headings; its missing cells count as empty.
      const cell = (cells[at] ?? '').trim();
      const value = key && cell ? cellValue(key, cell) : undefined;
      // Compared with undefined so that a false from isSecondaryOnly is kept. A row with nothing
      // known in it stays as an empty object, so the rows keep their count and order.
      if (key && value !== undefined) row[key] = value;
    });
    return row;
  });
  return { rows, error: null };
}

export const parseCodeListCsv = (text: string): ParsedSheet => parseSheet(text, CODE_LIST_COLUMNS);
export const parseSearchWordsCsv = (text: string): ParsedSheet => parseSheet(text, SEARCH_WORD_COLUMNS);

/** Codes, or the search words that lead to them. */
export type ImportKind = 'codes' | 'index';

export interface ImportSummary {
  summary: string;
  errors: string[];
  warnings: string[];
  skipped: string[];
  canImport: boolean;
}

/**
 * With row 4, code A01 and message "Twice" this gives "Row 4 (A01): Twice". A remark without a row
 * number shows "?".
 */
const remarkText = ({ row, code, message }: ImportRemark) =>
  `Row ${row ?? '?'}${code ? ` (${code})` : ''}: ${message}`;

function summaryOf(report: CodeSetImportReport, file: string, kind: ImportKind): string {
  const { dryRun, errors, warnings, validRows, rows, linked } = report;
  // After a real import the counts of what was written are told; the checks below speak of a trial
  // run only.
  if (!dryRun)
    return kind === 'index'
      ? `Imported ${file}: ${report.imported} search words (replacing ${report.replaced}).`
      : `Imported ${file}: ${report.inserted} added, ${report.updated} updated.`;
  // One error blocks the whole file, so the number of ready rows isn't mentioned beside it.
  if (errors.length > 0)
    return `${file}: ${errors.length} row(s) must be fixed before anything can be imported.`;
  // A count of 0 linked is worth telling, so only an undefined one is left out.
  const links = kind === 'index' && linked !== undefined ? ` (${linked} linked to a code)` : '';
  const looks = warnings.length > 0 ? `, with ${warnings.length} warning(s) to look at.` : '.';
  return `${file}: ${validRows} of ${rows} rows are ready to import${links}${looks}`;
}

/** The lines that a person reads of what an import would do, or did. */
export const summariseImportReport = (
  report: CodeSetImportReport,
  file: string,
  kind: ImportKind = 'codes',
): ImportSummary => ({
  summary: summaryOf(report, file, kind),
  errors: report.errors.map(remarkText),
  warnings: report.warnings.map(remarkText),
  skipped: report.skipped.map(remarkText),
  canImport: report.dryRun && report.errors.length === 0 && report.validRows > 0,
});

type Rows = readonly CodeSetSettingRow[];

/**
 * The default has to be used and shown, or validation would refuse it, so both are switched on
 * along with it. A key that matches no row leaves no default at all.
 */
export const setDefaultCodeSet = (rows: Rows, key: string): CodeSetSettingRow[] =>
  rows.map(row =>
    row.codeSetKey === key
      ? { ...row, isPrimary: true, isEnabled: true, showInPicker: true }
      : { ...row, isPrimary: false },
  );

/** Only the reporting list can be mandatory: whichever stops being it is free again. */
const notReporting = (row: CodeSetSettingRow) => ({
  ...row,
  isReportingSet: false,
  reportingMandatory: false,
});

/** Without a key no list is the reporting list. One that the country requires stays. */
export function setReportingCodeSet(rows: Rows, key?: string): CodeSetSettingRow[] {
  // A locked reporting list other than the one asked for keeps its role, and the rows come back
  // unchanged in a new array. Asking for the locked list itself passes.
  if (rows.some(row => row.codeSetKey !== key && row.locked && row.isReportingSet)) return [...rows];
  // The chosen list is switched on but its place in the picker is left as it was: reporting
  // doesn't need it to be shown to clinicians.
  return rows.map(row =>
    row.codeSetKey === key ? { ...row, isReportingSet: true, isEnabled: true } : notReporting(row),
  );
}

export const setCodeSetUsed = (rows: Rows, key: string, used: boolean): CodeSetSettingRow[] =>
  rows.map(row => {
    // A locked list can be switched on but not off.
    if (row.codeSetKey !== key || (!used && row.locked)) return row;
    // A list that is switched off gives up both roles, or a default or reporting list could stay
    // behind that nobody uses. Switching it on again doesn't bring them back.
    return used ? { ...row, isEnabled: true } : { ...notReporting(row), isEnabled: false, isPrimary: false };
  });

/** A whole number from 0 to 1000; an empty field is 0. */
export function readOrder(typed: number | string): number | undefined {
  // The field may hold a number or text while somebody types, so both are read as text.
  const text = String(typed).trim();
  if (text === '') return 0;
  // Digits only: "007" gives 7, while "-1", "2.5", "1e3" and "1001" give undefined, which
  // validation turns into a message.
  return /^\d+$/.test(text) && Number(text) <= 1000 ? Number(text) : undefined;
}

/**
 * Gathers the problems of all rows at once; an empty array means that the settings can be saved.
 * Each check yields its text or false, and the last filter drops the false ones. No rows at all
 * gives two problems: no default and nothing shown.
 */
export function validateCodeSetSettings(rows: Rows): string[] {
  const nameOf = ({ name, codeSetKey }: CodeSetSettingRow) => name || codeSetKey;
  return [
    rows.filter(row => row.isPrimary).length !== 1 && 'Choose one default code set.',
    rows.filter(row => row.isReportingSet).length > 1 && 'Choose at most one reporting code set.',
    !rows.some(row => row.isEnabled && row.showInPicker) && 'Show at least one code set to clinicians.',
    ...rows.flatMap(row => [
      readOrder(row.searchPriority) === undefined &&
        `${nameOf(row)}: order must be a whole number from 0 to 1000.`,
      row.isPrimary &&
        !(row.isEnabled && row.showInPicker) &&
        `${nameOf(row)} must be used and shown to clinicians to be the default.`,
    ]),
  ].filter(problem => problem !== false);
}

/** What saving a facility's lists sends. */
export const toFacilitySetRows = (rows: Rows) =>
  rows.map(({ codeSetKey, isEnabled, searchPriority, isPrimary, isReportingSet, showInPicker }) => ({
    codeSetKey,
    isEnabled,
    searchPriority: readOrder(searchPriority) ?? 0,
    isPrimary,
    isReportingSet,
    showInPicker,
  }));

type SetFacts = Pick<CodeSetRecord, 'status' | 'codeSystem' | 'isHub' | 'isSystemManaged'>;

/** What can be done with a list now. */
export function codeSetCapabilities(
  { status, codeSystem, isHub, isSystemManaged }: SetFacts,
  mayEdit: boolean,
) {
  const isDraft = status === 'draft';
  // Coverage and rebuilding are for ICD10 lists in their own right: not the hub, not kept by the
  // system and not retired.
  const isWorkingList = codeSystem === 'ICD10' && !isHub && !isSystemManaged && status !== 'retired';
  // Codes go into a draft, or into the hub whatever its status; search words go into drafts only.
  // So an active hub takes codes but no search words, and can't be retired. Only showsCoverage
  // doesn't ask for the right to edit.
  return {
    canImportCodes: mayEdit && !isSystemManaged && (isDraft || isHub),
    canImportIndex: mayEdit && !isSystemManaged && isDraft,
    canActivate: mayEdit && isDraft,
    canRetire: mayEdit && status === 'active' && !isSystemManaged && !isHub,
    canReviewCodes: mayEdit && !isSystemManaged,
    canRebuild: mayEdit && isWorkingList,
    showsCoverage: isWorkingList,
  };
}

/** "PG · national · ICD10 · v 3" */
export const describeCodeSet = ({
  countryCode,
  scope,
  codeSystem,
  version,
}: Partial<CodeSetRecord>): string =>
  [countryCode, scope, codeSystem, version && `v ${version}`].filter(Boolean).join(' · ');

/**
 * The locale is fixed, so 1426 reads "1,426" whatever the computer's own settings.
 */
const count = (value: number) => value.toLocaleString('en');

/** The sentence in its parts, of which two stand out. */
export const coverageParts = (of: CodeSetCoverage) => ({
  mapped: `${of.percentMapped}% (${count(of.mapped)} of ${count(of.total)})`,
  between: ` of ${of.from} reaches ${of.to}; ${count(of.approved)} fully approved, ${count(of.pending)} waiting on review, `,
  unmapped: `${count(of.unmapped)} with no code yet`,
});

export function describeCoverage(coverage: CodeSetCoverage | null | undefined): string {
  // No coverage yet gives an empty text, so the caller can show the result as it is.
  if (!coverage) return '';
  const { mapped, between, unmapped } = coverageParts(coverage);
  return `${mapped}${between}${unmapped}.`;
}

export function describeSettingsSource(
  settings: Pick<CodeSetSettings, 'source' | 'facility'> | null | undefined,
): string {
  if (!settings) return '';
  if (settings.source === 'facility') return 'This facility has its own settings.';
  if (settings.source === 'country')
    return `Using the defaults for ${settings.facility.countryCode || 'its country'}.`;
  return 'Using the platform default: the Velto diagnosis list only.';
}

/** "icd 10-am" becomes "ICD_10_AM". */
export const codeSetKeyOf = (typed: string): string =>
  typed
    .trim()
    .toUpperCase()
    .replace(/[^A-Z0-9_]/g, '_');

/**
 * The scope starts as national, so a form left alone asks for a country.
 */
const FIRST_FORM = {
  name: '',
  key: '',
  version: '',
  scope: 'national',
  codeSystem: 'ICD10',
  description: '',
  countryCode: '',
};
/**
 * One shared object: a form has to work on a copy, or its values would turn up in the next new
 * list.
 */
export const NEW_CODE_SET: typeof FIRST_FORM = FIRST_FORM;
export type NewCodeSetForm = typeof FIRST_FORM;

export function newCodeSetProblem({
  name,
  key,
  version,
  scope,
  countryCode,
}: NewCodeSetForm): string | undefined {
  // Fields of spaces count as empty. One problem is told at a time, and these three come before
  // the country.
  if (!name.trim() || !key.trim() || !version.trim()) return 'Name, key and version are required.';
  if (scope === 'national' && !countryCode) return 'A national code set needs a country.';
  return undefined;
}

/**
 * Expects a form that newCodeSetProblem passes. A blank description is left out instead of sent
 * empty, and a country chosen earlier is dropped once the scope is no longer national.
 */
export const newCodeSetOf = (form: NewCodeSetForm) => ({
  name: form.name.trim(),
  key: codeSetKeyOf(form.key),
  scope: form.scope,
  codeSystem: form.codeSystem,
  version: form.version.trim(),
  ...(form.description.trim() && { description: form.description.trim() }),
  ...(form.scope === 'national' && { countryCode: form.countryCode.toUpperCase() }),
});

/** The other version that is in force, with which this one is compared. */
export const counterpartOf = (set: CodeSetRecord, all: readonly CodeSetRecord[]): CodeSetRecord | undefined =>
  all.find(each => each.key === set.key && each.status === 'active' && each._id !== set._id);

/**
 * Compares runs of digits as numbers: "9" is older than "10", which plain text order would turn
 * round.
 */
const versions = new Intl.Collator('en', { numeric: true });
export const isOlderVersion = (one: string, other: string): boolean => versions.compare(one, other) < 0;

/** Identifiers as people paste them, each once. */
export const facilityIdsIn = (typed: string): string[] => [...new Set(typed.split(/[\s,]+/).filter(Boolean))];
