import { isRefusal } from '#core/http/ApiError';
import { birthCalls } from './birthCalls';
import { nicuCalls } from './nicuCalls';

/** A newborn unit has fewer cots. */
const MANY = 200;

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
  const unit = await nicuCalls
    .listNicuAdmissions({ filter: 'active', limit: MANY }, signal)
    .catch(unlessRefused);
  const stay = unit?.rows.find(each => each.patientId === patientId);
  return {
    weeks: known.weeks || stay?.gestationalAgeWeeks,
    grams: known.grams || stay?.birthWeightGrams,
  };
}
