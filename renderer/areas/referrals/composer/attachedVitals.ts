import type { LatestVitals } from '#areas/patients/shared/vitals/latestVitals';
import type { Fields } from '#core/kit/answers';
import { timeNow } from '#core/kit/dates';

const MEASURED: readonly [name: keyof LatestVitals, time: string][] = [
  ['systolicBP', 'bp'],
  ['diastolicBP', 'bp'],
  ['heartRate', 'heartRate'],
  ['temperature', 'temp'],
  ['oxygenSaturation', 'spo2'],
  ['respiratoryRate', 'respiration'],
];
const HOUR = 3_600_000;
const ONE_ROUND = 12 * HOUR;
/** Older ones say nothing of how the patient is now; they stand in the shared history. */
const PRESENT = 24 * HOUR;

/**
 * The last round of vital signs. The latest value of each kind may be weeks older than the others, and a referral
 * carries one time for all.
 */
export function vitalsToAttach(
  latest: LatestVitals | null | undefined,
  now = timeNow().getTime(),
): Fields | undefined {
  if (!latest?.recordedAt) return undefined;
  const newest = Date.parse(latest.recordedAt);
  if (now - newest > PRESENT) return undefined;
  const times = (latest.measuredAt ?? {}) as Fields;
  const fresh = MEASURED.filter(([name, time]) => {
    const at = Date.parse(String(times[time] ?? latest.recordedAt));
    return latest[name] !== undefined && newest - at <= ONE_ROUND;
  });
  if (fresh.length === 0) return undefined;
  const values = Object.fromEntries(fresh.map(([name]) => [name, latest[name]]));
  return { ...values, temperatureUnit: 'C', recordedAt: latest.recordedAt };
}
