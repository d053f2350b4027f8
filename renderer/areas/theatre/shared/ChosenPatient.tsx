import { Paper } from '@mantine/core';
import { useMemo } from 'react';
import { idOf } from '#core/kit/answers';
import type { FoundPatient } from '#ui/inputs/PatientSearch';
import { PatientLine } from '#ui/people/PatientBar';
import { patientName } from '#ui/people/patientFacts';
import { useBookingPatient } from './useBookingPatient';

/** Whom an operation is booked for, with allergies, before anything is sent. */
export function ChosenPatient({ patient }: { patient: FoundPatient | null }) {
  const named = useMemo(
    () => ({ patientId: idOf(patient), patientNameSnapshot: patient ? patientName(patient) : '' }),
    [patient],
  );
  const { patient: whole, allergies } = useBookingPatient(named);
  if (!patient) return null;
  return (
    // Warnings come later than the name: the fields below stay where they are.
    <Paper withBorder p="xs" mb="md" mih={58}>
      <PatientLine patient={whole} allergies={allergies} />
    </Paper>
  );
}
