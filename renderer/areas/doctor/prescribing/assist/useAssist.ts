import { useDebouncedValue } from '@mantine/hooks';
import { useMemo, useRef } from 'react';
import { clinicalMasterDataService } from '#areas/facility/services/clinicalMasterDataService';
import {
  type CheckedPatient,
  type DiagnosisSuggestions,
  medicationOrdersService,
  type PrescribingAvailability,
} from '#areas/pharmacy/services/medicationOrdersService';
import { useDataChanged } from '#core/events/useDataChanged';
import { useLoaded } from '#ui/data/useLoaded';
import type { PrescriptionDraft } from '../prescriptionDraft';
import type { DetectedDiagnosis } from './detectedDiagnoses';
import {
  type HeldBack,
  type MergedSuggestion,
  mergeNotSuggested,
  mergeSuggestions,
} from './medicineSuggestions';
import { availabilityQueryFor } from './stockStatus';

/** Answers that were given once are given again, for as long as what they say holds. */
function useMemory<T>(lastsMs = Number.POSITIVE_INFINITY, changes: string[] = []) {
  const answers = useRef(new Map<string, { answer: T; until: number }>()).current;
  useDataChanged(changes, () => answers.clear(), { debounceMs: 0, throttleMs: 0 });
  return async (key: string, ask: () => Promise<T>): Promise<T> => {
    const known = answers.get(key);
    if (known && known.until > Date.now()) return known.answer;
    const answer = await ask();
    answers.set(key, { answer, until: Date.now() + lastsMs });
    return answer;
  };
}

/** The catalogue's diagnoses in a free text. `detected` is null while nobody can say. */
export function useDetectedDiagnoses(typed: string): {
  loading: boolean;
  detected: DetectedDiagnosis[] | null;
} {
  const [text] = useDebouncedValue(typed.trim(), 500);
  const remember = useMemory<DetectedDiagnosis[]>();
  const found = useLoaded({
    view: [text],
    when: text !== '',
    load: signal => remember(text, () => clinicalMasterDataService.detectDiagnoses(text, signal)),
  });
  const isAnswered = text !== '' && !found.error;
  return { loading: typed.trim() !== text || found.loading, detected: (isAnswered && found.data) || null };
}

export interface MedicineSuggestions {
  suggestions: MergedSuggestion[];
  notSuggested: HeldBack[];
  patient: CheckedPatient | null;
}

interface ForDiagnosis {
  label: string;
  icdCode?: string | null;
}

const WHILE_TYPING = 15_000;
const CHECKED_AGAINST = ['patients', 'patient-vitals', 'allergies', 'medications'];
const NONE: MedicineSuggestions = { suggestions: [], notSuggested: [], patient: null };

/** Medicines for the diagnoses of now, checked against this patient. Without diagnoses only whom they are checked for. */
export function useMedicineSuggestions(
  diagnoses: readonly ForDiagnosis[],
  patientId: string,
): MedicineSuggestions {
  const key = JSON.stringify(diagnoses.map(({ label, icdCode }) => [label, icdCode ?? '']));
  const [settled] = useDebouncedValue(key, 300);
  // Meanwhile a nurse may weigh the child whom the doses are for, or hear of an allergy.
  const remember = useMemory<DiagnosisSuggestions>(WHILE_TYPING, CHECKED_AGAINST);
  const found = useLoaded({
    choice: [patientId],
    view: [settled],
    when: patientId !== '',
    changes: CHECKED_AGAINST,
    load: async signal => {
      const wanted = JSON.parse(settled) as [diagnosis: string, icdCode: string][];
      const asked = wanted.length > 0 ? wanted : [['', '']];
      return Promise.all(
        asked.map(async ([diagnosis = '', icdCode = '']) => {
          const query = { diagnosis, icdCode, patientId };
          const ask = () => medicationOrdersService.getDiagnosisSuggestions(query, signal);
          return { diagnosis, answer: await remember(JSON.stringify(query), ask).catch(() => ({})) };
        }),
      );
    },
  });
  return useMemo(() => {
    const answers: { diagnosis: string; answer: DiagnosisSuggestions }[] = found.data ?? [];
    if (answers.length === 0) return NONE;
    return {
      suggestions: mergeSuggestions(
        answers.map(({ diagnosis, answer }) => ({ diagnosis, suggestions: answer.suggestions ?? [] })),
      ),
      notSuggested: mergeNotSuggested(answers.map(({ answer }) => answer.notSuggested ?? [])),
      patient: answers.find(({ answer }) => answer.patient)?.answer.patient ?? null,
    };
  }, [found.data]);
}

/** Whether the linked pharmacy has the medicine that is being prescribed. */
export function usePrescribingAvailability(medicine: Pick<PrescriptionDraft, 'drug' | 'medicineId'>): {
  loading: boolean;
  result: PrescribingAvailability | null;
} {
  const query = availabilityQueryFor(medicine);
  const found = useLoaded({
    choice: [JSON.stringify(query)],
    when: query !== null,
    load: signal => medicationOrdersService.getPrescribingAvailability(query ?? undefined, signal),
  });
  return { loading: found.loading, result: found.data ?? null };
}
