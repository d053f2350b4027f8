import { Loader, UnstyledButton } from '@mantine/core';
import { useEffect, useReducer, useState } from 'react';
import { getLastSyncedAt, processSyncQueue, recordSyncTimestamp } from '#core/offline/syncEngine';
import { pillAge } from './ageTexts';
import { useIsAvailable } from './usePresence';
import { useQueueCount } from './useQueueCount';
import { useWindowEvent } from './useWindowEvent';

interface SyncDetail {
  lastSyncedAt?: number;
}

/** Whether the servers can be reached and what still waits to be sent; pressing it sends now. */
export function NetworkStatusPill() {
  const online = useIsAvailable();
  const { count, recount } = useQueueCount();
  const [syncing, setSyncing] = useState(false);
  const [lastSync, setLastSync] = useState<number | null>(
    () => getLastSyncedAt() ?? (online ? Date.now() : null),
  );
  const [, redraw] = useReducer((n: number) => n + 1, 0);

  useEffect(() => {
    const timer = setInterval(redraw, 15_000);
    return () => clearInterval(timer);
  }, []);
  useEffect(() => {
    void recount();
    if (!online) return;
    setLastSync(known => {
      if (known !== null) return known;
      const now = Date.now();
      recordSyncTimestamp(now);
      return now;
    });
  }, [online, recount]);
  useWindowEvent('velto:sync-start', () => setSyncing(true));
  useWindowEvent<SyncDetail>('velto:sync-end', event => {
    setSyncing(false);
    setLastSync(event.detail?.lastSyncedAt ?? getLastSyncedAt());
  });
  useWindowEvent<SyncDetail>('velto:sync-timestamp-updated', event => {
    if (event.detail?.lastSyncedAt) setLastSync(event.detail.lastSyncedAt);
  });

  const syncNow = async () => {
    setSyncing(true);
    try {
      await processSyncQueue({ force: true });
    } catch {
      // The count beside it tells what still waits.
    } finally {
      setSyncing(false);
      void recount();
    }
  };

  if (syncing) {
    return (
      <span
        className="sh-pill"
        data-state="syncing"
        title="Synchronizing offline data with server..."
        role="status"
      >
        <Loader size={14} /> Syncing...
      </span>
    );
  }

  const age = pillAge(lastSync);
  const full = lastSync === null ? '' : new Date(lastSync).toLocaleString();
  const since = full && ` Last synced: ${full}`;
  const queued = count > 0 ? `${count} offline changes queued.` : 'All local changes cached.';
  const title = online
    ? `System Online & Synchronized.${since} (Click to sync now)`
    : `Offline Mode. ${queued}${since} (Click to try sync)`;

  return (
    <UnstyledButton
      className="sh-pill"
      data-state={online ? 'online' : 'offline'}
      title={title}
      onClick={() => void syncNow()}
    >
      <span className="sh-pill-dot" />
      {online ? 'Online' : 'Offline'}
      {count > 0 && (
        <span className="sh-pill-count" title={`${count} pending offline changes`}>
          {count}
        </span>
      )}
      {age && (
        <span className="sh-pill-age" title={`Last synced at ${full}`}>
          • {age}
        </span>
      )}
    </UnstyledButton>
  );
}
