import { keptItem } from '#core/cache/keptItem';
import { momentAt, wallTimeOf } from '#core/display/facilityTime';
import { getApiFacilityId } from '#core/http/request';
import { asText, inside } from '#core/kit/answers';
import { followHospital } from '#core/kit/dates';

export interface HospitalClock {
  /** As its administrators have set it, else that of its shift times: the servers go by the same. */
  zone?: string;
  /** When the first morning shift begins. */
  morning: string;
}

/** A page that is loaded anew while its server fails would go by this computer's clock, and tell nobody. */
export const lastHospitalClock = () =>
  keptItem(`velto_hospital_clock_${getApiFacilityId()}`, (stored): HospitalClock | undefined => {
    const { zone, morning } = inside(stored);
    return morning ? { zone: asText(zone) || undefined, morning: asText(morning) } : undefined;
  });

const followers = new Set<() => void>();
export function followHospitalClock(tell: () => void): () => void {
  followers.add(tell);
  return () => void followers.delete(tell);
}

export function keepHospitalClock(clock: HospitalClock): void {
  lastHospitalClock().write(clock);
  for (const tell of followers) tell();
}

/** Nothing where nobody knows it, or this computer does not know the zone: then its own clock counts. */
export function hospitalZone(): string | undefined {
  const zone = lastHospitalClock().read()?.zone;
  return zone && wallTimeOf(0, zone) ? zone : undefined;
}

/** The moment at which the hospital's clock shows a day and a time, as people type them; empty where they name none. */
export const hospitalMoment = (day: string, time: string): string => momentAt(day, time, hospitalZone());

followHospital(moment => {
  const zone = hospitalZone();
  const wall = zone && wallTimeOf(moment, zone);
  return wall ? new Date(`${wall.day}T${wall.time}`) : moment;
});
