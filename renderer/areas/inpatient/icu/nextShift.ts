import { type RosterShift, rosterService } from '#areas/staff/services/rosterService';
import { shiftTimes } from '#areas/staff/shared/my-shifts/shiftRules';
import { asText, firstOf, idOf, isRecord } from '#core/kit/answers';
import { addDays, hospitalDay, parseDay, parseMoment, timeNow } from '#core/kit/dates';
import type { IcuCoverage } from '../services/icuAdmissionsService';

const AHEAD = 28;

/** When somebody who covers no unit today works there next. */
export async function findNextShift(
  coverage: IcuCoverage | undefined,
  signal?: AbortSignal,
  now = timeNow().getTime(),
): Promise<RosterShift | null> {
  const units = (Array.isArray(coverage?.facilityUnits) ? coverage.facilityUnits : []).map(idOf);
  if (coverage?.scope !== 'none' || units.length === 0) return null;
  const day = hospitalDay();
  const shifts = await rosterService.getMyRoster({ from: day, to: addDays(day, AHEAD) }, signal);
  const startOf = (shift: RosterShift) => parseMoment(shift.shiftStart)?.getTime() ?? 0;
  const coming = shifts
    .filter(shift => units.includes(asText(shift.unitId)))
    .filter(shift => (parseMoment(shift.shiftEnd)?.getTime() ?? 0) > now)
    .sort((a, b) => startOf(a) - startOf(b));
  return coming[0] ?? null;
}

/** "Mon, 5 Jan · Morning 07:00–15:00 · Intensive Care Unit" */
export function shiftText(shift: RosterShift): string {
  const day = parseDay(asText(shift.shiftDate).slice(0, 10));
  const date = day?.toLocaleDateString(undefined, { weekday: 'short', day: 'numeric', month: 'short' });
  const { label, code } = isRecord(shift.shiftDefinition) ? shift.shiftDefinition : {};
  return [date, `${firstOf(label, code) ?? 'Shift'} ${shiftTimes(shift)}`, shift.unitName]
    .filter(Boolean)
    .join(' · ');
}
