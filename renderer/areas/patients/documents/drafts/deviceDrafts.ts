import { localCache } from '#core/cache/localCache';
import { ownKeys, removeKey, scopedKey } from '#core/cache/scopedStorage';
import { timeNow } from '#core/kit/dates';
import type { AssignResult, ReviewDocument } from '../../services/documentReviewRecord';
import { type DeviceDraftRecord, type DraftChange, sameContent } from './draftRules';
import { forgetAllReviewFiles, forgetReviewFiles } from './reviewFiles';

/**
 * Unsent work stands under a name that every clearing of the device spares. Copies of what the server has don't,
 * so that they go with the session, on whichever page it ends.
 */
const DRAFT = 'review_draft_';
const COPY = 'review_copy_';

/** The document that a key of the device's storage is about, if it is one of this facility's records. */
const documentOf = (key: string): string | undefined =>
  [DRAFT, COPY]
    .map(scopedKey)
    .filter(start => key.startsWith(start))
    .map(start => key.slice(start.length))[0];

/** The records in use, each the same object until it changes. */
const live = new Map<string, DeviceDraftRecord>();
/** Records that the device's storage had no room for: they live as long as the page. */
const unstored = new Set<string>();
const watchers = new Set<() => void>();

export function subscribeToDrafts(changed: () => void): () => void {
  watchers.add(changed);
  return () => watchers.delete(changed);
}
const tellWatchers = () => {
  for (const changed of watchers) changed();
};

export function readDraft(documentId: string): DeviceDraftRecord | undefined {
  const known = live.get(documentId);
  if (known) return known;
  const record =
    localCache.getData<DeviceDraftRecord>(DRAFT + documentId) ??
    localCache.getData<DeviceDraftRecord>(COPY + documentId);
  if (record) live.set(documentId, record);
  return record;
}

/** The record as the device has it, whatever this page remembers: another window may have gone on with it. */
export function rereadDraft(documentId: string): DeviceDraftRecord | undefined {
  if (!unstored.has(documentId)) live.delete(documentId);
  return readDraft(documentId);
}

export function writeDraft(record: DeviceDraftRecord): void {
  const { documentId, dirty } = record;
  live.set(documentId, record);
  // First, since a device that is nearly full has no room for both.
  localCache.removeData((dirty ? COPY : DRAFT) + documentId);
  if (localCache.setData((dirty ? DRAFT : COPY) + documentId, record)) unstored.delete(documentId);
  else unstored.add(documentId);
  tellWatchers();
}

/** False while a draft lives on this page only, because the device has no room for it. */
export const isKeptOnDevice = (documentId: string): boolean => !unstored.has(documentId);

/** Applies one change of the reviewer; it is on the device before this returns. */
export function editDraft(documentId: string, change: DraftChange): void {
  const record = readDraft(documentId);
  if (!record) return;
  writeDraft({ ...record, draft: change(record.draft), dirty: true, savedAt: timeNow().toISOString() });
}

/** The records of one person, or of everybody. */
export function listDrafts(userId?: string): DeviceDraftRecord[] {
  const stored = ownKeys().flatMap(key => documentOf(key) ?? []);
  return [...new Set([...stored, ...unstored])]
    .flatMap(documentId => readDraft(documentId) ?? [])
    .filter(record => userId === undefined || record.userId === userId);
}

const cleanRecord = (documentId: string, userId: string, server: ReviewDocument): DeviceDraftRecord => ({
  documentId,
  userId,
  savedAt: timeNow().toISOString(),
  serverRevision: server.revision ?? 0,
  dirty: false,
  server,
  draft: server.draft,
});

/** Takes what the server has. A draft with unsent edits stays as it is, on the revision that it began from. */
export function storeServerCopy(
  documentId: string,
  server: ReviewDocument,
  userId: string,
): DeviceDraftRecord {
  const before = readDraft(documentId);
  const own = before?.userId === userId ? before : undefined;
  // Asked for before our last save, answered after it.
  if (own && (server.revision ?? 0) < own.serverRevision) return own;
  const record = own?.dirty
    ? { ...own, server, savedAt: timeNow().toISOString() }
    : cleanRecord(documentId, userId, server);
  writeDraft(record);
  return record;
}

/** Gives up what the device has for what the server has. */
export function storeCleanCopy(documentId: string, server: ReviewDocument): DeviceDraftRecord {
  const record = cleanRecord(documentId, readDraft(documentId)?.userId ?? '', server);
  writeDraft(record);
  return record;
}

/**
 * Takes the document as it is after a save that made `revision`. What was typed while the save ran stays, to be
 * sent next; it knows nothing of what others may have saved since.
 */
export function settleSave(
  sent: DeviceDraftRecord,
  revision: number,
  server: ReviewDocument,
): DeviceDraftRecord {
  const { documentId } = sent;
  const now = readDraft(documentId);
  if (!now || sameContent(now.draft, sent.draft)) return storeCleanCopy(documentId, server);
  const record = { ...now, server, serverRevision: revision, unanswered: undefined };
  writeDraft(record);
  return record;
}

export async function forgetDraft(documentId: string): Promise<void> {
  live.delete(documentId);
  unstored.delete(documentId);
  localCache.removeData(DRAFT + documentId);
  localCache.removeData(COPY + documentId);
  tellWatchers();
  await forgetReviewFiles(documentId);
}

/** The device may be shared: of a session that ends only the unsent edits stay, for whoever made them. */
export function forgetReviewCopies(): void {
  for (const [documentId, { dirty }] of live) {
    if (dirty && unstored.has(documentId)) continue;
    live.delete(documentId);
    unstored.delete(documentId);
  }
  for (const key of ownKeys()) if (key.includes(COPY)) removeKey(key);
  void forgetAllReviewFiles();
}

/** A document that is open in two windows is one draft: each goes on from what the other has written. */
export function followOtherWindow({ key, newValue }: StorageEvent): void {
  const documentId = documentOf(key ?? '');
  if (!documentId || newValue === null || unstored.has(documentId)) return;
  live.set(documentId, JSON.parse(newValue));
  tellWatchers();
}

/** Notes in the device's copy how far the server came with writing the document into the record. */
export function noteAssignResult(documentId: string, assignResult: AssignResult): void {
  const record = readDraft(documentId);
  if (!record) return;
  const extractionStatus = assignResult.complete ? 'assigned' : 'ready';
  writeDraft({ ...record, server: { ...record.server, assignResult, extractionStatus } });
}
