import { useCallback, useEffect, useState, useSyncExternalStore } from 'react';
import { isTouchDevice } from '#core/access/accessControl';
import { idOf } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { getCurrentUser } from '#core/session/sessionStore';
import type { ReviewDocument, ReviewDraft } from '../../services/documentReviewRecord';
import { fetchReview } from '../../services/documentReviewService';
import { isOnline } from '../drafts/connection';
import { readDraft, storeServerCopy, subscribeToDrafts } from '../drafts/deviceDrafts';
import { cacheReviewFiles } from '../drafts/reviewFiles';

export interface OpenReview {
  server?: ReviewDocument;
  draft?: ReviewDraft;
  /** Why it cannot be shown. */
  problem: string;
  /** Neither edited nor assigned here. */
  locked: boolean;
  /** Asks the server for the document again. */
  fetchAgain: () => Promise<void>;
}

const notHere = (what: string) =>
  `This document is not on this device yet. Open it once while online to ${what} it offline.`;

/** A document under review: the device's record of it, or the server's copy where it may only be read. */
export function useReviewDocument(documentId: string, onlyRead: boolean): OpenReview {
  const isReader = onlyRead || isTouchDevice();
  const userId = idOf(getCurrentUser());
  const record = useSyncExternalStore(subscribeToDrafts, () => readDraft(documentId));
  const own = record?.userId === userId ? record : undefined;
  const [read, setRead] = useState<ReviewDocument>();
  const [problem, setProblem] = useState('');

  const fetchAgain = useCallback(async () => {
    const server = await fetchReview(documentId);
    if (isReader) setRead(server);
    else storeServerCopy(documentId, server, userId);
    void cacheReviewFiles(documentId, server);
  }, [documentId, isReader, userId]);

  useEffect(() => {
    const kept = readDraft(documentId);
    const hasOwn = kept?.userId === userId;
    if (!isOnline()) {
      if (!hasOwn) setProblem(notHere(isReader ? 'view' : 'review'));
      return;
    }
    // Unsent edits go out first; what comes back then is newer than anything fetched now.
    if (hasOwn && kept.dirty && !isReader) return void cacheReviewFiles(documentId, kept.server);
    fetchAgain().catch(error => {
      if (!hasOwn) setProblem(apiErrorMessage(error, 'Could not open this document.'));
    });
  }, [documentId, isReader, userId, fetchAgain]);

  const server = isReader ? (read ?? own?.server) : own?.server;
  const draft = isReader ? (server?.draft ?? own?.draft) : own?.draft;
  return {
    server,
    draft,
    problem: server ? '' : problem,
    locked: isReader || server?.permissions?.canEdit === false,
    fetchAgain,
  };
}
