/*
 * Shows whether one server is reachable, how long ago the last synchronisation was, and how many
 * changes wait for that server. While changes wait, their number takes the place of the age, and
 * if the server is there too, a button sends them. The hooks supply reachability, count and last
 * time; a timer refreshes what would otherwise go stale between their updates.
 */
import { UnstyledButton } from '@mantine/core';
import { type CSSProperties, useEffect, useReducer, useState } from 'react';
import { processSyncQueue } from '#core/offline/syncEngine';
import { indicatorAge } from './ageTexts';
import { useLastSync } from './useLastSync';
import { useIsServerAvailable } from './usePresence';
import { useQueueCount } from './useQueueCount';

interface SyncStatusIndicatorProps {
  /** The server of this dashboard: whether it is there, and what waits for it. */
  source?: string;
  style?: CSSProperties;
}

/** The state of a role dashboard's connection, with its own button to send what waits. */
export function SyncStatusIndicator({ source = 'ehr', style }: SyncStatusIndicatorProps) {
  const online = useIsServerAvailable(source);
  const { count, recount } = useQueueCount(source);
  const lastSync = useLastSync(online);
  const [syncing, setSyncing] = useState(false);
  const [, redraw] = useReducer((n: number) => n + 1, 0);

  // The age is worked out while drawing, so without this tick "just now" could stay on screen for
  // as long as nothing else changes.
  useEffect(() => {
    const timer = setInterval(() => {
      redraw();
      void recount();
    }, 30_000);
    return () => clearInterval(timer);
  }, [recount]);

  const syncNow = async () => {
    // A second press during a run, or one after the server went away, does nothing.
    if (syncing || !online) return;
    setSyncing(true);
    try {
      await processSyncQueue({ force: true });
    } catch {
      // What still waits stays counted here.
    } finally {
      setSyncing(false);
      // Counts after a failure too, since part of the queue may have gone out before it.
      void recount();
    }
  };

  const word = online ? 'Online' : 'Offline';
  const age = indicatorAge(lastSync);
  const waiting = count > 0 ? ` — ${count} change${count > 1 ? 's' : ''} waiting to sync` : '';
  return (
    <span
      className="sh-pill"
      data-state={online ? 'online' : 'offline'}
      style={style}
      title={`${word} — Last synced: ${age}${waiting}`}
    >
      <span className="sh-pill-dot" />
      {word}
      {count > 0 ? (
        <span className="sh-pill-count">{count} pending</span>
      ) : (
        <span className="sh-pill-age">· Synced {age}</span>
      )}
      {online && count > 0 && (
        <UnstyledButton
          className="sh-pill-action"
          title="Push queued offline changes to the server now"
          disabled={syncing}
          onClick={() => void syncNow()}
        >
          {syncing ? 'Syncing…' : 'Sync now'}
        </UnstyledButton>
      )}
    </span>
  );
}
