import { Text } from '@mantine/core';
import { isOpenEdVisit } from '#areas/emergency/services/emergencyRules';
import { useEmergencyVisits } from '#areas/patients/shared/usePresentVisit';

interface ToldAtDeskProps {
  patientId: string;
  /** Of the appointment for which they are seen. */
  reason?: string;
}

/** Why they have come, as the desk or the emergency department has heard it. */
export function ToldAtDesk({ patientId, reason }: ToldAtDeskProps) {
  const emergency = useEmergencyVisits(patientId).data?.find(isOpenEdVisit);
  const told = emergency && [emergency.chiefComplaint, emergency.triageAssessment.presentingComplaint];
  const words = told ? [...new Set(told)].filter(Boolean).join(' · ') : reason;
  return words ? (
    <Text size="sm" c="dimmed">
      At registration: {words}
    </Text>
  ) : null;
}
