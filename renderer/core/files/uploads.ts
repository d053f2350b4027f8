/*
 * Posts files to the server as forms and finds in the answer the key under which a file was
 * stored. The named uploads only choose the address, query and fields; `upload` builds the
 * request, sets its time limit and turns failures into thrown errors. It keeps nothing for later,
 * so a caller that wants another try must hold on to the file and pass the same idempotency key
 * again.
 */
import { API_BASE_URL } from '#core/config/settings';
import { ApiError } from '#core/http/ApiError';
import { refusalIn } from '#core/http/answerRefusal';
import { exchange, markOffline, refusalOf } from '#core/http/exchange';
import { idempotencyHeaders } from '#core/http/pipeline';
import { ensureToken, getAuthToken, request } from '#core/http/request';
import { asText, type Fields, firstOf, isRecord } from '#core/kit/answers';
import { path, queryOf } from '#core/kit/paths';
import { createUuid } from '#core/offline/uuid';

/**
 * What even the smallest file gets; the time for its size comes on top.
 */
const UPLOAD_MS = 60_000;
/** A line as thin as the ones that hospitals far from town have. */
const BYTES_PER_MS = 20;
/**
 * Holds whatever the size or `patience`, so one stuck upload cannot block those behind it for
 * longer.
 */
const LONGEST_MS = 30 * 60_000;
const TIMED_OUT = 'Upload timed out. Please check your connection and try again.';

export interface UploadFields {
  [name: string]: string | Blob | null | undefined;
}

/**
 * Keeps the server's own message where there is one, and otherwise names the status. The question
 * after a 401 is not awaited and its failure is swallowed, so the caller gets the upload's error
 * at once.
 */
function refused(answer: Parameters<typeof refusalOf>[0]): ApiError {
  const error = refusalOf(answer);
  const said = isRecord(error.data) ? asText(error.data.message) : '';
  // It may be that only this address refuses, or that somebody else has signed in since: the server knows.
  if (answer.status === 401) void request('/auth/me').catch(() => {});
  if (!said) error.message = `Upload failed: HTTP ${answer.status}`;
  return error;
}

/**
 * Sends a file as a form, now or never; `sendOrKeep` lets it wait for the connection. Large files get more time,
 * and `patience` times as much where an earlier attempt has shown that the line is thinner still.
 */
export async function upload(
  to: string,
  file: Blob,
  fields: UploadFields = {},
  moreHeaders: Record<string, string> = {},
  patience = 1,
): Promise<Fields> {
  ensureToken();
  const form = new FormData();
  form.append('file', file);
  // Empty values are skipped, because a form would send null or undefined as the words "null" and
  // "undefined".
  for (const [name, value] of Object.entries(fields)) if (value) form.append(name, value);
  const token = getAuthToken();
  // `moreHeaders` comes last, so a waiting file's own key replaces the fresh one and a repeat can
  // be recognised.
  const own = { ...idempotencyHeaders(createUuid()), ...moreHeaders };
  // No content type is set here: it needs the form's boundary, which `fetch` adds itself.
  const headers = { ...own, ...(token && { Authorization: `Bearer ${token}` }) };
  const init = { method: 'POST', headers, body: form };
  let answer: Awaited<ReturnType<typeof exchange>>;
  try {
    // 12,000,000 bytes get 60,000 + 600,000 ms, which is 11 minutes. With a patience of 4 that
    // would be 41 minutes, so the limit of 30 applies.
    answer = await exchange(API_BASE_URL + to, init, {
      timeoutMs: Math.min(UPLOAD_MS + (patience * file.size) / BYTES_PER_MS, LONGEST_MS),
    });
  } catch (error) {
    if (error instanceof ApiError && error.isTimeout) {
      throw new ApiError(TIMED_OUT, { isOffline: true, isTimeout: true });
    }
    throw markOffline(error);
  }
  if (!answer.ok) throw markOffline(refused(answer));
  // An answer with a good status can still carry a refusal in its body.
  const inside = refusalIn(answer.body);
  if (inside) throw inside;
  // The empty object matters: `sendKept` takes undefined to mean that the file still waits.
  return isRecord(answer.body) ? answer.body : {};
}

const storage = (purpose: string) => (file: Blob) => upload(`/storage/upload/${purpose}`, file);
const withQuery = (address: string, query: Record<string, unknown>) => address + queryOf(query);

export const uploads = {
  uploadPatientPhoto: (file: Blob, patientId?: string) =>
    upload(withQuery('/storage/upload/patient-photo', { patientId }), file),

  async uploadStaffProfilePic(file: Blob, userId: string) {
    // Blank counts as missing, and the check comes before anything is sent.
    if (typeof userId !== 'string' || !userId.trim()) {
      throw new Error(
        'userId is required for staff profile pic upload. API: POST /storage/upload/staff-profile-pic?userId=<UUID>',
      );
    }
    return upload(withQuery('/storage/upload/staff-profile-pic', { userId }), file);
  },

  uploadDoctorSignature: storage('doctor-signature'),
  uploadMedicationSignature: storage('medication-signature'),
  uploadProcedureSignature: storage('procedure-signature'),
  uploadImagingFile: storage('imaging-file'),
  uploadTheatrePhoto: storage('theatre-photo'),
  uploadPharmacyMedicineImage: storage('pharmacy-medicine-image'),
  uploadConfigImage: storage('configuration-image'),
  uploadResearchDocument: (file: Blob) => upload('/research/documents', file),
  uploadPostmortemImage: (file: Blob, postmortemId: string) =>
    upload(path`/registry/postmortems/${postmortemId}/images`, file),
  uploadDiagnosticReport: (file: Blob, orderId?: string) =>
    upload(withQuery('/storage/upload/diagnostic-report', { orderId }), file),
  uploadReferralAttachment: (file: Blob, referralId: string, documentType = 'attachment') =>
    upload(withQuery('/storage/upload/referral-attachment', { referralId, documentType }), file),
  uploadClinicalPhoto: (file: Blob, patientId: string, fields?: UploadFields) =>
    upload(path`/patients/${patientId}/clinical-photos`, file, fields),
};

/** The stored key that an upload's answer gives, under whichever name; it is what records save. */
export function extractUploadKey(answer: unknown): string {
  const top = isRecord(answer) ? answer : {};
  const data = isRecord(top.data) ? top.data : {};
  // Order decides: keys come before addresses, so an answer with both `url` and `data.key` gives
  // the key.
  const named = firstOf(top.key, top.fileKey, data.key, data.fileKey, top.url, data.url, top.signedUrl);
  const pictured = firstOf(data.signedUrl, data.imageUrl, data.profilePhoto, top.profilePhoto);
  return asText(firstOf(named, pictured, data.profilePicture, top.profilePicture));
}
