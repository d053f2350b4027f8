import { type PatientWarning, warningsIn } from '#core/clinical/patientWarnings';
import { idOf } from '#core/kit/answers';
import { useKnown } from '../data/useLoaded';
import type { IdentifiedPatient } from './patientIdentity';

/** Under this name the page loads a patient's record, once for all who show it. */
export const PATIENT_RECORD = 'patient record';

/** What the record says to everybody. It was loaded with the allergies, so that no screen asks for it. */
export function usePatientWarnings(patient: IdentifiedPatient): readonly PatientWarning[] {
  const record = useKnown<{ warnings?: readonly PatientWarning[] }>(PATIENT_RECORD, [idOf(patient)]);
  return record?.warnings ?? warningsIn(patient.warnings);
}
