import { type Fields, isRecord, recordOf } from '#core/kit/answers';
import { vaccinationCardHtml } from './vaccinationCard';

/** Each kind of document, with what draws it from the server's record and its content. */
const TEMPLATES = {
  vaccination_card: vaccinationCardHtml,
} satisfies Record<string, (record: Fields, content: Fields) => string>;

export type PrintableDocumentKind = keyof typeof TEMPLATES;

/** A complete printable page of a document that the server has numbered. */
export function buildPrintableDocumentHtml(kind: PrintableDocumentKind, source: unknown): string {
  const record = recordOf(source) ?? {};
  return TEMPLATES[kind](record, isRecord(record.content) ? record.content : record);
}
