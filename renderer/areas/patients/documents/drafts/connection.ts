import { useSyncExternalStore } from 'react';
import { NetworkAvailabilityMonitor } from '#core/offline/availability';

/** Whether the server can be asked now, as far as this page knows. */
export const isOnline = (): boolean =>
  globalThis.navigator?.onLine !== false && NetworkAvailabilityMonitor.getIsNetworkAvailable();

function subscribe(changed: () => void): () => void {
  const stop = NetworkAvailabilityMonitor.subscribe(changed);
  window.addEventListener('online', changed);
  window.addEventListener('offline', changed);
  return () => {
    stop();
    window.removeEventListener('online', changed);
    window.removeEventListener('offline', changed);
  };
}

export const useIsOnline = (): boolean => useSyncExternalStore(subscribe, isOnline);

/** A call has just found nobody: the monitor looks for itself, and will notice when the server is back. */
export const noteUnreachable = (): void => void NetworkAvailabilityMonitor.forceCheck();
