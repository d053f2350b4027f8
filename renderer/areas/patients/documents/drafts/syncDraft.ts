import { type ApiError, isOfflineError } from '#core/http/ApiError';
import { type Fields, isRecord } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { fetchReview, saveReviewDraft } from '../../services/documentReviewService';
import { isOnline, noteUnreachable } from './connection';
import { readDraft, rereadDraft, settleSave, writeDraft } from './deviceDrafts';
import { contentOf, type DeviceDraftRecord, savePayload } from './draftRules';

export type SyncResult =
  | { outcome: 'saved' | 'clean'; record: DeviceDraftRecord }
  | { outcome: 'offline' }
  /** Another reviewer has saved meanwhile; with the body of the refusal. */
  | { outcome: 'conflict'; refusal: Fields }
  | { outcome: 'error'; message: string };

const messageOf = (error: unknown) => {
  const { data } = error as ApiError;
  const said = isRecord(data) && Array.isArray(data.message) ? data.message.join(', ') : undefined;
  return said || apiErrorMessage(error, 'Could not save the draft');
};

const refusedBody = (error: unknown): Fields | undefined => {
  const { data } = error as ApiError;
  return isRecord(data) && data.code === 'DRAFT_CHANGED' ? data : undefined;
};

async function send(record: DeviceDraftRecord, baseRevision: number): Promise<DeviceDraftRecord> {
  const content = JSON.stringify(contentOf(record.draft));
  writeDraft({ ...(readDraft(record.documentId) ?? record), unanswered: content });
  const saved = await saveReviewDraft(record.documentId, savePayload(record.draft, baseRevision));
  const known = { ...record.server, draft: record.draft, revision: saved ?? baseRevision + 1 };
  // The save counts, whether or not the document can be read again at once.
  const server = await fetchReview(record.documentId).catch(() => known);
  return settleSave(record, saved ?? server.revision ?? known.revision, server);
}

/** After a lost answer the newer revision may be our own: it then says what we sent. */
async function isOwnSave(record: DeviceDraftRecord): Promise<number | undefined> {
  if (!record.unanswered) return undefined;
  const server = await fetchReview(record.documentId).catch(() => undefined);
  const isOurs = server && JSON.stringify(contentOf(server.draft)) === record.unanswered;
  return isOurs ? server.revision : undefined;
}

async function sync(documentId: string): Promise<SyncResult> {
  const record = rereadDraft(documentId);
  if (!record) return { outcome: 'error', message: 'This draft is not on this device' };
  if (!record.dirty) return { outcome: 'clean', record };
  if (!isOnline()) return { outcome: 'offline' };
  try {
    return { outcome: 'saved', record: await send(record, record.serverRevision) };
  } catch (error) {
    const refusal = refusedBody(error);
    if (!refusal) return failed(error);
    const revision = await isOwnSave(record);
    if (revision === undefined) return { outcome: 'conflict', refusal };
    try {
      return { outcome: 'saved', record: await send(record, revision) };
    } catch (again) {
      const changed = refusedBody(again);
      return changed ? { outcome: 'conflict', refusal: changed } : failed(again);
    }
  }
}

function failed(error: unknown): SyncResult {
  if (!isOfflineError(error)) return { outcome: 'error', message: messageOf(error) };
  noteUnreachable();
  return { outcome: 'offline' };
}

const turns = new Map<string, Promise<unknown>>();

/** Saves of one document follow each other, in all windows: two at once would refuse each other. */
function inTurn<T>(documentId: string, task: () => Promise<T>): Promise<T> {
  const locks = globalThis.navigator?.locks;
  if (locks) return locks.request(`velto-review-${documentId}`, task);
  const turn = (turns.get(documentId) ?? Promise.resolve()).then(task, task);
  turns.set(documentId, turn);
  const end = () => {
    if (turns.get(documentId) === turn) turns.delete(documentId);
  };
  turn.then(end, end);
  return turn;
}

/** Sends the draft of this device, where it has unsent edits. Never throws. */
export const syncDraft = (documentId: string): Promise<SyncResult> =>
  inTurn(documentId, () => sync(documentId));

/** Replaces the other reviewer's version with the one of this device. */
export const keepMine = (documentId: string, revision: number): Promise<DeviceDraftRecord> =>
  inTurn(documentId, async () => {
    const record = rereadDraft(documentId);
    if (!record) throw new Error('This draft is not on this device');
    return send(record, revision);
  });
