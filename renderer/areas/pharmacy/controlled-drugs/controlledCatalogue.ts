import { readAllPages } from '#core/kit/allPages';
import type { Fields } from '#core/kit/answers';
import { pharmacyService } from '../services/pharmacyService';
import { type ControlledDrug, controlledDrugOf } from './registerRules';

/** Every medicine that is kept under lock. */
export async function readControlledCatalogue(): Promise<readonly ControlledDrug[]> {
  const { rows } = await readAllPages<Fields>((page, limit) =>
    pharmacyService.getMedicines({ isControlled: true, page, limit }),
  );
  return rows.map(controlledDrugOf).filter(({ id }) => id);
}
