import type { DosedMedicine } from '#core/clinical/doseLimits';
import { type MedicineFacts, medicineFactsOf, saysSlowRelease } from '#core/clinical/medicineFacts';
import { isSlowRelease } from '#core/clinical/slowRelease';
import { asNumber, asText, firstOf } from '#core/kit/answers';
import { hospitalDay } from '#core/kit/dates';
import { lettersIn } from '#core/kit/words';
import { countedIn } from '../services/countedUnits';
import { pharmacyService } from '../services/pharmacyService';
import type { PrescriptionLine } from '../services/prescriptionRows';
import { isRecalled, type RecalledStockKeys } from '../services/recalledStock';
import type { StockItem } from '../services/stockCalls';
import { quantityOf, type TypedQuantities } from './queueRules';

/** The product on the shelf that a line of a prescription gets. */
export interface StockMatch {
  drugCode: string;
  batchNumber: string;
  expiryDate: string;
  unit: string;
  stockName: string;
  /** Otherwise somebody has to say that it is the medicine that was ordered. */
  isExact: boolean;
}

export type NoMatch = 'lookup-failed' | 'no-match' | 'no-code' | 'no-name';
export type MatchAnswer = StockMatch | { reason: NoMatch; stockName?: string };

const nameOf = (item: StockItem): string =>
  asText(firstOf(item.drugName, item.medicineName, item.name)).trim();
const codeOf = (item: StockItem): string => {
  const code = asText(firstOf(item.drugCode, item.barcode)).trim();
  return code.toUpperCase() === 'N/A' ? '' : code;
};

const fullName = (item: StockItem) => [nameOf(item), asText(item.strength)].filter(Boolean).join(' ');
const formOf = (item: StockItem) => asText(item.dosageForm).toLowerCase();

function isCountedOtherwise(ordered: string | undefined, there: string | undefined): boolean {
  const [wanted, found] = [ordered, there].map(form => countedIn('', form, ''));
  return wanted !== found && wanted !== 'unit' && found !== 'unit';
}

/** A tablet is no vial, and no slow-release tablet; where one of the two forms is not known, nobody can tell. */
const isOtherForm = (ordered: string | undefined, there: string | undefined): boolean =>
  Boolean(ordered && there && saysSlowRelease(ordered) !== saysSlowRelease(there)) ||
  isCountedOtherwise(ordered, there);

const dosedOf = (item: StockItem): DosedMedicine => ({
  drug: fullName(item),
  brand: asText(item.brandName),
  form: formOf(item),
});

/** MS Contin is slow-release also where it was ordered as "tablet": then only its unit may differ. */
function isMadeOtherwise(ordered: DosedMedicine, there: DosedMedicine): boolean {
  const areSlow = isSlowRelease(ordered) && isSlowRelease(there);
  return (areSlow ? isCountedOtherwise : isOtherForm)(ordered.form, there.form);
}
const begins = (text: string, start: string) => text === start || text.startsWith(`${start} `);

/**
 * The same name with the same strength and form first, then a name that is the beginning of the other. Morphine
 * 10 mg comes as a tablet and for injection: without a form that was ordered, somebody has to say which.
 */
export function findInStock(
  wanted: string,
  items: readonly StockItem[],
  form?: string,
): { item: StockItem; isExact: boolean } | undefined {
  const name = lettersIn(wanted);
  const named = items.filter(item => lettersIn(fullName(item)) === name);
  const same = named.filter(item => !isMadeOtherwise({ drug: wanted, form }, dosedOf(item)));
  if (same[0]) return { item: same[0], isExact: new Set(same.map(formOf)).size === 1 };
  if (named[0]) return { item: named[0], isExact: false };
  const alike = items.find(item => {
    const own = lettersIn(nameOf(item));
    return own !== '' && (begins(name, own) || begins(own, name));
  });
  return alike && { item: alike, isExact: false };
}

const namesIn = (item: Readonly<Record<string, unknown>>): string[] =>
  ['genericName', 'brandName', 'drugName', 'medicineName', 'medicationName', 'name']
    .map(field => lettersIn(medicineFactsOf({ name: item[field] }).name))
    .map(name => name.split(' ').sort().join(' '))
    .filter(Boolean);

const dosedIn = ({ name, facts }: Pick<PrescriptionLine, 'name' | 'facts'>): DosedMedicine => ({
  drug: name,
  brand: facts.brand,
  strength: facts.strength,
  form: facts.form,
});

