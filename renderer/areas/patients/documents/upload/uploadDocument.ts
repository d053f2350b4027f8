/*
 * Uploads a file in two steps, first the file and then its purpose, and folds the outcome into one
 * message. The purpose needs the id that the first answer brings, so the order is fixed. A failed
 * upload rejects and is left to the caller, since nothing can be reported as kept; a failed
 * purpose request or a failed reading becomes a warning instead.
 */
import { apiErrorMessage } from '#core/kit/errors';
import { documentIdOf, documentOcrService, type UploadAvailability } from '../../services/documentOcrService';
import { DOCUMENT_PURPOSE } from '../../services/documentRoutes';
import { type PurposeSelection, purposeOf, uploadResultMessage } from './purposeRules';

export interface UploadResult {
  kind: 'success' | 'warning';
  text: string;
}

/**
 * Also used when the refusal comes with an empty message.
 */
const UNAVAILABLE = 'Document uploads are currently unavailable.';

/** Why nothing can be uploaded now; nothing while it can. */
export const refusalOf = ({ allowed, message }: UploadAvailability): string | undefined =>
  allowed === true ? undefined : message || UNAVAILABLE;

/**
 * Returns why the purpose was not saved, or undefined once it was. A rejected request is turned
 * into text, because the file is already on the server and the caller must still report that.
 */
async function savePurpose(id: string, selection: PurposeSelection): Promise<string | undefined> {
  if (!id) return 'the server did not return the document id';
  try {
    await documentOcrService.setPurpose(id, purposeOf(selection));
    return undefined;
  } catch (error) {
    return apiErrorMessage(error, 'unknown error');
  }
}

/** Sends a document and says what it is. Everything that the server has kept is told, also half a success. */
export async function uploadDocument(file: File, selection: PurposeSelection): Promise<UploadResult> {
  const document = await documentOcrService.upload(file);
  // The upload can succeed while reading the document fails; the status tells the two apart.
  const readingFailed = document?.status === 'failed';
  const notSaved = await savePurpose(documentIdOf(document), selection);
  if (notSaved) {
    return {
      kind: 'warning',
      text: `File uploaded, but saving what it is failed (${notSaved}). For now it is treated as a general document.`,
    };
  }
  // Only here is the reason for the failed reading at hand, so a general document gets its text
  // here and not from uploadResultMessage.
  if (readingFailed && selection.purpose === DOCUMENT_PURPOSE.general) {
    const reason = document.errorMessage || 'unknown error';
    return { kind: 'warning', text: `File saved, but OCR failed: ${reason}. An admin can review it.` };
  }
  return {
    kind: readingFailed ? 'warning' : 'success',
    text: uploadResultMessage(selection, readingFailed) ?? '',
  };
}
