import { useEffect, useRef, useState, useSyncExternalStore } from 'react';
import { useDataChanged } from '#core/events/useDataChanged';
import { watchDeviceAnswers } from '#core/http/deviceAnswers';
import { serverNow } from '#core/http/serverTime';
import { type Live, useLive } from '#ui/data/useLive';
import { useIsAvailable } from '#ui/shell/usePresence';
import { icuAdmissionsService } from '../services/icuAdmissionsService';
import { icuLiveUpdates } from '../services/icuNews';
import { alertFeed, type CriticalVitalsAlert } from './alertFeed';
import { isAnySaid } from './alertToasts';

const RECHECK_MS = 20_000;

interface AlertsOf {
  wardId?: string;
  facilityId?: string;
  /** The units that somebody covers, where neither one ward nor the whole facility is meant. */
  unitIds?: readonly string[];
  /** False where nobody here looks after such a unit. */
  when?: boolean;
  /** True where nobody could listen until now: what is critical by then is news. */
  isLate?: boolean;
}

interface CriticalVitals extends Live {
  /** The newest first, at most 50. */
  alerts: readonly CriticalVitalsAlert[];
  connectionStatus: Live['status'];
  /** Neither way brings anything: a critical value would not show here at all. */
  isDeaf: boolean;
}

/**
 * Critical values of a ward or of the facility, as they are recorded: each is said once and stays in sight. While the
 * channel is down the list of stays is looked at in its place, and `isLive` is false so that the screen can say so.
 */
export function useCriticalVitalsAlerts({
  wardId,
  facilityId,
  unitIds,
  when = true,
  isLate = false,
}: AlertsOf = {}): CriticalVitals {
  const alerts = useSyncExternalStore(alertFeed.subscribe, alertFeed.getAlerts);
  const wasDown = useRef(false);
  const opened = useRef(0);
  useEffect(() => {
    opened.current ||= serverNow().getTime();
  }, []);
  const [isLookLost, setLookLost] = useState(false);
  const readStays = () =>
    watchDeviceAnswers(() =>
      icuAdmissionsService.getActiveAdmissions(wardId ? { wardId } : unitIds ? { scope: 'unit' } : {}),
    );
  const look = () => {
    // At the first connection only what came while the page was opening was missed: all else stands in the list itself.
    const isFirst = icuLiveUpdates.status() === 'connected' && !wasDown.current && !isLate;
    readStays().then(
      ({ value, fromDevice }) => {
        setLookLost(fromDevice);
        // What this device kept says nothing of now.
        if (!fromDevice) alertFeed.look(value, isFirst ? opened.current : 0);
      },
      // The next look tries again, and the screen says meanwhile that it hears nothing.
      () => setLookLost(true),
    );
  };
  const live = useLive(icuLiveUpdates, {
    when,
    refresh: look,
    on: { 'icu:critical-alert': alertFeed.hear },
    rooms: [
      ...[wardId ?? unitIds ?? []].flat().map(id => ({ join: 'icu:subscribe-ward', of: { wardId: id } })),
      ...(facilityId ? [{ join: 'icu:subscribe-facility', of: { facilityId } }] : []),
    ],
  });
  // No server tells of a correction: while a value calls for somebody, it is looked at whether it still holds.
  const recheck = () => {
    if (!when || !isAnySaid()) return;
    readStays().then(
      ({ value, fromDevice }) => {
        if (!fromDevice) alertFeed.recheck(value);
      },
      () => {},
    );
  };
  const latest = useRef({ look, recheck });
  useEffect(() => {
    latest.current = { look, recheck };
  });
  useDataChanged(['icuVitals'], recheck);
  useEffect(() => {
    const timer = setInterval(() => latest.current.recheck(), RECHECK_MS);
    return () => clearInterval(timer);
  }, []);
  // A cut line shows at the connection only when its next sign of life is missed, half a minute later.
  const isAvailable = useIsAvailable();
  const status = live.status === 'connected' && !isAvailable ? 'disconnected' : live.status;
  const isDown = when && !['connected', 'connecting'].includes(status);
  useEffect(() => {
    if (isDown) wasDown.current = true;
    // Also once it hears again: what was said meanwhile is lost.
    if (wasDown.current) latest.current.look();
  }, [isDown]);
  const isLive = live.isLive && isAvailable;
  return { isLive, status, alerts, connectionStatus: status, isDeaf: when && !isLive && isLookLost };
}
