/*
 * Draws the connection as a small button and lets a press force a pass through the queue of unsent
 * writes. The connection, the queue count and the time of the last sync come from hooks, and the
 * texts are built from them at each drawing. One syncing flag is shared by the press and by the
 * two sync events, so a pass started elsewhere shows here too. While it is set, a plain status
 * text replaces the button and there is nothing to press.
 */
import { Loader, UnstyledButton } from '@mantine/core';
import { useEffect, useReducer, useState } from 'react';
import { formatDateTime } from '#core/kit/dates';
import { processSyncQueue } from '#core/offline/syncEngine';
import { pillAge } from './ageTexts';
import { useAppEvent } from './useAppEvent';
import { useLastSync } from './useLastSync';
import { useIsAvailable } from './usePresence';
import { useQueueCount } from './useQueueCount';

/** What the pill says when pointed at. With writes still waiting nothing is "synchronized". */
function hintOf(online: boolean, count: number, lastSync: string): string {
  const queued = `${count} offline changes queued.`;
  const since = lastSync && ` Last synced: ${lastSync}`;
  // Offline with three writes waiting it reads "Offline Mode. 3 offline changes queued."; with
  // none it says that all is cached.
  if (!online)
    return `Offline Mode. ${count > 0 ? queued : 'All local changes cached.'}${since} (Click to try sync)`;
  return `System Online${count > 0 ? `. ${queued}` : ' & Synchronized.'}${since} (Click to sync now)`;
}

/** Whether the servers can be reached and what still waits to be sent; pressing it sends now. */
export function NetworkStatusPill() {
  const online = useIsAvailable();
  const { count, recount } = useQueueCount();
  const [syncing, setSyncing] = useState(false);
  const lastSync = useLastSync(online);
  const [, redraw] = useReducer((n: number) => n + 1, 0);

  useEffect(() => {
    // The age is worked out only while drawing, so without this tick it would stand still until
    // something else changed.
    const timer = setInterval(redraw, 15_000);
    return () => clearInterval(timer);
  }, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each change of the connection counts anew
  useEffect(() => {
    void recount();
  }, [online, recount]);
  useAppEvent('velto:sync-start', () => setSyncing(true));
  useAppEvent('velto:sync-end', () => setSyncing(false));

  const syncNow = async () => {
    setSyncing(true);
    try {
      await processSyncQueue({ force: true });
    } catch {
      // The count beside it tells what still waits.
    } finally {
      // Cleared after a failure too, or the pill would stay on "Syncing..." with no button for
      // another try. The count is then taken anew, because a pass may have sent only some of the
      // writes.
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
  const full = lastSync === null ? '' : formatDateTime(lastSync);
  return (
    <UnstyledButton
      className="sh-pill"
      data-state={online ? 'online' : 'offline'}
      title={hintOf(online, count, full)}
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
