import { useMemo, useState } from 'react';
import { clinicalMasterDataService } from '#areas/facility/services/clinicalMasterDataService';
import { useAllThere } from '#ui/data/useAllThere';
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

/** Nothing until they are settled: another word that came late would be picked in place of the one that stood there. */
function useWords(name: string, read: Read, prefix: string, builtIn: readonly PickerOption[]) {
  const found = useLoaded({
    remember: `visit ${name}`,
    every: 0,
    load: async signal => pickerOptions(await read(signal), prefix),
  });
  const isThere = useAllThere(found);
  const [settled, settle] = useState<readonly PickerOption[]>();
  if (isThere && !settled) settle(found.data?.length ? found.data : builtIn);
  return settled;
}

/** What is complained of, found and diagnosed here most; the usual words where the server does not say it in time. */
export function useVisitWords() {
  const { getTrendingComplaintCategories, getTrendingSymptoms, getTrendingDiagnoses } =
    clinicalMasterDataService;
  const categories = useWords('complaints', getTrendingComplaintCategories, 'cat', COMPLAINT_CATEGORIES);
  const symptoms = useWords('symptoms', getTrendingSymptoms, 'sym', SYMPTOMS);
  const diagnoses = useWords('diagnoses', getTrendingDiagnoses, 'diag', DIAGNOSES);
  return useMemo(
    () => ({
      categories: categories ?? [],
      diagnoses: diagnoses ?? [],
      symptoms: withoutCategories(symptoms ?? [], categories ?? []),
      // A server knows the codes that it offers itself.
      accepted: new Set([...COMPLAINT_CATEGORIES, ...(categories ?? [])].map(({ code }) => code)),
      /** For what stands `Below` them. */
      settled: {
        data: (categories && symptoms && diagnoses && 'settled') || undefined,
        error: null,
        waiting: false,
      },
    }),
    [categories, symptoms, diagnoses],
  );
}
