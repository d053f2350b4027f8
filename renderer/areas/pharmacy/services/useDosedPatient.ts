import { outsideResults } from '#areas/laboratory/services/criticalResults';
import { historyResultsOf } from '#areas/patients/services/historyResult';
import { readOfPatient } from '#areas/patients/services/patientReads';
import { patientVitals } from '#areas/patients/services/patientVitals';
import { useLatestWeight } from '#areas/patients/services/useLatestWeight';
import { usePatientRecord } from '#areas/patients/services/usePatientRecord';
import { type DosedPatient, isDosedByWeight, weightForDose } from '#core/clinical/doseLimits';
import { type KidneyFunction, kidneyFunctionIn } from '#core/clinical/kidneys';
import { ageDaysOf } from '#core/clinical/vitalLimits';
import { isRefusal } from '#core/http/ApiError';
import { asNumber } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { NOW_AND_THEN, useLoaded } from '#ui/data/useLoaded';

const NEWEST = 100;

/** What the newest results say of somebody's kidneys; null where nobody has measured them in the last year. */
async function kidneysNow(
  patientId: string,
  person: { ageDays?: number; sex: unknown },
  signal?: AbortSignal,
): Promise<KidneyFunction | null> {
  const [results, outside, heights] = await Promise.all([
    readOfPatient(patientId, id => path`/patient-medical-history/${id}/lab-results`, {
      query: { limit: NEWEST, page: 1 },
      signal,
    }),
    outsideResults(patientId, signal).catch((error: Error) => error),
    isDosedByWeight(person) ? patientVitals.getHeightHistory(patientId, 1, signal) : [],
  ]);
  const heightCm = asNumber(heights.at(-1)?.value);
  const isUnread = outside instanceof Error;
  const found = kidneyFunctionIn([...historyResultsOf(results), ...(isUnread ? [] : outside)], {
    ...person,
    heightCm,
  });
  // A hospital without outside laboratories refuses, and misses nothing.
  if (!found && isUnread && !isRefusal(outside)) throw outside;
  return found ?? null;
}

export function useKidneys(patientId: string) {
  const { data: patient } = usePatientRecord(patientId);
  const ageDays = ageDaysOf(patient);
  const sex = patient?.gender;
  return useLoaded({
    remember: 'kidneys',
    choice: [patientId],
    when: patientId !== '' && ageDays !== undefined,
    load: signal => kidneysNow(patientId, { ageDays, sex }, signal),
    changes: ['lab-results', 'diagnostic-orders'],
    // The laboratory may find a new value while somebody prescribes.
    every: NOW_AND_THEN,
  });
}

export interface DosedPatientNow {
  /** Undefined until age and weight are known, and where they could not be read. */
  body?: DosedPatient;
  isLoading: boolean;
  /** Nobody can say whether the kidneys speak against anything. */
  kidneysFailed: boolean;
}

/** What doses depend on: age, the newest weight, the kidneys. The weight of a child who has grown since is none. */
export function useDosedPatient(patientId: string): DosedPatientNow {
  const weighed = useLatestWeight(patientId);
  const record = usePatientRecord(patientId);
  const kidneys = useKidneys(patientId);
  const ageDays = ageDaysOf(record.data);
  const isKnown = record.data !== undefined && weighed.data !== undefined;
  return {
    body: isKnown
      ? {
          ageDays,
          weightKg: weightForDose(weighed.data ?? undefined, ageDays),
          eGFR: kidneys.data?.eGFR,
          doubtfulEGFR: kidneys.data?.doubtful,
        }
      : undefined,
    isLoading:
      (!isKnown && (weighed.loading || record.loading)) || (isKnown && kidneys.loading && !kidneys.data),
    kidneysFailed: kidneys.data === undefined && Boolean(kidneys.error),
  };
}
