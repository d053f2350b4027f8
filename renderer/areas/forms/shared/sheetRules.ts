import { asText, type Fields, idOf } from '#core/kit/answers';
import { asTyped, formatDay, formatTime, parseMoment } from '#core/kit/dates';

export interface ContinuationEntry extends Fields {
  id: string;
  entryDate?: string;
  content?: string;
  authorId?: string;
  authorName?: string;
  authorDesignation?: string;
  isSigned?: boolean;
  signedAt?: string;
  isAddendum?: boolean;
  parentEntryId?: string;
}

export interface SheetThread {
  entry: ContinuationEntry;
  addenda: ContinuationEntry[];
}

/** Each entry with what was added to it. A correction whose entry was cut off the list must be seen all the same. */
export function threadsOf(entries: readonly ContinuationEntry[]): SheetThread[] {
  const ids = new Set(entries.map(idOf));
  const parentOf = ({ isAddendum, parentEntryId = '' }: ContinuationEntry) =>
    isAddendum && ids.has(parentEntryId) ? parentEntryId : undefined;
  return entries
    .filter(entry => parentOf(entry) === undefined)
    .map(entry => ({ entry, addenda: entries.filter(each => parentOf(each) === idOf(entry)) }));
}

/** "05/03/2026 14:05", as the paper sheet has it. */
export function sheetTime(value: unknown): string {
  const text = asText(value);
  const at = parseMoment(asTyped(text));
  return at ? `${formatDay(at, 'numeric')} ${formatTime(at)}` : text;
}

export function signOffText({
  authorName,
  authorDesignation,
  isSigned,
  signedAt,
}: ContinuationEntry): string {
  const who = [authorName || 'Unknown', authorDesignation].filter(Boolean).join(', ');
  return `— ${who} · ${isSigned ? `signed ${sheetTime(signedAt)}` : 'not signed'}`;
}

export const INVESTIGATION_SOURCES: Readonly<Record<string, string>> = {
  lab: 'Laboratory',
  imaging: 'Imaging',
  external: 'External',
  manual: 'On paper',
};

export interface InvestigationResultRow extends Fields {
  entryId?: string;
  source?: string;
  sourceRefId?: string;
  rowNumber?: number;
  resultDate?: string;
  investigationName?: string;
  resultSummary?: string;
  attachmentDocumentId?: string;
}

export const sourceLabel = (source = ''): string =>
  Object.hasOwn(INVESTIGATION_SOURCES, source) ? INVESTIGATION_SOURCES[source]! : source;

/** The three parts of a day, turned round; a time that came along is left out, other texts stay. */
export function resultDay(date = ''): string {
  const [, year, month, day] = /^(\d+)-(\d+)-(\d+)(?:T.*)?$/.exec(date) ?? [];
  return day ? `${day}/${month}/${year}` : date || '—';
}

/** What the sheet cannot tell, so that a missing result is not taken for none. */
export function missingSourcesText(meta: Fields): string {
  const names = Array.isArray(meta.unavailableSources) ? meta.unavailableSources.map(asText) : [];
  if (names.length === 0) return '';
  return `This list is incomplete: ${names.join(' and ')} results could not be retrieved. Check the source system before relying on it.`;
}
