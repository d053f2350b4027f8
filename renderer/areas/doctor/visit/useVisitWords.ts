import { useMemo } from 'react';
import { clinicalMasterDataService } from '#areas/facility/services/clinicalMasterDataService';
import { useLoaded } from '#ui/data/useLoaded';
import {
  COMPLAINT_CATEGORIES,
  DIAGNOSES,
  type PickerOption,
  pickerOptions,
  SYMPTOMS,
  withoutCategories,
} from './visitWords';

type Read = (signal?: AbortSignal) => Promise<readonly unknown[]>;

function useWords(name: string, read: Read, prefix: string, builtIn: readonly PickerOption[]) {
  const found = useLoaded({
    remember: `visit ${name}`,
    every: 0,
    load: async signal => pickerOptions(await read(signal), prefix),
  });
  return found.data?.length ? found.data : builtIn;
}

/** What is complained of, found and diagnosed here most; the usual words until the server has said. */
export function useVisitWords() {
  const { getTrendingComplaintCategories, getTrendingSymptoms, getTrendingDiagnoses } =
    clinicalMasterDataService;
  const categories = useWords('complaints', getTrendingComplaintCategories, 'cat', COMPLAINT_CATEGORIES);
  const symptoms = useWords('symptoms', getTrendingSymptoms, 'sym', SYMPTOMS);
  const diagnoses = useWords('diagnoses', getTrendingDiagnoses, 'diag', DIAGNOSES);
  return useMemo(
    () => ({
      categories,
      diagnoses,
      symptoms: withoutCategories(symptoms, categories),
      // A server knows the codes that it offers itself.
      accepted: new Set([...COMPLAINT_CATEGORIES, ...categories].map(({ code }) => code)),
    }),
    [categories, symptoms, diagnoses],
  );
}
