import type { Appointment } from '#areas/frontdesk/services/appointment';
import { appointmentsService } from '#areas/frontdesk/services/appointmentsService';
import { today, toIsoDay } from '#core/kit/dates';
import { getCurrentUser } from '#core/session/sessionStore';
import { type DoctorIdentity, identityOf, isMine, momentOf } from '../appointments/doctorAppointments';

/** Whoever was taken from the worklist, without "Start", has been seen all the same. */
const PRESENT = ['in_progress', 'paused', 'checked_in'];

/** The appointment that a visit of that day was for. */
export function appointmentSeen(
  rows: readonly Appointment[],
  me: DoctorIdentity,
  day = today(),
): Appointment | undefined {
  const own = rows.filter(row => {
    const moment = momentOf(row);
    return isMine(row, me) && (!moment || toIsoDay(moment) === day);
  });
  return PRESENT.map(status => own.find(row => row.status === status)).find(Boolean);
}

const live = { noOffline: true };

/** The visit has ended, and with it the appointment that it was for: others wait for their turn. */
export async function endAppointment(patientId: string, day: string): Promise<void> {
  const rows = await appointmentsService.getByPatient(patientId, undefined, live);
  const seen = appointmentSeen(rows, identityOf({ ...getCurrentUser() }), day);
  if (!seen) return;
  if (seen.status === 'checked_in') await appointmentsService.start(seen._id, {}, live);
  await appointmentsService.complete(seen._id, {}, live);
}
