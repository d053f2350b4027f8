import type { Appointment } from '#areas/frontdesk/services/appointment';
import { appointmentsService } from '#areas/frontdesk/services/appointmentsService';
import { getCurrentUser } from '#core/session/sessionStore';
import { type DoctorIdentity, fitsList, identityOf, isMine } from '../appointments/doctorAppointments';

/** Whoever was taken from the worklist, without "Start", has been seen all the same. */
const PRESENT = ['in_progress', 'paused', 'checked_in'];

/** The appointment that a visit of today was for. */
export const appointmentSeen = (rows: readonly Appointment[], me: DoctorIdentity): Appointment | undefined =>
  PRESENT.map(status => rows.find(row => fitsList(row, 'today', status) && isMine(row, me))).find(Boolean);

/** The visit has ended, and with it the appointment that it was for: others wait for their turn. */
export async function endAppointment(patientId: string): Promise<void> {
  const rows = await appointmentsService.getByPatient(patientId);
  const seen = appointmentSeen(rows, identityOf({ ...getCurrentUser() }));
  if (!seen) return;
  if (seen.status === 'checked_in') await appointmentsService.start(seen._id);
  await appointmentsService.complete(seen._id);
}
