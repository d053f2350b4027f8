import { db } from '#core/offline/database';
import { getFacilityId } from '#core/session/facilityContext';
import type { ReviewDocument } from '../../services/documentReviewRecord';
import { fetchStoredFile, type StoredBytes } from '../../services/documentReviewService';

/** Part of the table that every sign-out empties. */
const COLLECTION = 'review-files';
const LARGEST_RUN = 25 * 1024 * 1024;

export const SCAN = 'scan';
export const imageFile = (imageId: string) => `image:${imageId}`;

const idOfFile = (documentId: string, name: string) => `${COLLECTION}/${documentId}/${name}`;
const prefixOf = (documentId: string) => idOfFile(documentId, '');

export async function readReviewFile(documentId: string, name: string): Promise<StoredBytes | undefined> {
  const row = await db.genericCache.get(idOfFile(documentId, name)).catch(() => undefined);
  return row && { base64: String(row.base64), contentType: String(row.contentType) };
}

async function storeReviewFile(documentId: string, name: string, { base64, contentType }: StoredBytes) {
  await db.genericCache.put({
    id: idOfFile(documentId, name),
    collection: COLLECTION,
    facilityId: getFacilityId() ?? null,
    timestamp: Date.now(),
    base64,
    contentType,
  });
}

/** The scan and the images found in it, by the names under which they are kept. */
function filesOf({ fileKey, draft }: ReviewDocument): { name: string; key: string }[] {
  const images = (draft.extractedImages ?? []).flatMap(({ imageId, s3Key }) =>
    imageId && s3Key ? [{ name: imageFile(imageId), key: s3Key }] : [],
  );
  return fileKey ? [{ name: SCAN, key: fileKey }, ...images] : images;
}

const running = new Map<string, Promise<void>>();
let session = 0;

async function fill(documentId: string, server: ReviewDocument): Promise<void> {
  let room = LARGEST_RUN;
  const startedIn = session;
  for (const { name, key } of filesOf(server)) {
    if (await db.genericCache.get(idOfFile(documentId, name))) continue;
    const file = await fetchStoredFile(key);
    // Nothing of a session that has ended meanwhile may stay here.
    if (session !== startedIn) return;
    if (!file) continue;
    room -= Math.floor(file.base64.length * 0.75);
    // What no longer fits waits for the next time.
    if (room < 0) return;
    await storeReviewFile(documentId, name, file);
  }
}

/** Keeps the files of a document on this device, so that it can be reviewed without a connection. */
export function cacheReviewFiles(documentId: string, server: ReviewDocument): Promise<void> {
  const before = running.get(documentId);
  if (before) return before;
  // A device without room or storage shows the scan only as long as it is online.
  const run = fill(documentId, server)
    .catch(() => {})
    .finally(() => running.delete(documentId));
  running.set(documentId, run);
  return run;
}

export async function forgetReviewFiles(documentId: string): Promise<void> {
  await db.genericCache
    .where('id')
    .startsWith(prefixOf(documentId))
    .delete()
    .catch(() => {});
}

export async function forgetAllReviewFiles(): Promise<void> {
  session += 1;
  await db.genericCache
    .where('collection')
    .equals(COLLECTION)
    .delete()
    .catch(() => {});
}
