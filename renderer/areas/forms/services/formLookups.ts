import { apiClient } from '#core/http/apiClient';
import { expectList, type Fields } from '#core/kit/answers';

/** A diagnosis of the clinical master data; some have no ICD-10 code. */
export interface KnownDiagnosis extends Fields {
  id?: string;
  icdCode?: string;
  name?: string;
}

/** Answered by the server only: an old list must not pass for the whole one. */
export const searchDiagnoses = async (search: string, signal?: AbortSignal): Promise<KnownDiagnosis[]> =>
  expectList(await apiClient.get('/clinical-master-data/diagnoses', { search }, { noOffline: true, signal }));

/** A code as people type it; the letter U stands for none that could be a diagnosis. */
export const ICD10_CODE_PATTERN = /^[A-TV-Z]\d[\dAB](\.[A-Z\d]{1,4})?$/i;

/** Components of the blood bank: how a form calls the product, and its words. */
export const BLOOD_COMPONENT_PRODUCTS: Readonly<Record<string, { product: string; label: string }>> = {
  whole_blood: { product: 'whole_blood', label: 'Whole blood' },
  packed_red_cells: { product: 'packed_cells', label: 'Packed red cells' },
  platelets: { product: 'platelets', label: 'Platelets' },
  fresh_frozen_plasma: { product: 'ffp', label: 'Fresh frozen plasma' },
  cryoprecipitate: { product: 'cryo', label: 'Cryoprecipitate' },
};

/** "O_POS" as people write it. */
export const bloodGroupText = (group = ''): string =>
  group.replace('_POS', '+').replace('_NEG', '−').replaceAll('_', ' ');
