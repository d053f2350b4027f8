import { useEffect, useRef } from 'react';
import { desktopBridge, openExternalLink } from '#core/bridge/bridge';
import { bytesOfBase64 } from '#core/files/dataUrl';
import { storageService } from '#core/files/storageService';
import { apiErrorMessage } from '#core/kit/errors';
import { useLoaded } from '#ui/data/useLoaded';
import { kindOfFile, type ViewerKind } from './attachmentRules';

export interface StoredDocument {
  phase: 'loading' | 'error' | ViewerKind;
  /** Where the file lies, once that is known. */
  address?: string;
  /** The file as the host sent it, and its bytes. */
  base64?: string;
  blob?: Blob;
  reason?: string;
}

const FAILED = 'Failed to load document';

async function fetchStored(source: string, name: string): Promise<StoredDocument | { outside: string }> {
  let address: string | undefined;
  try {
    address = (await storageService.resolveImageUrl(source)) ?? undefined;
    if (!address) return { phase: 'error', reason: 'Could not resolve document URL' };
    const system = desktopBridge()?.system;
    // The pages may not load from the storage themselves: the host does it for them.
    if (typeof system?.fetchDocument !== 'function') return { outside: address };
    const { ok, base64, contentType = '', reason } = await system.fetchDocument(address);
    if (!ok || !base64) return { phase: 'error', address, reason: reason || FAILED };
    const blob = new Blob([bytesOfBase64(base64)], { type: contentType || 'application/octet-stream' });
    return { phase: kindOfFile(contentType, name), address, base64, blob };
  } catch (error) {
    return { phase: 'error', address, reason: apiErrorMessage(error, FAILED) };
  }
}

/** Fetches a stored file through the host; without one the system's browser shows it and `onLeave` is called. */
export function useStoredDocument(source: string, name: string, onLeave: () => void): StoredDocument {
  const { data } = useLoaded({ choice: [source], load: () => fetchStored(source, name) });
  const outside = data && 'outside' in data ? data.outside : undefined;
  const leave = useRef(onLeave);
  useEffect(() => {
    leave.current = onLeave;
  });
  useEffect(() => {
    if (!outside) return;
    openExternalLink(outside);
    leave.current();
  }, [outside]);
  return data && 'phase' in data ? data : { phase: 'loading' };
}
