import { localCache } from '#core/cache/localCache';
import { writeKey } from '#core/cache/roomyStorage';
import { ownKeys, readKey } from '#core/cache/scopedStorage';
import type { ApiError } from '#core/http/ApiError';
import { subjectOf } from '#core/http/writeSubject';
import { path } from '#core/kit/paths';
import { db, promptly } from '#core/offline/database';
import { readRefusedWrites, registerWriteStore } from '#core/offline/refusedWrites';
import { REFUSED, type Refusal, type SyncQueueRow } from '#core/offline/store';
import { messageOf, PARENT_REFUSED, PARENT_UNKNOWN } from '#core/offline/syncRules';
import { getSyncUser, getSyncUserName } from '#core/offline/syncUser';
import { registerWaitingEntries } from '#core/offline/waitingWork';
import { bytesOfBase64, dataUrlOf } from './dataUrl';
import { extractUploadKey, uploads } from './uploads';

/** A patient's photo that waits on this device for its upload. */
export interface PendingPhoto {
  /** The file as a data address. */
  dataUrl: string;
  fileName: string;
  fileType: string;
  queuedAt: number;
  /** Whoever took it: the photo waits for them, as queued writes do. */
  userId?: string | null;
  userName?: string;
  /** The server would not have it; it stays here for its author to decide about. */
  refusal?: Refusal;
}

const SLOT = 'pending_patient_photos';
const LARGEST = 2 * 1024 * 1024;
const TOO_LARGE = 'Photo is too large to save for offline upload (max 2MB). Please choose a smaller image.';
const NOT_KEPT = 'The photo could not be kept on this device. Please add it again once you are back online.';

const photos = () => localCache.getData<Record<string, PendingPhoto>>(SLOT) ?? {};

/** Keeps a photo for later; fails when this device cannot hold it, so that nobody relies on it. */
export async function queuePendingPatientPhoto(patientId: string, file: File | Blob): Promise<boolean> {
  if (!patientId || !file) return false;
  if (file.size > LARGEST) throw new Error(TOO_LARGE);
  const photo: PendingPhoto = {
    dataUrl: await dataUrlOf(file),
    fileName: (file instanceof File && file.name) || 'photo.jpg',
    fileType: file.type || 'image/jpeg',
    queuedAt: Date.now(),
    userId: getSyncUser('ehr'),
    userName: getSyncUserName('ehr') ?? undefined,
  };
  if (!localCache.setData(SLOT, { ...photos(), [patientId]: photo })) throw new Error(NOT_KEPT);
  return true;
}

export const getPendingPatientPhoto = (patientId: string): PendingPhoto | null => photos()[patientId] ?? null;

/** The patients whose photos wait, for whoever sends them when the server is back. */
export const patientsWithPendingPhotos = (): string[] => Object.keys(photos());

/** Those of every facility that this device has worked for, each with the place where it is kept. */
function everywhere(): { key: string; kept: Record<string, PendingPhoto> }[] {
  const keys = ownKeys().filter(key => key.endsWith(`_${SLOT}`));
  return keys.map(key => ({ key, kept: (readKey(key) ?? {}) as Record<string, PendingPhoto> }));
}

export function countPendingPatientPhotos(): number {
  const user = getSyncUser('ehr');
  const all = everywhere().flatMap(({ kept }) => Object.values(kept));
  return all.filter(({ userId, refusal }) => user && userId === user && !refusal).length;
}

function changeAll(change: (patientId: string, photo: PendingPhoto) => PendingPhoto | undefined): void {
  for (const { key, kept } of everywhere()) {
    const changed = Object.entries(kept).flatMap(([patientId, photo]) => {
      const next = change(patientId, photo);
      return next ? [[patientId, next] as const] : [];
    });
    writeKey(key, Object.fromEntries(changed));
  }
}

/** The signed-in user gives up what they have not sent. */
export function discardPendingPatientPhotos(): void {
  const user = getSyncUser('ehr');
  if (user) changeAll((_, photo) => (photo.userId === user && !photo.refusal ? undefined : photo));
}

export function clearPendingPatientPhoto(patientId: string): void {
  const { [patientId]: _, ...others } = photos();
  localCache.setData(SLOT, others);
}

