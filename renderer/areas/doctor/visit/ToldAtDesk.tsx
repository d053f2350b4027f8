import { Text } from '@mantine/core';
import { isOpenEdVisit } from '#areas/emergency/services/emergencyRules';
import { appointmentsService } from '#areas/frontdesk/services/appointmentsService';
import { useEmergencyVisits } from '#areas/patients/shared/usePresentVisit';
import { getCurrentUser } from '#core/session/sessionStore';
import { useLoaded } from '#ui/data/useLoaded';
import { identityOf } from '../appointments/doctorAppointments';
import { appointmentSeen } from './endAppointment';

/** Why they have come, as the desk or the emergency department has heard it. */
export function ToldAtDesk({ patientId }: { patientId: string }) {
  const appointment = useLoaded({
    choice: [patientId],
    when: patientId !== '',
    load: async signal => {
      const rows = await appointmentsService.getByPatient(patientId, signal);
      return { reason: appointmentSeen(rows, identityOf({ ...getCurrentUser() }))?.reasonForVisit };
    },
  });
  const emergency = useEmergencyVisits(patientId).data?.find(isOpenEdVisit);
  const told = emergency && [emergency.chiefComplaint, emergency.triageAssessment.presentingComplaint];
  const reason = told ? [...new Set(told)].filter(Boolean).join(' · ') : appointment.data?.reason;
  return reason ? (
    <Text size="sm" c="dimmed">
      At registration: {reason}
    </Text>
  ) : null;
}
