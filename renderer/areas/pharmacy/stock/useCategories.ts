import { useLoaded } from '#ui/data/useLoaded';
import { pharmacyService } from '../services/pharmacyService';
import { MEDICINE_CATEGORIES } from './medicineCategories';

/** Stock is kept under the lower-case name of its category, however that was typed when it was made. */
const codesOf = (names: readonly string[]) => [
  ...new Set(names.map(name => name.toLowerCase()).filter(Boolean)),
];

/** The categories of medicines: those of the server, the usual ones until it has answered. */
export function useCategories() {
  const categories = useLoaded({
    remember: 'medicine categories',
    load: pharmacyService.getMedicineCategories,
    changes: ['medicine-categories'],
    every: 0,
  });
  const names = categories.data?.length ? categories.data : MEDICINE_CATEGORIES;
  const list = codesOf(names);
  return {
    list,
    reload: categories.reload,
    /** For a filter: also what rows have that is on no list. */
    withThoseOf: (rows: readonly { category: string }[]) =>
      codesOf([...list, ...rows.map(row => row.category)]).sort(),
  };
}
