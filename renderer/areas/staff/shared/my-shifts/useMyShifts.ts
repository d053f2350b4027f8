import { serverNow } from '#core/http/serverTime';
import { addDays, toIsoDay } from '#core/kit/dates';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { useAllThere } from '#ui/data/useAllThere';
import { useLive } from '#ui/data/useLive';
import { useLoaded } from '#ui/data/useLoaded';
import { useMinute } from '#ui/data/useMinute';
import { useToday } from '#ui/data/useToday';
import { ROSTERS, type RosterShift, rosterService, staffingLiveUpdates } from '../../services/rosterService';
import { dayOf, dayThere, factsOf, isOfToday, nextShift, upcomingShifts } from './shiftRules';
import { ownIdentifiers, sortSwaps } from './swapRules';

/** Four weeks that are published a week before they begin, and some more. */
const AHEAD = 42;

/** Whether its clock matters today: a night of yesterday's may still go on. */
const isOfNow = (shift: RosterShift, now: Date) =>
  isOfToday(shift, now) || (dayOf(shift) < dayThere(shift, now) && !factsOf(shift, now).isOver);

/** The roster names who has clocked in; whether somebody counts as absent stands with their attendance. */
async function withAttendance(shift: RosterShift, signal: AbortSignal): Promise<RosterShift> {
  const attendance = await rosterService.getAttendanceForSlot(shift._id, signal).catch(() => undefined);
  return attendance ? { ...shift, attendance } : shift;
}

async function loadShifts(signal: AbortSignal): Promise<RosterShift[]> {
  const now = serverNow();
  const day = toIsoDay(now);
  const shifts = await rosterService.getMyRoster({ from: addDays(day, -1), to: addDays(day, AHEAD) }, signal);
  return Promise.all(
    shifts
      .filter(({ status }) => status !== 'cancelled')
      .map(shift => (isOfNow(shift, now) ? withAttendance(shift, signal) : shift)),
  );
}

/** A person's own shifts, what others offer them or ask of them, and the clock by which all of it is judged. */
export function useMyShifts(user: StoredSessionUser) {
  const now = useMinute();
  const day = useToday();
  const changes = [ROSTERS];
  const roster = useLoaded({ view: [day], load: loadShifts, changes });
  const offers = useLoaded({ load: rosterService.getMyOpenShifts, changes });
  const swaps = useLoaded({ load: rosterService.getMySwaps, changes });
  const reload = async () => {
    await Promise.all([roster.reload(), offers.reload(), swaps.reload()]);
  };
  useLive(staffingLiveUpdates, { refresh: reload });

  const isThere = useAllThere(roster, offers, swaps);

  const shifts = roster.data ?? [];
  const ownIds = ownIdentifiers(user, shifts);
  return {
    ownIds,
    now,
    roster,
    offers,
    swaps,
    /** Everything has come once, or failed: until then no list is drawn. */
    isThere,
    reload,
    /** Those that go on or come. */
    upcoming: upcomingShifts(shifts, now),
    next: nextShift(shifts, now),
    // Whose request it is shows only beside the own shifts.
    ...sortSwaps((roster.data && swaps.data) ?? [], ownIds, now),
  };
}
export type MyShifts = ReturnType<typeof useMyShifts>;
