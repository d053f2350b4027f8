import { useMemo } from 'react';
import { type AllergyState, allergyState, areStillLoading } from '#core/clinical/allergyState';
import { byServers } from '#core/http/serverTime';
import { type Fields, idOf } from '#core/kit/answers';
import { formatTime } from '#core/kit/dates';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { PATIENT_ALLERGIES } from '#ui/people/patientWarnings';
import { patientService } from './patientService';
import { usePatientRecord } from './usePatientRecord';

interface PatientAllergies {
  allergies: AllergyState;
  onRetry: () => void;
}

/** The records of somebody's allergies, kept up to date while the screen is open. */
export const useAllergyRecords = (patientId: string): LoadedState<Fields[]> =>
  useLoaded({
    shared: PATIENT_ALLERGIES,
    choice: [patientId],
    when: patientId !== '',
    load: signal => patientService.getAllergies(patientId, signal),
    changes: ['allergies', 'patients'],
  });

/** What the records and `listed`, whatever else names allergies, say together, with what the patient's record knows beside. */
export function useAllergyState(
  patientId: string,
  records: LoadedState<Fields[]>,
  listed: unknown,
): PatientAllergies {
  const { data, loading, error, fromCache, loadedAt } = records;
  const record = usePatientRecord(patientId);
  const beside = record.data?.allergiesBeside;
  const isAwaited = record.loading;
  const oldness = fromCache
    ? 'copy on this device, may be out of date'
    : error
      ? `as of ${formatTime(byServers(loadedAt))}`
      : undefined;
  const allergies = useMemo((): AllergyState => {
    if (loading && !data) return { kind: 'loading' };
    const state = allergyState({
      entries: data ?? null,
      listed,
      beside: beside ?? (isAwaited ? undefined : null),
      oldness: data && oldness,
    });
    if (!isAwaited) return state;
    // Some stand in a form or an older record alone: until those have come, nobody says that there are none.
    return state.kind === 'named' ? { ...state, rest: 'loading' } : { kind: 'loading' };
  }, [data, loading, oldness, listed, beside, isAwaited]);
  return {
    allergies,
    onRetry: () => {
      void records.reload();
      void record.reload();
    },
  };
}

/** For `Below`: what stands under the allergies is seen once they have come. */
export const awaited = (state: AllergyState) => ({
  data: areStillLoading(state) ? undefined : state,
  error: null,
  waiting: false,
});

type WithAllergies = { _id?: unknown; id?: unknown; allergies?: unknown } | null | undefined;

/**
 * What is known of a patient's allergies, kept up to date while the screen is open. It fits the patient's bar:
 * `<PatientBar patient={patient} {...usePatientAllergies(patient)} />`
 */
export function usePatientAllergies(patient: WithAllergies): PatientAllergies {
  const patientId = idOf(patient);
  // The row that was opened may lack the record's list, or be older than an allergy.
  const { data } = usePatientRecord(patientId);
  return useAllergyState(patientId, useAllergyRecords(patientId), data?.allergies ?? patient?.allergies);
}
