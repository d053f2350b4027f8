/*
 * Holds the form for a stock item and the rules that fill it, check it and turn it into what the
 * server gets. Scans and catalogue lines yield partial forms that the caller spreads over the
 * current one, so later values win. A new item goes through validateStockItemForm and then
 * buildAddStockBody. An edit starts from stockItemFormOf, and that first form must be kept
 * unchanged, because buildStockUpdateBody finds the changes by comparing with it.
 */
import { asNumber, asText, type Fields } from '#core/kit/answers';
import { parseDay } from '#core/kit/dates';
import type { Problems } from '#ui/dialogs/useDraft';
import { categoryOfForm } from './medicineCategories';
import type { StockRow } from './stockRows';

/**
 * Units are written without blanks here, because splitStrength removes the blanks from the text
 * before it looks one up.
 */
export const STRENGTH_UNITS: readonly string[] = 'mg|mcg|g|ml|mg/ml|mg/5ml|%|IU|units|drops|mEq'.split('|');

export const DRUG_CLASSIFICATIONS: readonly string[] = [
  ...['Analgesic', 'Anesthetic', 'Antacid', 'Anthelmintic', 'Antianxiety', 'Antibiotic', 'Anticoagulant'],
  ...['Anticonvulsant', 'Antidepressant', 'Antidiabetic', 'Antidiarrheal', 'Antiemetic', 'Antifungal'],
  ...['Antihistamine', 'Antihypertensive', 'Antimalarial', 'Antipsychotic', 'Antipyretic', 'Antiretroviral'],
  ...['Antitubercular', 'Antiviral', 'Bronchodilator', 'Corticosteroid', 'Diuretic', 'Hormone'],
  ...['Immunosuppressant', 'Laxative', 'Muscle Relaxant', 'NSAID', 'Opioid', 'Vaccine', 'Vitamin', 'Other'],
];

export const SCHEDULE_CLASSES: readonly string[] = ['S1', 'S2', 'S3', 'S4', 'S5', 'S6', 'S7', 'S8', 'S9'];

/** An entry of the platform's drug catalogue. */
interface CatalogueLine {
  id: string;
  genericName: string;
  strength: string;
  dosageForm: string;
  atcCode: string;
}

export const catalogueLineOf = (entry: Fields): CatalogueLine => ({
  id: asText(entry.id ?? entry._id),
  genericName: asText(entry.genericName),
  strength: asText(entry.strength),
  dosageForm: asText(entry.dosageForm),
  atcCode: asText(entry.atcCode),
});

/** A field for a number: "" while nothing is entered, which is not zero. */
type Amount = number | '';

/**
 * Everything is held as the inputs need it: "" stands for nothing entered, and days are
 * "YYYY-MM-DD" texts. Either strengthText or strengthValue with strengthUnit describes the
 * strength, and strengthOf lets the text win if both are filled.
 */
export interface StockItemForm {
  medicationName: string;
  strengthValue: string;
  strengthUnit: string;
  /** A strength that is more than a number and a unit, such as "500 mg / 125 mg". */
  strengthText: string;
  genericName: string;
  /**
   * While this is set, buildAddStockBody takes the identifier and the generic name from it and
   * ignores the genericName field.
   */
  catalogueLine: CatalogueLine | null;
  barcode: string;
  batchNumber: string;
  manufacturer: string;
  supplier: string;
  category: string;
  classification: string;
  manufacturingDate: string;
  expiryDate: string;
  stock: Amount;
  purchasePrice: Amount;
  sellingPrice: Amount;
  reorderLevel: Amount;
  scheduleClass: string;
  isControlledDrug: boolean;
  remarks: string;
}

/**
 * Also the state to which withoutScanned returns a field. The unit "mg" alone is no strength,
 * since strengthOf gives "" without a number.
 */
export const EMPTY_STOCK_ITEM: StockItemForm = {
  medicationName: '',
  strengthValue: '',
  strengthUnit: 'mg',
  strengthText: '',
  genericName: '',
  catalogueLine: null,
  barcode: '',
  batchNumber: '',
  manufacturer: '',
  supplier: '',
  category: '',
  classification: '',
  manufacturingDate: '',
  expiryDate: '',
  stock: '',
  purchasePrice: '',
  sellingPrice: '',
  reorderLevel: '',
  scheduleClass: '',
  isControlledDrug: false,
  remarks: '',
};

/**
 * Returns the spelling of the list, not that of the text, so "MG" becomes "mg"; undefined where
 * nothing fits.
 */
const sameIn = (list: readonly string[], text: string) =>
  list.find(each => each.toLowerCase() === text.toLowerCase());

type Strength = Pick<StockItemForm, 'strengthValue' | 'strengthUnit' | 'strengthText'>;

