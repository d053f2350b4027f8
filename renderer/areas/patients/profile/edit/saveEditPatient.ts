import { inOtherWords, statusOf } from '#core/http/ApiError';
import type { Fields } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { getFacilityId } from '#core/session/sessionStore';
import { patientService } from '../../services/patientService';
import { diagnosisChanges, type ListedDiagnosis } from '../../shared/diagnosis/listedDiagnosis';
import { storePatientPhoto } from '../../shared/pendingPhotos';

const PHOTO_WAITS =
  'You’re offline — the photo will upload automatically once you’re back online. The rest of your changes were saved.';
const PHOTO_LOST =
  'Could not save the photo for offline upload. The rest of your changes were saved — please re-add the photo once you’re back online.';

export interface SavedPhoto {
  /** Of the picture in the storage; the record names it. */
  key?: string;
  /** What the person must know of a photo that could not be uploaded. */
  notice?: string;
}

/** Stores a picked photo, or keeps it on this device until the server is back. */
export async function savePhoto(patientId: string, file: File): Promise<SavedPhoto> {
  try {
    const { key } = await storePatientPhoto(patientId, file);
    return key === undefined ? { notice: PHOTO_WAITS } : { key };
  } catch (error) {
    // A server's refusal has a status; what has none is this device that cannot keep the photo.
    if (statusOf(error))
      throw inOtherWords(error, `Photo upload failed: ${apiErrorMessage(error, 'please try again')}`);
    return { notice: apiErrorMessage(error, PHOTO_LOST) };
  }
}

interface Change<T> {
  before: readonly T[];
  after: readonly T[];
}

/** Saves the record's own fields; nothing is sent when none was changed. */
export async function saveRecord(
  patientId: string,
  changes: Fields,
  lists?: Record<string, unknown[]>,
): Promise<void> {
  if (Object.keys(changes).length === 0) return;
  const facilityId = getFacilityId();
  await patientService.update(patientId, { ...changes, ...(facilityId && { facilityId }) }, lists);
}

/** Saves each condition that was added, removed or coded by itself, and names those that failed. */
export async function saveConditions(
  patientId: string,
  { before, after }: Change<ListedDiagnosis>,
): Promise<string[]> {
  const { removed, added, coded } = diagnosisChanges(before, after);
  const work: [name: string, run: () => Promise<unknown>][] = [];
  for (const { id = '', name } of removed) work.push([name, () => patientService.deleteCondition(id)]);
  for (const { name, code } of added)
    work.push([name, () => patientService.createCondition(patientId, name, code)]);
  for (const { id = '', name, code = '' } of coded)
    work.push([name, () => patientService.setConditionCode(id, code)]);
  const results = await Promise.allSettled(work.map(([, run]) => run()));
  return work.filter((_, at) => results[at]?.status === 'rejected').map(([name]) => name);
}
