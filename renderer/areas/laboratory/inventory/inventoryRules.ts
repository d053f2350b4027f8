import { getCurrencySymbol } from '#core/display/money';
import { asNumber, asText, firstOf, idOf } from '#core/kit/answers';
import { type DateValue, dateOnly, formatDay, isOverdue } from '#core/kit/dates';
import type { Problems } from '#ui/dialogs/useDraft';
import type {
  LabInventorySummary,
  LabStockItem,
  LabStockMovement,
  NewStockItem,
  StockChanges,
} from '../services/labInventoryService';

export const STOCK_CATEGORIES = ['Equipment', 'Reagents', 'Consumables', 'Tests', 'Controls', 'Other'];
const LAB_STOCK_STATUSES = { expired: 'Expired', low: 'Low Stock', normal: 'Normal' };
const LOW_STOCK = 10;

/** "K0.40", "K85", "K0": a price of whole units has no decimals. */
export const priceText = (price: number): string =>
  getCurrencySymbol() +
  price.toLocaleString('en', {
    minimumFractionDigits: Number.isInteger(price) ? 0 : 2,
    maximumFractionDigits: 2,
  });

export interface LabInventoryRow {
  /** Empty for an item that the server gave no identifier: it can be read, not changed. */
  id: string;
  name: string;
  departmentId: string;
  batch: string;
  price: string;
  _rawPrice?: number;
  category: string;
  status: string;
  statusType: 'low' | 'expired' | 'normal';
  expiryDate: string;
  /** "YYYY-MM-DD" */
  _rawExpiryDate: string;
  stock: number;
  _isLocal?: boolean;
}

/** What an item's figures say of it; the expiry counts more than the number. */
export function stockStatus(expiryDay: string, stock: number): string {
  // A lot may be used up to the end of its last day.
  if (isOverdue(expiryDay)) return LAB_STOCK_STATUSES.expired;
  return stock <= LOW_STOCK ? LAB_STOCK_STATUSES.low : LAB_STOCK_STATUSES.normal;
}

function statusTypeOf(status: string): LabInventoryRow['statusType'] {
  const word = status.toLowerCase();
  if (word.includes('low')) return 'low';
  return word.includes('expired') ? 'expired' : 'normal';
}

export function toLabInventoryRow(item: LabStockItem): LabInventoryRow {
  const text = (...values: unknown[]) => values.map(asText).find(Boolean) ?? 'N/A';
  const stock = asNumber(firstOf(item.stock, item.quantity, item.quantityOnHand)) ?? 0;
  const expiryDay = dateOnly(item.expiryDate as DateValue);
  const status = asText(item.status) || stockStatus(expiryDay, stock);
  const price = asNumber(item.price);
  return {
    id: idOf(item),
    name: text(item.inventoryName, item.medicineName, item.drugName, item.name),
    departmentId: asText(item.departmentId),
    batch: text(item.batchNumber, item.drugCode, item.barcode),
    price: price === undefined ? 'N/A' : priceText(price),
    _rawPrice: price,
    category: text(item.category),
    status,
    statusType: statusTypeOf(status),
    expiryDate: formatDay(expiryDay || undefined, 'short', 'N/A'),
    _rawExpiryDate: expiryDay,
    stock,
    ...(item._isLocal === true && { _isLocal: true }),
  };
}

export const summaryOf = (rows: readonly LabInventoryRow[]): LabInventorySummary => ({
  total: rows.length,
  low: rows.filter(({ statusType }) => statusType === 'low').length,
  expired: rows.filter(({ statusType }) => statusType === 'expired').length,
  totalValue: rows.reduce((sum, { stock, _rawPrice = 0 }) => sum + stock * _rawPrice, 0),
});

export interface StockForm {
  inventoryName: string;
  category: string;
  departmentId: string;
  /** "YYYY-MM-DD" */
  expiryDate: string;
  stock: number | string;
  price: number | string;
}

export const checkStockForm = ({ inventoryName, stock }: StockForm): Problems<StockForm> => ({
  inventoryName: inventoryName.trim() ? undefined : 'Please enter an Inventory Name',
  stock: (asNumber(stock) ?? 0) < 0 ? 'At least 0' : undefined,
});

/** Of something that is in stock already, an emptied number would stay as it was although "updated" is said. */
export const checkStockEdit = (form: StockForm): Problems<StockForm> => ({
  ...checkStockForm(form),
  ...(form.stock === '' && { stock: 'Enter how many there are.' }),
});

/** A written day as it travels: midnight of the common clock, which every reader takes for that day. */
const dayAsSent = (day: string) => `${day}T00:00:00.000Z`;
const whole = (value: unknown) => Math.trunc(asNumber(value) ?? 0);

export const newItemOf = (form: StockForm): NewStockItem => ({
  inventoryName: form.inventoryName.trim(),
  category: form.category || 'Equipment',
  ...(form.departmentId && { departmentId: form.departmentId }),
  ...(form.expiryDate && { expiryDate: dayAsSent(form.expiryDate) }),
  stock: whole(form.stock),
  price: asNumber(form.price) ?? 0,
});

export const formOf = (row: LabInventoryRow): StockForm => ({
  inventoryName: row.name === 'N/A' ? '' : row.name,
  category: row.category === 'N/A' ? '' : row.category,
  departmentId: row.departmentId,
  expiryDate: row._rawExpiryDate,
  stock: row.stock,
  price: row._rawPrice ?? '',
});

/** Only what was changed, so that nobody's change of another field is undone. */
export function stockChanges(before: StockForm, form: StockForm): StockChanges {
  const changes: StockChanges = {};
  const name = form.inventoryName.trim();
  if (name !== before.inventoryName) changes.inventoryName = name;
  if (form.category && form.category !== before.category) changes.category = form.category;
  if (form.departmentId !== before.departmentId) changes.departmentId = form.departmentId || null;
  if (form.expiryDate !== before.expiryDate)
    changes.expiryDate = form.expiryDate ? dayAsSent(form.expiryDate) : null;
  if (form.stock !== '' && whole(form.stock) !== whole(before.stock)) changes.stock = whole(form.stock);
  if (asNumber(form.price) !== asNumber(before.price)) changes.price = asNumber(form.price) ?? null;
  return changes;
}

const MOVEMENTS: Record<string, string> = { stock_in: 'Stock In', stock_out: 'Stock Out' };

/** How a movement reads; a count that found less is a loss, though it is no issue. */
export function movementLine({ type = '', quantity, reason, createdAt, balanceAfter }: LabStockMovement) {
  const amount = asNumber(quantity) ?? 0;
  const isLess = type === 'stock_out' || amount < 0;
  const at = new Date(asText(createdAt));
  return {
    kind: MOVEMENTS[type] ?? 'Adjustment',
    reason: asText(reason) || '—',
    time: Number.isNaN(at.getTime())
      ? ''
      : at.toLocaleString('en-US', { month: 'short', day: 'numeric', hour: '2-digit', minute: '2-digit' }),
    isLess,
    quantity: `${isLess ? '−' : '+'}${Math.abs(amount)}`,
    balance: `bal ${asText(balanceAfter) || '—'}`,
  };
}
