import { asNumber, asText, type Fields, firstOf, idOf, isRecord, recordsIn } from '#core/kit/answers';
import { type DateValue, dateOnly, hospitalDay } from '#core/kit/dates';
import { vocabulary } from '#ui/badges/vocabulary';
import { isRecalled, type RecalledStockKeys } from '../services/recalledStock';
import type { StockResult } from '../ward-supply/stockResults';

export const COMPOUNDING_BATCH_STATUSES = vocabulary({
  in_progress: ['In Progress'],
  awaiting_check: ['Awaiting Check'],
  released: ['Released', 'good'],
  rejected: ['Rejected'],
});

export interface FormulaIngredient {
  /** Empty for what the pharmacy does not keep in stock, such as water. */
  medicineId: string;
  medicineName: string;
  quantity: string | number;
  unit: string;
}

export interface CompoundingFormula {
  id: string;
  name: string;
  instructions: string;
  yieldQuantity?: number;
  yieldUnit: string;
  shelfLifeDays?: number;
  ingredients: FormulaIngredient[];
  superseded: boolean;
  updatedAt: string;
}

export const formulaOf = (row: Fields): CompoundingFormula => ({
  id: asText(firstOf(row.id, row._id)),
  name: asText(row.name),
  instructions: asText(row.instructions),
  yieldQuantity: asNumber(row.yieldQuantity),
  yieldUnit: asText(row.yieldUnit),
  shelfLifeDays: asNumber(row.shelfLifeDays),
  ingredients: recordsIn(row.ingredients).map(each => ({
    medicineId: asText(each.medicineId),
    medicineName: asText(each.medicineName),
    quantity: asNumber(each.quantity) ?? '',
    unit: asText(each.unit),
  })),
  superseded: row.superseded === true,
  updatedAt: asText(row.updatedAt),
});

interface Person {
  id: string;
  name: string;
}

export interface BatchIngredient {
  medicineId: string;
  medicineName: string;
  lotNumber: string;
  expiryDate: string;
  quantityUsed: string | number;
}

export interface CompoundingBatch {
  id: string;
  formulaId: string;
  formula: string;
  status: string;
  preparedBy: Person;
  checkedBy: Person;
  actualYield?: number;
  wastage?: number;
  beyondUseDate: string;
  ingredients: BatchIngredient[];
  notes: string;
  /** Of whoever checked it, such as why it was rejected. */
  checkNotes: string;
  createdAt: string;
}

const personOf = (value: unknown): Person =>
  isRecord(value)
    ? { id: asText(firstOf(value.id, value._id)), name: asText(value.name) }
    : { id: asText(value), name: asText(value) };

export const batchOf = (row: Fields): CompoundingBatch => ({
  id: idOf(row),
  formulaId: asText(firstOf(row.formulaId, idOf(row.formula))),
  formula: asText(firstOf(row.formulaName, isRecord(row.formula) ? row.formula.name : undefined)),
  status: asText(row.status),
  preparedBy: personOf(row.preparedBy),
  checkedBy: personOf(row.checkedBy),
  actualYield: asNumber(row.actualYield),
  wastage: asNumber(row.wastage),
  beyondUseDate: dateOnly(row.beyondUseDate as DateValue),
  ingredients: recordsIn(row.ingredients).map(each => ({
    medicineId: asText(each.medicineId),
    medicineName: asText(each.medicineName),
    lotNumber: asText(each.lotNumber),
    expiryDate: dateOnly(each.expiryDate as DateValue),
    quantityUsed: asNumber(each.quantityUsed) ?? '',
  })),
  notes: asText(row.notes),
  checkNotes: asText(row.checkNotes),
  createdAt: asText(row.createdAt),
});

/** What it asks now says nothing of a batch that was made before; nobody can tell where a moment is missing. */
export const isFormulaOf = (
  formula: CompoundingFormula | undefined,
  { createdAt }: CompoundingBatch,
): boolean => Date.parse(formula?.updatedAt ?? '') <= Date.parse(createdAt);

/** "15 tablets": what the formula asks of an ingredient, for whoever checks what was taken. */
export function askedOf(formula: CompoundingFormula | undefined, used: BatchIngredient): string {
  const isSame = (each: FormulaIngredient) =>
    used.medicineId ? each.medicineId === used.medicineId : each.medicineName === used.medicineName;
  const { quantity, unit } = formula?.ingredients.find(isSame) ?? NO_INGREDIENT;
  return `${quantity} ${unit}`.trim();
}

/** Whoever prepared a batch never checks it. */
export const isOwnBatch = ({ preparedBy }: CompoundingBatch, userId: string): boolean =>
  preparedBy.id !== '' && preparedBy.id === userId;

export const isPastUse = ({ beyondUseDate }: CompoundingBatch, day = hospitalDay()): boolean =>
  beyondUseDate !== '' && beyondUseDate < day;

export interface FormulaForm {
  name: string;
  instructions: string;
  yieldQuantity: string | number;
  yieldUnit: string;
  shelfLifeDays: string | number;
  ingredients: FormulaIngredient[];
}

