import { getCurrentShift } from '#areas/nursing/services/shifts';
import type { Call } from '#servers/kit/routes';
import { onTheWall, todayOf, zoneOf } from '#servers/kit/wallClock';
import { timesIn } from './book';
import { settingsOf } from './generation';
import { addDays } from './times';

/**
 * The clock by which a hospital gives medicines and changes shifts: as its administrators have set it, else that of its
 * shift times. Two computers in different time zones must not name different doses for one order.
 */
export function hospitalClock(call: Call, facilityId: unknown = call.facilityId): Pick<Call, 'headers'> {
  const { timezone } = settingsOf(call, String(facilityId));
  const shifts = timesIn(call).by('facilityId', facilityId);
  const zone = timezone || shifts.find(each => !each.isRetired && each.timezone)?.timezone;
  return { headers: { 'x-timezone': zone || zoneOf(call) } };
}

/** Of a turn today or tomorrow people hear in any case: nobody would come to it. */
export const isSoon = (call: Call, day: string): boolean =>
  day.slice(0, 10) <= addDays(todayOf(hospitalClock(call)), 1);

/** Whose patients they are now: a computer in another time zone must not ring the nurse of another shift. */
export const currentShift = (call: Call, moment?: Date, facilityId?: unknown) =>
  getCurrentShift(onTheWall(hospitalClock(call, facilityId), moment));
