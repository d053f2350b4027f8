import { useWindowEvent } from '@mantine/hooks';
import { useCallback, useEffect, useState } from 'react';
import { useDataChanged } from '#core/events/useDataChanged';
import { countUnsentFiles } from '#core/files/waitingFiles';
import { countWaiting } from '#core/offline/pendingCounts';
import { useAppEvent } from './useAppEvent';

/** How many writes and files wait on this device: for one server, or for all without a source. */
export function useQueueCount(source?: string) {
  const [count, setCount] = useState(0);

  const recount = useCallback(async () => {
    try {
      const rows = await countWaiting(source);
      const isAboutFiles = !source || source === 'ehr';
      setCount(rows + (isAboutFiles ? await countUnsentFiles() : 0));
    } catch {
      setCount(0);
    }
  }, [source]);

  useEffect(() => {
    void recount();
  }, [recount]);
  useDataChanged(['*'], recount, { trailing: true });
  useAppEvent('velto:sync-end', recount);
  useWindowEvent('online', recount);
  useWindowEvent('offline', recount);
  return { count, recount };
}
