import { getCurrentShift } from '#areas/nursing/services/shifts';
import type { Call } from '#servers/kit/routes';
import { onTheWall, zoneOf } from '#servers/kit/wallClock';
import { timesIn } from './book';
import { settingsOf } from './generation';

/**
 * The clock by which a hospital gives medicines and changes shifts: as its administrators have set it, else that of its
 * shift times. Two computers in different time zones must not name different doses for one order.
 */
export function hospitalClock(call: Call): Pick<Call, 'headers'> {
  const shifts = timesIn(call).by('facilityId', call.facilityId);
  const zone = settingsOf(call).timezone || shifts.find(({ timezone }) => timezone)?.timezone;
  return { headers: { 'x-timezone': zone || zoneOf(call) } };
}

/** Whose patients they are now: a computer in another time zone must not ring the nurse of another shift. */
export const currentShift = (call: Call, moment?: Date) =>
  getCurrentShift(onTheWall(hospitalClock(call), moment));
