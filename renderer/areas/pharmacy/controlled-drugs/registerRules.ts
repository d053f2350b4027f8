import { asNumber, asText, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';
import { type DateValue, dateOnly } from '#core/kit/dates';
import { vocabulary } from '#ui/badges/vocabulary';
import { countedIn, countText } from '../services/countedUnits';
import { packName } from '../services/medicineNames';

/** How a controlled drug came or went. */
export const CONTROLLED_MOVEMENTS = vocabulary({
  supply: ['Supply', 'neutral'],
  receipt: ['Receipt', 'neutral'],
  return: ['Return', 'neutral'],
  wastage: ['Wastage', 'warning'],
  adjustment: ['Adjustment', 'neutral'],
});

/** What people enter; the register itself makes adjustments. */
export const ENTERED_MOVEMENTS = CONTROLLED_MOVEMENTS.options.filter(({ value }) => value !== 'adjustment');

export interface RegisterEntryRow {
  id: string;
  name: string;
  medicineId: string;
  batch: string;
  patientName: string;
  prescriber: string;
  quantity?: number;
  units: string;
  date: string;
  movementType: string;
  runningBalance?: number;
  witnessName: string;
  /** The server has seen the witness sign in. */
  witnessVerified: boolean;
  /** A later entry has taken its place. */
  isVoided: boolean;
  voidReason: string;
  /** The entry that this one corrects. */
  correctsLogId: string;
  raw: Fields;
}

const nameIn = (...values: unknown[]) =>
  asText(firstOf(...values.map(value => (isRecord(value) ? firstOf(value.fullName, value.name) : value))));

export const registerEntryOf = (row: Fields, at = 0): RegisterEntryRow => ({
  id: idOf(row) || String(at + 1),
  name: nameIn(row.medicineName, row.medicine, row.drugName),
  medicineId: asText(firstOf(row.medicineId, idOf(row.medicine))),
  batch: asText(firstOf(row.batchNumber, row.batch)),
  patientName: nameIn(row.patientName, row.patient),
  prescriber: nameIn(row.prescribingDoctor, row.prescriber, row.doctor),
  quantity: asNumber(firstOf(row.quantityDispensed, row.quantity)),
  units: asText(row.units),
  date: asText(firstOf(row.date, row.createdAt)),
  movementType: asText(row.movementType),
  runningBalance: asNumber(firstOf(row.runningBalance, row.balanceAfter)),
  witnessName: nameIn(row.witnessName, row.witness),
  witnessVerified: row.witnessVerified === true,
  isVoided: row.isVoided === true,
  voidReason: asText(row.voidReason),
  correctsLogId: asText(row.correctsLogId),
  raw: row,
});

/** "3 tablets", "5 mL" */
export function amountText(quantity: number, units: string): string {
  const unit = countedIn(units, '', '');
  // "5 mL" must not read as 5 units.
  if (unit === 'unit' && !/^(units?)?$/i.test(units.trim()))
    return `${quantity.toLocaleString('en')}\u00A0${units.trim()}`;
  return countText(quantity, unit);
}

/** "−3 tablets", "+20 vials" */
export function movementText({ quantity, units, movementType }: RegisterEntryRow): string {
  if (quantity === undefined) return 'N/A';
  const isIn = movementType === 'adjustment' ? quantity > 0 : ['receipt', 'return'].includes(movementType);
  const sign = quantity === 0 ? '' : isIn ? '+' : '−';
  return `${sign}${amountText(Math.abs(quantity), units)}`;
}

/** A medicine that is kept under lock, as the stock has it. */
export interface ControlledDrug {
  id: string;
  name: string;
  strength: string;
  dosageForm: string;
  brandName: string;
  drugCode: string;
  unit: string;
}

export const controlledDrugOf = (medicine: Fields): ControlledDrug => ({
  id: asText(firstOf(medicine.id, medicine._id)),
  name: asText(firstOf(medicine.name, medicine.medicineName, medicine.drugName)) || 'Unknown',
  strength: asText(medicine.strength),
  dosageForm: asText(medicine.dosageForm),
  brandName: asText(medicine.brandName),
  drugCode: asText(medicine.drugCode),
  unit: countedIn(medicine.unit, medicine.dosageForm, ''),
});

/** Two makers of the same tablet have a page each in the register: its entries say which. */
export const drugLabel = (drug: ControlledDrug): string => packName({ ...drug });

/** Form and brand where the label leaves them out, as it does for a name that holds its strength or has none. */
export function unnamedIn(drug: ControlledDrug): string {
  const label = drugLabel(drug).toLowerCase();
  return [drug.dosageForm, drug.brandName]
    .filter(part => part && !label.includes(part.toLowerCase()))
    .join(' · ');
}

/** Why a typed medicine can't be taken; nothing once one is chosen, or while nobody knows yet. */
export function controlledDrugPickHint(
  catalogue: readonly ControlledDrug[],
  typed: string,
  medicineId: string,
  isLoaded = true,
): string {
  if (medicineId || !isLoaded) return '';
  if (catalogue.length === 0)
    return 'No controlled drugs are set up yet. In Stock / Inventory, edit the medicine and tick "Controlled drug".';
  const text = typed.trim();
  if (!text) return '';
  if (catalogue.some(drug => drugLabel(drug).toLowerCase().includes(text.toLowerCase())))
    return 'Pick the medicine from the list.';
  return `No controlled drug matches "${text}". Only medicines marked "Controlled drug" in Stock / Inventory can be recorded here.`;
}

export interface RegisterEntryForm {
  drug: ControlledDrug | null;
  movementType: string;
  quantity: string | number;
  units: string;
  batchNumber: string;
  expiryDate: string;
  stockLocation: string;
  patientName: string;
  patientId: string;
  ward: string;
  bedNo: string;
  diagnosis: string;
  prescribingDoctor: string;
  licenseNo: string;
  department: string;
  dose: string;
  frequency: string;
  duration: string;
  route: string;
  /** Why quantity or movement are to be another; asked only then. */
  reason: string;
}

const TEXTS = [
  ...['units', 'batchNumber', 'stockLocation', 'patientName', 'patientId', 'ward', 'bedNo', 'diagnosis'],
  ...['prescribingDoctor', 'licenseNo', 'department', 'dose', 'frequency', 'duration', 'route'],
] as const satisfies readonly (keyof RegisterEntryForm)[];

/** An entry as the form begins with it; what the entry lacks starts empty. */
export function registerFormOf(entry?: RegisterEntryRow): RegisterEntryForm {
  const raw = entry?.raw ?? {};
  const texts = Object.fromEntries(TEXTS.map(name => [name, asText(raw[name])]));
  return {
    ...(texts as Record<(typeof TEXTS)[number], string>),
    patientName: entry?.patientName ?? '',
    prescribingDoctor: entry?.prescriber ?? '',
    batchNumber: entry?.batch ?? '',
    dose: asText(firstOf(raw.dose, raw.dosage)),
    drug: null,
    movementType: entry?.movementType ?? 'supply',
    quantity: entry?.quantity ?? '',
    expiryDate: dateOnly(raw.expiryDate as DateValue),
    reason: '',
  };
}

/** Whether an edit would move the balance: then a second entry takes the place of the first. */
export const isCorrection = (entry: RegisterEntryRow, form: RegisterEntryForm): boolean =>
  asNumber(form.quantity) !== entry.quantity || form.movementType !== entry.movementType;

export const isForPatient = ({ movementType }: RegisterEntryForm) =>
  movementType === 'supply' || movementType === 'return';

export function checkRegisterEntry(form: RegisterEntryForm, entry?: RegisterEntryRow) {
  const quantity = asNumber(form.quantity);
  return {
    ...(!entry && !form.drug && { drug: 'Please select a medicine from the catalog dropdown.' }),
    ...(!(quantity !== undefined && quantity > 0) && { quantity: 'Enter a quantity above zero.' }),
    // Nobody has prescribed what a supplier delivers.
    ...(isForPatient(form) && !form.patientName.trim() && { patientName: 'Who is it for?' }),
    ...(isForPatient(form) && !form.prescribingDoctor.trim() && { prescribingDoctor: 'Who prescribed it?' }),
    ...(entry &&
      isCorrection(entry, form) &&
      !form.reason.trim() && {
        reason:
          'Changing the quantity or movement type of a register entry is a correction, not an edit. Give a reason — the original entry is preserved and a reversal is recorded against it.',
      }),
  };
}

/** What is written around an entry, without what moves the balance. */
export function entryWordsOf(form: RegisterEntryForm): Fields {
  const texts = TEXTS.map(name => [name, form[name].trim()]);
  return {
    ...Object.fromEntries(texts),
    ...(form.expiryDate && { expiryDate: `${form.expiryDate}T00:00:00.000Z` }),
  };
}

/** What an edit writes around an entry, also what it takes away. */
export const amendmentOf = (entry: RegisterEntryRow, form: RegisterEntryForm): Fields => ({
  ...entryWordsOf(form),
  ...(!form.expiryDate && entry.raw.expiryDate ? { expiryDate: null } : {}),
});

/** Whether more than quantity and movement differ: a correction takes over nothing else. */
export const hasOtherChanges = (entry: RegisterEntryRow, form: RegisterEntryForm): boolean =>
  JSON.stringify(entryWordsOf(form)) !== JSON.stringify(entryWordsOf(registerFormOf(entry)));

export const buildRegisterEntry = (form: RegisterEntryForm): Fields => ({
  ...Object.fromEntries(Object.entries(entryWordsOf(form)).filter(([, value]) => value !== '')),
  medicineId: form.drug?.id,
  medicineName: form.drug && drugLabel(form.drug),
  quantityDispensed: asNumber(form.quantity),
  movementType: form.movementType,
});

export interface CountResult {
  medicineName: string;
  counted: number;
  /** Nothing where the register had no entry yet. */
  expected?: number;
  discrepancy?: number;
}

export const countResultOf = (answer: Fields, medicineName: string, counted: number): CountResult => ({
  medicineName: asText(answer.medicineName) || medicineName,
  counted: asNumber(answer.countedQuantity) ?? counted,
  expected: asNumber(answer.expectedBalance),
  discrepancy: asNumber(answer.discrepancy),
});

export const isDiscrepant = ({ discrepancy = 0 }: CountResult): boolean => Math.abs(discrepancy) > 0.001;
