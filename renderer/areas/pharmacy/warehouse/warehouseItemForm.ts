import type { Fields } from '#core/kit/answers';
import type { Problems } from '#ui/dialogs/useDraft';
import type { WarehouseStockItem } from '../services/warehouseService';
import { MEDICINE_CATEGORIES } from '../stock/medicineCategories';
import { STRENGTH_UNITS } from '../stock/stockItemForm';

export const WAREHOUSE_STOCK_CATEGORIES = MEDICINE_CATEGORIES;
export const WAREHOUSE_STRENGTH_UNITS = STRENGTH_UNITS;

type Amount = number | '';

export interface WarehouseItemForm {
  medicationName: string;
  category: string;
  quantity: Amount;
  costPrice: Amount;
  sellingPrice: Amount;
  manufacturer: string;
  batchNumber: string;
  /** "YYYY-MM-DD" */
  expiryDate: string;
  reorderLevel: Amount;
  strengthValue: Amount;
  strengthUnit: string;
  /** A strength that is more than a number and a unit, such as "20/120 mg". Whoever enters another one replaces it. */
  strengthText: string;
  remarks: string;
}

/** Stores keep "20/120 mg" as 20 and "/120 mg": with another number or unit that would be a medicine nobody has made. */
function strengthFields(item?: WarehouseStockItem): Strength {
  const { strengthValue = '', strengthUnit = '' } = item ?? {};
  return strengthValue !== '' && /^[^\p{L}%]/u.test(strengthUnit)
    ? { strengthValue: '', strengthUnit: 'mg', strengthText: `${strengthValue}${strengthUnit}` }
    : { strengthValue, strengthUnit: strengthUnit || 'mg', strengthText: '' };
}

export const warehouseItemFormOf = (item?: WarehouseStockItem): WarehouseItemForm => ({
  medicationName: item?.medicationName ?? '',
  category: item?.category ?? '',
  quantity: item?.quantity ?? '',
  costPrice: item?.costPrice ?? '',
  sellingPrice: item?.sellingPrice ?? '',
  manufacturer: item?.manufacturer ?? '',
  batchNumber: item?.batchNumber ?? '',
  expiryDate: item?.expiryDate.slice(0, 10) ?? '',
  reorderLevel: item?.reorderLevel ?? '',
  ...strengthFields(item),
  remarks: item?.remarks ?? '',
});

export const checkWarehouseItem = (form: WarehouseItemForm): Problems<WarehouseItemForm> => ({
  ...(!form.medicationName.trim() && { medicationName: 'Enter the name of the medicine.' }),
  ...(!(Number(form.quantity) >= 0 && form.quantity !== '') && { quantity: 'Enter how many there are.' }),
  ...(!form.expiryDate && { expiryDate: 'Enter the date printed on the pack.' }),
});

type Strength = Pick<WarehouseItemForm, 'strengthValue' | 'strengthUnit' | 'strengthText'>;

/** The units to choose from, with that of the item as its store writes it. */
export const strengthUnitsFor = (own: string): string[] => {
  const isOwn = (unit: string) => unit.toLowerCase() === own.replace(/\s/g, '').toLowerCase();
  return [...new Set([...WAREHOUSE_STRENGTH_UNITS.map(unit => (isOwn(unit) ? own : unit)), own])];
};

const STRENGTH = ['strengthValue', 'strengthUnit', 'strengthText'] as const;

/** Number and unit belong together, and what is printed stays until a number replaces it. */
function strengthBody(form: WarehouseItemForm, first?: WarehouseItemForm): Fields {
  const { strengthValue, strengthUnit, strengthText } = form;
  const isKept = first ? STRENGTH.every(name => form[name] === first[name]) : strengthValue === '';
  return isKept || strengthText ? {} : { strengthValue, strengthUnit };
}

/** Of a known item only what was changed, emptied fields included; of a new one what was entered. */
export function warehouseItemBody(form: WarehouseItemForm, first?: WarehouseItemForm): Fields {
  const { strengthValue: _value, strengthUnit: _unit, strengthText: _text, ...others } = form;
  const given = Object.entries(others).filter(([name, value]) =>
    first ? value !== first[name as keyof WarehouseItemForm] : value !== '',
  );
  return Object.fromEntries(
    [...given, ...Object.entries(strengthBody(form, first))].map(([name, value]) => {
      const text = typeof value === 'string' ? value.trim() : value;
      if (name === 'expiryDate' && text) return [name, `${text}T00:00:00.000Z`];
      // Texts stay texts: as a number batch "0012" would be 12.
      return [name, text === '' ? null : text];
    }),
  );
}
