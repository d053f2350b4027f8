import { localCache } from '#core/cache/localCache';
import { medicineKey, otherNames } from '#core/clinical/medicineWords';
import { asNumber, asText, firstOf, idOf } from '#core/kit/answers';
import { getFacilityId } from '#core/session/facilityContext';
import type { FormularyContext, FormularyStanding } from './formularyGate';
import { plainStrength } from './medicineNames';
import { type FacilityDrug, type PricedMedicine, pharmacyService } from './pharmacyService';

export { getFormularyGate } from './formularyGate';

/** One medicine of the facility's formulary, as prescribers pick it. */
export interface FormularyEntry extends FormularyStanding {
  key: string;
  facilityDrugId: string;
  /** The linked pharmacy's medicine. */
  id: string | null;
  name: string;
  genericName: string | null;
  brandName: string | null;
  strength: string | null;
  dosageForm: string | null;
  drugClass: string | null;
  /** What it is for: it tells look-alike names apart. */
  use: string | null;
  unitPrice: number | null;
  priceUnit: string | null;
  dosage: string | null;
  dosageUnit: string | null;
}

export interface PrescribableDrugs extends FormularyContext {
  options: FormularyEntry[];
  hasFormulary: boolean;
}

export interface MedicineStanding {
  hasFormulary: boolean;
  standing: FormularyStanding | null;
  /** Neither the server nor this device could say. */
  isUnknown?: true;
}

interface Formulary {
  entries: readonly FormularyEntry[];
  /** When the server gave it; 0 for the copy of an earlier day. */
  loadedAt: number;
}

const FRESH_MS = 300_000;
/** A server that says nothing must not hold up a prescription for which this device has a copy. */
const PATIENCE_MS = 3_000;
const PAGE = 100;
const MOST_PAGES = 50;
const COPY = 'facility-formulary';
/** The whole is kept as one: copies of its pages would take the same room once more. */
const WITHOUT_COPY = { noOffline: true };
const RANKS: Record<string, number> = { formulary: 0, restricted: 1, non_formulary: 2 };
const LINKED: FormularyContext = { pharmacyLinked: true, pharmacyName: null };

/** By facility: the medicines of one must never be offered in another. */
const known = new Map<string, Formulary>();
const contexts = new Map<string, FormularyContext>();
const loading = new Map<string, Promise<Formulary>>();

const here = () => getFacilityId() ?? '';
const textOf = (value: unknown) => asText(value).trim() || null;

function entryOf(drug: FacilityDrug): FormularyEntry {
  const id = idOf(drug);
  const pharmacyMedicineId = textOf(drug.pharmacyMedicineId);
  return {
    key: `fd-${id}`,
    facilityDrugId: id,
    id: pharmacyMedicineId,
    name: textOf(drug.genericName) ?? '',
    genericName: textOf(drug.genericName),
    brandName: textOf(drug.brandName),
    strength: textOf(drug.strength),
    dosageForm: textOf(drug.dosageForm),
    drugClass: textOf(drug.drugClass),
    use: textOf(drug.indication),
    unitPrice: null,
    priceUnit: null,
    dosage: null,
    dosageUnit: null,
    formularyStatus: textOf(drug.formularyStatus) ?? 'formulary',
    restrictionRule: textOf(drug.restrictionRule),
    requiresApprovalFrom: textOf(drug.requiresApprovalFrom),
    formularyMedicineId: pharmacyMedicineId,
  };
}

async function readFormulary(facility: string): Promise<Formulary> {
  const drugs: FacilityDrug[] = [];
  const first = await pharmacyService.getFacilityDrugs({ page: 1, limit: PAGE }, undefined, WITHOUT_COPY);
  drugs.push(...first.rows);
  const isWhole = first.rows.length < PAGE;
  const add = async (page: number) => {
    const { rows } = await pharmacyService.getFacilityDrugs({ page, limit: PAGE }, undefined, WITHOUT_COPY);
    drugs.push(...rows);
    return rows.length < PAGE;
  };
  if (!isWhole && first.totalPages > 0) {
    const pages = Math.min(first.totalPages, MOST_PAGES);
    const others = Array.from({ length: pages - 1 }, (_, index) => index + 2);
    await Promise.all(others.map(add));
  } else if (!isWhole) {
    for (let page = 2; page <= MOST_PAGES; page += 1) if (await add(page)) break;
  }
  const { pharmacyLinked, pharmacyName } = first;
  const context = pharmacyLinked === undefined ? LINKED : { pharmacyLinked, pharmacyName };
  const entries = drugs.map(entryOf).filter(entry => entry.name !== '');
  const formulary = { entries, loadedAt: Date.now() };
  known.set(facility, formulary);
  contexts.set(facility, context);
  // The copy serves whoever opens the application tomorrow, perhaps without a connection.
  if (facility === here())
    localCache.saveCollection(
      COPY,
      entries.map((entry, place) => (place === 0 ? { ...entry, _context: context } : entry)),
    );
  return formulary;
}

