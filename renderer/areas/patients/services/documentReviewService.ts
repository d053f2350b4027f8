import { desktopBridge } from '#core/bridge/bridge';
import { storageService } from '#core/files/storageService';
import { asText, expectList, type Fields, firstOf, idOf, isRecord, writtenRecord } from '#core/kit/answers';
import { routeCalls } from '#core/kit/routeCalls';
import { validDocumentId } from '#ui/documents/assigned/assignedDocuments';
import type {
  AssignResult,
  DraftSavePayload,
  PatientCheck,
  PatientChoice,
  ReviewDocument,
  ReviewQueueItem,
} from './documentReviewRecord';
import { REVIEW_ROUTES } from './documentRoutes';

export interface EligibleReviewer {
  id: string;
  name: string;
}

export interface PatientChange {
  patientChoice: PatientChoice;
  patientId?: string;
  /** Why; the server records it. */
  reason: string;
}

/** The answers to the server's two questions before it writes into a record. */
export interface AssignConfirmation {
  confirmSamePerson?: true;
  confirmNewPatient?: true;
}

export interface StoredBytes {
  base64: string;
  contentType: string;
}

const ASSIGN_MS = 120_000;

const { readNow, online } = routeCalls(REVIEW_ROUTES, {});

function bodyOf<T extends object>(answer: unknown): T {
  const body = isRecord(answer) && isRecord(answer.data) ? answer.data : answer;
  if (!isRecord(body)) throw new Error('The server sent an answer that could not be read. Please try again.');
  return body as T;
}

/** A document without its draft cannot be reviewed, and must not pass for an empty one. */
function reviewOf(answer: unknown): ReviewDocument {
  const review = bodyOf<ReviewDocument>(answer);
  if (!isRecord(review.draft)) throw new Error('Could not open this document.');
  return { ...review, draft: { ...review.draft, instances: review.draft.instances ?? [] } };
}

function queueItemOf(row: Fields): ReviewQueueItem[] {
  const documentId = asText(firstOf(row.documentId, row.id, row._id));
  const permissions = isRecord(row.permissions) ? row.permissions : {};
  const { canEdit = false, canAssign = false } = permissions;
  const allowed = { canEdit: canEdit === true, canAssign: canAssign === true };
  return documentId ? [{ ...row, documentId, permissions: allowed }] : [];
}

export async function fetchReviewQueue(): Promise<ReviewQueueItem[]> {
  const answer = await readNow('queue');
  return expectList(answer).flatMap(queueItemOf);
}

export const fetchReview = async (id: string): Promise<ReviewDocument> =>
  reviewOf(await readNow('review', [validDocumentId(id)]));

/** Gives the new revision where the server names it. Refused with the code "DRAFT_CHANGED" after another's save. */
export async function saveReviewDraft(id: string, payload: DraftSavePayload): Promise<number | undefined> {
  const answer = await online('saveDraft', [validDocumentId(id)], payload);
  const { revision } = writtenRecord(answer);
  return typeof revision === 'number' ? revision : undefined;
}

export async function fetchEligibleReviewers(): Promise<EligibleReviewer[]> {
  const answer = await readNow('reviewers');
  return expectList(answer).map(row => ({ id: idOf(row), name: asText(row.name) || 'Unnamed staff' }));
}

/** Makes somebody the document's reviewer. */
export const assignReviewer = async (id: string, userId: string): Promise<unknown> =>
  online('chooseReviewer', [validDocumentId(id)], { userId });

export const checkReviewPatient = async (id: string): Promise<PatientCheck> =>
  bodyOf(await readNow('patientCheck', [validDocumentId(id)]));

export const changeReviewPatient = async (id: string, change: PatientChange): Promise<unknown> =>
  online('changePatient', [validDocumentId(id)], change);

/** Writes the reviewed document into the patient's record. */
export async function assignReviewedDocument(
  id: string,
  confirmation: AssignConfirmation = {},
): Promise<AssignResult> {
  const result = writtenRecord<AssignResult>(
    await online('assign', [validDocumentId(id)], confirmation, { timeoutMs: ASSIGN_MS }),
  );
  // A server that only says yes has written all of it: called a failure, it would be written twice.
  return result.items || result.files ? result : { complete: true, ...result };
}

const CHUNK = 0x8000;

async function base64Of(blob: Blob): Promise<string> {
  const bytes = new Uint8Array(await blob.arrayBuffer());
  let text = '';
  for (let at = 0; at < bytes.length; at += CHUNK) {
    text += String.fromCharCode(...bytes.subarray(at, at + CHUNK));
  }
  return btoa(text);
}

/** A stored file's bytes, or nothing when it cannot be had now. */
export async function fetchStoredFile(key: string): Promise<StoredBytes | undefined> {
  try {
    const address = await storageService.resolveImageUrl(key);
    if (!address) return undefined;
    const system = desktopBridge()?.system;
    if (typeof system?.fetchDocument === 'function') {
      const { ok, base64, contentType = '' } = await system.fetchDocument(address);
      return ok && base64 ? { base64, contentType } : undefined;
    }
    const response = await fetch(address);
    if (!response.ok) return undefined;
    const blob = await response.blob();
    return { base64: await base64Of(blob), contentType: blob.type };
  } catch {
    return undefined;
  }
}
