import { useMemo } from 'react';
import { clinicalMasterDataService } from '#areas/facility/services/clinicalMasterDataService';
import { MEDICATION_FREQUENCIES, MEDICATION_ROUTES } from '#areas/pharmacy/vocabulary';
import { asText, firstOf, isRecord } from '#core/kit/answers';
import { useLoaded } from '#ui/data/useLoaded';
import { normaliseRoute } from './prescriptionDraft';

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

const choicesOf = (list: readonly unknown[]): Choice[] =>
  list.map(choiceOf).filter(({ value, label }) => value !== '' && label !== '');

const CUSTOM = { value: 'custom', label: 'Custom' };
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
  return useMemo(() => {
    // Other codes would mean nothing to whoever gives the medicine.
    const known = frequencies.data?.filter(({ value }) => KNOWN.has(value)) ?? [];
    // What no code says, such as once a week, has to be written all the same.
    const others = known.some(({ value }) => value === 'custom') ? [] : [CUSTOM];
    const ways = (routes.data ?? []).map(({ value, label }) => ({ value: normaliseRoute(value), label }));
    const byValue = new Map(ways.toReversed().map(way => [way.value, way]));
    return {
      frequencies: known.length > 0 ? [...known, ...others] : MEDICATION_FREQUENCIES,
      routes: ways.length > 0 ? ways.filter(way => byValue.get(way.value) === way) : MEDICATION_ROUTES,
    };
  }, [frequencies.data, routes.data]);
}
