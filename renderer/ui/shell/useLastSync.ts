import { useEffect, useState } from 'react';
import { getLastSyncedAt, recordSyncTimestamp } from '#core/offline/syncEngine';
import { useAppEvent } from './useAppEvent';

/** When this device was last in step with its servers: one time for every display of a page. */
export function useLastSync(online: boolean): number | null {
  const [lastSync, setLastSync] = useState<number | null>(
    () => getLastSyncedAt() ?? (online ? Date.now() : null),
  );
  useEffect(() => {
    if (!online || getLastSyncedAt() !== null) return;
    const now = Date.now();
    recordSyncTimestamp(now);
    setLastSync(now);
  }, [online]);
  useAppEvent('velto:sync-end', ({ lastSyncedAt }) => setLastSync(lastSyncedAt));
  useAppEvent('velto:sync-timestamp-updated', ({ lastSyncedAt }) => setLastSync(lastSyncedAt));
  return lastSync;
}
