/*
 * Turns loosely shaped report answers into the words, numbers and lists that the report centre
 * shows: counters, cards, table rows and category names. Cards and rows go through the same
 * readers for title, category, period and status, so both word a report alike. A row also looks up
 * its template by identifier in the map that reportTemplatesOf builds from the cards. A dash
 * stands for a missing text, and becomes an empty one again where a further fallback is to be
 * tried. No state is kept here.
 */
import {
  asNumber,
  asText,
  expectRecord,
  type Fields,
  firstOf,
  inside,
  isRecord,
  listOf,
  recordsIn,
} from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import { capital } from '#core/kit/words';

const FREE = '—';

export interface ReportCounters {
  available: number;
  ready: number;
  generating: number;
  scheduled: number;
}

/**
 * The first value that reads as a number wins, even if it is 0: a total of 0 beside 7 available
 * counts as 0. Hence the test for undefined, not for truth.
 */
const count = (...values: unknown[]) => values.map(asNumber).find(value => value !== undefined) ?? 0;

export function reportCountersOf(answer: unknown): ReportCounters {
  const found = expectRecord(answer, 'counters');
  return {
    available: count(found.total, found.available),
    ready: count(found.generated, found.ready),
    generating: count(found.generating, found.inProgress),
    scheduled: count(found.scheduled),
  };
}

/**
 * Keys have to be lower case, because normalizeReportStatus lowers a status before it looks here.
 */
const STATUS_WORDS: Readonly<Record<string, string>> = {
  generated: 'Ready',
  ready: 'Ready',
  completed: 'Ready',
  success: 'Ready',
  generating: 'Generating',
  in_progress: 'Generating',
  'in-progress': 'Generating',
  pending: 'Generating',
  queued: 'Generating',
  scheduled: 'Scheduled',
  planned: 'Scheduled',
  failed: 'Failed',
  error: 'Failed',
};

/** What the status filter sends for its words. */
export const REPORT_STATUS_CODES = [
  { value: 'generated', label: 'Ready' },
  { value: 'generating', label: 'Generating' },
  { value: 'scheduled', label: 'Scheduled' },
  { value: 'failed', label: 'Failed' },
];

export const REPORT_FREQUENCIES = [
  { value: 'weekly', label: 'Weekly' },
  { value: 'monthly', label: 'Monthly' },
];

/**
 * An empty status counts as Ready. " In_Progress " is looked up as "in_progress" and gives
 * Generating; a code without a word here is shown as it came, passed through capital.
 */
export function normalizeReportStatus(status: unknown): string {
  const text = asText(status);
  const code = text.toLowerCase().trim();
  if (!code) return 'Ready';
  // Asks for own keys only: a status such as "constructor" would otherwise find what each object
  // inherits, and a function would be returned as its word.
  return Object.hasOwn(STATUS_WORDS, code) ? STATUS_WORDS[code]! : capital(text);
}

/**
 * The report's own names go before those of its template; the dash comes last, so the result is
 * never empty.
 */
export function reportTitleOf(report: Fields): string {
  const template = inside(report.template);
  const { title, name, reportName, templateName } = report;
  return asText(firstOf(title, name, reportName, templateName, template.title, template.name)) || FREE;
}

export function reportCategoryOf(report: Fields): string {
  const template = inside(report.template);
  // Only the first programme can become the category. Anything but a list is replaced by an empty
  // one, since taking undefined apart would throw.
  const [programme] = Array.isArray(report.programCodes) ? report.programCodes : [];
  const { category, type, templateCategory, programCode } = report;
  return (
    asText(
      firstOf(category, type, templateCategory, template.category, template.type, programme, programCode),
    ) || FREE
  );
}

/**
 * A period in the server's words wins over all else. With both ends it reads like "Weekly · start
 * – end"; a start alone is shown without the frequency, and an end alone is ignored in favour of
 * the frequency or the dash.
 */
export function formatReportPeriod(report: Fields): string {
  const { period, periodStart, periodEnd } = report;
  const frequency = capital(asText(report.frequency));
  const day = (value: unknown) => formatDay(asText(value));
  if (asText(period)) return asText(period);
  if (periodStart && periodEnd)
    return `${frequency ? `${frequency} · ` : ''}${day(periodStart)} – ${day(periodEnd)}`;
  return periodStart ? day(periodStart) : frequency || FREE;
}

/**
 * Order decides: the first word found in the title gives the icon, so "Patient deaths by facility"
 * gets patient.svg. Words must be lower case, as the title is lowered before the search.
 */
const ICONS: readonly [word: string, icon: string][] = [
  ['patient', 'patient.svg'],
  ['birth', 'checkmark-circle-02.svg'],
  ['death', 'hugeicons_cancel-circle.svg'],
  ['facility', 'Hospital.svg'],
  ['outbreak', 'alert-01.svg'],
];
const reportIcon = (title: string): string =>
  ICONS.find(([word]) => title.toLowerCase().includes(word))?.[1] ?? 'analytics-02.svg';

