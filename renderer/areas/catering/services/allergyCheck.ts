import { isNoKnownAllergy } from '#core/clinical/allergyState';
import { type FoodAllergen, foodAllergyOf } from '#core/clinical/foodAllergens';
import { isSameText } from '#core/kit/words';
import type { MealDish } from './cateringRecords';
import { NO_ALLERGENS } from './cateringWords';

interface Finding {
  flag: '' | 'clash' | 'check';
  /** What the meal holds, and then what else must not be in the one that is cooked instead. */
  allergens: string[];
  /** The dish that holds it, or that has to be asked about. */
  dish: string;
}

export const isNoAllergen = (text: string): boolean => isSameText(text, NO_ALLERGENS);

/**
 * The watched allergens that an entry of a dish means. A dish keeps its words when the kitchen renames an allergen, and
 * files bring words of their own: "Eggs" is "Egg" all the same. Nothing where nobody can tell.
 */
export function watchedAllergens(text: string, watched: readonly FoodAllergen[]): string[] {
  const found = watched.find(({ name }) => isSameText(name, text));
  return found ? [found.name] : (foodAllergyOf(text, watched)?.is ?? []);
}

/**
 * What somebody's allergies say against a meal. Any of its dishes counts: trays are filled side by side, and one diet's
 * spoon goes into the other's pot.
 */
export function compareWithMeal(
  allergies: readonly string[],
  dishes: readonly Pick<MealDish, 'dish' | 'allergens'>[],
  watched: readonly FoodAllergen[],
): Finding {
  const known = allergies
    .filter(text => !isNoKnownAllergy(text))
    .flatMap(text => foodAllergyOf(text, watched) ?? []);
  const nothing: Finding = { flag: '', allergens: [], dish: '' };
  if (known.length === 0) return nothing;
  const held = dishes.map(({ dish, allergens }) => {
    const found = allergens.filter(text => !isNoAllergen(text)).map(text => watchedAllergens(text, watched));
    return { dish, allergens: found.flat(), isUnclear: found.some(names => names.length === 0) };
  });
  const holding = (name: string) => held.find(({ allergens }) => allergens.includes(name));
  const foods = [...new Set(known.flatMap(({ is }) => is))];
  const clashes = foods.filter(holding);
  if (clashes[0]) {
    const allergens = [...new Set([...clashes, ...foods, ...known.flatMap(({ unclear }) => unclear)])];
    return { flag: 'clash', allergens, dish: holding(clashes[0])?.dish ?? '' };
  }
  const asked = known.some(({ unclear }) => unclear.length > 0)
    ? held[0]
    : held.find(({ isUnclear }) => isUnclear);
  return asked ? { flag: 'check', allergens: [], dish: asked.dish } : nothing;
}
