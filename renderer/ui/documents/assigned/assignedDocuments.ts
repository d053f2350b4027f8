import { apiClient } from '#core/http/apiClient';
import { isRecord } from '#core/kit/answers';
import { path } from '#core/kit/paths';

// Tables read from scans are corrected on the server alone: nothing is cached or queued.
const online = { noOffline: true };

const unwrap = (answer: unknown): unknown => (isRecord(answer) ? (answer.data ?? answer) : answer);

/** The identifier as it is sent; a missing one that became text on its way is refused before any request. */
export function validDocumentId(id: unknown): string {
  const text = String(id ?? '').trim();
  if (!text || text === 'undefined' || text === 'null') {
    throw new Error('A valid document ID is required for this request.');
  }
  return text;
}

export const getMyAssignments = async () =>
  unwrap(await apiClient.get('/document-ocr/my-assignments', undefined, online));

export const getMyDocuments = async () =>
  unwrap(await apiClient.get('/document-ocr/my-documents', undefined, online));

export const getAssignedDocument = async (id: string) =>
  unwrap(await apiClient.get(path`/document-ocr/assigned/${validDocumentId(id)}`, undefined, online));

export const updateAssignedCsv = async (id: string, csvContent: string) =>
  unwrap(await apiClient.patch(path`/document-ocr/assigned/${validDocumentId(id)}`, { csvContent }, online));