export interface ReportCardEntry {
  /** The newest report of the card; empty where there is none yet. */
  id: string;
  category: string;
  icon: string;
  title: string;
  desc: string;
  /**
   * A word for the screen such as Ready, not the server's code.
   */
  status: string;
  /**
   * 0 also where the server sent no number.
   */
  progress: number;
  /**
   * The day it was generated, else the server's words for its age, else the period; so it need not
   * be a date and cannot be sorted as one.
   */
  date: string;
  badges: { label: string; type: string }[];
  /**
   * Lower case like the values of REPORT_FREQUENCIES; empty if unknown.
   */
  frequency: string;
  period: string;
}

/**
 * The dash is a text like others and would end a chain of ||, so it has to become empty before a
 * fallback can follow.
 */
const unlessFree = (text: string) => (text === FREE ? '' : text);

/**
 * The badge's code goes before its label and before the plain status. Title and period are worked
 * out first because the icon depends on the title, and the date may fall back to the period.
 */
export function reportCardEntry(card: Fields): ReportCardEntry {
  const title = reportTitleOf(card);
  const badge = inside(card.statusBadge);
  const period = formatReportPeriod(card);
  return {
    id: asText(firstOf(card.latestReportId, card.id, card._id, card.reportId)),
    category: unlessFree(asText(card.category) || reportCategoryOf(card)),
    icon: reportIcon(title),
    title,
    desc: asText(firstOf(card.description, card.summary)),
    status: normalizeReportStatus(firstOf(badge.code, badge.label, card.status)),
    progress: asNumber(card.progress) ?? 0,
    date: card.generatedAt ? formatDay(asText(card.generatedAt)) : asText(card.ageHumanized) || period,
    badges: Array.isArray(card.tags) ? card.tags.map(tag => ({ label: asText(tag), type: 'ready' })) : [],
    frequency: asText(card.frequency).toLowerCase(),
    period,
  };
}

/** What the cards know of their templates: reports carry only the template's identifier. */
export interface ReportTemplate {
  /**
   * May be empty; a row then takes the title from the report itself.
   */
  title: string;
  category: string;
  formats: string[];
  downloads: Fields[];
}

const texts = (value: unknown) => (Array.isArray(value) ? value.map(asText).filter(Boolean) : []);

/**
 * Cards without a template identifier are left out, as no row could find them. Where two cards
 * name the same template, the later one replaces the earlier.
 */
export function reportTemplatesOf(cards: readonly Fields[]): ReadonlyMap<string, ReportTemplate> {
  return new Map(
    cards
      .filter(card => asText(card.templateId))
      .map(card => [
        asText(card.templateId),
        {
          title: asText(card.title),
          category: asText(card.category) || reportCategoryOf(card),
          formats: texts(card.formats),
          downloads: recordsIn(card.downloads),
        },
      ]),
  );
}

export interface ReportRow {
  id: string;
  name: string;
  cat: string;
  period: string;
  formats: string[];
  date: string;
  status: string;
}

/**
 * Files that were already made count before those that are merely named: with csvData and formats
 * of ["PDF"] the answer is ["CSV"]. A report that names nothing is taken for a PDF, so the list is
 * never empty.
 */
function formatsOf(report: Fields): string[] {
  const made = [report.csvData && 'CSV', report.excelXml && 'Excel'].filter(Boolean) as string[];
  if (made.length > 0) return made;
  const named = texts(report.formats);
  if (named.length > 0) return named;
  return [asText(report.format) || 'PDF'];
}

/**
 * The template's title and category go before the report's own, so that rows agree with the cards.
 * A name found only in the metadata loses its underscores: "weekly_case_summary" becomes "weekly
 * case summary". Without a known template the row is still complete.
 */
export function reportRow(report: Fields, templates: ReadonlyMap<string, ReportTemplate>): ReportRow {
  const template = templates.get(asText(report.templateId));
  const inMetadata = asText(inside(report.metadataJson).templateName) || asText(report.templateName);
  const made = asText(firstOf(report.generatedAt, report.createdAt));
  return {
    id: asText(firstOf(report.id, report._id, report.reportId)),
    name: template?.title || unlessFree(reportTitleOf(report)) || inMetadata.replace(/_/g, ' ') || FREE,
    cat: template?.category || reportCategoryOf(report),
    period: formatReportPeriod(report),
    formats: formatsOf(report),
    date: made ? formatDay(made) : FREE,
    status: normalizeReportStatus(report.status),
  };
}

/** "All", and the categories that the server names; where it names none, those of the cards. */
export function reportCategories(answer: unknown, cards: readonly Fields[]): string[] {
  // An entry may be a plain text or a record; of a record the label is tried before the code,
  // since the result is shown to people.
  const named = listOf<unknown>(answer, 'categories').map(entry =>
    isRecord(entry) ? asText(firstOf(entry.label, entry.name, entry.category, entry.code)) : asText(entry),
  );
  const found = named.length > 0 ? named : cards.map(card => asText(firstOf(card.category, card.type)));
  // The server's own "all", in whatever case, is dropped because "All" already stands first. The
  // Set compares exactly, so "Malaria" and "malaria" would both stay.
  return ['All', ...new Set(found.filter(name => name && name.toLowerCase() !== 'all'))];
}

/** The cards of an answer: a list, or what stands under `cards`. */
export const reportCardsIn = (answer: unknown): Fields[] => listOf(answer, 'cards').filter(isRecord);
