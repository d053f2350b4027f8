/*
 * Builds a row from what the booking itself holds of the patient, passes it to `useWholePatient`,
 * and looks up the allergies for the patient that comes back.
 */
import { useMemo } from 'react';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { useWholePatient } from '#areas/patients/shared/useWholePatient';
import type { TheatreBooking } from '../services/theatreBooking';

/** Whose operation it is, with what their own record says of them now. */
export function useBookingPatient({
  patientId,
  patientNameSnapshot,
  patientFacts,
}: Pick<TheatreBooking, 'patientId' | 'patientNameSnapshot'> &
  Partial<Pick<TheatreBooking, 'patientFacts'>>) {
  // Id and name come after the spread, so they win over the same keys in `patientFacts`.
  const row = useMemo(
    () => ({ ...patientFacts, _id: patientId, id: patientId, name: patientNameSnapshot }),
    [patientId, patientNameSnapshot, patientFacts],
  );
  const patient = useWholePatient(row);
  return { patient, ...usePatientAllergies(patient) };
}
