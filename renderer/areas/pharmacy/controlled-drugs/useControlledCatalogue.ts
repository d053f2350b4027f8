/*
 * Reads the medicines flagged as controlled page by page, turns each row into a controlled drug
 * and keeps the list under one remembered name.
 */
import { readAllPages } from '#core/kit/allPages';
import type { Fields } from '#core/kit/answers';
import { useLoaded } from '#ui/data/useLoaded';
import { pharmacyService } from '../services/pharmacyService';
import { controlledDrugOf } from './registerRules';

/** Every medicine that is kept under lock. */
export const useControlledCatalogue = () =>
  useLoaded({
    remember: 'controlled drugs',
    load: async signal => {
      const { rows } = await readAllPages<Fields>((page, limit) =>
        pharmacyService.getMedicines({ isControlled: true, page, limit }, signal),
      );
      // A row that yields no id is dropped after the mapping.
      return rows.map(controlledDrugOf).filter(({ id }) => id);
    },
    changes: ['medicines', 'stock-inventory'],
  });
