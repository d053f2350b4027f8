import { appointmentsService } from '#areas/frontdesk/services/appointmentsService';
import { getCurrentUser } from '#core/session/sessionStore';
import { fitsList, identityOf, isMine } from '../appointments/doctorAppointments';

/** The visit has ended, and with it the appointment that it was for: others wait for their turn. */
export async function endAppointment(patientId: string): Promise<void> {
  const me = identityOf({ ...getCurrentUser() });
  const rows = await appointmentsService.getByPatient(patientId);
  const running = rows.find(row => fitsList(row, 'today', 'in_progress') && isMine(row, me));
  if (running) await appointmentsService.complete(running._id);
}
