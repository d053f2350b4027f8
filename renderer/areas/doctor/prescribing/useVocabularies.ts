import { clinicalMasterDataService } from '#areas/facility/services/clinicalMasterDataService';
import { MEDICATION_FREQUENCIES, MEDICATION_ROUTES } from '#areas/pharmacy/vocabulary';
import { asText, firstOf, isRecord } from '#core/kit/answers';
import { useLoaded } from '#ui/data/useLoaded';

export interface Choice {
  value: string;
  label: string;
}

const keyOf = (text: string) => text.trim().toLowerCase().replace(/\s+/g, '_');

/** One entry of a server's list, whatever it calls its fields. */
function choiceOf(entry: unknown): Choice {
  if (!isRecord(entry)) return { value: keyOf(asText(entry)), label: asText(entry) };
  const { value, code, id, name, label, display, displayName } = entry;
  return {
    value: asText(firstOf(value, code, id)) || keyOf(asText(name)),
    label: asText(firstOf(label, name, display, displayName, value)),
  };
}

export const choicesOf = (list: readonly unknown[]): Choice[] =>
  list.map(choiceOf).filter(({ value, label }) => value !== '' && label !== '');

const KNOWN = new Set<string>(MEDICATION_FREQUENCIES.map(({ value }) => value));

const load = (read: (signal: AbortSignal) => Promise<unknown[]>) => ({
  every: 0,
  load: async (signal: AbortSignal) => choicesOf(await read(signal)),
});

/** How often and by which way medicines are given: the facility's words, or ours until they come. */
export function useVocabularies(): { frequencies: readonly Choice[]; routes: readonly Choice[] } {
  const frequencies = useLoaded({
    remember: 'medication frequencies',
    ...load(clinicalMasterDataService.getMedicationFrequencies),
  });
  const routes = useLoaded({
    remember: 'medication routes',
    ...load(clinicalMasterDataService.getMedicationRoutes),
  });
  // Other codes would mean nothing to whoever gives the medicine.
  const known = frequencies.data?.filter(({ value }) => KNOWN.has(value));
  return {
    frequencies: known?.length ? known : MEDICATION_FREQUENCIES,
    routes: routes.data?.length ? routes.data : MEDICATION_ROUTES,
  };
}
