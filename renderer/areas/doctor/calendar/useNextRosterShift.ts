/*
 * Loads the signed-in person's roster as sorted events and picks the shift of now or the next one
 * from them. Live updates renew the events, while a separate minute tick renews the time against
 * which they are judged.
 */
import { useEffect, useState } from 'react';
import { rosterService, staffingLiveUpdates } from '#areas/staff/services/rosterService';
import { addDays, timeNow, today } from '#core/kit/dates';
import { useLive } from '#ui/data/useLive';
import { useLoaded } from '#ui/data/useLoaded';
import { type NextShift, nextShiftOf, rosterShiftsToCalendarEvents } from './rosterEvents';

const MINUTE = 60_000;

/** The signed-in person's shift of now, else the next one; it follows the roster and the clock. */
export function useNextRosterShift(enabled = true): NextShift | undefined {
  const shifts = useLoaded({
    when: enabled,
    load: async signal => {
      const day = today();
      // Yesterday is included because a shift that began then may run past midnight and still be
      // on.
      const range = { from: addDays(day, -1), to: addDays(day, 28) };
      return rosterShiftsToCalendarEvents(await rosterService.getMyRoster(range, signal));
    },
  });
  useLive(staffingLiveUpdates, { when: enabled, every: MINUTE, refresh: shifts.reload });
  const [now, setNow] = useState(() => timeNow());
  useEffect(() => {
    const clock = setInterval(() => setNow(timeNow()), MINUTE);
    return () => clearInterval(clock);
  }, []);
  return nextShiftOf(shifts.data ?? [], now);
}
