import { useFacilityClock } from '#ui/data/useFacilityClock';
import { useLoaded } from '#ui/data/useLoaded';
import { morningOf } from './onCallDay';
import { ROSTERS, rosterService } from './rosterService';

/** A hospital's shifts begin at the same hours for years. */
const SELDOM = 5 * 60_000;

/**
 * What the facility's clock shows, and when its first morning shift begins. Whom to ring depends on both, and a computer may
 * be set to another time zone.
 */
export function useRosterClock(): { now: Date; morning: string } {
  const shifts = useLoaded({
    load: signal => rosterService.getShiftDefinitions(signal),
    changes: [ROSTERS],
    every: SELDOM,
    remember: 'first morning shift',
  });
  const known = shifts.data ?? [];
  const { day, time } = useFacilityClock(known.find(({ timezone }) => timezone)?.timezone);
  return { now: new Date(`${day}T${time}:00`), morning: morningOf(known) };
}