/** Whether what lies ready comes in another form than its line asks for. */
export const isOfOtherForm = (line: PrescriptionLine, there: MedicineFacts): boolean =>
  isMadeOtherwise(dosedIn(line), dosedIn({ name: there.name, facts: there }));

/**
 * Whether a product is called what was ordered, by its generic name or its brand. A code that was mistyped or given
 * anew leads to another medicine, and nothing else would tell.
 */
export function isNamedAlike({ name, facts }: PrescriptionLine, item: StockItem): boolean {
  const ordered = namesIn({ name, genericName: facts.name, brandName: facts.brand });
  const there = namesIn(item);
  if (ordered.length === 0 || there.length === 0) return true;
  const wanted = dosedIn({ name, facts });
  return (
    there.some(each => ordered.includes(each)) &&
    !isMadeOtherwise(wanted, dosedOf(item)) &&
    // Of the two only a brand may tell: MS Contin 30 mg for plain morphine 30 mg stops the breath every four hours.
    isSlowRelease(wanted) === isSlowRelease(dosedOf(item))
  );
}

/** Another brand has the same name, strength and form: only its own name tells which one it is. */
const shelfName = (item: StockItem) =>
  [[fullName(item), formOf(item)].filter(Boolean).join(' '), asText(item.brandName).toUpperCase()]
    .filter(Boolean)
    .join(', ');

/** What lies under a line's code, where that is not called what was ordered; else empty. */
function otherThanOrdered(line: PrescriptionLine, batches: readonly StockItem[]): string {
  const other = batches.find(item => !isNamedAlike(line, item));
  return other ? shelfName(other) : '';
}

const none: StockItem[] = [];

const isOtherStrength = (ordered: string | undefined, there: unknown) =>
  Boolean(ordered && asText(there)) && lettersIn(ordered!) !== lettersIn(asText(there));

export interface LineStock {
  drugCode: string;
  batches: readonly StockItem[];
}

/**
 * What lies under a line's code. Where that is another strength, or nothing of it can be used, the product of the ordered
 * strength takes its place: codes are given by hand, and each brand has its own.
 */
export async function stockOfLine(
  line: PrescriptionLine,
  recalls: RecalledStockKeys,
  signal?: AbortSignal,
): Promise<LineStock> {
  const { drugCode, facts } = line;
  const batches = await readBatches(drugCode, signal);
  const { name, strength, form } = facts;
  const isAsOrdered = batches.some(item => !isOtherStrength(strength, item.strength));
  const leftOf = (items: readonly StockItem[], code: string) => shelfOf(items, code, recalls)?.left ?? 0;
  if (!name || !strength || (isAsOrdered && leftOf(batches, drugCode) > 0)) return { drugCode, batches };
  const { rows } = await pharmacyService.getStockInventory({ search: name, limit: 100 }, signal);
  const isOrdered = (item: StockItem) =>
    codeOf(item) !== '' &&
    !isOtherStrength(strength, item.strength) &&
    !isMadeOtherwise(dosedIn(line), dosedOf(item));
  const named = findInStock(`${name} ${strength}`, rows, form)?.item;
  const isSameMedicine = (item: StockItem) =>
    isOrdered(item) &&
    isNamedAlike(line, item) &&
    lettersIn(medicineFactsOf(item).strength ?? '') === lettersIn(strength);
  const item =
    rows.find(each => isSameMedicine(each) && leftOf(rows, codeOf(each)) > 0) ??
    (batches.length > 0 && !isAsOrdered && named && isOrdered(named) ? named : undefined);
  if (!item) return { drugCode, batches };
  return { drugCode: codeOf(item), batches: rows.filter(each => codeOf(each) === codeOf(item)) };
}

