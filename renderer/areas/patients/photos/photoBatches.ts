import { listen } from '#core/events/windowEvents';
import { sendOrKeep } from '#core/files/waitingFiles';
import { statusOf } from '#core/http/ApiError';
import { apiErrorMessage } from '#core/kit/errors';
import { clinicalPhotosService, type PhotoFields } from '../services/clinicalPhotosService';

/** Pictures chosen for one patient that are not uploaded yet, with what is said of them all. */
export interface PhotoBatch {
  files: readonly File[];
  caption: string;
  bodyRegion: string;
  busy: boolean;
  error: string;
}

const FAILED = 'Failed to upload photo. Please try again.';
const NOTHING: PhotoBatch = { files: [], caption: '', bodyRegion: '', busy: false, error: '' };

// Outside the screens: an upload goes on while its person looks at another section or patient.
let batches = new Map<string, PhotoBatch>();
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

/**
 * Uploads the pictures one after the other. What the server has, or this device keeps for it, leaves the batch;
 * after a failure the rest stays for the next try.
 */
export async function uploadPhotoBatch(patientId: string, fields: PhotoFields = {}): Promise<void> {
  const { busy, files, caption, bodyRegion } = photoBatch(patientId);
  if (busy || files.length === 0) return;
  const session = batches;
  const change = (changes: Partial<PhotoBatch>) =>
    session === batches && changePhotoBatch(patientId, changes);
  change({ busy: true, error: '' });
  const said = { ...fields, caption: caption.trim(), bodyRegion };
  const photos = files.map(file => clinicalPhotosService.toSend(file, patientId, said));
  // Once one has to wait, the others need not find out for themselves.
  let now = true;
  try {
    for (const [at, photo] of photos.entries()) {
      if (!(await sendOrKeep(photo, { now }))) now = false;
      change({ files: files.slice(at + 1) });
    }
    change(NOTHING);
  } catch (error) {
    // A device without room for them has words of its own.
    change({ busy: false, error: statusOf(error) ? FAILED : apiErrorMessage(error, FAILED) });
  }
}

// The next person at this computer must not upload them under their own name.
if (typeof window !== 'undefined')
  listen('velto:logout', () => {
    batches = new Map();
  });
