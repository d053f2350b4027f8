/*
 * Decides how stored examination data becomes words on paper, without knowing its fields in
 * advance. sectionParts sorts a record by the shape of its values, reportLabel turns keys into
 * labels, and reportValue adds units and formats dates. isBlank is the shared measure of what is
 * worth printing, used for sections, list items, rows and columns alike.
 */
import { asText, type Fields, isRecord } from '#core/kit/answers';
import { parseMoment } from '#core/kit/dates';
import { capital } from '#core/kit/words';

/**
 * Just the keys whose label can't be derived from the name, or should read differently; the others
 * go through reportLabel's rule.
 */
export const AUTOPSY_REPORT_LABELS: Readonly<Record<string, string>> = {
  examinerName: 'Examiner',
  examinerLicense: 'Licence number',
  examinationStartTime: 'Start time',
  examinationEndTime: 'End time',
  rigidity: 'Rigor mortis',
  lividity: 'Livor mortis',
  bodyOpenedBy: 'Incision',
  spinalCord: 'Spinal cord',
  causeChain: 'Sequence of events (immediate cause first)',
  mannerJustification: 'Manner justification',
  originalCauseOfDeath: 'Original cause (before autopsy)',
  clinicopathologicCorrelation: 'Clinicopathologic correlation',
  labName: 'Laboratory',
  taken: 'Photographs taken',
  count: 'Number of photographs',
};

/** What is printed of the examination, in this order; the summary stands with the cause of death. */
export const AUTOPSY_REPORT_SECTIONS: readonly [key: string, title: string, without: readonly string[]][] = [
  ['examinerInfo', 'Examination details', []],
  ['externalExamination', 'External examination', []],
  ['internalExamination', 'Internal examination', []],
  ['ancillaryStudies', 'Ancillary studies', []],
  ['findings', 'Findings', ['summary']],
];

/**
 * Looks through lists and records to any depth, and empty ones count as blank. 0 and false do not,
 * since they are answers.
 */
export function isBlank(value: unknown): boolean {
  if (value === null || value === undefined) return true;
  if (typeof value === 'string') return value.trim() === '';
  if (Array.isArray(value)) return value.every(isBlank);
  return typeof value === 'object' && Object.values(value).every(isBlank);
}

/** The words of a stored field: what the doctor filled in is what the reader sees. */
export function reportLabel(key: string): string {
  // Tests for own keys, so a field named like an inherited object member, such as "constructor",
  // doesn't pick up a function as its label.
  if (Object.hasOwn(AUTOPSY_REPORT_LABELS, key)) return AUTOPSY_REPORT_LABELS[key]!;
  // Splits before capitals and at underscores: leftWeight becomes "left weight", then "Left
  // weight".
  const words = key
    .replace(/([a-z0-9])(?=[A-Z])/g, '$1 ')
    .replaceAll('_', ' ')
    .toLowerCase();
  return capital(words);
}

function unitOf(section: string, key: string): string {
  // Returns before the general rule, so a body weight is in kg and no other external field gets
  // grams.
  if (section === 'externalExamination') return { height: 'cm', weight: 'kg' }[key] ?? '';
  return /weight$/i.test(key) ? 'g' : '';
}

const two = { day: '2-digit' } as const;
const DAY = new Intl.DateTimeFormat('en-GB', { ...two, month: 'long', year: 'numeric' });
const MOMENT = new Intl.DateTimeFormat('en-GB', {
  ...two,
  month: 'short',
  year: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
});
/**
 * Text that is no date is printed as it stands, "soon" as "soon", and an empty one becomes a dash.
 */
const inStyle = (style: Intl.DateTimeFormat) => (value: unknown) => {
  const text = asText(value);
  const moment = parseMoment(text);
  return moment ? style.format(moment) : text || '—';
};
/** Papers have one form of date, whatever a workstation is set to. */
export const reportDay = inStyle(DAY);
export const reportMoment = inStyle(MOMENT);

/**
 * The kind is told by value first, then by name: a key must end in "date" to be formatted as a
 * day. An empty unit is filtered out, so 3 prints as "3" with no trailing space.
 */
export function reportValue(section: string, key: string, value: unknown): string {
  if (typeof value === 'boolean') return value ? 'Yes' : 'No';
  if (/date$/i.test(key)) return reportDay(value);
  return [asText(value), unitOf(section, key)].filter(Boolean).join(' ');
}

type Entry = readonly [key: string, value: unknown];

export interface SectionParts {
  plain: Entry[];
  lists: (readonly [key: string, items: unknown[]])[];
  tables: (readonly [key: string, rows: Fields[]])[];
  /**
   * Inner records are passed on unsorted; the document sorts them when it prints them.
   */
  groups: (readonly [key: string, inner: Fields])[];
}

/** What a section holds, by how it is printed; blank values are left out. */
export function sectionParts(data: Fields, without: readonly string[] = []): SectionParts {
  const parts: SectionParts = { plain: [], lists: [], tables: [], groups: [] };
  for (const [key, value] of Object.entries(data)) {
    if (key === 'images' || without.includes(key) || isBlank(value)) continue;
    if (Array.isArray(value)) {
      // Never empty, as a list of nothing but blanks was skipped above.
      const items = value.filter(item => !isBlank(item));
      // A single record among the items makes the list a table, whose rows are its records.
      if (items.some(isRecord)) parts.tables.push([key, items.filter(isRecord)]);
      else parts.lists.push([key, items]);
    } else if (isRecord(value)) parts.groups.push([key, value]);
    else parts.plain.push([key, value]);
  }
  return parts;
}

/** The columns of a table: those in which some row says something. */
export const columnsOf = (rows: readonly Fields[]): string[] =>
  [...new Set(rows.flatMap(row => Object.keys(row)))].filter(key => rows.some(row => !isBlank(row[key])));
