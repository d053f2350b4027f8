import { useMemo } from 'react';
import { type AllergyState, allergyState } from '#core/clinical/allergyState';
import { expectList, idOf } from '#core/kit/answers';
import { formatTime } from '#core/kit/dates';
import { useLoaded } from '#ui/data/useLoaded';
import { patientService } from './patientService';

interface PatientAllergies {
  allergies: AllergyState;
  onRetry: () => void;
}

/**
 * What is known of a patient's allergies, kept up to date while the screen is open. It fits the patient's bar:
 * `<PatientBar patient={patient} {...usePatientAllergies(patient)} />`
 */
export function usePatientAllergies(
  patient: { _id?: unknown; id?: unknown; allergies?: unknown } | null | undefined,
): PatientAllergies {
  const patientId = idOf(patient);
  const entries = useLoaded({
    choice: [patientId],
    when: patientId !== '',
    load: async signal => expectList(await patientService.getAllergies(patientId, signal)),
    changes: ['allergies', 'patients'],
    every: 60_000,
  });
  const listed = patient?.allergies;
  const { data, loading, error, fromCache, loadedAt } = entries;
  const oldness = fromCache
    ? 'copy on this device, may be out of date'
    : error
      ? `as of ${formatTime(loadedAt)}`
      : undefined;
  const allergies = useMemo((): AllergyState => {
    if (loading && !data) return { kind: 'loading' };
    return allergyState({ entries: data ?? null, listed, oldness: data && oldness });
  }, [data, loading, oldness, listed]);
  return { allergies, onRetry: entries.reload };
}
