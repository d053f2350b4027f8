import { useWindowEvent } from '@mantine/hooks';
import { IconCheck, IconClockExclamation, IconRefresh, IconWifiOff } from '@tabler/icons-react';
import { createContext, type ReactNode, useContext, useEffect, useRef, useState } from 'react';
import { counted } from '#core/display/counts';
import { useDataChanged } from '#core/events/useDataChanged';
import { apiClient } from '#core/http/apiClient';
import { getPendingCount } from '#core/offline/pendingCounts';
import type { SyncSource } from '#core/offline/store';
import { recordSyncTimestamp } from '#core/offline/syncEngine';
import { followRows } from '../data/onRows';
import { clockTime } from './ageTexts';
import { useAppEvent } from './useAppEvent';
import { useLastSync } from './useLastSync';
import { useOtherClock } from './useOtherClock';
import { useIsServerAvailable } from './usePresence';
import './shell.css';

const changes = (n: number) => counted(n, 'change');
const pendingChanges = (n: number) => counted(n, 'pending change');

/** Whether the server can be reached, and the writes that wait; sends them as soon as the link is back. */
export function useConnectionBanner(source: SyncSource = 'ehr') {
  const online = useIsServerAvailable(source);
  const [syncing, setSyncing] = useState(false);
  const [pending, setPending] = useState(() => getPendingCount(source));
  // From the moment that the line is back until the first pass has ended: what is left then waits for somebody.
  const [isCatchingUp, setIsCatchingUp] = useState(true);
  const refresh = () => setPending(getPendingCount(source));
  useEffect(() => {
    if (online) setIsCatchingUp(true);
  }, [online]);

  useWindowEvent('online', async () => {
    setIsCatchingUp(true);
    refresh();
    if (getPendingCount(source) === 0) return;
    setSyncing(true);
    await apiClient.syncPending().catch(() => undefined);
    setSyncing(false);
    refresh();
  });
  useWindowEvent('offline', refresh);
  useAppEvent('velto:sync-end', () => {
    setIsCatchingUp(false);
    refresh();
  });
  // What is saved meanwhile waits too. With a connection it is sent at once, and is not "back online".
  useDataChanged(['*'], () => online || refresh(), { trailing: true });
  return { online, isCatchingUp, syncing, pending, refresh };
}

type Connection = Pick<
  ReturnType<typeof useConnectionBanner>,
  'online' | 'isCatchingUp' | 'syncing' | 'pending'
>;

export interface Bar {
  colour: 'amber' | 'green' | 'red';
  Mark?: typeof IconCheck;
  text: string;
}

/** What the bar says; nothing while all is well. */
export function bannerText({ online, isCatchingUp, syncing, pending }: Connection): Bar | null {
  if (syncing) return { colour: 'amber', text: `Syncing ${pendingChanges(pending)}...` };
  if (online)
    return pending > 0 && isCatchingUp
      ? { colour: 'green', text: `Back online — syncing ${changes(pending)}...` }
      : null;
  const waits = pending > 0 ? `${changes(pending)} pending sync` : 'showing cached data';
  return { colour: 'red', text: `You are offline — ${waits}` };
}

const MARKS = { amber: IconRefresh, green: IconCheck, red: IconWifiOff };

const UnderBar = createContext(false);

/**
 * A whole page below a bar across the top of the window, which else tells of a wrong clock; without one the page has all the room. While somebody points at rows, the
 * bar lies over the head of the page, and no row moves.
 */
export function PageUnderBar({ bar: given, children }: { bar: Bar | null; children: ReactNode }) {
  const clock = useOtherClock();
  const bar: Bar | null =
    given ?? (clock ? { colour: 'red', Mark: IconClockExclamation, text: clock } : null);
  const Mark = bar && (bar.Mark ?? MARKS[bar.colour]);
  const room = useRef<HTMLDivElement>(null);
  // A line comes and goes at any moment, also right before somebody presses a button in a row.
  useEffect(
    () =>
      followRows(rows => {
        const height = room.current?.offsetHeight;
        room.current?.toggleAttribute('data-over', rows !== undefined && height === 0);
        if (room.current) room.current.style.height = rows ? `${height}px` : '';
      }),
    [],
  );
  return (
    <UnderBar value={true}>
      <div className="sh-page">
        <div ref={room} className="sh-bar-room">
          {Mark && (
            <div className="sh-bar" data-colour={bar.colour} role="status">
              <Mark size={16} aria-hidden /> {bar.text}
            </div>
          )}
        </div>
        {children}
      </div>
    </UnderBar>
  );
}

interface FrameProps {
  /** The server that the frame's page works with. */
  source?: SyncSource;
  children: ReactNode;
}

const PageUnderOwnBar = ({ source, children }: FrameProps) => (
  <PageUnderBar bar={bannerText(useConnectionBanner(source))}>{children}</PageUnderBar>
);

/** For frames: every page tells of its connection in the same place, also one whose root has no bar of its own. */
export const FrameUnderBar = ({ source, children }: FrameProps) =>
  useContext(UnderBar) ? children : <PageUnderOwnBar source={source}>{children}</PageUnderOwnBar>;

/** The pharmacy page's bar; a turned mouse wheel never changes a number that has the focus. */
export function PharmacyOfflineBanner({ children }: { children: ReactNode }) {
  const connection = useConnectionBanner();
  useEffect(() => {
    const guard = (event: WheelEvent) => {
      const focused = document.activeElement;
      if (focused instanceof HTMLInputElement && focused.type === 'number' && event.target === focused)
        focused.blur();
    };
    document.addEventListener('wheel', guard, { capture: true, passive: true });
    return () => document.removeEventListener('wheel', guard, { capture: true });
  }, []);
  return <PageUnderBar bar={bannerText(connection)}>{children}</PageUnderBar>;
}

/** The nurse page's bar, which also tells when this device was last in step with the server. */
export function NurseOfflineBanner({ children }: { children: ReactNode }) {
  const connection = useConnectionBanner();
  const inStep = connection.online && !connection.syncing && connection.pending === 0;
  const lastSync = useLastSync(connection.online) ?? Date.now();
  useEffect(() => {
    if (inStep) recordSyncTimestamp();
  }, [inStep]);
  const bar = bannerText(connection);
  const text = `${bar?.text} · Last synced at ${clockTime(lastSync)}`;
  return <PageUnderBar bar={bar && { ...bar, text }}>{children}</PageUnderBar>;
}
