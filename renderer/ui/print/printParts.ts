import { formatClock } from '#core/display/dates';
import { asText, type Fields, firstOf, isRecord } from '#core/kit/answers';
import { type DateValue, MONTHS, onHospitalClock } from '#core/kit/dates';
import { capital } from '#core/kit/words';
import { PRINT_FONT } from './printFont';
import { PRINT_STYLE } from './printStyle';

export interface PrintableDocumentOptions {
  /** In place of the clinician whom the record names on a certificate. */
  clinicianName?: string;
  /** For bills that name no facility. */
  facilityName?: string;
  /** For bills without a currency: hand the facility's on. */
  currency?: string;
}

/** Stands for every value that is absent. */
export const BLANK = '--';

const ESCAPES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };

/** A value as text of the page: whatever it holds, it stays text. */
export const escapePrintText = (value: unknown): string =>
  value === null || value === undefined ? BLANK : asText(value).replace(/[&<>"]/g, sign => ESCAPES[sign]!);

const dayText = (date: Date) => `${MONTHS[date.getMonth()]} ${date.getDate()}, ${date.getFullYear()}`;

/** "March 5, 2024"; what is no date is printed as it came. */
export function formatPrintDate(value: unknown): string {
  if (value === null || value === undefined || value === '') return BLANK;
  // Births and doses are calendar dates, though they are sent as midnight UTC.
  const date = momentOf(value);
  return date ? dayText(date) : asText(value);
}

/** A date without a time, also in the way in which servers send one: it names no hour. */
const CALENDAR_DAY = /^(\d{4}-\d{2}-\d{2})(T00:00(:00(\.0+)?)?(Z|\+00:?00))?$/;

/** No paper gives a birthday that was reckoned from an age. */
export function printedBirth({ dateOfBirth, ...person }: Fields): string {
  const isGuess = person.dateOfBirthEstimated || person.isDobEstimated || person.isEstimatedAge;
  const year = isGuess ? momentOf(dateOfBirth)?.getFullYear() : undefined;
  return year ? `about ${year}` : formatPrintDate(dateOfBirth);
}

/** A birth or death as the hospital's clock shows it; a calendar day is that day, wherever this computer is. */
export const momentOf = (value: unknown): Date | undefined =>
  onHospitalClock(CALENDAR_DAY.exec(asText(value))?.[1] ?? (value as DateValue));

/** "09:05 AM"; nothing for a date without a time. */
export function formatPrintTime(value: unknown): string {
  const date = CALENDAR_DAY.test(asText(value)) ? undefined : onHospitalClock(value as DateValue);
  return formatClock(date, '');
}

/**
 * Day and time of a birth or death as a register holds it: a moment, also where it falls on midnight UTC. Midnight here
 * stands for a time that nobody knows.
 */
export function printedMoment(value: unknown): { day: string; time: string } {
  const at = onHospitalClock((value ?? '') as DateValue);
  const isTimeKnown = at !== undefined && at.getHours() + at.getMinutes() > 0;
  return { day: at ? dayText(at) : formatPrintDate(value), time: isTimeKnown ? formatClock(at, '') : '' };
}

export const printFieldRow = (label: string, value: unknown): string =>
  `<div class="row" data-keep-together><span>${label}</span><b>${escapePrintText(firstOf(value))}</b></div>`;

export const rowIfGiven = (label: string, value: unknown): string =>
  firstOf(value) === undefined ? '' : printFieldRow(label, value);

/** The record under one of the names, or an empty one. */
export const partOf = (content: Fields, ...names: string[]): Fields =>
  names.map(name => content[name]).find(isRecord) ?? {};

export const facilityOf = (content: Fields): unknown =>
  firstOf(isRecord(content.facility) ? content.facility.name : content.facility) ?? BLANK;

export const nameFromParts = (first: unknown, last: unknown): string =>
  [first, last].map(asText).join(' ').trim();

export const personName = (person: Fields): string =>
  asText(person.name) || nameFromParts(person.firstName, person.lastName);

export const raised = (value: unknown): string => capital(asText(value));

export const spaced = (value: unknown): string => asText(value).replaceAll('_', ' ');

export const section = (title: string, body: string): string => `<section><h2>${title}</h2>${body}</section>`;

export const twoColumns = (left: string, right: string): string =>
  `<div class="columns"><div>${left}</div><div>${right}</div></div>`;

export const signatures = (...captions: string[]): string =>
  `<div class="signatures" data-keep-together>${captions.map(caption => `<div>${caption}</div>`).join('')}</div>`;

interface PageLook {
  /** The page element's class; death certificates have a look of their own. */
  page?: 'cert-page' | 'dc-page';
  watermark?: string;
  /** For documents that may need several sheets: whose they are, said at the foot of each with its number. */
  foot?: unknown[];
}

/** Any text inside a style sheet's quotes. */
const quoted = (text: string): string =>
  `"${text.replace(/[^\w .,-]/gu, sign => `\\${sign.codePointAt(0)!.toString(16)} `)}"`;

/**
 * A certificate is one sheet, or its signatures would stand on a paper that says nothing: long names and causes
 * get less room, short ones fill it. Up to so many letters, by the measures of the print font:
 */
const ROOM: Record<string, [letters: number, room: string][]> = {
  'cert-page': [
    [720, 'roomy'],
    [940, ''],
    [1130, 'full'],
  ],
  'dc-page': [
    [1380, ''],
    [1740, 'full'],
  ],
};

function certificateClass(page: string, body: string): string {
  const { length } = body.replace(/<[^>]*>/g, '');
  const [, room = 'dense'] = ROOM[page]?.find(([letters]) => length <= letters) ?? [];
  return `one-sheet ${room}`;
}

/** One complete page that fetches nothing and runs nothing. */
export function printPage(body: string, { page = 'cert-page', watermark, foot }: PageLook = {}): string {
  const behind = watermark
    ? `<div class="watermark" aria-hidden="true" style="font-size:${Math.min(80, 800 / watermark.length)}pt">${watermark}</div>`
    : '';
  const owner = foot?.map(asText).filter(Boolean).join(' · ') ?? '';
  const numbers = foot
    ? `@page{margin-bottom:8mm;@bottom-center{content:${quoted(owner && `${owner} · `)} "Page " counter(page) " of " counter(pages);color:#64748b;font:8pt Gelasio,Georgia,serif}}` +
      '@media print{.cert-page{min-height:288.5mm;padding-bottom:0}.frame{min-height:281mm}}'
    : '';
  return (
    `<!doctype html><html lang="en"><head><meta charset="utf-8"><style>${PRINT_FONT}${PRINT_STYLE}${numbers}</style></head>` +
    `<body><div class="${page} ${foot ? '' : certificateClass(page, body)}"><div class="frame" data-sheet-frame="${escapePrintText(owner)}">${behind}${body}</div></div></body></html>`
  );
}
