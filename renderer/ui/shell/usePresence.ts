import { useState, useSyncExternalStore } from 'react';
import { followServers, isServerAvailable, NetworkAvailabilityMonitor } from '#core/offline/availability';
import { useAppEvent } from './useAppEvent';

/** Whether the servers can be reached, as the availability monitor sees it. */
export const useIsAvailable = (): boolean =>
  useSyncExternalStore(
    NetworkAvailabilityMonitor.subscribe,
    NetworkAvailabilityMonitor.getIsNetworkAvailable,
  );

/** Whether the server that a page works with can be reached, however others do. */
export const useIsServerAvailable = (source: string): boolean =>
  useSyncExternalStore(followServers, () => isServerAvailable(source));

/** The dot beside the signed-in person. */
export function usePresence(): 'online' | 'offline' | 'syncing' {
  const available = useIsAvailable();
  const [syncing, setSyncing] = useState(false);
  useAppEvent('velto:sync-start', () => setSyncing(true));
  useAppEvent('velto:sync-end', () => setSyncing(false));
  if (syncing) return 'syncing';
  return available ? 'online' : 'offline';
}
