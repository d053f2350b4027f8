import { useCallback, useMemo, useSyncExternalStore } from 'react';
import { asText, firstOf, isRecord } from '#core/kit/answers';
import { addDays } from '#core/kit/dates';
import { getCurrentUser } from '#core/session/sessionStore';
import { useLive } from '#ui/data/useLive';
import { useLoaded } from '#ui/data/useLoaded';
import { useToday } from '#ui/data/useToday';
import { ROSTERS, rosterService, staffingLiveUpdates } from './rosterService';
import { countUnseen, readSeen, seenOf } from './unseenShifts';

const CHANGED = 'velto:shift-seen-changed';
/** Of so many days new shifts are told; those behind them are marked as seen with them, else one more would be new each day. */
const AHEAD = 28;
const KNOWN = 90;

function seenKey(): string {
  const user: unknown = getCurrentUser();
  const { id, _id, userId, staffId } = isRecord(user) ? user : {};
  return `velto:shifts:seen:${asText(firstOf(id, _id, userId, staffId)) || 'anon'}`;
}

function read(): string | null {
  try {
    return localStorage.getItem(seenKey());
  } catch {
    return null;
  }
}

function watch(tell: () => void): () => void {
  window.addEventListener(CHANGED, tell);
  return () => window.removeEventListener(CHANGED, tell);
}

/** How many of one's shifts are new or were changed since one last looked at them. */
export function useUnseenShifts(enabled: boolean) {
  const from = useToday();
  const shifts = useLoaded({
    choice: [from],
    load: signal => rosterService.getMyRoster({ from, to: addDays(from, KNOWN) }, signal),
    changes: [ROSTERS],
    when: enabled,
  });
  useLive(staffingLiveUpdates, { when: enabled, every: 60_000, refresh: shifts.reload });

  const stored = useSyncExternalStore(watch, read);
  const held = enabled ? shifts.data : undefined;
  const markSeen = useCallback(() => {
    // Nothing was read yet: an empty list would make every shift a new one.
    if (!held) return;
    try {
      localStorage.setItem(seenKey(), JSON.stringify(seenOf(held)));
    } catch {
      // A number beside a tab is not worth a message.
    }
    window.dispatchEvent(new Event(CHANGED));
  }, [held]);
  const count = useMemo(() => {
    const last = addDays(from, AHEAD);
    return countUnseen(held?.filter(({ shiftDate }) => shiftDate <= last) ?? [], readSeen(stored));
  }, [held, stored, from]);
  return { count, markSeen };
}
