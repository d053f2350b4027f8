/*
 * Holds the rules for a patient's uploaded files: which file is accepted, under which category it
 * stands, how it is described, who may share it, and how staff and errors are put into words. The
 * functions read nothing but their arguments and constants and change none of their input, so they
 * can be called in any order while rendering. Counting and grouping both go through categoryOf,
 * which keeps the numbers and the lists in step. uploadFacts builds its line from the label
 * functions, and each of them treats a missing source as staff.
 */
import { isAdminUser } from '#core/access/accessControl';
import { paddedDateTime, paddedDay } from '#core/display/dates';
import { asText, idOf, isRecord } from '#core/kit/answers';
import { parseDay, parseMoment } from '#core/kit/dates';
import type { PreviousUpload, UploadAssignment } from '../services/previousUploadsService';
import { previousUploadCategory } from '../shared/previousUploadCategories';

/** How a file came into the record; staff uploaded it when nothing is said. */
export const PREVIOUS_UPLOAD_SOURCES = { staff: 'staff', ocr: 'ocr', patientApp: 'patient_app' } as const;

export const ACCEPTED_FILES = '.pdf,.jpg,.jpeg,.png,application/pdf,image/jpeg,image/png';
/**
 * Compared with the type that the browser reports, so a file whose type it cannot tell arrives as
 * an empty string and is refused.
 */
const TYPES = ['application/pdf', 'image/jpeg', 'image/png'];
/**
 * In bytes, 10,485,760. A file of exactly this size still passes, since only a larger one is
 * refused.
 */
const LARGEST = 10 * 1024 * 1024;

/** Why a file cannot be uploaded, or null. */
export function validateUploadFile(file: Pick<File, 'type' | 'size'> | null | undefined): string | null {
  if (!file) return 'Choose a file.';
  if (!TYPES.includes(file.type)) return 'Only PDF, JPG or PNG files can be uploaded.';
  // Stands after the type check, so an empty file of the wrong type is told about its type first.
  if (!file.size) return 'The selected file is empty.';
  return file.size > LARGEST ? 'File is too large (max 10 MB).' : null;
}

/**
 * A category that is not among the known ones counts as "other". Without this such a file would be
 * in the total but in no group.
 */
export const categoryOf = ({ category }: PreviousUpload): string =>
  previousUploadCategory.has(category) ? category : 'other';

export function countUploadsByCategory(uploads: readonly PreviousUpload[]): Record<string, number> {
  // A category without files gets no key, so reading it gives undefined and not 0.
  const counts: Record<string, number> = { all: uploads.length };
  for (const upload of uploads) {
    const category = categoryOf(upload);
    counts[category] = (counts[category] ?? 0) + 1;
  }
  return counts;
}

/**
 * The day on the paper goes before the moment of upload: a report taken in 2025 and uploaded today
 * sorts as 2025. Without a readable date the result is 0, which puts the file last.
 */
const timeOf = ({ takenAt, uploadedAt }: PreviousUpload): number =>
  (takenAt ? parseDay(takenAt.slice(0, 10)) : parseMoment(uploadedAt))?.getTime() ?? 0;

export interface UploadGroup {
  key: string;
  label: string;
  uploads: PreviousUpload[];
}

/** The files of one category or of all, newest first in each. */
export const groupUploadsByCategory = (uploads: readonly PreviousUpload[], filter: string): UploadGroup[] =>
  previousUploadCategory.options
    .filter(({ value }) => filter === 'all' || filter === value)
    .map(({ value, label }) => ({
      key: value,
      label,
      uploads: uploads.filter(each => categoryOf(each) === value).sort((a, b) => timeOf(b) - timeOf(a)),
    }))
    .filter(group => group.uploads.length > 0);

export function uploadSourceLabel({ source, sourcePage }: PreviousUpload): string {
  if (source === PREVIOUS_UPLOAD_SOURCES.patientApp) return 'Added by the patient (app)';
  if (source !== PREVIOUS_UPLOAD_SOURCES.ocr) return 'Uploaded by staff';
  // A missing page, or page 0, leaves the brackets out.
  return `From an OCR document${sourcePage ? ` (page ${sourcePage})` : ''}`;
}

