import { lengthText } from '#core/display/lengths';
import { asText } from '#core/kit/answers';
import { parseMoment, timeNow } from '#core/kit/dates';
import { criticalFindings } from '../services/criticalFindings';
import type { EmergencyVisit } from '../services/emergencyService';
import { levelOf } from '../vocabulary';

/**
 * Most urgent first; whoever has critical values, and then whoever was judged by nobody, stands above all but the first
 * level. Then the longest wait.
 */
export function byUrgency(visits: readonly EmergencyVisit[]): EmergencyVisit[] {
  const rank = (visit: EmergencyVisit) => {
    const level = levelOf(visit.priority) ?? 1.5;
    return level > 1.4 && criticalFindings(visit).length > 0 ? 1.4 : level;
  };
  const came = (visit: EmergencyVisit) => parseMoment(visit.arrivalDate)?.getTime() ?? 0;
  return visits.toSorted((a, b) => rank(a) - rank(b) || came(a) - came(b));
}

/** "2 h 10 min" since somebody came. */
export function waitText(arrival: unknown, now = timeNow().getTime()): string {
  const came = parseMoment(asText(arrival))?.getTime();
  return came === undefined ? '—' : lengthText((now - came) / 60_000);
}