/** The product that a line gets: by its code, else by what the pharmacy calls it. */
export async function matchQueueRowToStock(
  line: PrescriptionLine,
  recalls: RecalledStockKeys,
): Promise<MatchAnswer> {
  const { name, drugCode, batchNumber, expiryDate, unit } = line;
  if (drugCode) {
    // Where the stock can't be read, the server still checks what it is asked for.
    const found = await stockOfLine(line, recalls).catch((): LineStock => ({ drugCode, batches: none }));
    const [first] = found.batches;
    if (first && found.drugCode !== drugCode) {
      const own = { drugCode: found.drugCode, batchNumber: '', expiryDate: '', unit };
      return { ...own, stockName: shelfName(first), isExact: false };
    }
    const other = otherThanOrdered(line, found.batches);
    const stockName = other || name;
    return { drugCode, batchNumber, expiryDate, unit, stockName, isExact: !other };
  }
  if (!name || name.toUpperCase() === 'N/A') return { reason: 'no-name' };
  const search = name.split(/[\s,]+/)[0];
  const { getAllStock, getStockInventory } = pharmacyService;
  let wasRead = false;
  let withoutCode: string | undefined;
  for (const read of [getAllStock, getStockInventory]) {
    for (const query of [
      { page: 1, limit: 100, search },
      { page: 1, limit: 100 },
    ]) {
      const items = await read(query).then(
        page => page.rows,
        () => none,
      );
      wasRead ||= items.length > 0;
      const found = findInStock(name, items, line.facts.form);
      if (!found) continue;
      const { item } = found;
      const isExact = found.isExact && isNamedAlike(line, item);
      const stockName = shelfName(item);
      if (codeOf(item)) {
        const batch = { batchNumber: asText(item.batchNumber), expiryDate: asText(item.expiryDate) };
        return { ...batch, drugCode: codeOf(item), unit: asText(item.unit) || unit, stockName, isExact };
      }
      withoutCode ??= stockName;
    }
  }
  if (withoutCode) return { reason: 'no-code', stockName: withoutCode };
  return { reason: wasRead ? 'no-match' : 'lookup-failed' };
}

export function noMatchText(answer: { reason: NoMatch; stockName?: string }, name: string): string {
  const { reason, stockName = name } = answer;
  if (reason === 'lookup-failed')
    return 'Could not read Stock / Inventory, so the drug code needed to dispense is unavailable. Check the connection and retry.';
  if (reason === 'no-code')
    return `"${stockName}" is in stock but has no drug code set. Edit the stock item to add one.`;
  if (reason === 'no-name') return 'This order has no medication name, so it cannot be matched to stock.';
  return `"${name}" was not found in Stock / Inventory. Add it before dispensing.`;
}

/** What lies ready for a line: the batch that is taken first, and how much there is in all. */
export interface ShelfItem {
  medicineId: string;
  facts: MedicineFacts;
  batchNumber: string;
  expiryDate: string;
  left: number;
  /** All that can be used, the first to expire first. */
  batches: readonly BatchLeft[];
  isControlled: boolean;
}

interface BatchLeft {
  batch: string;
  quantity: number;
}

const ofCode = (items: readonly StockItem[], drugCode: string) =>
  items.filter(item => codeOf(item).toLowerCase() === drugCode.toLowerCase());
const countOf = (item: StockItem) =>
  asNumber(firstOf(item.remainingQuantity, item.quantity, item.quantityOnHand)) ?? 0;

/** Neither empty, expired nor recalled, the first to expire first. A batch is good through its last day. */
const usableOf = (items: readonly StockItem[], drugCode: string, recalls: RecalledStockKeys): StockItem[] =>
  ofCode(items, drugCode)
    .filter(item => countOf(item) > 0 && (!item.expiryDate || item.expiryDate.slice(0, 10) >= hospitalDay()))
    .filter(item => !isRecalled(recalls, drugCode, item.batchNumber))
    .sort((a, b) => asText(a.expiryDate).localeCompare(asText(b.expiryDate)));

const batchesLeft = (usable: readonly StockItem[]): BatchLeft[] =>
  usable.map(item => ({ batch: asText(item.batchNumber) || 'without a number', quantity: countOf(item) }));

/** "CE557E1", or "CE557E1: 8, CE60D2: 2" where the first does not hold enough. */
function batchesText(batches: readonly BatchLeft[], wanted: number): string {
  let open = wanted;
  const taken = batches.flatMap(({ batch, quantity: left }) => {
    const quantity = Math.min(open, left);
    open -= quantity;
    return quantity > 0 ? [{ batch, quantity }] : [];
  });
  return taken.length === 1
    ? taken[0]!.batch
    : taken.map(({ batch, quantity }) => `${batch}: ${quantity}`).join(', ');
}

/** From which batches an amount comes. */
export const batchesFor = (
  items: readonly StockItem[],
  drugCode: string,
  recalls: RecalledStockKeys,
  wanted: number,
): string => batchesText(batchesLeft(usableOf(items, drugCode, recalls)), wanted);

