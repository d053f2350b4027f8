import { asText, expectList, expectRecord, type Fields, listOf } from '#core/kit/answers';
import { routeCalls } from '#core/kit/routeCalls';
import { PHARMACY_ROUTES } from './pharmacyRoutes';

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

// Doses are suggested from these rows at once, so nobody may believe a row saved that is not: no write waits here.
const { read, online } = routeCalls(PHARMACY_ROUTES, {
  collection: 'medicine-indications',
  changes: [],
  ofRecord: true,
});

/** The facility's treatment guidelines; the server suggests medicines for a diagnosis out of them. */
export const medicineIndicationsService = {
  getMedicineIndications: async (search: string, signal?: AbortSignal): Promise<TreatmentGuidelineRow[]> =>
    expectList<TreatmentGuidelineRow>(
      await read('indications', [], { search, limit: MOST_GUIDELINES }, signal),
      'indications',
    ),
  importMedicineIndications: async (rows: readonly Fields[]): Promise<GuidelineImport> => {
    const answer = expectRecord(await online('importIndications', [], { rows }));
    return {
      created: Number(answer.created) || 0,
      updated: Number(answer.updated) || 0,
      errors: listOf(answer, 'errors').map(({ row, errors }) => ({
        row: asText(row),
        errors: (Array.isArray(errors) ? errors : [errors]).map(asText).filter(Boolean),
      })),
    };
  },
  createMedicineIndication: (row: Fields): Promise<unknown> => online('addIndication', [], row),
  updateMedicineIndication: (id: string, row: Fields): Promise<unknown> =>
    online('changeIndication', [id], row),
  deleteMedicineIndication: (id: string): Promise<unknown> => online('removeIndication', [id]),
};