export function uploaderLabel({ source, uploadedByName, uploadedByRole }: PreviousUpload): string {
  if (source === PREVIOUS_UPLOAD_SOURCES.patientApp) return 'Patient';
  return `${uploadedByName || 'Unknown'}${uploadedByRole ? ` (${uploadedByRole})` : ''}`;
}

export function fileSizeText(bytes: unknown): string {
  // The negated comparison also catches NaN, which a plain test for zero or less would let
  // through.
  if (typeof bytes !== 'number' || !(bytes > 0)) return '';
  if (bytes < 1024) return `${bytes} B`;
  // Rounded to whole units: 1536 bytes are 1.5 KB and read "2 KB".
  if (bytes < 1024 * 1024) return `${Math.round(bytes / 1024)} KB`;
  return `${(bytes / 1024 / 1024).toFixed(1)} MB`;
}

export const isImageUpload = ({ kind, mimeType }: PreviousUpload): boolean =>
  kind === 'image' || /^image\//i.test(mimeType ?? '');

/** Everything that stands in small letters under a file's name. */
export function uploadFacts(upload: PreviousUpload): string {
  // Cut to the day, so the time and zone of a full timestamp play no part in it.
  const taken = upload.takenAt ? paddedDay(upload.takenAt.slice(0, 10)) : '';
  const added = paddedDateTime(upload.uploadedAt);
  const facts = [
    uploadSourceLabel(upload),
    uploaderLabel(upload),
    taken && `Taken ${taken}`,
    taken && added ? `Added ${added}` : added,
    fileSizeText(upload.fileSize),
  ];
  // Empty parts drop out here, so a missing date or size leaves no doubled separator.
  return facts.filter(Boolean).join(' · ');
}

/** Who may let others change a file: administrators and whoever uploaded it, never for the patient's own. */
export function canShareUpload(
  upload: PreviousUpload | null | undefined,
  user: ({ id?: unknown } & Parameters<typeof isAdminUser>[0]) | null | undefined,
): boolean {
  const id = idOf(user?.id);
  // Comes before the administrator check: a user without an id and a file from the patient's app
  // are refused whatever the role.
  if (!upload || !id || upload.source === PREVIOUS_UPLOAD_SOURCES.patientApp) return false;
  return isAdminUser(user) || asText(upload.uploadedBy) === id;
}

const FIRST_ROLES = ['Admin', 'Doctor', 'Nurse', 'Receptionist'];

/** Staff under the role that they are known by, the usual roles first. */
export function groupStaffByRole(staff: readonly UploadAssignment[]) {
  // A Map keeps the order of insertion. Seeding it puts the usual roles first, and other roles
  // follow in the order in which they turn up.
  const groups = new Map<string, UploadAssignment[]>(FIRST_ROLES.map(role => [role, []]));
  for (const person of staff) {
    const roles = person.roles ?? [];
    // A usual role wins wherever it stands in the list: Pharmacist and Nurse gives Nurse.
    // Otherwise the first role counts, and "Other" if there is none.
    const role = roles.find(each => FIRST_ROLES.includes(each)) ?? roles[0] ?? 'Other';
    groups.set(role, [...(groups.get(role) ?? []), person]);
  }
  return [...groups]
    .map(([role, people]) => ({ role, staff: people }))
    .filter(group => group.staff.length > 0);
}

/** The server's words for a failure, else the step's own. */
export function uploadErrorText(error: unknown, fallback: string): string {
  if (!isRecord(error)) return fallback;
  // The answer's body may hang on the error's response or on the error itself. The response wins
  // if it is an object.
  const body = isRecord(error.response) ? error.response.data : error.data;
  const message = (isRecord(body) && body.message) || error.message;
  // Several messages become one line. An empty result falls back to the caller's sentence.
  return (Array.isArray(message) ? message.join(', ') : asText(message)) || fallback;
}
