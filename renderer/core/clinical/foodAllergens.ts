import { isKnownAllergen, isKnownMedicine } from './allergyComparison';
import { namesSomething } from './allergyWords';
import { medicineKey, medicineWords, namesWithin } from './medicineWords';

/** An allergen that a kitchen watches, and the words by which patients and cooks know it. */
export interface FoodAllergen {
  name: string;
  words: readonly string[];
}

/** The usual ones; each kitchen keeps its own list, which begins as this one. */
export const FOOD_ALLERGENS: readonly FoodAllergen[] = [
  { name: 'Peanut', words: ['peanut', 'pea nut', 'groundnut', 'ground nut', 'satay'] },
  {
    name: 'Tree nuts',
    words: ['tree nut', 'cashew', 'almond', 'walnut', 'hazelnut', 'macadamia', 'galip nut'],
  },
  { name: 'Egg', words: ['egg', 'albumen', 'mayonnaise'] },
  {
    name: 'Milk',
    words: ['milk', 'dairy', 'cheese', 'butter', 'cream', 'cow milk', 'lactose', 'casein', 'whey'],
  },
  { name: 'Fish', words: ['fish', 'tuna', 'salmon', 'mackerel', 'barramundi'] },
  {
    name: 'Shellfish',
    // In two words it must not pass for fish.
    words: 'shellfish,shell fish,prawn,shrimp,crab,lobster,crayfish,mussel,oyster,clam,crustacean'.split(','),
  },
  { name: 'Wheat', words: ['wheat', 'gluten', 'flour', 'coeliac', 'celiac'] },
  { name: 'Soya', words: ['soya', 'soy', 'tofu'] },
  { name: 'Sesame', words: ['sesame', 'tahini'] },
];

const known = new WeakMap<readonly FoodAllergen[], Map<string, FoodAllergen>>();

/** The words of a list of allergens, each leading to its own; a hospital asks for every tray. */
function wordsOf(watched: readonly FoodAllergen[]): Map<string, FoodAllergen> {
  const before = known.get(watched);
  if (before) return before;
  const words = new Map<string, FoodAllergen>();
  const add = (allergen: FoodAllergen, all: readonly string[]) => {
    for (const word of all) words.set(medicineKey(word), allergen);
  };
  // Of a list that a kitchen saved long ago the newer words hold, too; its own go before them.
  for (const allergen of watched)
    add(allergen, FOOD_ALLERGENS.find(({ name }) => name === allergen.name)?.words ?? []);
  for (const allergen of watched) add(allergen, [allergen.name, ...allergen.words]);
  known.set(watched, words);
  return words;
}

const usual = wordsOf(FOOD_ALLERGENS);

/** What is on record as an allergy, as far as a kitchen can tell what it means. */
export interface FoodAllergy {
  /** What it is for certain. */
  is: string[];
  /** What may be about food, as it was written, where nobody can tell from the words what it is. */
  unclear: string[];
}

const APART = /[,;/&+\n]|\.\s|\b(?:and|or|plus|also)\b/i;

/**
 * Reads an allergy for the kitchen: "Peanuts" is the allergen "Peanut", "nuts?" has to be asked about, penicillin and
 * pollen are nothing to a cook. Of "egg and strawberries" the second has to be asked about all the same.
 */
export function foodAllergyOf(text: string, watched: readonly FoodAllergen[]): FoodAllergy | undefined {
  // A kitchen may watch "Nuts and seeds".
  const isOne = wordsOf(watched).has(medicineKey(text));
  const parts = (isOne ? [text] : text.split(APART)).filter(namesSomething);
  const found = (parts.length > 0 ? parts : [text]).flatMap(part => partOf(part, watched) ?? []);
  if (found.length === 0) return undefined;
  return {
    is: [...new Set(found.flatMap(each => each.is))],
    unclear: found.flatMap(each => each.unclear),
  };
}

/** Nobody eats them: "hydrocortisone cream" holds no milk. */
const NO_FOOD = /\b(?:aqueous|barrier|face|hand|skin|sun|shaving) creams?\b|\bmilk of magnesia\b/gi;
const withoutRemedies = (text: string): string =>
  (isKnownMedicine(text) ? text.replace(/\bcreams?\b/gi, '') : text).replace(NO_FOOD, '');

/** "Severe nut allergy" is one to "nut". */
const AROUND = /^\s*((severe|mild)\s+)?|(\s+allerg(y|ies))?\s*$/gi;

function partOf(written: string, watched: readonly FoodAllergen[]): FoodAllergy | undefined {
  const text = withoutRemedies(written);
  const found = [...new Set(namesWithin(text, wordsOf(watched)).map(({ name }) => name))];
  const isDoubted = text.includes('?');
  const unclear = [text.replace(AROUND, '')];
  if (found.length > 0) return isDoubted ? { is: [], unclear } : { is: found, unclear: [] };
  // A food that this kitchen does not mark in its dishes.
  const isFood = namesWithin(text, usual).length > 0;
  if (!isFood && !isDoubted && isKnownAllergen(text)) return undefined;
  return medicineWords(text).length > 0 ? { is: [], unclear } : undefined;
}
