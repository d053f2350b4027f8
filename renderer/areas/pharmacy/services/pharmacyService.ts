/*
 * Joins the pharmacy's separate groups of calls into one object and adds those for the facility's
 * own list of medicines. Because the groups are spread one after another, a name used in two of
 * them would silently go to the later one, and a member written out below replaces both. Reads of
 * the list unwrap the rows and the facts about the page; changes go through `pharmacy.online`
 * under one shared collection name.
 */
import type { GetOptions } from '#core/http/apiClient';
import {
  asNumber,
  asText,
  expectList,
  expectRecord,
  type Fields,
  firstOf,
  isRecord,
} from '#core/kit/answers';
import type { ReadQuery } from '#core/session/facilityReads';
import { antimicrobialCalls } from './antimicrobialCalls';
import { controlledDrugCalls } from './controlledDrugCalls';
import { dispensingCalls } from './dispensingCalls';
import { patientMessageCalls } from './patientMessageCalls';
import { pharmacy, pharmacyRecord } from './pharmacyCalls';
import { pharmacyMoneyCalls } from './pharmacyMoneyCalls';
import { searchPharmacyPatients } from './pharmacyPatients';
import { pharmacyReportCalls } from './pharmacyReportCalls';
import { referralCalls } from './referralCalls';
import { stockCalls } from './stockCalls';
import { wardSupplyCalls } from './wardSupplyCalls';

export type { ReferredOrder } from './referralCalls';

/** One medicine of the facility's own list. */
export interface FacilityDrug extends Fields {
  /**
   * Either form of id may be present, so code that needs one has to look at both.
   */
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
  /**
   * These texts are optional, as is `formularyStatus`; a restricted status does not guarantee that
   * a rule came with it.
   */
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

/**
 * The rows with what the answer says about them as a whole, already brought to fixed types by
 * `getFacilityDrugs`.
 */
export interface FacilityDrugPage {
  rows: FacilityDrug[];
  totalPages: number;
  /** Undefined where the answer doesn't say. */
  pharmacyLinked?: boolean;
  /**
   * Null where the answer gives no name, so a screen needs to test for one thing only.
   */
  pharmacyName: string | null;
}

/** A medicine of the linked pharmacy with its price. */
export interface PricedMedicine extends Fields {
  id?: string;
  _id?: string;
  name?: string;
  strength?: string;
  /**
   * May be null or missing, which means that the price is unknown and not that the medicine is
   * free; `lookupLinkedMedicinePrice` gives null for both.
   */
  unitPrice?: number | null;
  priceUnit?: string;
  dosage?: string;
  dosageUnit?: string;
}

/**
 * The request is tied to one patient and one order. `medicineId` may be missing, so the name has
 * to identify the medicine by itself.
 */
export interface FormularyApprovalRequest {
  patientId: string;
  orderId: string;
  medicineId?: string;
  medicineName: string;
  indication: string;
  clinicalJustification: string;
}

/**
 * Collects the facts about a page wherever they stand: in `data`, in `meta` or on the answer
 * itself. `meta` is spread last and wins, so `totalPages` of 4 in `data` and 5 in `meta` gives 5.
 * If `data` is a list, the fields beside it are used. An answer that is no record gives `{}`.
 */
function metaOf(answer: unknown): Fields {
  const data = isRecord(answer) && isRecord(answer.data) ? answer.data : answer;
  const meta = isRecord(answer) && isRecord(answer.meta) ? answer.meta : {};
  return { ...(isRecord(data) ? data : {}), ...meta };
}

const DRUGS = 'facility-drugs';

/** What an import did, or would do. */
export interface DrugImport {
  /**
   * Each count may be missing, so a reader has to supply its own zero.
   */
  summary?: { add?: number; update?: number; unchanged?: number; duplicate?: number; invalid?: number };
  rows?: { line?: number; genericName?: string; action?: string; reason?: string }[];
}

/**
 * Shared by both ways of adding in bulk, from the catalogue and from the linked pharmacy.
 */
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