/** One load at a time; a failed one leaves the last good entries where they are. */
function load(): Promise<Formulary> {
  const facility = here();
  const running = loading.get(facility);
  if (running) return running;
  const reading = readFormulary(facility).finally(() => loading.delete(facility));
  loading.set(facility, reading);
  return reading;
}

/** What this device knows already, however old. */
function copy(): Formulary | undefined {
  const facility = here();
  const inMemory = known.get(facility);
  if (inMemory) return inMemory;
  const stored = localCache.getCollection(COPY) as (FormularyEntry & { _context?: FormularyContext })[];
  if (!stored?.length) return undefined;
  const formulary = { entries: stored, loadedAt: 0 };
  known.set(facility, formulary);
  const [{ _context } = {}] = stored;
  if (_context && !contexts.has(facility)) contexts.set(facility, _context);
  return formulary;
}

const isFresh = (formulary: Formulary | undefined): formulary is Formulary =>
  formulary !== undefined && Date.now() - formulary.loadedAt < FRESH_MS;

/** The formulary of now; the last good one while the server cannot be asked. */
async function formularyOfNow(): Promise<Formulary> {
  const stored = copy();
  if (isFresh(stored)) return stored;
  if (!stored) return load();
  const tooLate = new Promise<Formulary>(resolve => setTimeout(resolve, PATIENCE_MS, stored));
  return Promise.race([load().catch(() => stored), tooLate]);
}

/** At once from this device where it has a copy, which is brought up to date meanwhile. */
async function formularyAtHand(): Promise<Formulary> {
  const stored = copy();
  if (!stored) return load();
  if (!isFresh(stored)) load().catch(() => {});
  return stored;
}

const priceKey = (name: unknown, strength: unknown) =>
  `${asText(name).trim().toLowerCase()}|${plainStrength(strength)}`;

function withPrices(entries: readonly FormularyEntry[], priced: readonly PricedMedicine[]): FormularyEntry[] {
  const table = new Map<string, PricedMedicine>();
  for (const each of priced) {
    const key = priceKey(each.name, each.strength);
    if (!table.has(key)) table.set(key, each);
  }
  return entries.map(entry => {
    const row =
      table.get(priceKey(entry.name, entry.strength)) ??
      (entry.brandName ? table.get(priceKey(entry.brandName, entry.strength)) : undefined);
    return {
      ...entry,
      id: firstOf(entry.id, idOf(row)) ?? null,
      unitPrice: asNumber(row?.unitPrice) ?? null,
      priceUnit: textOf(row?.priceUnit),
      dosage: textOf(row?.dosage),
      dosageUnit: textOf(row?.dosageUnit),
    };
  });
}

const wordsIn = (...texts: (string | null | undefined)[]) =>
  texts
    .join(' ')
    .toLowerCase()
    // "400mg" is "400 mg".
    .split(/[\s/+()-]+|(?<=\d)(?=[a-z])/)
    .filter(Boolean);

/**
 * Whether a name has words that begin as it was typed: "car" finds no "dicarbamide". Strength and form narrow it down:
 * "paracetamol 500 tab".
 */
function begins(entry: FormularyEntry, typed: string): boolean {
  const names = wordsIn(entry.name, entry.brandName);
  const others = wordsIn(entry.strength, entry.dosageForm);
  const isIn = (words: readonly string[]) => (part: string) => words.some(word => word.startsWith(part));
  const parts = wordsIn(typed);
  return parts.some(isIn(names)) && parts.every(isIn([...names, ...others]));
}

/** Somebody may know it by the name of another country: "frusemide", "acetaminophen". */
const isAlsoCalled = ({ name }: FormularyEntry, typed: string): boolean =>
  typed.length >= 3 && otherNames(name).some(other => other.toLowerCase().startsWith(typed));

const compare = (a: FormularyEntry, b: FormularyEntry) =>
  (RANKS[a.formularyStatus ?? ''] ?? 9) - (RANKS[b.formularyStatus ?? ''] ?? 9) ||
  a.name.localeCompare(b.name) ||
  (a.strength ?? '').localeCompare(b.strength ?? '', undefined, { numeric: true });

