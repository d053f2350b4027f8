import type { Call } from '#servers/kit/routes';
import { zoneOf } from '#servers/kit/wallClock';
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
