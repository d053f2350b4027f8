import { storageService } from '#core/files/storageService';
import { inOtherWords, statusOf } from '#core/http/ApiError';
import { isRecord, listOf, recordOf } from '#core/kit/answers';
import { dateOnly } from '#core/kit/dates';
import { apiErrorMessage } from '#core/kit/errors';
import { Toast } from '#ui/feedback/Toast';
import { type Duplicate, duplicateOf, type Patient, platformIdOf } from '../services/patient';
import type { NewPatient } from '../services/patientRegistry';
import { patientService } from '../services/patientService';
import { type AddedPatient, setLastAddedPatient } from '../shared/lastAddedPatient';
import { storePatientPhoto } from '../shared/pendingPhotos';
import { type ContactPreference, saveContactPreference } from '../shared/researchQuestion';
import { isLocalRecord, rowOfCreated, temporaryId } from './addedPatient';

/** The number that staff tell the patient; the server may give it only with the next read. */
async function findDisplayId(record: Patient): Promise<string> {
  if (isLocalRecord(record)) return temporaryId();
  const known = platformIdOf(record);
  if (known || !record._id) return known || temporaryId();
  const read = await patientService.getById(record._id).catch(() => undefined);
  return (read && platformIdOf(read)) || record.veltoId || record._id;
}

/** A server that only says yes has made the record: it is looked up, and never made a second time. */
async function findMade(record: Patient, { firstName, lastName, dateOfBirth }: NewPatient): Promise<Patient> {
  if (record._id) return record;
  const found = await patientService.findDuplicates({ firstName, lastName, dateOfBirth }).catch(() => []);
  const same = found.filter(
    each => each.matchType !== 'phone' && dateOnly(each.dateOfBirth) === dateOnly(dateOfBirth),
  );
  // Of two who read alike nobody can say which is the new one.
  return same.length === 1 ? same[0]! : record;
}

/** The address that shows the photo; without it the patient is registered all the same. */
async function savePhoto(patientId: string, photo: File): Promise<string | undefined> {
  const { key } = await storePatientPhoto(patientId, photo);
  if (key === undefined) {
    Toast.info('The photo is kept on this device and goes up once the server is back.');
    return undefined;
  }
  if (key) await patientService.update(patientId, { profilePhoto: key });
  const stored = key || (await patientService.getById(patientId)).profilePhoto;
  return stored ? ((await storageService.resolveImageUrl(stored)) ?? undefined) : undefined;
}

interface Extras {
  photo?: File | null;
  contact: ContactPreference;
  /** From here on it must not be sent again. */
  onMade?: () => void;
}

/** Registers somebody new. What follows the registration itself never undoes it. */
export async function registerPatient(
  body: NewPatient,
  { photo, contact, onMade }: Extras,
): Promise<AddedPatient> {
  const made = await patientService.create(body);
  onMade?.();
  const record = await findMade(made, body);
  const id = record._id;
  if (id) saveContactPreference(id, contact);
  else if (contact.status !== 'not_asked')
    Toast.warning("The answer about research contact was not saved. Enter it in the patient's chart.");
  let avatar: string | undefined;
  if (id && photo) {
    avatar = await savePhoto(id, photo).catch(error => {
      const reason = apiErrorMessage(error, '');
      Toast.warning(
        `The photo could not be saved. It can be added in the patient’s profile. ${reason}`.trim(),
      );
      return undefined;
    });
  }
  const row = rowOfCreated({ body, record, displayId: await findDisplayId(record), avatar });
  setLastAddedPatient(row);
  return row;
}

export type Refusal =
  { kind: 'duplicates'; candidates: Duplicate[] } | { kind: 'no birth record' } | undefined;

/** What the server wants to know before it registers the patient; nothing when it simply failed. */
export function refusalOf(error: unknown): Refusal {
  if (!isRecord(error)) return undefined;
  const response = isRecord(error.response) ? error.response.data : undefined;
  const body = [response, error.data].find(isRecord) ?? error;
  if (body.code === 'NO_BIRTH_RECORD') return { kind: 'no birth record' };
  const candidates = listOf(body.candidates).map(each => duplicateOf(each));
  return body.code === 'POSSIBLE_DUPLICATE' && candidates.length > 0
    ? { kind: 'duplicates', candidates }
    : undefined;
}

export interface AddedToFacility {
  alreadyAtFacility: boolean;
  possibleDuplicates: Duplicate[];
}

/** A deactivated record may be used only once it is restored, which not everybody may do. */
async function restore(id: string): Promise<void> {
  await patientService.activate(id).catch(error => {
    if (statusOf(error) === 403)
      throw new Error(
        'You do not have permission to restore a deactivated patient record. Ask an administrator to restore it, then add them again.',
      );
    const reason = apiErrorMessage(error, 'unknown error').replace(/\.$/, '');
    throw inOtherWords(
      error,
      `Could not restore this deactivated patient record: ${reason}. The patient was not added.`,
    );
  });
}

/** Makes somebody who is a patient elsewhere one of this facility too. */
export async function addExistingPatient(
  patient: Patient,
  facilityId: string,
  restored: Set<string>,
): Promise<AddedToFacility> {
  const id = patient._id;
  if (!patient.isActive && !restored.has(id)) {
    await restore(id);
    restored.add(id);
  }
  const answer = await patientService.addToFacility(id, facilityId);
  const added = recordOf(answer) ?? {};
  return {
    alreadyAtFacility: added.alreadyAtFacility === true,
    possibleDuplicates: listOf(added.possibleDuplicates).map(each => duplicateOf(each)),
  };
}
