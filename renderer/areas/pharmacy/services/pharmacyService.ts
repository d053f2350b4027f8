import { apiClient } from '#core/http/apiClient';
import {
  asNumber,
  asText,
  expectList,
  expectRecord,
  type Fields,
  firstOf,
  isRecord,
} from '#core/kit/answers';
import { type ReadQuery, readAsSent } from '#core/session/facilityReads';
import { antimicrobialCalls } from './antimicrobialCalls';
import { controlledDrugCalls } from './controlledDrugCalls';
import { dispensingCalls } from './dispensingCalls';
import { patientMessageCalls } from './patientMessageCalls';
import { AT_ONCE, pharmacyAdd, pharmacyChange, pharmacyRecord } from './pharmacyCalls';
import { pharmacyMoneyCalls } from './pharmacyMoneyCalls';
import { searchPharmacyPatients } from './pharmacyPatients';
import { pharmacyReportCalls } from './pharmacyReportCalls';
import { PHARMACY_ROUTES, pharmacyAt } from './pharmacyRoutes';
import { referralCalls } from './referralCalls';
import { stockCalls } from './stockCalls';
import { wardSupplyCalls } from './wardSupplyCalls';

export type { ReferredOrder } from './referralCalls';

/** One medicine of the facility's own list. */
export interface FacilityDrug extends Fields {
  id?: string;
  _id?: string;
  genericName?: string;
  brandName?: string;
  strength?: string;
  dosageForm?: string;
  /** Such as "penicillins". */
  drugClass?: string;
  indication?: string;
  /** "formulary", "restricted" or "non_formulary". */
  formularyStatus?: string;
  restrictionRule?: string;
  requiresApprovalFrom?: string;
  atcCode?: string;
  /** "access", "watch" or "reserve"; none for what is no antibiotic. */
  awareCategory?: string | null;
  isHighAlert?: boolean;
  notes?: string;
  statusReason?: string;
  statusChangedAt?: string;
  /** The same medicine in the linked pharmacy. */
  pharmacyMedicineId?: string;
}

export interface FacilityDrugPage {
  rows: FacilityDrug[];
  totalPages: number;
  /** Undefined where the answer doesn't say. */
  pharmacyLinked?: boolean;
  pharmacyName: string | null;
}

/** A medicine of the linked pharmacy with its price. */
export interface PricedMedicine extends Fields {
  id?: string;
  _id?: string;
  name?: string;
  strength?: string;
  unitPrice?: number | null;
  priceUnit?: string;
  dosage?: string;
  dosageUnit?: string;
}

export interface FormularyApprovalRequest {
  patientId: string;
  orderId: string;
  medicineId?: string;
  medicineName: string;
  indication: string;
  clinicalJustification: string;
}

function metaOf(answer: unknown): Fields {
  const data = isRecord(answer) && isRecord(answer.data) ? answer.data : answer;
  const meta = isRecord(answer) && isRecord(answer.meta) ? answer.meta : {};
  return { ...(isRecord(data) ? data : {}), ...meta };
}

const DRUGS = 'facility-drugs';

/** What an import did, or would do. */
export interface DrugImport {
  summary?: { add?: number; update?: number; unchanged?: number; duplicate?: number; invalid?: number };
  rows?: { line?: number; genericName?: string; action?: string; reason?: string }[];
}

export interface AddedDrugs {
  added?: number;
  skipped?: number;
  /** More matched than can be added at once. */
  capped?: boolean;
}

/** Everything that the health-record server knows of pharmacies and medicines. */
export const pharmacyService = {
  ...dispensingCalls,
  ...referralCalls,
  ...patientMessageCalls,
  ...stockCalls,
  ...wardSupplyCalls,
  ...controlledDrugCalls,
  ...antimicrobialCalls,
  ...pharmacyMoneyCalls,
  ...pharmacyReportCalls,
  searchPatients: searchPharmacyPatients,

  getFacilityDrugs: async (query: ReadQuery, signal?: AbortSignal): Promise<FacilityDrugPage> => {
    const answer = await readAsSent(PHARMACY_ROUTES.facilityDrugs, query, signal);
    const { totalPages, pharmacyLinked, pharmacyName } = metaOf(answer);
    return {
      rows: expectList<FacilityDrug>(answer, 'drugs'),
      totalPages: asNumber(totalPages) ?? 0,
      pharmacyLinked: typeof pharmacyLinked === 'boolean' ? pharmacyLinked : undefined,
      pharmacyName: firstOf(asText(pharmacyName)) ?? null,
    };
  },
  searchGlobalMedicines: async (query: ReadQuery, signal?: AbortSignal): Promise<PricedMedicine[]> =>
    expectList<PricedMedicine>(await readAsSent(PHARMACY_ROUTES.globalMedicines, query, signal), 'medicines'),
  /** Asks for a medicine that may not simply be given. It needs an answer, so it never waits in the queue. */
  requestFormularyApproval: (request: FormularyApprovalRequest): Promise<unknown> =>
    apiClient.post(PHARMACY_ROUTES.formularyApprovals, request, {
      collection: 'formulary-approvals',
      noOffline: true,
    }),
  createFacilityDrug: (drug: Fields) => pharmacyAdd('facilityDrugs', drug, DRUGS, AT_ONCE),
  updateFacilityDrug: (id: string, changes: Fields) =>
    pharmacyChange('facilityDrug', id, changes, DRUGS, AT_ONCE),
  deleteFacilityDrug: (id: string): Promise<unknown> =>
    apiClient.delete(pharmacyAt('facilityDrug', id), { collection: DRUGS, itemId: id, ...AT_ONCE }),
  bulkUpdateFacilityDrugs: async (ids: readonly string[], changes: Fields): Promise<{ updated?: number }> =>
    expectRecord(await pharmacyAdd('facilityDrugsBulk', { ids, ...changes }, DRUGS, AT_ONCE)),
  bulkDeleteFacilityDrugs: async (ids: readonly string[]): Promise<{ deleted?: number }> =>
    expectRecord(await pharmacyAdd('facilityDrugsBulkDelete', { ids }, DRUGS, AT_ONCE)),
  /** With `checkOnly` the server says what it would do, and does nothing. */
  importFacilityDrugsCsv: async (rows: readonly Fields[], checkOnly: boolean): Promise<DrugImport> =>
    expectRecord<DrugImport>(await pharmacyAdd('facilityDrugsImport', { rows, checkOnly }, DRUGS, AT_ONCE)),
  getDrugCatalogueGroups: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyRecord('catalogueGroups', undefined, query, signal),
  addFacilityDrugsFromCatalogue: async (choice: Fields): Promise<AddedDrugs> =>
    expectRecord<AddedDrugs>(await pharmacyAdd('facilityDrugsFromCatalogue', choice, DRUGS, AT_ONCE)),
  addFacilityDrugsFromPharmacy: async (medicineIds: readonly string[]): Promise<AddedDrugs> =>
    expectRecord<AddedDrugs>(await pharmacyAdd('facilityDrugsFromPharmacy', { medicineIds }, DRUGS, AT_ONCE)),
  getFacilityDrugPharmacyCandidates: (signal?: AbortSignal) =>
    pharmacyRecord('pharmacyCandidates', undefined, undefined, signal),
  getFacilityDrugStock: (signal?: AbortSignal) =>
    pharmacyRecord('facilityDrugStock', undefined, undefined, signal),
};
