import { type FoodAllergen, foodAllergyOf } from '#core/clinical/foodAllergens';
import type { MealDish } from './cateringRecords';

interface Finding {
  flag: '' | 'clash' | 'check';
  allergens: string[];
  /** The dish that holds it, or that has to be asked about. */
  dish: string;
}

const same = (one: string, other: string) => one.trim().toLowerCase() === other.trim().toLowerCase();

/**
 * What somebody's allergies say against a meal. Any of its dishes counts: trays are filled side by side, and one diet's
 * spoon goes into the other's pot.
 */
export function compareWithMeal(
  allergies: readonly string[],
  dishes: readonly Pick<MealDish, 'dish' | 'allergens'>[],
  watched: readonly FoodAllergen[],
): Finding {
  const known = allergies.flatMap(text => foodAllergyOf(text, watched) ?? []);
  const sure = [...new Set(known.flatMap(({ is }) => is))];
  const holding = (name: string) => dishes.find(({ allergens }) => allergens.some(each => same(each, name)));
  const clashes = sure.filter(holding);
  if (clashes[0]) return { flag: 'clash', allergens: clashes, dish: holding(clashes[0])?.dish ?? '' };
  const isUnclear = known.some(each => each.isUnclear);
  if (isUnclear && dishes[0]) return { flag: 'check', allergens: [], dish: dishes[0].dish };
  return { flag: '', allergens: [], dish: '' };
}
