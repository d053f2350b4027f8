/*
 * Talks to the server's document recognition: a scan is uploaded, given a purpose and shared with
 * staff, and its table is then read, corrected or downloaded. Most reads and changes pass through
 * `read` and `change`, which take off the `data` wrapper and cast the body to the expected type
 * without checking it. The calls for staff, purpose and a person's own documents put the
 * identifier through `validDocumentId` first. Nothing is remembered between calls.
 */
import { apiClient } from '#core/http/apiClient';
import { asText, expectList, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import {
  getAssignedDocument,
  getMyAssignments,
  getMyDocuments,
  updateAssignedCsv,
  validDocumentId,
} from '#ui/documents/assigned/assignedDocuments';
import type { PatientChoice } from './documentReviewRecord';
import type { DOCUMENT_PURPOSE } from './documentRoutes';

export interface UploadAvailability {
  /** Uploads are possible only when it is exactly true. */
  allowed?: boolean;
  message?: string;
}

export interface OcrDocument {
  id?: string;
  _id?: string;
  /** "completed" once its table is ready, "failed" when it could not be read. */
  status?: string;
  errorMessage?: string;
  originalFileName?: string;
  fileName?: string;
  name?: string;
  csvContent?: string;
  access?: string;
  source?: string;
  assignedAt?: string;
  [more: string]: unknown;
}

/**
 * Only an existing patient comes with a `patientId`; a general document carries neither a choice
 * nor a patient.
 */
export type DocumentPurpose =
  | { purpose: typeof DOCUMENT_PURPOSE.general }
  | {
      purpose: typeof DOCUMENT_PURPOSE.patient;
      patientChoice: Extract<PatientChoice, 'existing'>;
      patientId: string;
    }
  | { purpose: typeof DOCUMENT_PURPOSE.patient; patientChoice: Extract<PatientChoice, 'new'> };

/** The recognition works on the server alone, so nothing of it waits on this device. */
const online = { noOffline: true };
/**
 * Three minutes. Only the upload sets a timeout of its own here.
 */
const UPLOAD_MS = 180_000;

/**
 * Takes off one layer: { data: { id: '7' } } gives { id: '7' }, and an answer without `data` comes
 * back whole. A null `data` counts as present, so the caller gets null whatever T says.
 */
function unwrap<T>(answer: unknown): T {
  return (isRecord(answer) && answer.data !== undefined ? answer.data : answer) as T;
}

async function read<T>(address: string): Promise<T> {
  return unwrap(await apiClient.get(address, undefined, online));
}

/**
 * Serves both the staff already assigned and those who could be, whose lists go by different
 * names.
 */
const readStaff = async (address: string): Promise<Fields[]> =>
  expectList(await read(address), 'staff', 'assignments');

async function change<T>(address: string, body: object): Promise<T> {
  return unwrap(await apiClient.patch(address, body, online));
}

const documentPath = (id: string) => path`/document-ocr/${validDocumentId(id)}`;
const assignmentsPath = (id: string) => `${documentPath(id)}/assignments`;
const myDocumentPath = (id: string) => path`/document-ocr/my-documents/${validDocumentId(id)}`;

/** The identifier of a document as any of the answers gives it; empty when there is none. */
export const documentIdOf = (document: unknown): string => {
  const row = isRecord(document) ? document : {};
  return asText(firstOf(row.id, row._id)) || idOf(row.document);
};

export const documentOcrService = {
  getUploadAvailability: () => read<UploadAvailability>('/document-ocr/upload-availability'),
  setGeneralAiMode: (enabled: boolean) => change('/document-ocr/general-ai-mode', { enabled }),

  /** Sends a scan or a photograph. Reading it may take the server minutes. */
  async upload(file: File): Promise<OcrDocument> {
    const body = new FormData();
    body.append('file', file, file.name);
    const answer = await apiClient.request('/document-ocr/upload', {
      method: 'POST',
      body,
      timeoutMs: UPLOAD_MS,
    });
    return unwrap(answer);
  },

  // Being async, it turns anything thrown while the address is built into a rejected promise, so
  // callers handle one kind of failure.
  setPurpose: async (id: string, purpose: DocumentPurpose) => change(`${documentPath(id)}/purpose`, purpose),

  getAssignments: async (id: string): Promise<Fields[]> => readStaff(assignmentsPath(id)),
  assignStaff: async (id: string, userIds: string[]) =>
    unwrap<unknown>(await apiClient.post(assignmentsPath(id), { userIds }, online)),
  // Only the user's identifier goes through `path` here, because `assignmentsPath` has already
  // built the part before it.
  revokeStaff: async (id: string, userId: string) =>
    unwrap<unknown>(await apiClient.delete(assignmentsPath(id) + path`/${userId}`, online)),
  getAssignableStaff: async (id: string): Promise<Fields[]> =>
    readStaff(`${documentPath(id)}/assignable-staff`),

  getMyDocuments,
  getMyDocument: async (id: string) => read<OcrDocument>(myDocumentPath(id)),
  updateMyDocumentCsv: async (id: string, csvContent: string) =>
    change<OcrDocument>(myDocumentPath(id), { csvContent }),
  getMyAssignments,
  getAssignedDocument,
  updateAssignedCsv,

  async getAll(): Promise<unknown[]> {
    const answer = await read<unknown>('/document-ocr');
    // The list may come bare or under `items`: { data: { items: [a] } } and [a] both give [a]. Any
    // other shape gives an empty list, not an error.
    const list = isRecord(answer) ? answer.items : answer;
    return Array.isArray(list) ? list : [];
  },
  getById: async (id: string) => read<OcrDocument>(path`/document-ocr/${id}`),
  updateCsv: async (id: string, csvContent: string) =>
    change<OcrDocument>(path`/document-ocr/${id}`, { csvContent }),
  remove: async (id: string): Promise<unknown> => apiClient.delete(path`/document-ocr/${id}`, online),

  async downloadCsv(id: string, fileName = 'document.csv'): Promise<void> {
    // The object URL keeps the whole file in memory until it is revoked. A failed request rejects
    // before any URL or link exists.
    const address = URL.createObjectURL(await apiClient.getBlob(path`/document-ocr/${id}/download`));
    const link = document.createElement('a');
    link.href = address;
    link.download = fileName;
    link.click();
    URL.revokeObjectURL(address);
  },
};
