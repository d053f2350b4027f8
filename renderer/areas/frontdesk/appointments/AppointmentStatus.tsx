import { inCapitals } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import type { Appointment } from '../services/appointment';
import { isLeftByDeath, isRefusedBooking } from '../shared/appointmentRules';
import { APPOINTMENT_STATUSES } from '../vocabulary';

type State = Pick<Appointment, '_id' | '_syncFailed' | 'status' | 'isDeceased'>;

/** How far an appointment has come. A state that this version does not know shows in the server's own words. */
export function AppointmentStatus({ of: appointment }: { of: State }) {
  if (isRefusedBooking(appointment)) return <Tag color="critical">Not booked</Tag>;
  if (isLeftByDeath(appointment)) return <Tag color="neutral">Deceased</Tag>;
  const { status = 'pending' } = appointment.status ? appointment : {};
  if (APPOINTMENT_STATUSES.has(status)) return <APPOINTMENT_STATUSES.Badge of={status} />;
  return <Tag color={APPOINTMENT_STATUSES.color('scheduled')}>{inCapitals(status)}</Tag>;
}
