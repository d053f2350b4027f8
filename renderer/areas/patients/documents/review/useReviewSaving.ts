import { useCallback, useEffect, useRef, useState } from 'react';
import { asNumber } from '#core/kit/answers';
import { isOnline, useIsOnline } from '../drafts/connection';
import { editDraft, isKeptOnDevice, readDraft } from '../drafts/deviceDrafts';
import type { DraftChange } from '../drafts/draftRules';
import { type SyncResult, syncDraft } from '../drafts/syncDraft';

export type SaveState =
  | { is: 'local' | 'offline' | 'syncing' | 'saved' }
  /** With what went wrong. */
  | { is: 'error'; message: string };

export interface ReviewSaving {
  state: SaveState;
  /** Applies a change of the reviewer; it is kept at once and sent a little later. */
  change: (change: DraftChange) => void;
  save: () => Promise<SyncResult['outcome']>;
  /** The server's revision that somebody else has saved over ours. */
  conflict?: { revision: number };
  endConflict: () => void;
  /** The edits stay unsent until the next try asks again. */
  postponeConflict: () => void;
}

const PAUSE_MS = 1_500;
const RETRY_MS = 10_000;

const stateAfter = (result: SyncResult): SaveState => {
  switch (result.outcome) {
    case 'saved':
    case 'clean':
      // Something may have been typed while it was sent.
      return { is: result.record.dirty ? 'local' : 'saved' };
    case 'conflict':
      return { is: 'local' };
    case 'offline':
      return { is: 'offline' };
    case 'error':
      return { is: 'error', message: result.message };
  }
};

/** Keeps the edits of an open review on the device and sends them in the background. */
export function useReviewSaving(documentId: string, locked: boolean): ReviewSaving {
  const online = useIsOnline();
  const [state, setState] = useState<SaveState>(() => ({
    is: readDraft(documentId)?.dirty ? 'local' : 'saved',
  }));
  const [conflict, setConflict] = useState<{ revision: number }>();
  const waiting = useRef<ReturnType<typeof setTimeout>>(undefined);
  const isOpen = useRef(false);

  const save = useCallback(async () => {
    clearTimeout(waiting.current);
    waiting.current = undefined;
    setState({ is: 'syncing' });
    const result = await syncDraft(documentId);
    setState(stateAfter(result));
    if (result.outcome === 'conflict') setConflict({ revision: asNumber(result.refusal.revision) ?? 0 });
    // One call that got lost on a line that works: nobody else would try again.
    if (result.outcome === 'offline' && isOnline() && isOpen.current)
      waiting.current ??= setTimeout(save, RETRY_MS);
    return result.outcome;
  }, [documentId]);

  const change = useCallback(
    (edit: DraftChange) => {
      if (locked) return;
      editDraft(documentId, edit);
      clearTimeout(waiting.current);
      const next = isOnline() ? 'local' : 'offline';
      setState(before => (before.is === next ? before : { is: next }));
      if (isOnline()) waiting.current = setTimeout(save, PAUSE_MS);
    },
    [documentId, locked, save],
  );

  // What an earlier visit or an outage has left is sent as soon as that is possible.
  useEffect(() => {
    if (online && !locked && readDraft(documentId)?.dirty) void save();
  }, [online, locked, documentId, save]);

  // Closing must not leave the last words to the next visit.
  useEffect(() => {
    isOpen.current = true;
    return () => {
      isOpen.current = false;
      if (waiting.current === undefined) return;
      clearTimeout(waiting.current);
      void syncDraft(documentId);
    };
  }, [documentId]);

  const endConflict = useCallback(() => {
    setConflict(undefined);
    setState({ is: 'saved' });
  }, []);
  const postponeConflict = useCallback(() => setConflict(undefined), []);
  return { state, change, save, conflict, endConflict, postponeConflict };
}

export const saveStateText = (state: SaveState, documentId: string): string => {
  if (state.is === 'syncing') return 'Saving…';
  if (state.is === 'saved') return 'Saved';
  if (state.is === 'error') return 'Not saved';
  if (!isKeptOnDevice(documentId)) return 'Not saved yet — this device has no room';
  return state.is === 'offline' ? 'Offline — kept on this device' : 'Edited — kept on this device';
};