/** "500 mg" as number and unit; whatever is more than that stays one text. */
export function splitStrength(strength: string, units = STRENGTH_UNITS): Strength {
  const text = strength.trim();
  // A leading number and the rest: "2.5 mg" gives "2.5" and "mg". Text that does not start with a
  // digit leaves both empty, and "1,000 mg" leaves ",000 mg" as the rest, which is no unit, so
  // both stay whole.
  const [, value = '', rest = ''] = /^(\d+(?:\.\d+)?)\s*(.*)$/.exec(text) ?? [];
  // " / " stands between the two medicines of one tablet, "/" alone before a volume.
  const unit = text.includes(' / ') ? undefined : sameIn(units, rest.replace(/\s/g, ''));
  // Each outcome sets all three fields, so that spreading it over a form leaves no part of an
  // earlier strength behind.
  return unit
    ? { strengthValue: value, strengthUnit: unit, strengthText: '' }
    : { strengthValue: '', strengthUnit: 'mg', strengthText: text };
}

/**
 * Number and unit are joined without a blank, "500" and "mg" to "500mg".
 */
export const strengthOf = ({ strengthText, strengthValue, strengthUnit }: Strength): string =>
  strengthText || (strengthValue.trim() && `${strengthValue.trim()}${strengthUnit}`);

/**
 * What an earlier scan has filled in goes when another pack is scanned, or that would stand in stock as the medicine before
 * it. What somebody has typed stays.
 */
export function withoutScanned(form: StockItemForm, scanned: Partial<StockItemForm>): Partial<StockItemForm> {
  const names = Object.keys(scanned) as (keyof StockItemForm)[];
  // A field counts as untouched while it still equals what the scan put there. With 100 scanned
  // and 75 in the form, the 75 stays; a name that is still the scanned one is reset.
  const own = names.filter(name => form[name] === scanned[name]);
  return Object.fromEntries(own.map(name => [name, EMPTY_STOCK_ITEM[name]]));
}

/** What a scanned pack says of the form. */
export function applyBarcodeMatch(
  code: string,
  match: Fields | undefined,
  categories: readonly string[],
): Partial<StockItemForm> {
  const barcode = code.trim();
  // Nothing else is touched for an unknown pack, so what an earlier scan filled in has to be
  // cleared with withoutScanned before this is spread.
  if (!match) return { barcode };
  const category = sameIn(categories, asText(match.category));
  const { medicineName, classification } = match;
  // Name, category and classification are left out when the match has none, so the form keeps its
  // own. The strength is always set, and a match without one empties it. The catalogue link goes
  // because the pack may be another medicine.
  return {
    barcode,
    ...(asText(medicineName) && { medicationName: asText(medicineName) }),
    ...splitStrength(asText(match.strength)),
    ...(category && { category: category.toLowerCase() }),
    ...(asText(classification) && { classification: asText(classification) }),
    genericName: '',
    catalogueLine: null,
  };
}

/**
 * The line itself is kept in the form, so that its identifier can be sent later. An empty dosage
 * form gives no category and leaves the chosen one, while an unknown form gives "other".
 */
export function applyCatalogueLine(line: CatalogueLine): Partial<StockItemForm> {
  const category = categoryOfForm(line.dosageForm);
  return {
    ...(line.genericName && { medicationName: line.genericName }),
    ...splitStrength(line.strength),
    ...(category && { category }),
    genericName: '',
    catalogueLine: line,
  };
}

/** Another name, strength or form is another medicine than the one in the catalogue. */
export const unlinked = ({ catalogueLine }: StockItemForm): Partial<StockItemForm> =>
  catalogueLine ? { catalogueLine: null } : {};

const isNumber = (value: Amount) => asNumber(value) !== undefined;

/**
 * Gives at most one message per field, and an empty object when nothing is wrong. With isNew
 * false, quantity and expiry date may be missing, but what is entered still has to be valid.
 */
export function validateStockItemForm(form: StockItemForm, isNew: boolean): Problems<StockItemForm> {
  const { manufacturingDate, expiryDate, stock, purchasePrice, sellingPrice } = form;
  const problems: Problems<StockItemForm> = {};
  if (!form.medicationName.trim()) problems.medicationName = 'Medication name is required.';
  if (isNew && !isNumber(stock)) problems.stock = 'Stock quantity is required and must be a valid number.';
  else if (isNumber(stock) && Number(stock) < 0) problems.stock = 'Quantity cannot be negative.';
  // One chain, so that a missing or unreadable expiry date is reported before the two days are
  // compared. They are compared as texts, which works because year, month and day stand in that
  // order.
  if (isNew && !expiryDate)
    problems.expiryDate = 'Expiry date is required. Enter the date printed on the pack.';
  else if (expiryDate && !parseDay(expiryDate)) problems.expiryDate = 'Enter a valid expiry date.';
  else if (manufacturingDate && expiryDate && manufacturingDate >= expiryDate)
    problems.manufacturingDate = 'Manufacturing date must be before the expiry date.';
  // Needs both prices; equal ones pass. The warning is returned in the same object as the errors.
  if (isNumber(purchasePrice) && isNumber(sellingPrice) && Number(purchasePrice) > Number(sellingPrice))
    problems.purchasePrice = 'Warning: Purchase price is greater than selling price.';
  return problems;
}