/**
 * The medicines that match what a prescriber types, from this device's copy. Prices are asked of the linked
 * pharmacy, unless whoever asks wants the names at once.
 */
export async function searchPrescribableDrugs(
  query: string,
  limit = 20,
  { prices = true }: { prices?: boolean } = {},
): Promise<PrescribableDrugs> {
  const text = query.trim().toLowerCase();
  const asked = prices && text.length >= 2;
  const [{ entries }, priced] = await Promise.all([
    formularyAtHand(),
    asked
      ? pharmacyService
          .searchGlobalMedicines({ limit: 50, search: query.trim(), scope: 'linked' })
          .catch(() => [])
      : [],
  ]);
  const named = entries.filter(entry => text === '' || begins(entry, text));
  const others = entries.filter(entry => isAlsoCalled(entry, text) && !named.includes(entry));
  const found = [...named.sort(compare), ...others.sort(compare)];
  return {
    options: withPrices(found.slice(0, limit), priced),
    hasFormulary: entries.length > 0,
    ...getFormularyContext(),
  };
}

const NOT_THERE = { restrictionRule: null, requiresApprovalFrom: null, formularyMedicineId: null };

/** What else is known of a medicine: one name and strength may be free as a tablet and restricted as an injection. */
interface Product {
  medicineId?: string | null;
  dosageForm?: string;
}

/** Names of earlier orders hold their strength: "Amiodarone 200mg tablet". */
const STRENGTH_IN_NAME =
  /\s+(\d[\d.,/]*\s*(?:mg|g|mcg|µg|ml|iu|units?|%)(?:\s*\/\s*[\d.]*\s*ml)?)(?![a-z]).*$/i;

/** What the formulary says of a medicine by its name, however it was typed. Never fails. */
export async function getFormularyStanding(
  name: string,
  strength = '',
  { medicineId, dosageForm = '' }: Product = {},
): Promise<MedicineStanding> {
  const formulary = await formularyOfNow().catch(() => undefined);
  if (!formulary) return { hasFormulary: false, standing: null, isUnknown: true };
  const hasFormulary = formulary.entries.length > 0;
  const wanted = name.trim().toLowerCase();
  if (!wanted) return { hasFormulary, standing: null };
  const called = (text: string) =>
    formulary.entries.filter(entry =>
      [entry.name, entry.brandName].some(each => each?.trim().toLowerCase() === text),
    );
  const [, ownStrength = ''] = STRENGTH_IN_NAME.exec(wanted) ?? [];
  const nameAlone = wanted.replace(STRENGTH_IN_NAME, '');
  // Under the name of another country it is no stranger either.
  const named =
    [
      called(wanted),
      called(nameAlone),
      formulary.entries.filter(entry => medicineKey(entry.name) === medicineKey(nameAlone)),
    ].find(entries => entries.length > 0) ?? [];
  const wantedStrength = plainStrength(strength || ownStrength);
  const alike = named.filter(each => plainStrength(each.strength) === wantedStrength);
  const isForm = (each: FormularyEntry) => plainStrength(each.dosageForm) === plainStrength(dosageForm);
  const entry =
    (medicineId && named.find(each => each.id === medicineId)) || alike.find(isForm) || alike[0] || named[0];
  if (!entry)
    return {
      hasFormulary,
      standing: { formularyStatus: hasFormulary ? 'non_formulary' : null, ...NOT_THERE },
    };
  const { formularyStatus, restrictionRule, requiresApprovalFrom, formularyMedicineId } = entry;
  return {
    hasFormulary,
    standing: { formularyStatus, restrictionRule, requiresApprovalFrom, formularyMedicineId },
  };
}

/** Whether the facility has a linked pharmacy, as far as this page knows. */
export function getFormularyContext(): FormularyContext {
  copy();
  return contexts.get(here()) ?? LINKED;
}

export async function refreshFormularyContext(): Promise<FormularyContext> {
  const facility = here();
  const { pharmacyLinked, pharmacyName } = await pharmacyService
    .getFacilityDrugs({ page: 1, limit: 1 })
    .catch(() => ({ pharmacyLinked: undefined, pharmacyName: null }));
  if (pharmacyLinked !== undefined) contexts.set(facility, { pharmacyLinked, pharmacyName });
  return getFormularyContext();
}

/** Only for tests: a page begins with nothing. */
export function forgetFormularies(): void {
  known.clear();
  contexts.clear();
  loading.clear();
}
