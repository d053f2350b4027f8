import { storageService } from '#core/files/storageService';
import { isOfflineError } from '#core/http/ApiError';
import { registerOtherWork } from '#core/offline/otherWork';
import { knownIdOf, serverIdOf } from '../services/patientReads';
import { patientService } from '../services/patientService';

export interface StoredPhoto {
  /** Of the picture in the storage; the record names it. Missing while the photo waits on this device. */
  key?: string;
}

/** Uploads a patient's photo, or keeps it until the server, which must know the patient, is back. */
export async function storePatientPhoto(patientId: string, photo: File): Promise<StoredPhoto> {
  const serverId = await serverIdOf(patientId);
  if (serverId) {
    try {
      const answer = await storageService.uploadPatientPhoto(photo, serverId);
      storageService.clearPendingPatientPhoto(patientId);
      return { key: storageService.extractUploadKey(answer) };
    } catch (error) {
      if (!isOfflineError(error)) throw error;
    }
  }
  await storageService.queuePendingPatientPhoto(patientId, photo);
  return {};
}

/** Sends the photos that were kept while the server was out of reach, and names them in their records. */
export async function sendPendingPhotos(): Promise<void> {
  for (const patientId of storageService.patientsWithPendingPhotos()) {
    try {
      await storageService.retryPendingPatientPhoto(patientId, async key =>
        patientService.update(await knownIdOf(patientId), { profilePhoto: key }),
      );
    } catch {
      // It stays on this device until the next try, unless the server refused it for good.
    }
  }
}

export const watchPendingPhotos = (): void => registerOtherWork({ send: sendPendingPhotos });
