import { Text } from '@mantine/core';
import { appointmentsService } from '#areas/frontdesk/services/appointmentsService';
import { getCurrentUser } from '#core/session/sessionStore';
import { useLoaded } from '#ui/data/useLoaded';
import { identityOf } from '../appointments/doctorAppointments';
import { appointmentSeen } from './endAppointment';

/** Why they have come, as the desk has heard it. */
export function ToldAtDesk({ patientId }: { patientId: string }) {
  const appointment = useLoaded({
    choice: [patientId],
    when: patientId !== '',
    load: async signal => {
      const rows = await appointmentsService.getByPatient(patientId, signal);
      return { reason: appointmentSeen(rows, identityOf({ ...getCurrentUser() }))?.reasonForVisit };
    },
  });
  const reason = appointment.data?.reason;
  return reason ? (
    <Text size="sm" c="dimmed">
      At registration: {reason}
    </Text>
  ) : null;
}
