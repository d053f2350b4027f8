import { apiClient } from '#core/http/apiClient';
import { asText, expectList, expectRecord, type Fields, listOf } from '#core/kit/answers';
import { pharmacyAt } from './pharmacyRoutes';

/** A medicine that treats a diagnosis, for whom, and how it is dosed. Numbers may come as texts. */
export interface TreatmentGuidelineRow extends Fields {
  _id?: string;
  id?: string;
  genericName?: string;
  icdCode?: string;
  /** 2 is the second line; anything else the first. */
  line?: number | string;
  minAgeYears?: number | string | null;
  maxAgeYears?: number | string | null;
  dose?: number | string | null;
  doseUnit?: string | null;
  dosePerKg?: number | string | null;
  /** The most that a dose by weight may come to. */
  maxDose?: number | string | null;
  frequency?: string | null;
  route?: string | null;
  durationDays?: number | string | null;
  source?: string;
  notes?: string;
}

export interface GuidelineImport {
  created: number;
  updated: number;
  errors: { row: string; errors: string[] }[];
}

/** The most rows that one search brings. */
export const MOST_GUIDELINES = 500;

const collection = 'medicine-indications';
// Doses are suggested from these rows at once, so nobody may believe a row saved that is not.
const atOnce = { collection, noOffline: true };

/** The facility's treatment guidelines; the server suggests medicines for a diagnosis out of them. */
export const medicineIndicationsService = {
  getMedicineIndications: async (search: string, signal?: AbortSignal): Promise<TreatmentGuidelineRow[]> =>
    expectList<TreatmentGuidelineRow>(
      await apiClient.get(
        pharmacyAt('indications'),
        { search, limit: MOST_GUIDELINES },
        { _noMerge: true, signal },
      ),
      'indications',
    ),
  importMedicineIndications: async (rows: readonly Fields[]): Promise<GuidelineImport> => {
    const answer = expectRecord(await apiClient.post(pharmacyAt('indicationsImport'), { rows }, atOnce));
    return {
      created: Number(answer.created) || 0,
      updated: Number(answer.updated) || 0,
      errors: listOf(answer, 'errors').map(({ row, errors }) => ({
        row: asText(row),
        errors: (Array.isArray(errors) ? errors : [errors]).map(asText).filter(Boolean),
      })),
    };
  },
  createMedicineIndication: (row: Fields): Promise<unknown> =>
    apiClient.post(pharmacyAt('indications'), row, atOnce),
  updateMedicineIndication: (id: string, row: Fields): Promise<unknown> =>
    apiClient.patch(pharmacyAt('indication', id), row, { ...atOnce, itemId: id }),
  deleteMedicineIndication: (id: string): Promise<unknown> =>
    apiClient.delete(pharmacyAt('indication', id), { ...atOnce, itemId: id }),
};
