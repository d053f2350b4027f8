/*
 * Keeps the two allergen lists in module variables, so that each is asked for until the server has
 * answered once, and callers who come meanwhile share the request under way. When the common list
 * fails, the copy in localStorage serves, then the built-in one, and `common` stays unset so that
 * a later call asks again. The "no known" statements fall back to built-in ones, and that fallback
 * is kept.
 */
import { apiClient } from '#core/http/apiClient';
import { listOf } from '#core/kit/answers';
import { type AllergenOption, COMMON_ALLERGENS, NO_KNOWN_ALLERGY_OPTIONS } from './allergenRules';

const KEY = 'velto_common_allergens';

let common: readonly AllergenOption[] | undefined;
let noKnown: readonly AllergenOption[] | undefined;
let askingCommon: Promise<readonly AllergenOption[]> | undefined;
let askingNoKnown: Promise<readonly AllergenOption[]> | undefined;

async function ask(path: string): Promise<AllergenOption[]> {
  const answer = await apiClient.get(path, undefined, { _noMerge: true, noOffline: true });
  const found = listOf<AllergenOption>(answer).filter(option => option.name);
  // An empty answer counts as a failure, so the callers' fallbacks take over.
  if (found.length === 0) throw new Error('The list is empty');
  return found;
}

function storedAllergens(): readonly AllergenOption[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(KEY) ?? '[]');
    return Array.isArray(stored) && stored.length > 0 ? stored : COMMON_ALLERGENS;
  } catch {
    return COMMON_ALLERGENS;
  }
}

/**
 * allergenSuggestions reads this flag to drop the statements once another name is in use.
 */
const marked = (options: readonly AllergenOption[]) => options.map(option => ({ ...option, noKnown: true }));

async function fetchCommon(): Promise<readonly AllergenOption[]> {
  try {
    common = await ask('/allergies/common');
  } catch {
    return storedAllergens();
  }
  try {
    localStorage.setItem(KEY, JSON.stringify(common));
  } catch {
    // Without room for it the built-in list serves offline.
  }
  return common;
}

/** The common allergens: asked once a page, and again after a failure. */
export async function loadCommonAllergens(): Promise<readonly AllergenOption[]> {
  if (common) return common;
  // Cleared once settled: a promise kept here would give every later caller the fallback of one
  // failed request.
  askingCommon ??= fetchCommon().finally(() => {
    askingCommon = undefined;
  });
  return askingCommon;
}

export async function loadNoKnownAllergyOptions(): Promise<readonly AllergenOption[]> {
  if (noKnown) return noKnown;
  askingNoKnown ??= ask('/allergies/no-known')
    .catch(() => NO_KNOWN_ALLERGY_OPTIONS)
    .then(options => {
      noKnown = marked(options);
      return noKnown;
    });
  return askingNoKnown;
}

/** What can be offered at once, while the server is asked. */
export const knownAllergenOptions = (): AllergenOption[] => [
  ...(noKnown ?? marked(NO_KNOWN_ALLERGY_OPTIONS)),
  ...(common ?? storedAllergens()),
];
