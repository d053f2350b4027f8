import { Tag } from '#ui/badges/Tag';
import type { SentAppointment } from '../services/appointment';
import { isLeftByDeath, isRefusedBooking, normaliseAppointmentStatus } from '../shared/appointmentRules';
import { APPOINTMENT_STATUSES } from '../vocabulary';

/** How far an appointment has come. A state that this version does not know shows in the server's own words. */
export function AppointmentStatus({ of: appointment }: { of: SentAppointment }) {
  if (isRefusedBooking(appointment)) return <Tag color="critical">Not booked</Tag>;
  if (isLeftByDeath(appointment)) return <Tag color="neutral">Deceased</Tag>;
  const status = normaliseAppointmentStatus(appointment) || 'pending';
  if (APPOINTMENT_STATUSES.has(status)) return <APPOINTMENT_STATUSES.Badge of={status} />;
  return <Tag color={APPOINTMENT_STATUSES.color('scheduled')}>{appointment.status}</Tag>;
}