/** A day as the server keeps it: the same one in every time zone, since `dateOnly` reads it back. */
const sentDay = (day: string) => `${day}T00:00:00.000Z`;

/**
 * Expects a form that validateStockItemForm has passed as new: an empty expiry date would still
 * get its time appended, and an empty quantity would become 0.
 */
export function buildAddStockBody(form: StockItemForm): Fields {
  const { catalogueLine: line } = form;
  const strength = strengthOf(form);
  // Sent as both price and sellingPrice; 0 where none was entered.
  const price = asNumber(form.sellingPrice) ?? 0;
  const { barcode, manufacturer, supplier, classification, remarks } = form;
  const texts = { batchNumber: form.batchNumber, barcode, manufacturer, supplier, classification, remarks };
  // Trimmed first, so that a text of only blanks is dropped below like an empty one.
  const given = Object.entries(texts).map(([name, text]) => [name, text.trim()]);
  return {
    medicineName: form.medicationName.trim(),
    category: form.category.toLowerCase() || 'tablets',
    expiryDate: sentDay(form.expiryDate),
    quantity: Number(form.stock),
    price,
    sellingPrice: price,
    ...(strength && { strength }),
    ...(line
      ? {
          catalogueId: line.id,
          genericName: line.genericName,
          ...(line.dosageForm && { dosageForm: line.dosageForm }),
          ...(line.atcCode && { atcCode: line.atcCode }),
        }
      : form.genericName.trim() && { genericName: form.genericName.trim() }),
    ...Object.fromEntries(given.filter(([, text]) => text)),
    ...(form.manufacturingDate && { manufacturingDate: sentDay(form.manufacturingDate) }),
    ...(isNumber(form.purchasePrice) && { purchasePrice: Number(form.purchasePrice) }),
    ...(isNumber(form.reorderLevel) && { reorderLevel: Number(form.reorderLevel) }),
    ...(form.isControlledDrug && { isControlledDrug: true }),
  };
}

/** What the edit form begins with. */
export const stockItemFormOf = (row: StockRow): StockItemForm => ({
  ...EMPTY_STOCK_ITEM,
  medicationName: row.name === 'N/A' ? '' : row.name,
  ...splitStrength(row.strength),
  barcode: row.barcode,
  batchNumber: row.batch,
  manufacturer: row.manufacturer,
  supplier: row.supplier,
  remarks: row.remarks,
  category: row.category.toLowerCase(),
  classification: sameIn(DRUG_CLASSIFICATIONS, row.classification) ?? '',
  scheduleClass: sameIn(SCHEDULE_CLASSES, row.scheduleClass) ?? '',
  manufacturingDate: row.manufacturingDate,
  expiryDate: row.expiryDate,
  stock: row.stock,
  purchasePrice: row.purchasePrice ?? '',
  sellingPrice: row.price ?? '',
  reorderLevel: row.reorderLevel ?? '',
  isControlledDrug: row.isControlledDrug,
});

/**
 * Form fields with the names the server uses for them, read only for edits. Strength and the two
 * days are missing because they are put together separately; a field that is in neither place is
 * not sent by an edit.
 */
const SENT_AS: readonly [field: keyof StockItemForm, name: string][] = [
  ['medicationName', 'medicineName'],
  ['category', 'category'],
  ['barcode', 'barcode'],
  ['batchNumber', 'batchNumber'],
  ['manufacturer', 'manufacturer'],
  ['supplier', 'supplier'],
  ['classification', 'classification'],
  ['scheduleClass', 'scheduleClass'],
  ['remarks', 'remarks'],
  ['stock', 'quantity'],
  ['purchasePrice', 'purchasePrice'],
  ['sellingPrice', 'sellingPrice'],
  ['reorderLevel', 'reorderLevel'],
  ['isControlledDrug', 'isControlledDrug'],
];
const DAYS = ['manufacturingDate', 'expiryDate'] as const;

/**
 * Only what was changed: what the shelf gave away while the form was open must not come back. An emptied field
 * is emptied on the server too; without a quantity there is nothing to say.
 */
export function buildStockUpdateBody(form: StockItemForm, first: StockItemForm): Fields {
  // Values are compared as they stand in the form and trimmed only afterwards. An emptied number
  // is "" and so becomes null like an emptied text, while 0 and false are no strings and pass
  // through.
  const changed = SENT_AS.filter(([field]) => form[field] !== first[field])
    .filter(([field]) => field !== 'stock' || form.stock !== '')
    .map(([field, name]) => {
      const value = form[field];
      return [name, typeof value === 'string' ? value.trim() || null : value];
    });
  const days = DAYS.filter(field => form[field] !== first[field]).map(field => [
    field,
    form[field] ? sentDay(form[field]) : null,
  ]);
  // The joined strengths are compared, not their three fields. A row with "500 mg" gives "500mg"
  // on both sides, so the different spelling alone sends nothing.
  const strength = strengthOf(form);
  return {
    ...Object.fromEntries([...changed, ...days]),
    ...(strength !== strengthOf(first) && { strength: strength || null }),
  };
}
