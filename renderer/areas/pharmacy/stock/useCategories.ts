import { useLoaded } from '#ui/data/useLoaded';
import { pharmacyService } from '../services/pharmacyService';
import { MEDICINE_CATEGORIES } from './medicineCategories';

/** The categories of medicines: those of the server, the usual ones until it has answered. */
export function useCategories() {
  const categories = useLoaded({
    remember: 'medicine categories',
    load: pharmacyService.getMedicineCategories,
    changes: ['medicine-categories'],
    every: 0,
  });
  const list = categories.data?.length ? categories.data : MEDICINE_CATEGORIES;
  return {
    list,
    reload: categories.reload,
    /** For a filter: also what rows have that is on no list. */
    withThoseOf: (rows: readonly { category: string }[]) =>
      [...new Set([...list, ...rows.map(row => row.category)].filter(Boolean))].sort(),
  };
}
