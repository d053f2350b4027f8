import { asText, idOf } from '#core/kit/answers';
import { type FacilityDrug, pharmacyService } from '../services/pharmacyService';

/** A medicine of the list as it stands now; nothing once it has gone from it. */
export async function readFacilityDrug(drug: FacilityDrug): Promise<FacilityDrug | undefined> {
  const { rows } = await pharmacyService.getFacilityDrugs({ search: asText(drug.genericName), limit: 100 });
  return rows.find(each => idOf(each) === idOf(drug));
}
