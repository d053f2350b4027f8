import type { FormerMeasure, GrowingPerson } from '#core/clinical/growth';
import { ageDaysOf } from '#core/clinical/vitalLimits';
import { useLatestWeight } from './useLatestWeight';
import { usePatientRecord } from './usePatientRecord';

/** What a new weight of a patient is compared with, for a `GrowthField`: the last one wherever it was taken, age and sex. */
export function useWeighing(patientId: string): { person: GrowingPerson; last: FormerMeasure | null } {
  const { data: patient } = usePatientRecord(patientId);
  const { data: last } = useLatestWeight(patientId);
  return {
    person: { ageDays: ageDaysOf(patient), sex: patient?.gender },
    last: last ? { value: last.kg, at: last.at } : null,
  };
}