function fileOf({ dataUrl, fileName, fileType }: PendingPhoto): File {
  const [head = '', text = ''] = dataUrl.split(',', 2);
  const type = fileType || /^data:([^;,]+)/.exec(head)?.[1] || 'image/jpeg';
  return new File([bytesOfBase64(text)], fileName || 'photo.jpg', { type });
}

/** Refused for good: not a matter of who is signed in, of patience or of the server's health. */
function isFinal({ status = 0, isOffline }: ApiError): boolean {
  return !isOffline && status >= 400 && status < 500 && ![401, 403, 408, 429].includes(status);
}

/**
 * Uploads a kept photo and gives its stored key. It stays kept until the server took it, and `use` has put the key where it
 * is looked for, or until it is refused for good.
 */
export async function retryPendingPatientPhoto(
  patientId: string,
  use: (key: string) => Promise<unknown> = async () => {},
): Promise<string | null> {
  const kept = getPendingPatientPhoto(patientId);
  const isOwn = !kept?.userId || kept.userId === getSyncUser('ehr');
  // A patient who was refused may have been taken at a later try.
  const isDecided = kept?.refusal && kept.refusal.message !== PARENT_REFUSED;
  if (!kept || isDecided || !isOwn) return null;
  // Somebody may take a newer photo while this one is on its way.
  const isSame = () => getPendingPatientPhoto(patientId)?.queuedAt === kept.queuedAt;
  const refuse = async (status: number | null, message: string) => {
    if (!isSame()) return;
    const refusal = { at: Date.now(), status, message };
    localCache.setData(SLOT, { ...photos(), [patientId]: { ...kept, refusal } });
    await readRefusedWrites();
  };
  // The photo of a patient registered offline waits until the server knows the patient.
  const name = patientId.startsWith('local_')
    ? await promptly(db.idMappings.get(patientId)).catch(() => undefined)
    : { serverId: patientId };
  const lost = name && 'lost' in name ? name.lost : undefined;
  if (lost && !kept.refusal) await refuse(null, lost === 'exists' ? PARENT_UNKNOWN : PARENT_REFUSED);
  const known = name?.serverId;
  if (!known) return null;
  try {
    const key = extractUploadKey(await uploads.uploadPatientPhoto(fileOf(kept), known));
    if (key) await use(key);
    if (isSame()) clearPendingPatientPhoto(patientId);
    return key || null;
  } catch (error) {
    const failure = error as ApiError;
    if (failure.isOffline) return null;
    if (isFinal(failure)) await refuse(failure.status ?? null, messageOf(failure));
    throw error;
  }
}

/** A kept photo as the list of refused writes knows them. */
function rowOf(patientId: string, photo: PendingPhoto): SyncQueueRow {
  const endpoint = path`/patients/${patientId}/photo`;
  const target = { endpoint, method: 'POST', operation: 'update' as const, collection: 'patients' };
  const write = { ...target, itemId: patientId, data: { fileName: photo.fileName } };
  return {
    ...write,
    id: 0,
    idempotencyKey: `photo_${patientId}`,
    facilityId: null,
    source: 'ehr',
    timestamp: photo.queuedAt,
    userId: photo.userId,
    userName: photo.userName,
    retries: REFUSED,
    refusal: photo.refusal,
    about: { ...subjectOf(write), action: 'Photo of the patient' },
  };
}

registerWaitingEntries(async () =>
  everywhere()
    .flatMap(({ kept }) => Object.values(kept))
    .filter(({ refusal }) => !refusal)
    .map(({ userId, userName, queuedAt }) => ({ userId, userName, timestamp: queuedAt, source: 'ehr' })),
);

registerWriteStore({
  troubled: async () =>
    everywhere()
      .flatMap(({ kept }) => Object.entries(kept))
      .flatMap(([patientId, photo]) => (photo.refusal ? [rowOf(patientId, photo)] : [])),
  discard: async isMeant =>
    changeAll((id, photo) => (photo.refusal && isMeant(rowOf(id, photo)) ? undefined : photo)),
  tryAgain: async isMeant =>
    changeAll((id, photo) =>
      photo.refusal && isMeant(rowOf(id, photo)) ? { ...photo, refusal: undefined } : photo,
    ),
});
