/*
 * Turns the server's stock items into rows of one shape and derives from them what the screens
 * show: names, state, value and the figures above the list. stockRowOf comes first, so the other
 * functions can count on texts that are never missing and on a numeric stock. stockStateOf is the
 * one place that ranks recall, stock and expiry; isUnusable and parts of stockSummary build on it.
 * Nothing is kept between calls, and recall keys are passed in.
 */
import { asNumber, asText, type Fields, firstOf, isRecord } from '#core/kit/answers';
import { dateOnly } from '#core/kit/dates';
import { vocabulary } from '#ui/badges/vocabulary';
import { packName } from '../services/medicineNames';
import { isRecalled, type RecalledStockKeys } from '../services/recalledStock';
import type { StockItem } from '../services/stockCalls';
import { daysToExpiry, hasExpired } from './expiry';

/** One batch of a medicine, as the stock screens read it. */
export interface StockRow {
  /** Empty where the server gave none: such a row can be read and not changed. */
  id: string;
  /**
   * "N/A" where the server gave none; the edit form turns that back into an empty field.
   */
  name: string;
  genericName: string;
  brandName: string;
  strength: string;
  dosageForm: string;
  atcCode: string;
  /**
   * Falls back to the barcode, and is what a recall is matched against together with the batch.
   */
  drugCode: string;
  barcode: string;
  batch: string;
  price?: number;
  purchasePrice?: number;
  category: string;
  /** "YYYY-MM-DD" */
  expiryDate: string;
  manufacturingDate: string;
  /**
   * 0 where no quantity could be read, so such a batch is shown as out of stock unless it is
   * recalled.
   */
  stock: number;
  manufacturer: string;
  supplier: string;
  reorderLevel?: number;
  scheduleClass: string;
  isControlledDrug: boolean;
  classification: string;
  remarks: string;
  medicineId: string;
  packSize?: number;
  purchaseUnit: string;
  dispenseUnit: string;
  conversionFactor?: number;
  /** Only this device has it, or a change of it, so far. */
  _isLocal?: boolean;
}

export function stockRowOf(item: StockItem): StockRow {
  const medicine: Fields = isRecord(item.medicine) ? item.medicine : {};
  // For the pack fields the batch's own value is asked first, then that of the medicine nested in
  // it.
  const ofMedicine = (name: string) => firstOf(item[name], medicine[name]);
  // What remains is asked before the plain quantity, which may not allow for what was handed out.
  const quantity = firstOf(item.remainingQuantity, item.quantity, item.quantityOnHand);
  return {
    id: asText(firstOf(item.id, item._id)),
    name: asText(firstOf(item.medicineName, item.drugName)) || 'N/A',
    genericName: asText(item.genericName),
    brandName: asText(item.brandName),
    strength: asText(item.strength),
    dosageForm: asText(item.dosageForm),
    atcCode: asText(item.atcCode),
    drugCode: asText(firstOf(item.drugCode, item.barcode)),
    barcode: asText(item.barcode),
    batch: asText(item.batchNumber),
    price: asNumber(firstOf(item.sellingPrice, item.price)),
    purchasePrice: asNumber(item.purchasePrice),
    category: asText(item.category),
    expiryDate: dateOnly(item.expiryDate),
    manufacturingDate: dateOnly(asText(item.manufacturingDate)),
    stock: asNumber(quantity) ?? 0,
    manufacturer: asText(item.manufacturer),
    supplier: asText(item.supplier),
    reorderLevel: asNumber(item.reorderLevel),
    scheduleClass: asText(item.scheduleClass),
    isControlledDrug: item.isControlledDrug === true,
    classification: asText(item.classification),
    remarks: asText(item.remarks),
    medicineId: asText(firstOf(item.medicineId, medicine.id)),
    packSize: asNumber(ofMedicine('packSize')),
    purchaseUnit: asText(ofMedicine('purchaseUnit')),
    dispenseUnit: asText(ofMedicine('dispenseUnit')),
    conversionFactor: asNumber(ofMedicine('conversionFactor')),
    ...(item._isLocal === true && { _isLocal: true }),
  };
}

/**
 * packName is given the name as medicineName, so it is renamed on the way.
 */
