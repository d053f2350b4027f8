import { isOfflineError } from '#core/http/ApiError';
import { idOf } from '#core/kit/answers';
import type { ReviewDocument, ReviewQueueItem } from '../../services/documentReviewRecord';
import { fetchReview, fetchReviewQueue } from '../../services/documentReviewService';
import { isOnline, noteUnreachable } from './connection';
import { forgetDraft, listDrafts, readDraft, storeServerCopy } from './deviceDrafts';
import type { DeviceDraftRecord } from './draftRules';
import { cacheReviewFiles } from './reviewFiles';
import { syncDraft } from './syncDraft';

function itemOf({ documentId, server }: DeviceDraftRecord): ReviewQueueItem {
  const { revision, fileName, assignedReviewerId, assignedReviewerName } = server;
  const permissions = server.permissions ?? { canEdit: false, canAssign: false };
  return {
    documentId,
    revision,
    fileName,
    permissions,
    assignedReviewerId,
    assignedReviewerName,
    offline: true,
  };
}

const withItem = (server: ReviewDocument, item: ReviewQueueItem): ReviewDocument => ({
  ...server,
  permissions: item.permissions,
  assignedReviewerId: item.assignedReviewerId ?? server.assignedReviewerId,
  assignedReviewerName: item.assignedReviewerName ?? server.assignedReviewerName,
});

/** Brings the device's copy of one waiting document up to date. */
async function keepOnDevice(item: ReviewQueueItem, userId: string): Promise<void> {
  const { documentId, revision = 0 } = item;
  const before = readDraft(documentId);
  if (before && before.userId !== userId) await forgetDraft(documentId);
  // Left behind by a review that was closed without a connection.
  else if (before?.dirty && item.permissions.canEdit) await syncDraft(documentId);
  const record = readDraft(documentId);
  const isOld = !record || (!record.dirty && record.serverRevision < revision);
  const server = isOld || !record ? await fetchReview(documentId) : record.server;
  await cacheReviewFiles(documentId, storeServerCopy(documentId, withItem(server, item), userId).server);
}

export interface RefreshedQueue {
  items: ReviewQueueItem[];
  /** The server could not be asked: there may be more. */
  isFromDevice: boolean;
  /** Ends when the documents are on this device too. */
  kept: Promise<void>;
}

const fromDevice = (userId: string): RefreshedQueue => ({
  items: listDrafts(userId).map(itemOf),
  isFromDevice: true,
  kept: Promise.resolve(),
});

/** The documents that wait for this person's review; with a connection each is also kept on this device. */
export async function refreshReviewQueue(user: unknown): Promise<RefreshedQueue> {
  const userId = idOf(user);
  if (!userId) throw new Error('Sign in to review OCR documents.');
  if (!isOnline()) return fromDevice(userId);
  let items: ReviewQueueItem[];
  try {
    items = await fetchReviewQueue();
  } catch (error) {
    if (!isOfflineError(error)) throw error;
    noteUnreachable();
    return fromDevice(userId);
  }
  return { items, isFromDevice: false, kept: keepQueue(items, userId) };
}

async function keepQueue(items: readonly ReviewQueueItem[], userId: string): Promise<void> {
  const waiting = new Set(items.map(item => item.documentId));
  for (const record of listDrafts(userId)) {
    if (!record.dirty && !waiting.has(record.documentId)) await forgetDraft(record.documentId);
  }
  for (const item of items) {
    // One document that fails must not keep the others from being had offline.
    await keepOnDevice(item, userId).catch(() => {});
  }
}
