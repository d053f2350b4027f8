import { useFacilityClock } from '#ui/data/useFacilityClock';
import { useLoaded } from '#ui/data/useLoaded';
import { morningOf } from './onCallDay';
import type { ShiftDefinition } from './rosterRecords';
import { ROSTERS, rosterService } from './rosterService';

/** A hospital's shifts begin at the same hours for years. */
const SELDOM = 5 * 60_000;

const useShiftDefinitions = () =>
  useLoaded({
    load: signal => rosterService.getShiftDefinitions(signal),
    changes: [ROSTERS],
    every: SELDOM,
    remember: 'first morning shift',
  }).data ?? [];

const zoneOf = (shifts: readonly ShiftDefinition[]) => shifts.find(({ timezone }) => timezone)?.timezone;

/** The time zone of the hospital's shifts, where it is known. */
export const useRosterZone = (): string | undefined => zoneOf(useShiftDefinitions());

/**
 * What the facility's clock shows, and when its first morning shift begins. Whom to ring depends on both, and a computer may
 * be set to another time zone.
 */
export function useRosterClock(): { now: Date; morning: string } {
  const known = useShiftDefinitions();
  const { day, time } = useFacilityClock(zoneOf(known));
  return { now: new Date(`${day}T${time}:00`), morning: morningOf(known) };
}
