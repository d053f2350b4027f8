import { db } from '#core/offline/database';
import { getFacilityId } from '#core/session/facilityContext';
import type { ReviewDocument } from '../../services/documentReviewRecord';
import { fetchStoredFile, type StoredBytes } from '../../services/documentReviewService';
import { isOnline } from './connection';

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

interface NamedFile {
  name: string;
  key: string;
}

/** The scan and the images found in it, by the names under which they are kept. */
function filesOf({ fileKey, draft }: ReviewDocument): NamedFile[] {
  const images = (draft.extractedImages ?? []).flatMap(({ imageId, s3Key }) =>
    imageId && s3Key ? [{ name: imageFile(imageId), key: s3Key }] : [],
  );
  return fileKey ? [{ name: SCAN, key: fileKey }, ...images] : images;
}

const fetching = new Map<string, Promise<StoredBytes | undefined>>();

/** One download for everybody who wants the file now. */
function fetchOnce(key: string): Promise<StoredBytes | undefined> {
  const before = fetching.get(key);
  if (before) return before;
  const download = fetchStoredFile(key).finally(() => fetching.delete(key));
  fetching.set(key, download);
  return download;
}

/** Found too large to be kept; looked at only with a connection. */
const tooLarge = new Set<string>();
let session = 0;

async function fetchFile(documentId: string, { name, key }: NamedFile, fits: (bytes: number) => boolean) {
  const startedIn = session;
  const file = await fetchOnce(key);
  // Nothing of a session that has ended meanwhile may stay here.
  if (!file || session !== startedIn) return file;
  const bytes = Math.floor(file.base64.length * 0.75);
  if (bytes > LARGEST_RUN) tooLarge.add(idOfFile(documentId, name));
  // A device without room or storage shows the file only as long as it is online.
  else if (fits(bytes)) await storeReviewFile(documentId, name, file).catch(() => {});
  return file;
}

/** A file of the document to be looked at: from this device, or from the server, and then kept here too. */
export async function openReviewFile(documentId: string, name: string, key?: string) {
  const kept = await readReviewFile(documentId, name);
  return kept || !key || !isOnline() ? kept : fetchFile(documentId, { name, key }, () => true);
}

const isKept = async (id: string) => (await db.genericCache.where('id').equals(id).count()) > 0;

async function fill(documentId: string, server: ReviewDocument): Promise<void> {
  let room = LARGEST_RUN;
  const startedIn = session;
  for (const file of filesOf(server)) {
    const id = idOfFile(documentId, file.name);
    if (tooLarge.has(id) || (await isKept(id))) continue;
    await fetchFile(documentId, file, bytes => {
      room -= bytes;
      return room >= 0;
    });
    // What no longer fits waits for the next time.
    if (room < 0 || session !== startedIn) return;
  }
}

const running = new Map<string, Promise<void>>();

/** Keeps the files of a document on this device, so that it can be reviewed without a connection. */
export function cacheReviewFiles(documentId: string, server: ReviewDocument): Promise<void> {
  const before = running.get(documentId);
  if (before) return before;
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
