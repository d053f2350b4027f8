import { birthCalls } from '#areas/registries/services/birthCalls';
import { parseMoment, toIsoDay } from '#core/kit/dates';
import { isBirthManagementEnabled } from '#core/session/sessionStore';
import { isObstetric } from '../services/obstetricOperations';
import type { TheatreBooking } from '../services/theatreBooking';

/** Whether a baby is born in an operation, and this hospital registers births. */
export const bringsBirth = ({
  procedureNameSnapshot,
}: Pick<TheatreBooking, 'procedureNameSnapshot'>): boolean =>
  isBirthManagementEnabled() && isObstetric(procedureNameSnapshot);

const dayOf = (value: string) => {
  const moment = parseMoment(value);
  return moment ? toIsoDay(moment) : '';
};

/** Whether a birth of this day stands in the register already; where nobody can tell, it does not. */
export async function isBirthRegistered(booking: TheatreBooking): Promise<boolean> {
  const births = await birthCalls.getMotherOutcomes(booking.patientId).catch(() => []);
  const begun = dayOf(booking.actualStartTime || booking.scheduledStart);
  return births.some(({ bornAt }) => dayOf(bornAt) >= begun);
}