export const stockRowPack = ({ name, ...row }: StockRow): string => packName({ ...row, medicineName: name });

export const stockRowName = (row: StockRow): string =>
  [stockRowPack(row), row.batch && `batch ${row.batch}`].filter(Boolean).join(', ');

/**
 * The keys are the codes that stockStateOf may return, and StockState is derived from them, so a
 * new state begins here.
 */
export const STOCK_STATES = vocabulary({
  recalled: ['Recalled', 'critical'],
  out: ['Out of stock', 'critical'],
  expired: ['Expired'],
  low: ['Low stock', 'warning'],
  in: ['In stock', 'good'],
});
type StockState = (typeof STOCK_STATES.codes)[number];

/** Low without a level of its own. */
const FEW = 10;

/**
 * The order decides: a recalled batch stays recalled even when it is empty, and an empty one that
 * is past its day is out, not expired. A level of 0 is respected, so with it a stock of 1 is "in",
 * while without a level 10 is still "low". A batch without a date does not count as expired.
 */
export function stockStateOf(row: StockRow, recalls: RecalledStockKeys): StockState {
  if (isRecalled(recalls, row.drugCode, row.batch)) return 'recalled';
  if (row.stock <= 0) return 'out';
  if (hasExpired(row.expiryDate)) return 'expired';
  return row.stock <= (row.reorderLevel ?? FEW) ? 'low' : 'in';
}

/** It lies there and must not be given to anybody. */
export const isUnusable = (row: StockRow, recalls: RecalledStockKeys): boolean =>
  row.stock > 0 && ['recalled', 'expired'].includes(stockStateOf(row, recalls));

/** What the batch cost; nothing where no price is known. */
export function stockValue(row: StockRow): number | undefined {
  // The selling price steps in only where the purchase price is undefined. A purchase price of 0
  // is kept and leads to no value at all. 40 pieces at 2.5 give 100.
  const unitCost = row.purchasePrice ?? row.price ?? 0;
  return unitCost > 0 ? row.stock * unitCost : undefined;
}

/**
 * A missing figure means that it is not known, which is different from 0.
 */
interface StockSummary {
  medicines?: number;
  outOfStock?: number;
  lowStock?: number;
  expired?: number;
  expiring?: number;
  value?: number;
  sales?: number;
}

/**
 * The figures above the list. Counted from its rows only where these are all that there are: those of one page
 * say nothing about the shelves.
 */
export function stockSummary(
  dashboard: Fields | undefined,
  stats: Fields | undefined,
  all: readonly StockRow[] | undefined,
): StockSummary {
  // Undefined without rows to count, and 0 only when there are rows and none of them fits.
  const counted = (fits: (row: StockRow) => boolean) => all?.filter(fits).length;
  const days = (row: StockRow) => daysToExpiry(row.expiryDate);
  const within = (row: StockRow) => (days(row) ?? -1) >= 0 && (days(row) ?? 91) <= 90;
  // No recalls are passed, so a recalled batch is counted by its stock and date.
  const state = (row: StockRow) => stockStateOf(row, new Set());
  // A figure from the server wins even when it is 0. Otherwise medicines are counted by distinct
  // name and the rest by batch. Expiry is asked directly, not through the state, so an empty batch
  // past its day counts as both out of stock and expired. Batches without a known price add 0 to
  // the value. Sales cannot be counted from rows and stay undefined without stats.
  return {
    medicines: asNumber(dashboard?.medicines) ?? (all && new Set(all.map(row => row.name)).size),
    outOfStock: asNumber(dashboard?.outOfStock) ?? counted(row => state(row) === 'out'),
    lowStock: asNumber(firstOf(dashboard?.lowStock, stats?.lowStock)) ?? counted(row => state(row) === 'low'),
    expired:
      asNumber(firstOf(dashboard?.expiredStock, stats?.expiredStock)) ??
      counted(row => hasExpired(row.expiryDate)),
    expiring: asNumber(dashboard?.expiringBatches) ?? counted(within),
    value: asNumber(dashboard?.stockValue) ?? all?.reduce((sum, row) => sum + (stockValue(row) ?? 0), 0),
    sales: stats && (asNumber(stats.totalSale) ?? 0),
  };
}
