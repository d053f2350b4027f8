import { listen } from '#core/events/windowEvents';
import { storageService } from '#core/files/storageService';
import { isOfflineError } from '#core/http/ApiError';
import { ensureToken, getAuthToken } from '#core/http/request';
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

let sending: Promise<void> | undefined;

async function sendAll(): Promise<void> {
  ensureToken();
  if (!getAuthToken()) return;
  for (const patientId of storageService.patientsWithPendingPhotos()) {
    try {
      const key = await storageService.retryPendingPatientPhoto(patientId);
      if (key) await patientService.update(await knownIdOf(patientId), { profilePhoto: key });
    } catch {
      // It stays on this device until the next try, unless the server refused it for good.
    }
  }
}

/** Sends the photos that were kept while the server was out of reach, and names them in their records. */
export function sendPendingPhotos(): Promise<void> {
  sending ??= sendAll().finally(() => {
    sending = undefined;
  });
  return sending;
}

const EVERY_MS = 60_000;

/** Tries whenever the server seems to be back, and now and then: a page may open long after that. */
export function watchPendingPhotos(): void {
  const send = () => void sendPendingPhotos();
  listen('velto:sync-end', send);
  window.addEventListener('online', send);
  setInterval(send, EVERY_MS);
}
