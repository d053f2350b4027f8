import { useMemo } from 'react';
import { type AllergyState, allergyState } from '#core/clinical/allergyState';
import { byServers } from '#core/http/serverTime';
import { type Fields, idOf } from '#core/kit/answers';
import { formatTime } from '#core/kit/dates';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { patientService } from './patientService';
import { usePatientRecord } from './usePatientRecord';

interface PatientAllergies {
  allergies: AllergyState;
  onRetry: () => void;
}

/** The records of somebody's allergies, kept up to date while the screen is open. */
export const useAllergyRecords = (patientId: string): LoadedState<Fields[]> =>
  useLoaded({
    shared: 'allergies of a patient',
    choice: [patientId],
    when: patientId !== '',
    load: signal => patientService.getAllergies(patientId, signal),
    changes: ['allergies', 'patients'],
  });

/** What the records, as far as they are loaded, and the patient's own list say together, with what stands beside it. */
export function useAllergyState(
  records: LoadedState<Fields[]>,
  listed: unknown,
  beside: readonly Fields[] | undefined,
): AllergyState {
  const { data, loading, error, fromCache, loadedAt } = records;
  const oldness = fromCache
    ? 'copy on this device, may be out of date'
    : error
      ? `as of ${formatTime(byServers(loadedAt))}`
      : undefined;
  return useMemo((): AllergyState => {
    if (loading && !data) return { kind: 'loading' };
    return { ...allergyState({ entries: data ?? null, listed, oldness: data && oldness }), beside };
  }, [data, loading, oldness, listed, beside]);
}

/** For `Below`: what stands under the allergies is seen once they have come. */
export const awaited = (state: AllergyState) => ({
  data: state.kind === 'loading' ? undefined : state,
  error: null,
  waiting: false,
});

type WithAllergies = { _id?: unknown; id?: unknown; allergies?: unknown } | null | undefined;

/**
 * What is known of a patient's allergies, kept up to date while the screen is open. It fits the patient's bar:
 * `<PatientBar patient={patient} {...usePatientAllergies(patient)} />`
 */
export function usePatientAllergies(patient: WithAllergies): PatientAllergies {
  const records = useAllergyRecords(idOf(patient));
  // The row that was opened may lack the record's list, or be older than an allergy.
  const { data, loading, error, reload } = usePatientRecord(idOf(patient));
  const state = useAllergyState(records, data?.allergies ?? patient?.allergies, data?.allergiesBeside);
  // "Not asked" and "none" can only be said by whoever has seen both: some stand in a form or an older record alone.
  const isOpen = ['notAsked', 'none'].includes(state.kind) && data === undefined;
  const allergies: AllergyState =
    isOpen && loading ? { kind: 'loading' } : isOpen && error ? { kind: 'failed' } : state;
  return {
    allergies,
    onRetry: () => {
      void records.reload();
      void reload();
    },
  };
}
