import { asText, type Fields, firstOf, isRecord } from '#core/kit/answers';

/** A document as the list shows it: its own fields, under those of its assignment. */
export interface AssignedDocument extends Fields {
  id: string;
  status?: string;
  assignedAt?: string;
  csvContent?: string;
}

/** The list in an answer, which may lie in several wrappers. */
function findDocuments(answer: unknown): unknown[] {
  let current: unknown = isRecord(answer) ? (answer.data ?? answer) : answer;
  for (let depth = 0; depth < 4; depth++) {
    if (Array.isArray(current)) return current;
    if (!isRecord(current)) return [];
    const inner = current.documents ?? current.assignments ?? current.items;
    current = Array.isArray(inner) || isRecord(inner) ? inner : current.data;
  }
  return Array.isArray(current) ? current : [];
}

function flatten(row: Fields): AssignedDocument {
  const document = isRecord(row.document) ? row.document : undefined;
  // The row's own identifier is that of the assignment where it holds a document.
  const own = document ? [document.id, document._id] : [row.id, row._id];
  const id = asText(firstOf(...own, row.documentId, row.document_id));
  const access = firstOf(row.access, document?.access);
  const source = firstOf(row.source, document?.source, row.access);
  return { ...document, ...row, id, access, source };
}

export const isAssigned = ({ access, source }: Fields): boolean =>
  asText(firstOf(access, source)).trim().toLowerCase() === 'assigned';

export function readDocuments(answer: unknown, onlyAssigned: boolean): AssignedDocument[] {
  const documents = findDocuments(answer).filter(isRecord).map(flatten);
  return onlyAssigned ? documents.filter(isAssigned) : documents;
}

export function fileNameOf(row: Fields): string {
  const document = isRecord(row.document) ? row.document : {};
  const names = [row, document].flatMap(each => [each.originalFileName, each.fileName, each.name]);
  return asText(firstOf(...names)) || 'Document';
}

export const statusOf = (row: Fields): string => asText(row.status);

/** The document that the server gave for a row, still known by the row's identifier. */
export function openedDocument(row: AssignedDocument, answer: unknown): AssignedDocument {
  const holder = isRecord(answer) ? answer : {};
  const document = [holder.document, holder.item].find(isRecord) ?? holder;
  return { ...document, id: row.id, access: firstOf(row.access) ?? 'assigned', source: 'assigned' };
}
