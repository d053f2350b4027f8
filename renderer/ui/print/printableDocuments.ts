import { type Fields, isRecord } from '#core/kit/answers';
import { birthCertificateHtml, stillbirthCertificateHtml } from './birthCertificates';
import { deathCertificateHtml } from './deathCertificate';
import { medicalBillHtml } from './medicalBill';
import type { PrintableDocumentOptions } from './printParts';
import { vaccinationCardHtml } from './vaccinationCard';

/** Each kind of document, with what draws it from the server's record and its content. */
const PRINTABLE_DOCUMENT_KINDS = {
  birth_certificate: birthCertificateHtml,
  stillbirth_certificate: stillbirthCertificateHtml,
  death_certificate: deathCertificateHtml,
  vaccination_card: vaccinationCardHtml,
  medical_bill: medicalBillHtml,
} satisfies Record<string, (record: Fields, content: Fields, options: PrintableDocumentOptions) => string>;

export type PrintableDocumentKind = keyof typeof PRINTABLE_DOCUMENT_KINDS;

const isKind = (kind: unknown): kind is PrintableDocumentKind =>
  typeof kind === 'string' && Object.hasOwn(PRINTABLE_DOCUMENT_KINDS, kind);

/**
 * A complete printable page of a document that the server has numbered: show it in a preview, or make it a
 * file with `pdfOfHtml`. An unknown kind gives a birth certificate.
 */
export function buildPrintableDocumentHtml(
  kind: PrintableDocumentKind | (string & {}) | undefined,
  source: unknown,
  options: PrintableDocumentOptions = {},
): string {
  const answer = isRecord(source) ? source : {};
  const record = isRecord(answer.data) ? answer.data : answer;
  const draw = PRINTABLE_DOCUMENT_KINDS[isKind(kind) ? kind : 'birth_certificate'];
  return draw(record, isRecord(record.content) ? record.content : record, options);
}