  // The rows and the page's facts are read separately from the same answer, since they may stand
  // at different depths.
  getFacilityDrugs: async (
    query: ReadQuery,
    signal?: AbortSignal,
    options?: GetOptions,
  ): Promise<FacilityDrugPage> => {
    const answer = await pharmacy.read('facilityDrugs', [], query, signal, options);
    const { totalPages, pharmacyLinked, pharmacyName } = metaOf(answer);
    // A page count that is missing becomes 0, and a `pharmacyLinked` that is no boolean becomes
    // undefined, so that "not said" stays distinct from "not linked".
    return {
      rows: expectList<FacilityDrug>(answer, 'drugs'),
      totalPages: asNumber(totalPages) ?? 0,
      pharmacyLinked: typeof pharmacyLinked === 'boolean' ? pharmacyLinked : undefined,
      pharmacyName: firstOf(asText(pharmacyName)) ?? null,
    };
  },
  // A failure is passed on to the caller; price lookup catches it itself and carries on with an
  // empty list.
  searchGlobalMedicines: async (query: ReadQuery, signal?: AbortSignal): Promise<PricedMedicine[]> =>
    expectList<PricedMedicine>(await pharmacy.read('globalMedicines', [], query, signal), 'medicines'),
  /** Asks for a medicine that may not simply be given. It needs an answer, so it never waits in the queue. */
  requestFormularyApproval: (request: FormularyApprovalRequest): Promise<unknown> =>
    pharmacy.online('askFormularyApproval', [], request, { collection: 'formulary-approvals' }),
  createFacilityDrug: (drug: Fields) => pharmacy.online('addFacilityDrug', [], drug, { collection: DRUGS }),
  // The id goes into the address and the changes alone into the body.
  updateFacilityDrug: (id: string, changes: Fields) =>
    pharmacy.online('changeFacilityDrug', [id], changes, { collection: DRUGS }),
  deleteFacilityDrug: (id: string): Promise<unknown> =>
    pharmacy.online('removeFacilityDrug', [id], undefined, { collection: DRUGS }),
  // One set of changes goes to all the ids in one request. `changes` must not hold a field called
  // `ids`, as it is spread later and would replace the list.
  bulkUpdateFacilityDrugs: async (ids: readonly string[], changes: Fields): Promise<{ updated?: number }> =>
    expectRecord(
      await pharmacy.online('changeFacilityDrugs', [], { ids, ...changes }, { collection: DRUGS }),
    ),
  // The ids travel in the body here, while the deletion of a single medicine puts its id into the
  // address.
  bulkDeleteFacilityDrugs: async (ids: readonly string[]): Promise<{ deleted?: number }> =>
    expectRecord(await pharmacy.online('removeFacilityDrugs', [], { ids }, { collection: DRUGS })),
  /** With `checkOnly` the server says what it would do, and does nothing. */
  importFacilityDrugsCsv: async (rows: readonly Fields[], checkOnly: boolean): Promise<DrugImport> =>
    expectRecord<DrugImport>(
      await pharmacy.online('importFacilityDrugs', [], { rows, checkOnly }, { collection: DRUGS }),
    ),
  getDrugCatalogueGroups: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyRecord('catalogueGroups', undefined, query, signal),
  addFacilityDrugsFromCatalogue: async (choice: Fields): Promise<AddedDrugs> =>
    expectRecord<AddedDrugs>(await pharmacy.online('takeFromCatalogue', [], choice, { collection: DRUGS })),
  // Takes ids of the pharmacy's medicines, not of the facility's own list.
  addFacilityDrugsFromPharmacy: async (medicineIds: readonly string[]): Promise<AddedDrugs> =>
    expectRecord<AddedDrugs>(
      await pharmacy.online('takeFromPharmacy', [], { medicineIds }, { collection: DRUGS }),
    ),
  // The two undefined arguments stand for the id and the query, keeping the signal in fourth
  // place.
  getFacilityDrugPharmacyCandidates: (signal?: AbortSignal) =>
    pharmacyRecord('pharmacyCandidates', undefined, undefined, signal),
  getFacilityDrugStock: (signal?: AbortSignal) =>
    pharmacyRecord('facilityDrugStock', undefined, undefined, signal),
};
