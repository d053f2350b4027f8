import type { AssignResult, PatientChoice, ReviewDraft } from '#areas/patients/services/documentReviewRecord';
import { hasRole, isAdmin } from '../kit/accounts';
import { refuse } from '../kit/answers';
import type { Call } from '../kit/routes';
import type { Row } from '../kit/table';

/** A patient's document on its way from the recognition into the record. */
export interface DocumentReview {
  revision: number;
  draft: ReviewDraft;
  pageCount: number;
  extractionStatus: 'ready' | 'assigned';
  reviewerId?: string;
  assignResult?: AssignResult;
}

export interface ScannedDocument {
  originalFileName: string;
  status: string;
  errorMessage?: string;
  csvContent?: string;
  uploadedBy: string;
  uploadedByName?: string;
  facilityId?: string;
  fileKey?: string;
  /** Who may open it besides the uploader. */
  assignments: { userId: string; assignedAt: string }[];
  purpose?: string;
  patientChoice?: PatientChoice;
  patientId?: string;
  review?: DocumentReview;
}

export type StoredDocument = ScannedDocument & Row;

export const documentsOf = (call: Call) => call.table<ScannedDocument>('document-ocr');

export const isAtDesk = (call: Call): boolean => isAdmin(call.user) || hasRole(call.user, ['receptionist']);

const isHere = (call: Call, { facilityId }: ScannedDocument) => facilityId === call.facilityId;

export const documentsHere = (call: Call): StoredDocument[] =>
  documentsOf(call)
    .all()
    .filter(document => isHere(call, document));

export function documentHere(call: Call<'id'>): StoredDocument {
  const document = documentsOf(call).need(call.params.id);
  return isHere(call, document) ? document : refuse(404, 'There is no such document');
}

export const assignmentOf = (call: Call, document: ScannedDocument) =>
  document.assignments.find(({ userId }) => userId === call.user._id);

export const manages = (call: Call, document: ScannedDocument): boolean =>
  isAdmin(call.user) || document.uploadedBy === call.user._id;

export function managedDocument(call: Call<'id'>): StoredDocument {
  const document = documentHere(call);
  return manages(call, document) ? document : refuse(403, 'Only the uploader manages this document');
}
