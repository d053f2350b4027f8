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
  remarks: string;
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
  strengthValue: item?.strengthValue ?? '',
  strengthUnit: item?.strengthUnit || 'mg',
  remarks: item?.remarks ?? '',
});

export const checkWarehouseItem = (form: WarehouseItemForm): Problems<WarehouseItemForm> => ({
  ...(!form.medicationName.trim() && { medicationName: 'Enter the name of the medicine.' }),
  ...(!(Number(form.quantity) >= 0 && form.quantity !== '') && { quantity: 'Enter how many there are.' }),
  ...(!form.expiryDate && { expiryDate: 'Enter the date printed on the pack.' }),
});

/** Of a known item only what was changed, emptied fields included; of a new one what was entered. */
export function warehouseItemBody(form: WarehouseItemForm, first?: WarehouseItemForm): Fields {
  const given = Object.entries(form).filter(([name, value]) =>
    first ? value !== first[name as keyof WarehouseItemForm] : value !== '',
  );
  return Object.fromEntries(
    given.map(([name, value]) => {
      const text = typeof value === 'string' ? value.trim() : value;
      if (name === 'expiryDate' && text) return [name, `${text}T00:00:00.000Z`];
      // Texts stay texts: as a number batch "0012" would be 12.
      return [name, text === '' ? null : text];
    }),
  );
}
