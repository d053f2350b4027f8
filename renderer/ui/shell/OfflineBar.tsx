import { type ReactNode, useEffect, useState } from 'react';
import { apiClient } from '#core/http/apiClient';
import { getLastSyncedAt, recordSyncTimestamp } from '#core/offline/syncEngine';
import { clockTime } from './ageTexts';
import { useWindowEvent } from './useWindowEvent';
import './shell.css';

const changes = (n: number) => `${n} change${n === 1 ? '' : 's'}`;
const pendingChanges = (n: number) => `${n} pending change${n === 1 ? '' : 's'}`;

/** The link state of this machine and the writes that wait; sends them as soon as the link is back. */
export function useConnectionBanner() {
  const [online, setOnline] = useState(() => navigator.onLine);
  const [syncing, setSyncing] = useState(false);
  const [pending, setPending] = useState(() => apiClient.getPendingSyncCount());
  const refresh = () => setPending(apiClient.getPendingSyncCount());

  useWindowEvent('online', async () => {
    setOnline(true);
    refresh();
    if (apiClient.getPendingSyncCount() === 0) return;
    setSyncing(true);
    await apiClient.syncPending().catch(() => undefined);
    setSyncing(false);
    refresh();
  });
  useWindowEvent('offline', () => {
    setOnline(false);
    refresh();
  });
  useWindowEvent('velto:sync-end', refresh);
  return { online, syncing, pending, refresh };
}

type BannerState = Pick<ReturnType<typeof useConnectionBanner>, 'online' | 'syncing' | 'pending'>;

export function bannerText({
  online,
  syncing,
  pending,
}: BannerState): { colour: string; text: string } | null {
  if (syncing) return { colour: 'amber', text: `Syncing ${pendingChanges(pending)}...` };
  if (online)
    return pending > 0 ? { colour: 'green', text: `Back online — syncing ${changes(pending)}...` } : null;
  const waits = pending > 0 ? `${changes(pending)} pending sync` : 'showing cached data';
  return { colour: 'red', text: `You are offline — ${waits}` };
}

/** The bar across the top of the window. */
export function ConnectionBar({ colour, children }: { colour: string; children: ReactNode }) {
  return (
    <div className="sh-bar" data-colour={colour} role="status">
      {children}
    </div>
  );
}

/** The pharmacy page's bar; a turned mouse wheel never changes a number that has the focus. */
export function PharmacyOfflineBanner({ children }: { children: ReactNode }) {
  const banner = bannerText(useConnectionBanner());
  useEffect(() => {
    const guard = (event: WheelEvent) => {
      const focused = document.activeElement;
      if (focused instanceof HTMLInputElement && focused.type === 'number' && event.target === focused)
        focused.blur();
    };
    document.addEventListener('wheel', guard, { capture: true, passive: true });
    return () => document.removeEventListener('wheel', guard, { capture: true });
  }, []);
  return (
    <>
      {banner && <ConnectionBar colour={banner.colour}>{banner.text}</ConnectionBar>}
      {children}
    </>
  );
}

/** The nurse page's bar, which also tells when this device was last in step with the server. */
export function NurseOfflineBanner({ children }: { children: ReactNode }) {
  const state = useConnectionBanner();
  const [lastSync, setLastSync] = useState(() => getLastSyncedAt() ?? Date.now());
  const inStep = state.online && !state.syncing && state.pending === 0;
  useEffect(() => {
    if (!inStep) return;
    const now = Date.now();
    setLastSync(now);
    recordSyncTimestamp(now);
  }, [inStep]);
  const banner = bannerText(state);
  return (
    <>
      {banner && (
        <ConnectionBar colour={banner.colour}>
          {banner.text} · Last synced at {clockTime(lastSync)}
        </ConnectionBar>
      )}
      {children}
    </>
  );
}
