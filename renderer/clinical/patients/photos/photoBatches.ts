import { listen } from '#core/events/windowEvents';
import { isOfflineError } from '#core/http/ApiError';
import { clinicalPhotosService, type PhotoFields } from '../services/clinicalPhotosService';

/** Pictures chosen for one patient that are not on the server yet, with what is said of them all. */
export interface PhotoBatch {
  files: readonly File[];
  caption: string;
  bodyRegion: string;
  busy: boolean;
  error: string;
  /** Goes on by itself when the connection is back. */
  isWaiting: boolean;
}

const OFFLINE = 'You are offline. Photos will upload when connection returns.';
const FAILED = 'Failed to upload photo. Please try again.';
const NOTHING: PhotoBatch = {
  files: [],
  caption: '',
  bodyRegion: '',
  busy: false,
  error: '',
  isWaiting: false,
};

// Outside the screens: who promised that photos go up later may have opened another patient by then.
const batches = new Map<string, PhotoBatch>();
const fieldsOf = new Map<string, PhotoFields>();
const listeners = new Set<() => void>();

export const photoBatch = (patientId: string): PhotoBatch => batches.get(patientId) ?? NOTHING;

export function watchPhotoBatches(heard: () => void): () => void {
  listeners.add(heard);
  return () => listeners.delete(heard);
}

export function changePhotoBatch(patientId: string, changes: Partial<PhotoBatch>): void {
  batches.set(patientId, { ...photoBatch(patientId), ...changes });
  for (const heard of listeners) heard();
}

/** Sends the pictures one after the other. What the server has leaves the batch, the rest stays for the next try. */
export async function uploadPhotoBatch(patientId: string, fields: PhotoFields = {}): Promise<void> {
  const { busy, files, caption, bodyRegion } = photoBatch(patientId);
  if (busy || files.length === 0) return;
  fieldsOf.set(patientId, fields);
  changePhotoBatch(patientId, { busy: true, error: '', isWaiting: false });
  try {
    for (const file of files) {
      await clinicalPhotosService.upload(file, patientId, { ...fields, caption: caption.trim(), bodyRegion });
      const left = photoBatch(patientId).files.filter(each => each !== file);
      changePhotoBatch(patientId, { files: left });
    }
    changePhotoBatch(patientId, NOTHING);
  } catch (error) {
    const isWaiting = isOfflineError(error);
    changePhotoBatch(patientId, { busy: false, isWaiting, error: isWaiting ? OFFLINE : FAILED });
  }
}

function sendWaiting(): void {
  for (const [patientId, { isWaiting }] of batches)
    if (isWaiting) void uploadPhotoBatch(patientId, fieldsOf.get(patientId));
}

if (typeof window !== 'undefined') {
  listen('velto:sync-end', sendWaiting);
  window.addEventListener('online', sendWaiting);
  // The next person at this computer must not send them under their own name.
  listen('velto:logout', () => {
    batches.clear();
    fieldsOf.clear();
  });
}
