import { localCache } from '#core/cache/localCache';
import { ownKeys, removeKey } from '#core/cache/scopedStorage';
import { listen } from '#core/events/windowEvents';
import type { AssignResult, ReviewDocument } from '../../services/documentReviewRecord';
import { type DeviceDraftRecord, type DraftChange, sameContent } from './draftRules';
import { forgetAllReviewFiles, forgetReviewFiles } from './reviewFiles';

/**
 * Unsent work stands under a name that every clearing of the device spares. Copies of what the server has don't,
 * so that they go with the session, on whichever page it ends.
 */
const DRAFT = 'review_draft_';
const COPY = 'review_copy_';
const INDEX = 'review_draft_index';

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

const index = (): string[] => localCache.getData<string[]>(INDEX) ?? [];

export function readDraft(documentId: string): DeviceDraftRecord | undefined {
  const known = live.get(documentId);
  if (known) return known;
  const record =
    localCache.getData<DeviceDraftRecord>(DRAFT + documentId) ??
    localCache.getData<DeviceDraftRecord>(COPY + documentId);
  if (record) live.set(documentId, record);
  return record;
}

export function writeDraft(record: DeviceDraftRecord): void {
  const { documentId, dirty } = record;
  live.set(documentId, record);
  if (localCache.setData((dirty ? DRAFT : COPY) + documentId, record)) {
    unstored.delete(documentId);
    localCache.removeData((dirty ? COPY : DRAFT) + documentId);
    const known = index();
    if (!known.includes(documentId)) localCache.setData(INDEX, [...known, documentId]);
  } else unstored.add(documentId);
  tellWatchers();
}

/** False while a draft lives on this page only, because the device has no room for it. */
export const isKeptOnDevice = (documentId: string): boolean => !unstored.has(documentId);

/** Applies one change of the reviewer; it is on the device before this returns. */
export function editDraft(documentId: string, change: DraftChange): void {
  const record = readDraft(documentId);
  if (!record) return;
  writeDraft({ ...record, draft: change(record.draft), dirty: true, savedAt: new Date().toISOString() });
}

/** The records of one person, or of everybody. */
export function listDrafts(userId?: string): DeviceDraftRecord[] {
  return [...new Set([...index(), ...unstored])]
    .flatMap(documentId => readDraft(documentId) ?? [])
    .filter(record => userId === undefined || record.userId === userId);
}

const cleanRecord = (documentId: string, userId: string, server: ReviewDocument): DeviceDraftRecord => ({
  documentId,
  userId,
  savedAt: new Date().toISOString(),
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
  const isOwnWork = before?.dirty && before.userId === userId;
  const record = isOwnWork
    ? { ...before, server, savedAt: new Date().toISOString() }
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
 * Takes the server's answer to a save. What was typed while the save ran stays, to be sent next, now based on the
 * new revision.
 */
export function settleSave(sent: DeviceDraftRecord, server: ReviewDocument): DeviceDraftRecord {
  const { documentId } = sent;
  const now = readDraft(documentId);
  if (!now || sameContent(now.draft, sent.draft)) return storeCleanCopy(documentId, server);
  const record = { ...now, server, serverRevision: server.revision ?? 0, unanswered: undefined };
  writeDraft(record);
  return record;
}

export async function forgetDraft(documentId: string): Promise<void> {
  live.delete(documentId);
  unstored.delete(documentId);
  localCache.removeData(DRAFT + documentId);
  localCache.removeData(COPY + documentId);
  localCache.setData(
    INDEX,
    index().filter(id => id !== documentId),
  );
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

export function watchReviewCopies(): void {
  listen('velto:logout', forgetReviewCopies);
  listen('velto:session-expired', forgetReviewCopies);
}

/** Notes in the device's copy how far the server came with writing the document into the record. */
export function noteAssignResult(documentId: string, assignResult: AssignResult): void {
  const record = readDraft(documentId);
  if (!record) return;
  const extractionStatus = assignResult.complete ? 'assigned' : 'ready';
  writeDraft({ ...record, server: { ...record.server, assignResult, extractionStatus } });
}
