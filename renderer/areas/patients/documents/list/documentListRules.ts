import { isAdminUser } from '#core/access/accessControl';
import { asText, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';
import { readCsvRows, withoutBlankRows } from '#core/kit/csvRows';
import type { OcrDocument } from '../../services/documentOcrService';

export interface DocumentListEntry extends OcrDocument {
  id: string;
}

const sourceOfAccess = (access: unknown) => {
  const word = asText(access).trim().toLowerCase();
  return word === 'assigned' || word === 'uploaded' ? word : undefined;
};

/** A row of the list. Where the entry is an assignment, the document is known by its own identifier. */
export function toListEntry(entry: Fields): DocumentListEntry {
  const document = isRecord(entry.document) ? entry.document : undefined;
  if (!document) {
    return { ...entry, id: asText(firstOf(entry.documentId, entry.document_id)) || idOf(entry) };
  }
  const access = asText(firstOf(entry.access, document.access)) || undefined;
  const source = asText(firstOf(entry.source, document.source)) || sourceOfAccess(access);
  const id = idOf(document) || asText(firstOf(entry.documentId, entry.document_id));
  return { ...document, ...entry, id, access, source };
}

export const staffCount = ({ assignments }: DocumentListEntry): number =>
  Array.isArray(assignments) ? assignments.length : 0;

/** Administrators manage every document, others those that they have uploaded. */
export const managesDocument = (user: Fields, { uploadedBy }: DocumentListEntry): boolean =>
  isAdminUser(user) || (idOf(user) !== '' && idOf(uploadedBy) === idOf(user));

/** The cells of a CSV text; blank rows are left out unless they are asked for. */
export const readCsv = (text: string, keepBlankRows = false): string[][] =>
  keepBlankRows ? readCsvRows(text) : withoutBlankRows(readCsvRows(text));
