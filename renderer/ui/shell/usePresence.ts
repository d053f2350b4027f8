import { useWindowEvent } from '@mantine/hooks';
import { useState, useSyncExternalStore } from 'react';
import { followServers, isServerAvailable, NetworkAvailabilityMonitor } from '#core/offline/availability';
import { useAppEvent } from './useAppEvent';

/** A lost link tells at once what the availability monitor finds out a moment later. */
function useLinkTo(isThere: boolean): boolean {
  const [hasLink, setHasLink] = useState(() => navigator.onLine);
  useWindowEvent('online', () => setHasLink(true));
  useWindowEvent('offline', () => setHasLink(false));
  return hasLink && isThere;
}

/** Whether the servers can be reached. */
export const useIsAvailable = (): boolean =>
  useLinkTo(
    useSyncExternalStore(
      NetworkAvailabilityMonitor.subscribe,
      NetworkAvailabilityMonitor.getIsNetworkAvailable,
    ),
  );

/** Whether the server that a page works with can be reached, however others do. */
export const useIsServerAvailable = (source: string): boolean =>
  useLinkTo(useSyncExternalStore(followServers, () => isServerAvailable(source)));

/** The dot beside the signed-in person. */
export function usePresence(): 'online' | 'offline' | 'syncing' {
  const available = useIsAvailable();
  const [syncing, setSyncing] = useState(false);
  useAppEvent('velto:sync-start', () => setSyncing(true));
  useAppEvent('velto:sync-end', () => setSyncing(false));
  if (syncing) return 'syncing';
  return available ? 'online' : 'offline';
}
