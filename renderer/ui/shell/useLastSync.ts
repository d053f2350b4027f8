import { useEffect, useState } from 'react';
import { getLastAnswerAt } from '#core/offline/availability';
import { isAnythingPending } from '#core/offline/pendingCounts';
import { getLastSyncedAt, recordSyncTimestamp } from '#core/offline/syncEngine';
import { useAppEvent } from './useAppEvent';

/** Until the line went this device was in step, as its copies are; an older time would stand beside them. */
function recordLastAnswer(): void {
  const at = getLastAnswerAt();
  if (!isAnythingPending() && at > (getLastSyncedAt() ?? 0)) recordSyncTimestamp(at);
}

/** When this device was last in step with its servers: one time for every display of a page. */
export function useLastSync(online: boolean): number | null {
  const [lastSync, setLastSync] = useState<number | null>(
    () => getLastSyncedAt() ?? (online ? Date.now() : null),
  );
  useEffect(() => {
    if (!online) return;
    if (getLastSyncedAt() === null) {
      const now = Date.now();
      recordSyncTimestamp(now);
      setLastSync(now);
    }
    return recordLastAnswer;
  }, [online]);
  useAppEvent('velto:sync-end', ({ lastSyncedAt }) => setLastSync(lastSyncedAt));
  useAppEvent('velto:sync-timestamp-updated', ({ lastSyncedAt }) => setLastSync(lastSyncedAt));
  return lastSync;
}
