/*
 * Turns what an uploader says about a document into the question still open, the purpose sent to
 * the server and the sentence shown afterwards. The functions are pure and share one
 * PurposeSelection, which may be only partly filled in. purposeProblem is to be asked first:
 * purposeOf and uploadResultMessage report no gaps and fall back to a general document or a new
 * patient.
 */
import type { DocumentPurpose } from '../../services/documentOcrService';
import type { PatientChoice } from '../../services/documentReviewRecord';
import { DOCUMENT_PURPOSE, type DocumentPurposeCode } from '../../services/documentRoutes';
import type { PatientMatch } from '../search/patientMatchRules';

/** What the uploader says a document is. */
export interface PurposeSelection {
  purpose?: DocumentPurposeCode;
  /** Only of a patient's document. */
  patientChoice?: PatientChoice;
  patient?: PatientMatch;
}

/** What still has to be said before the upload. */
export function purposeProblem({ purpose, patientChoice, patient }: PurposeSelection): string | undefined {
  if (!purpose) return 'Say what this document is: about a patient, or a general document.';
  // A general document needs no patient, so a patient choice left over from an earlier answer does
  // not matter.
  if (purpose === DOCUMENT_PURPOSE.general) return undefined;
  if (!patientChoice) return 'Say whether the patient is already registered.';
  return patientChoice === 'existing' && !patient ? 'Search for the patient and select them.' : undefined;
}

export function purposeOf({ purpose, patientChoice, patient }: PurposeSelection): DocumentPurpose {
  if (purpose !== DOCUMENT_PURPOSE.patient) return { purpose: DOCUMENT_PURPOSE.general };
  // 'existing' without a patient would go out as 'new', which is why purposeProblem holds such a
  // selection back.
  return patientChoice === 'existing' && patient
    ? { purpose, patientChoice, patientId: patient.id }
    : { purpose, patientChoice: 'new' };
}

export function uploadResultMessage(
  { purpose, patientChoice, patient }: PurposeSelection,
  readingFailed: boolean,
): string | undefined {
  // A general document that could not be read gets no text here; uploadDocument words that case,
  // as it holds the reason.
  if (purpose !== DOCUMENT_PURPOSE.patient)
    return readingFailed ? undefined : 'Document uploaded and converted to CSV.';
  // Ada Low with VEL-1 becomes 'Ada Low (VEL-1)', so the subject below reads 'for Ada Low
  // (VEL-1)'.
  const named = patient && `${patient.name}${patient.veltoId && ` (${patient.veltoId})`}`;
  const subject = patientChoice === 'existing' && named ? `for ${named}` : 'for a new patient';
  return readingFailed
    ? `File saved ${subject}, but reading it failed. An admin can review it.`
    : `Uploaded ${subject}. It will be read into templates for review, then assigned.`;
}
