import { emitDataChanged } from '#core/events/dataChanged';
import { storageService } from '#core/files/storageService';
import { fileToSend, type NewFile } from '#core/files/waitingFiles';
import { apiClient } from '#core/http/apiClient';
import { expectList, type Fields } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { knownIdOf, readOfPatient } from './patientReads';

/** A picture of a wound, a burn, a rash or an operation site. */
export interface ClinicalPhoto {
  id: string;
  /** Where the file is stored; shown by a signed address. */
  key?: string | null;
  /** An address that the server may give in place of a key. */
  url?: string | null;
  caption?: string | null;
  /** A region of the body figure. */
  bodyRegion?: string | null;
  uploadedAt?: string | null;
  uploadedByName?: string | null;
  uploadedByRole?: string | null;
}

export interface PhotoFields {
  caption?: string;
  bodyRegion?: string;
  encounterType?: string;
  encounterId?: string;
}

export const CLINICAL_PHOTOS = 'clinicalPhotos';

const photoPath = (patientId: string, photoId: string) =>
  path`/patients/${patientId}/clinical-photos/${photoId}`;
const online = (itemId: string) => ({ collection: CLINICAL_PHOTOS, itemId, noOffline: true });

export const clinicalPhotosService = {
  /** Answers as the server does: the photo itself, or under `data`. */
  async upload(file: Blob, patientId: string, fields: PhotoFields = {}): Promise<Fields> {
    const answer = await storageService.uploadClinicalPhoto(file, await knownIdOf(patientId), { ...fields });
    emitDataChanged(CLINICAL_PHOTOS, 'create');
    return answer;
  },
  /** The same upload for `sendOrKeep`, which lets it wait for the connection. */
  toSend: (file: File, patientId: string, fields: PhotoFields = {}): NewFile =>
    fileToSend({
      purpose: CLINICAL_PHOTOS,
      patientId,
      file,
      fields,
      endpoint: path`/patients/${patientId}/clinical-photos`,
    }),
  async list(
    patientId: string,
    filters: Record<string, string | undefined> = {},
    signal?: AbortSignal,
  ): Promise<ClinicalPhoto[]> {
    const query = Object.fromEntries(Object.entries(filters).filter(([, value]) => value));
    const address = (id: string) => path`/patients/${id}/clinical-photos`;
    return expectList<ClinicalPhoto>(await readOfPatient(patientId, address, { query, signal }));
  },
  update: (patientId: string, photoId: string, changes: Pick<PhotoFields, 'caption' | 'bodyRegion'>) =>
    apiClient.patch(photoPath(patientId, photoId), changes, online(photoId)),
  remove: (patientId: string, photoId: string, reason: string) =>
    apiClient.delete(photoPath(patientId, photoId), online(photoId), { reason }),
  getPhotoUrl: (key: string): Promise<string | null> => storageService.getSignedUrl(key),
};
