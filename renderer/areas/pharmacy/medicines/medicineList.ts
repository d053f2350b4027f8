/*
 * Turns what the server says about a facility's medicines and their stock into values a screen can
 * show: labels, sentences, counts and filtered rows. Nothing here keeps state or makes a call.
 * drugStockOf reads the raw stock answer once, and stockSentence and findMedicines work from its
 * result, both also accepting undefined and null in its place. Filtering and counting go through
 * formularyStatusOf, so a row without a known status is treated the same way in both.
 */
import { counted } from '#core/display/counts';
import { asNumber, asText, type Fields, idOf, isRecord } from '#core/kit/answers';
import { FACILITY_ADMINS, holdsRole } from '#core/kit/roles';
import { vocabulary } from '#ui/badges/vocabulary';
import { searchRows } from '#ui/table/registerRules';
import type { FacilityDrug } from '../services/pharmacyService';

/**
 * The keys supply FormularyStatus, and FORMULARY_HINTS is a full record over that type, so a
 * status added here does not compile until it has a hint too.
 */
export const FORMULARY_STATUSES = vocabulary({
  formulary: ['Formulary', 'neutral'],
  restricted: ['Restricted', 'warning'],
  non_formulary: ['Non-formulary', 'critical'],
});
export type FormularyStatus = (typeof FORMULARY_STATUSES.codes)[number];

export const FORMULARY_HINTS: Readonly<Record<FormularyStatus, string>> = {
  formulary: 'Prescribe normally',
  restricted: 'Reason + pharmacist approval',
  non_formulary: 'Discouraged: reason + approval',
};

export const AWARE_GROUPS = vocabulary({ access: ['Access'], watch: ['Watch'], reserve: ['Reserve'] });

/** What a standing that is missing or unknown counts as. */
export const formularyStatusOf = ({ formularyStatus }: FacilityDrug): FormularyStatus =>
  FORMULARY_STATUSES.has(formularyStatus) ? formularyStatus : 'formulary';

/**
 * Missing parts are dropped before joining, so a medicine without a strength reads "Amoxicillin
 * Capsule" with a single space.
 */
export const medicineDisplayName = ({ genericName, strength, dosageForm }: FacilityDrug): string =>
  [genericName, strength, dosageForm].filter(Boolean).join(' ');

interface DrugStock {
  status: string;
  quantity?: number;
}

export interface FacilityDrugStock {
  inStock: number;
  total: number;
  unknown: number;
  pharmacyLinked: boolean;
  pharmacyName: string;
  byDrug: ReadonlyMap<string, DrugStock>;
}

/**
 * Tolerates an answer without a summary or items: the counts become 0 and the map stays empty.
 * Should a drug id occur twice in the items, the later entry replaces the earlier one.
 */
export function drugStockOf(answer: Fields): FacilityDrugStock {
  const summary = isRecord(answer.summary) ? answer.summary : {};
  const items = Array.isArray(answer.items) ? (answer.items as Fields[]) : [];
  return {
    inStock: asNumber(summary.inStock) ?? 0,
    total: asNumber(summary.total) ?? 0,
    unknown: asNumber(summary.unknown) ?? 0,
    pharmacyLinked: answer.pharmacyLinked === true,
    pharmacyName: asText(answer.pharmacyName),
    byDrug: new Map(
      items.map(({ drugId, status, quantity }) => [
        asText(drugId),
        { status: asText(status), quantity: asNumber(quantity) },
      ]),
    ),
  };
}

/** The sentence over the formulary; `undefined` while it is being asked, `null` when that failed. */
export function stockSentence(stock: FacilityDrugStock | null | undefined): string {
  if (stock === undefined) return 'Checking stock…';
  if (stock === null) return 'Stock could not be checked';
  const { inStock, total, unknown, pharmacyLinked, pharmacyName } = stock;
  // An unlinked facility gets this sentence only when no drug's stock is known, which includes 0
  // of 0. With 2 unknown of 5 it falls through and reads "in your own stock".
  if (!pharmacyLinked && unknown === total)
    return "No pharmacy linked: stock can't be checked. Link one in Settings → Facility & billing.";
  const where = pharmacyLinked ? ` at ${pharmacyName || 'your pharmacy'}` : ' in your own stock';
  return `${inStock.toLocaleString('en')} of ${total.toLocaleString('en')} in stock${where}`;
}

/** Everybody else sees the same list, and changes nothing. */
export const canEditMedicineList = (user: { role?: unknown; roles?: unknown }): boolean =>
  holdsRole(user, FACILITY_ADMINS);

/**
 * Adds two choices that are not statuses: findMedicines answers 'all' before it looks at a row,
 * and 'out_of_stock' from the stock map instead of the row.
 */
export type MedicineFilter = 'all' | FormularyStatus | 'out_of_stock';

const namesOf = ({ genericName, brandName, atcCode }: FacilityDrug): string =>
  [genericName, brandName, atcCode].map(asText).join(' ');

/** The medicines that a search and a filter leave, in the server's order. */
export function findMedicines(
  rows: readonly FacilityDrug[],
  typed: string,
  filter: MedicineFilter,
  stock: FacilityDrugStock | null | undefined,
): FacilityDrug[] {
  return searchRows(rows, typed, namesOf).filter(row => {
    if (filter === 'all') return true;
    if (filter !== 'out_of_stock') return formularyStatusOf(row) === filter;
    // While stock is loading, has failed, or lacks this drug, the status falls back to an empty
    // text that matches neither word, so the row is left out instead of being called out of stock.
    return ['out_of_stock', 'not_stocked'].includes(stock?.byDrug.get(idOf(row))?.status ?? '');
  });
}

/**
 * Rows whose status is missing or unknown are counted under 'formulary', just as the filter of
 * that name lists them.
 */
export const countByStatus = (rows: readonly FacilityDrug[], status: FormularyStatus): number =>
  rows.filter(row => formularyStatusOf(row) === status).length;

/** "1 medicine", "600 medicines" */
export const medicineCount = (count: number): string => counted(count, 'medicine');

/**
 * Split at commas and trimmed, because the line breaks inside the text would otherwise stick to
 * the first name of each following line. A form's name can therefore not contain a comma.
 */
export const DOSAGE_FORMS: readonly string[] =
  `Tablet,Capsule,Syrup,Suspension,Injection,Infusion,Cream,Ointment,Drops,Inhaler,Suppository,Patch,
Extended-release Tablet,Delayed-release Tablet,Chewable Tablet,Dispersible Tablet,Sublingual Tablet,
Effervescent Tablet,Extended-release Capsule,Delayed-release Capsule,Oral Solution,Powder for Suspension,Granules,
Lozenge,Gel,Lotion,Topical Solution,Topical Powder,Topical Spray,Shampoo,Eye Drops,Eye Ointment,Eye Gel,Ear Drops,
Nasal Spray,Nasal Drops,Nebuliser Solution,Medical Gas,Mouthwash,Oral Gel,Rectal Preparation,Pessary,Vaginal Cream,
Implant,Intrauterine Device,Irrigation Solution,Dialysis Solution,Other`
    .split(',')
    .map(form => form.trim());
