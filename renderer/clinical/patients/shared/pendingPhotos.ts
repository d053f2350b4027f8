import { listen } from '#core/events/windowEvents';
import { storageService } from '#core/files/storageService';
import { patientService } from '../services/patientService';

let sending: Promise<void> | undefined;

async function sendAll(): Promise<void> {
  for (const patientId of storageService.patientsWithPendingPhotos()) {
    try {
      const key = await storageService.retryPendingPatientPhoto(patientId);
      if (key) await patientService.update(patientId, { profilePhoto: key });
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

/** Tries whenever the server seems to be back. */
export function watchPendingPhotos(): void {
  const send = () => void sendPendingPhotos();
  listen('velto:sync-end', send);
  window.addEventListener('online', send);
}
