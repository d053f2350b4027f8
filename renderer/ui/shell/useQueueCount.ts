import { useWindowEvent } from '@mantine/hooks';
import { useCallback, useEffect, useMemo, useState } from 'react';
import { useDataChanged } from '#core/events/useDataChanged';
import { syncSourceOf } from '#core/offline/pendingCounts';
import { type WaitingWork, whoseWorkWaits } from '#core/offline/waitingWork';
import { useAppEvent } from './useAppEvent';

const isOwn = (work: WaitingWork) => work.isOwn;

/**
 * How many writes and files of whoever is signed in wait on this device, for one server or for all without a source,
 * and what waits for colleagues to come back.
 */
export function useQueueCount(source?: string) {
  const [work, setWork] = useState<readonly WaitingWork[]>([]);

  const recount = useCallback(async () => {
    const found = await whoseWorkWaits(source ? syncSourceOf(source) : undefined).catch(() => undefined);
    // A store that cannot be read says nothing about what waits in it.
    if (!found) return;
    // Most of the time nothing waits: that draws nothing anew.
    setWork(before => (JSON.stringify(before) === JSON.stringify(found) ? before : found));
  }, [source]);

  useEffect(() => {
    void recount();
  }, [recount]);
  useDataChanged(['*'], recount, { trailing: true });
  useAppEvent('velto:sync-end', recount);
  useWindowEvent('online', recount);
  useWindowEvent('offline', recount);
  const count = work.filter(isOwn).reduce((sum, each) => sum + each.count, 0);
  const others = useMemo(() => work.filter(each => !isOwn(each)), [work]);
  return { count, others, recount };
}
