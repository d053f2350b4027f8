import { type PatientWarning, warningInWords, warningsIn } from '#core/clinical/patientWarnings';
import { useDisplayPreferences } from '#core/display/useDisplayPreferences';
import { isRefusal } from '#core/http/ApiError';
import { idOf } from '#core/kit/answers';
import { useKnown } from '../data/useLoaded';
import type { IdentifiedPatient } from './patientIdentity';

/** Under this name the page loads a patient's record, once for all who show it. */
export const PATIENT_RECORD = 'patient record';
/** And under this one the allergies. */
export const PATIENT_ALLERGIES = 'allergies of a patient';

/** Silence would read as "nothing to know of". */
export const NOT_LOADED: PatientWarning = { kind: 'unknown', text: 'Warnings not loaded', isUrgent: false };

/** Until the record has come, the list from which it was opened knows what is dangerous. */
function knownBefore({ warnings, criticalFindings }: IdentifiedPatient): PatientWarning[] {
  const sent = warningsIn(warnings);
  if (sent.length > 0 || !Array.isArray(criticalFindings)) return sent;
  return warningsIn(criticalFindings.map(text => ({ kind: 'result', text, isUrgent: true })));
}

/** What the record says to everybody. It was loaded with the allergies, so that no screen asks for it. */
export function usePatientWarnings(patient: IdentifiedPatient): readonly PatientWarning[] {
  useDisplayPreferences();
  const { data, error, fromCache } = useKnown<{ warnings?: readonly PatientWarning[] }>(PATIENT_RECORD, [
    idOf(patient),
  ]);
  const told = (data?.warnings ?? knownBefore(patient)).map(each => ({
    ...each,
    text: warningInWords(each.text),
  }));
  // A refusal is an answer: whoever may not open the record reads none of it. The device may know no more than a list said.
  const isMissing = data ? fromCache && !data.warnings : error && !isRefusal(error);
  return isMissing ? [...told, NOT_LOADED] : told;
}
