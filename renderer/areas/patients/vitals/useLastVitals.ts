import { readingWhen } from '#core/clinical/vitalLimits';
import { asText, idOf } from '#core/kit/answers';
import { useLoaded } from '#ui/data/useLoaded';
import type { PatientLike } from '#ui/people/patientFacts';
import { patientVitals } from '../services/patientVitals';
import { latestVitals } from '../shared/vitals/latestVitals';
import { snapshotOf, vitalTilesOf } from '../shared/vitals/vitalSeverity';
import type { EntryType } from './vitalsEntryRules';

/** What was measured last of each vital and when: "118/76, 14:10". Undefined while nobody knows. */
export type LastVitals = Partial<Record<EntryType, string>> | undefined;

/** The answer with the latest readings, in the words of the tabs. */
export function lastVitalsIn(answer: unknown): NonNullable<LastVitals> {
  const latest = latestVitals(answer);
  const tiles = vitalTilesOf(snapshotOf(latest)).map(({ series, shown, day }) => {
    const type = series === 'temp' ? 'temperature' : series;
    return [type, shown && [shown, day].filter(Boolean).join(', ')] as const;
  });
  const { painScore, measuredAt } = latest ?? {};
  const pain = painScore === undefined ? [] : [`${painScore}/10`, readingWhen(measuredAt?.pain)];
  return Object.fromEntries([...tiles, ['pain', pain.filter(Boolean).join(', ')]].filter(([, text]) => text));
}

/** Beside them a slip of the finger shows before it is saved. */
export function useLastVitals(patient: PatientLike & { _id?: unknown; id?: unknown }) {
  const id = idOf(patient) || asText(patient.patientId);
  return useLoaded({
    choice: [id],
    when: id !== '',
    changes: ['patient-vitals'],
    load: async signal => lastVitalsIn(await patientVitals.getLatestVitalsSnapshot(id, signal)),
  });
}
