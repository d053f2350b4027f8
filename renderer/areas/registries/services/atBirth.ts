import { isRefusal } from '#core/http/ApiError';
import { birthCalls } from './birthCalls';
import { nicuCalls } from './nicuCalls';

/** After how many weeks and how heavy a baby was born: by its registration, else by the newborn unit, also where it was born elsewhere. */
export async function loadAtBirth(
  patientId: string,
  signal?: AbortSignal,
): Promise<{ weeks?: number; grams?: number }> {
  // Not everybody may read both.
  const unlessRefused = (error: unknown) => {
    if (!isRefusal(error)) throw error;
    return undefined;
  };
  const birth = await birthCalls.getBirthOfChild(patientId, signal).catch(unlessRefused);
  const known = { weeks: birth?.gestationalAgeWeeks, grams: birth?.weightGrams };
  if (known.weeks && known.grams) return known;
  const stays = (await nicuCalls.getNicuHistory(patientId, signal).catch(unlessRefused)) ?? [];
  return {
    weeks: known.weeks || stays.find(each => each.gestationalAgeWeeks)?.gestationalAgeWeeks,
    grams: known.grams || stays.find(each => each.birthWeightGrams)?.birthWeightGrams,
  };
}
