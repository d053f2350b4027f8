import { keptItem } from '#core/cache/keptItem';
import { isRefusal } from '#core/http/ApiError';
import { getApiFacilityId } from '#core/http/request';
import { asText, inside } from '#core/kit/answers';
import { useFacilityClock } from '#ui/data/useFacilityClock';
import { useLoaded } from '#ui/data/useLoaded';
import { morningOf } from './onCallDay';
import { ROSTERS, rosterService } from './rosterService';

/** A hospital's shifts begin at the same hours for years. */
const SELDOM = 5 * 60_000;

interface HospitalClock {
  /** As its administrators have set it, else that of its shift times: the servers go by the same. */
  zone?: string;
  /** When the first morning shift begins. */
  morning: string;
}

/** A page that is loaded anew while its server fails would go by this computer's clock, and tell nobody. */
const lastKnown = () =>
  keptItem(`velto_hospital_clock_${getApiFacilityId()}`, (stored): HospitalClock | undefined => {
    const { zone, morning } = inside(stored);
    return morning ? { zone: asText(zone) || undefined, morning: asText(morning) } : undefined;
  });

export async function loadHospitalClock(signal?: AbortSignal): Promise<HospitalClock> {
  const last = lastKnown();
  try {
    const clock = await readHospitalClock(signal);
    last.write(clock);
    return clock;
  } catch (error) {
    const known = last.read();
    if (known) return known;
    throw error;
  }
}

async function readHospitalClock(signal?: AbortSignal): Promise<HospitalClock> {
  const [shifts, set] = await Promise.all([
    rosterService.getShiftDefinitions(signal),
    rosterService.getFacilityTimezone({}, signal).catch(error => {
      // When it fails once, the clock that was known stays.
      if (!isRefusal(error)) throw error;
    }),
  ]);
  const ofShifts = shifts.find(({ timezone }) => timezone)?.timezone;
  return { zone: (set?.configured && set.timezone) || ofShifts, morning: morningOf(shifts) };
}

const useHospitalClock = (when = true): HospitalClock =>
  useLoaded({
    when,
    load: loadHospitalClock,
    changes: [ROSTERS],
    every: SELDOM,
    remember: 'clock of the hospital',
  }).data ?? { morning: morningOf([]) };

/** For what is loaded once, such as a paper. */
export const loadRosterZone = async (signal?: AbortSignal): Promise<string | undefined> =>
  (await loadHospitalClock(signal)).zone;

/** The time zone of the hospital's clock, where it is known. */
export const useRosterZone = (when?: boolean): string | undefined => useHospitalClock(when).zone;

/**
 * What the facility's clock shows, and when its first morning shift begins. Whom to ring depends on both, and a computer may
 * be set to another time zone.
 */
export function useRosterClock(): { now: Date; morning: string } {
  const { zone, morning } = useHospitalClock();
  const { day, time } = useFacilityClock(zone);
  return { now: new Date(`${day}T${time}:00`), morning };
}