/** From which batches an amount comes that the first one does not hold: whoever takes it all from there finds too little. */
export const severalBatches = ({ batches }: ShelfItem, wanted: number): string =>
  batches.length > 1 && wanted > batches[0]!.quantity ? batchesText(batches, wanted) : '';

/** What lies ready of a medicine, beginning with the batch that is taken first. */
export function shelfOf(
  items: readonly StockItem[],
  drugCode: string,
  recalls: RecalledStockKeys,
): ShelfItem | undefined {
  const usable = usableOf(items, drugCode, recalls);
  const shown = usable[0] ?? ofCode(items, drugCode)[0];
  if (!shown) return undefined;
  return {
    medicineId: asText(shown.medicineId),
    facts: medicineFactsOf(shown),
    batchNumber: usable[0] ? asText(shown.batchNumber) : '',
    expiryDate: usable[0] ? asText(shown.expiryDate) : '',
    left: usable.reduce((sum, item) => sum + countOf(item), 0),
    batches: batchesLeft(usable),
    isControlled: shown.isControlledDrug === true,
  };
}

/** The batches of a medicine. Servers search in more than the code, so its own may lie beyond the page. */
export async function readBatches(drugCode: string, signal?: AbortSignal): Promise<readonly StockItem[]> {
  const { rows, total = 0 } = await pharmacyService.getStockInventory(
    { search: drugCode, limit: 100 },
    signal,
  );
  const own = rows.filter(item => codeOf(item).toLowerCase() === drugCode.toLowerCase());
  if (own.length === 0 && total > rows.length) throw new Error('The stock could not be read to its end.');
  return own;
}

/** Why a line can't be handed out as things stand; where the shelf is unknown, the server decides. */
export function obstacleOf(
  line: PrescriptionLine,
  shelf: ShelfItem | null | undefined,
  recalls: RecalledStockKeys,
): string {
  if (line.approval === 'requested') return 'Somebody still has to approve it: see Stewardship.';
  if (line.approval === 'rejected') return 'It was not approved. Return it to the prescriber.';
  if (isRecalled(recalls, line.drugCode))
    return 'Recalled: none of it may be dispensed. Refer it out, or return it to the prescriber.';
  if (!shelf) return '';
  const [ordered, there] = [line.facts.strength, shelf.facts.strength];
  if (isOtherStrength(ordered, there))
    return `Strength or form differs from the prescription (prescribed ${ordered}, available ${there}). A prescriber must authorise the substitution.`;
  return shelf.left > 0 ? '' : 'Nothing usable of it is in stock. Order it, or refer it to another pharmacy.';
}

/** A medicine that was ordered, beside what lies ready for it. */
export interface LineOnShelf {
  line: PrescriptionLine;
  /** Null where the stock could not be read, undefined where there is nothing. */
  shelf: ShelfItem | null | undefined;
  /** Why it can't be handed out; empty where nothing speaks against it. */
  obstacle: string;
  /** What its code leads to, where that is not called what was ordered; else empty. */
  other: string;
}

export function onShelfOf(
  line: PrescriptionLine,
  stock: LineStock | null | undefined,
  recalls: RecalledStockKeys,
): LineOnShelf {
  const shelf = stock ? shelfOf(stock.batches, stock.drugCode, recalls) : stock;
  return {
    line,
    shelf,
    obstacle: obstacleOf({ ...line, drugCode: stock?.drugCode ?? line.drugCode }, shelf, recalls),
    other: otherThanOrdered(line, stock?.batches ?? []),
  };
}

/**
 * Nobody can hand out what is not there: an amount that nobody has typed begins with what is left. Where nothing more can be
 * typed, `isFinal`, that counts for typed ones, too.
 */
export function quantitiesOnShelf(
  onShelf: readonly LineOnShelf[],
  typed: TypedQuantities,
  isFinal = false,
): TypedQuantities {
  const short = onShelf.flatMap(({ line, shelf }) => {
    const left = shelf?.left ?? 0;
    const isOpen = isFinal || typed[line.orderId] === undefined;
    return isOpen && left > 0 && left < (quantityOf(line, typed) ?? 0) ? [[line.orderId, left]] : [];
  });
  return { ...typed, ...Object.fromEntries(short) };
}

/** The batch that stands beside each medicine, by its order. */
export const batchesShown = (onShelf: readonly LineOnShelf[]): Readonly<Record<string, string>> =>
  Object.fromEntries(
    onShelf.flatMap(({ line, shelf }) => (shelf?.batchNumber ? [[line.orderId, shelf.batchNumber]] : [])),
  );
