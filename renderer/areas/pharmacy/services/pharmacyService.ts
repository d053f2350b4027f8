import { apiClient } from '#core/http/apiClient';
import { asNumber, asText, expectList, type Fields, firstOf, isRecord } from '#core/kit/answers';
import { type ReadQuery, readAsSent } from '#core/session/facilityReads';
import type { OrderStock } from './medicationOrdersService';
import { PHARMACY_ROUTES } from './pharmacyRoutes';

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

/** A prescription sent on to another pharmacy. */
export interface ReferredOrder extends Fields {
  medicationName?: string;
  stockAvailability?: OrderStock;
  _isLocal?: true;
}

function metaOf(answer: unknown): Fields {
  const data = isRecord(answer) && isRecord(answer.data) ? answer.data : answer;
  const meta = isRecord(answer) && isRecord(answer.meta) ? answer.meta : {};
  return { ...(isRecord(data) ? data : {}), ...meta };
}

/** The pharmacy as prescribers need it. */
export const pharmacyService = {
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
  referOutOrder: async (
    orderId: string,
    targetPharmacyId: string,
    details: Fields,
  ): Promise<ReferredOrder> => {
    const answer = await apiClient.post<Fields>(
      PHARMACY_ROUTES.referOut.replace(':id', encodeURIComponent(orderId)),
      { targetPharmacyId, ...details },
      {
        collection: 'medications',
        itemId: orderId,
        operation: 'update',
        localOnlyFields: { status: 'referred_out' },
      },
    );
    const data = isRecord(answer.data) ? answer.data : answer;
    return { ...data, ...(answer._isLocal === true && { _isLocal: true as const }) };
  },
};
