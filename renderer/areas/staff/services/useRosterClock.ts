import { useState } from 'react';
import { wallTimeOf } from '#core/display/facilityTime';
import { isRefusal } from '#core/http/ApiError';
import { serverNow } from '#core/http/serverTime';
import { type HospitalClock, keepHospitalClock, lastHospitalClock } from '#core/session/hospitalClock';
import { useFacilityClock } from '#ui/data/useFacilityClock';
import { useLoaded } from '#ui/data/useLoaded';
import { morningOf } from './onCallDay';
import { ROSTERS, rosterService } from './rosterService';

/** A hospital's shifts begin at the same hours for years. */
const SELDOM = 5 * 60_000;

export async function loadHospitalClock(signal?: AbortSignal): Promise<HospitalClock> {
  try {
    const clock = await readHospitalClock(signal);
    keepHospitalClock(clock);
    return clock;
  } catch (error) {
    const known = lastHospitalClock().read();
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

interface Days {
  startDate: string;
  endDate: string;
}

/** Its days stand at today until somebody has typed others. */
export type TypedDays<Form extends Days> = Omit<Form, keyof Days> & Partial<Days>;

/**
 * For a form that begins with today, by the hospital's clock: that may be known only after the form has opened. Past midnight the
 * form goes on to mean the day on which it was opened.
 */
export function useFormDays() {
  const zone = useRosterZone();
  const [openedAt] = useState(serverNow);
  const first = wallTimeOf(openedAt, zone)?.day ?? '';
  return {
    today: useFacilityClock(zone).day,
    whole: <Form extends Days>({ startDate = first, endDate = first, ...form }: TypedDays<Form>) =>
      ({ ...form, startDate, endDate }) as unknown as Form,
  };
}