export const NO_INGREDIENT: FormulaIngredient = { medicineId: '', medicineName: '', quantity: '', unit: '' };

export const formulaFormOf = (formula?: CompoundingFormula): FormulaForm => ({
  name: formula?.name ?? '',
  instructions: formula?.instructions ?? '',
  yieldQuantity: formula?.yieldQuantity ?? '',
  yieldUnit: formula?.yieldUnit ?? '',
  shelfLifeDays: formula?.shelfLifeDays ?? '',
  ingredients: formula?.ingredients.length ? formula.ingredients : [NO_INGREDIENT],
});

export const ingredientsText = ({ ingredients }: FormulaForm): string =>
  ingredients
    .filter(each => each.medicineName.trim())
    .map(({ medicineName, quantity, unit }) => `${medicineName} ${quantity} ${unit}`.trim())
    .join('; ');

const isBlank = ({ medicineName, quantity }: FormulaIngredient) => !medicineName.trim() && quantity === '';
const isWhole = ({ medicineName, quantity }: FormulaIngredient) =>
  medicineName.trim() !== '' && (asNumber(quantity) ?? 0) > 0;

export function checkFormula({ name, ingredients }: FormulaForm): { name?: string; ingredients?: string } {
  const given = ingredients.filter(each => !isBlank(each));
  // A row that is half filled in would be missing from the preparation.
  const half = given.find(each => !isWhole(each));
  const problem =
    given.length === 0
      ? 'At least one ingredient is required.'
      : half && `${half.medicineName.trim() || 'An ingredient'}: both a name and a quantity are needed.`;
  return {
    ...(!name.trim() && { name: 'Formula name is required.' }),
    ...(problem && { ingredients: problem }),
  };
}

/** What is sent of a formula; a figure that `before` had and that was emptied is taken away there. */
export function formulaBodyOf(form: FormulaForm, before?: FormulaForm): Fields {
  const figure = (name: 'yieldQuantity' | 'shelfLifeDays') => {
    const value = asNumber(form[name]);
    if (value !== undefined) return { [name]: value };
    return before && before[name] !== '' ? { [name]: null } : {};
  };
  return {
    name: form.name.trim(),
    instructions: form.instructions,
    ...figure('yieldQuantity'),
    yieldUnit: form.yieldUnit,
    ...figure('shelfLifeDays'),
    ingredients: form.ingredients
      .filter(isWhole)
      .map(each => ({ ...each, medicineName: each.medicineName.trim(), quantity: asNumber(each.quantity) })),
  };
}

export interface BatchForm {
  formulaId: string;
  ingredients: BatchIngredient[];
  actualYield: string | number;
  wastage: string | number;
  notes: string;
}

export const batchIngredientsOf = (formula?: CompoundingFormula): BatchIngredient[] =>
  (formula?.ingredients ?? []).map(({ medicineId, medicineName, quantity }) => ({
    medicineId,
    medicineName,
    lotNumber: '',
    expiryDate: '',
    quantityUsed: quantity,
  }));

/** A lot on the shelf that may go into a preparation. */
export interface Lot {
  lotNumber: string;
  expiryDate: string;
}

/** The lots of each ingredient that the pharmacy keeps; without expired and recalled ones. */
export function lotsOf(
  items: readonly StockResult[],
  recalls: RecalledStockKeys,
  day = hospitalDay(),
): Readonly<Record<string, readonly Lot[]>> {
  const lots: Record<string, Lot[]> = {};
  for (const { medicineId, drugCode, batchNumber, expiryDate, quantity = 0 } of items) {
    const own = lots[medicineId] ?? [];
    lots[medicineId] = own;
    const isUsable = quantity > 0 && expiryDate >= day && !isRecalled(recalls, drugCode, batchNumber);
    if (isUsable && batchNumber) own.push({ lotNumber: batchNumber, expiryDate });
  }
  return lots;
}

export function checkBatch({ formulaId, ingredients }: BatchForm, day = hospitalDay()) {
  if (!formulaId) return { formulaId: 'Select a formula.' };
  if (ingredients.some(each => !each.lotNumber.trim() || !each.expiryDate))
    return { ingredients: 'Every ingredient needs a lot number and expiry date.' };
  const old = ingredients.find(each => each.expiryDate < day);
  if (old) return { ingredients: `${old.medicineName} has expired: it must not be used.` };
  const none = ingredients.find(each => !((asNumber(each.quantityUsed) ?? 0) > 0));
  return none ? { ingredients: `${none.medicineName}: how much was used?` } : {};
}

export function batchBodyOf(form: BatchForm): Fields {
  const [actualYield, wastage] = [asNumber(form.actualYield), asNumber(form.wastage)];
  return {
    formulaId: form.formulaId,
    ingredients: form.ingredients.map(each => ({
      ...each,
      lotNumber: each.lotNumber.trim(),
      quantityUsed: asNumber(each.quantityUsed),
    })),
    ...(actualYield !== undefined && { actualYield }),
    ...(wastage !== undefined && { wastage }),
    notes: form.notes,
  };
}
