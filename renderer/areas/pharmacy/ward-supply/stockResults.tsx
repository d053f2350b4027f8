import { asNumber, asText, firstOf } from '#core/kit/answers';
import { dateOnly, formatDay } from '#core/kit/dates';
import { packName } from '../services/medicineNames';
import { pharmacyService } from '../services/pharmacyService';
import type { StockItem } from '../services/stockCalls';
import { hasExpired } from '../stock/expiry';
import './ward-supply.css';

/** A batch that a search for stock has found, in the pharmacy or on a ward. */
export interface StockResult {
  /** Tells two batches of one medicine apart. */
  key: string;
  medicineId: string;
  medicineName: string;
  drugCode: string;
  batchNumber: string;
  unit: string;
  expiryDate: string;
  quantity?: number;
  unitPrice?: number;
}

export function stockResultOf(item: StockItem): StockResult {
  const drugCode = asText(firstOf(item.drugCode, item.productCode, item.barcode));
  const batchNumber = asText(firstOf(item.batchNumber, item.batch));
  const { wardQuantity, remainingQuantity, quantityOnHand, quantity } = item;
  return {
    key: asText(firstOf(item.id, item._id)) || `${drugCode} ${packName(item)} ${batchNumber}`,
    // The identifier of the medicine; the one of the batch stands in only where there is no other.
    medicineId: asText(firstOf(item.medicineId, item.id, item._id)),
    medicineName: packName(item) || 'Unknown',
    drugCode,
    batchNumber,
    unit: asText(firstOf(item.unit, item.unitOfMeasure)),
    expiryDate: dateOnly(item.expiryDate),
    quantity: asNumber(firstOf(wardQuantity, remainingQuantity, quantityOnHand, quantity)),
    unitPrice: asNumber(firstOf(item.purchasePrice, item.price)),
  };
}

/** Words and numbers, each whole: the 5 of "2.5 mg" is no strength. */
const partsOf = (text: string): string[] => text.toLowerCase().match(/\d+(?:\.\d+)?|\p{L}+/gu) ?? [];

/**
 * What was typed may stand anywhere in a record: "enalapril 10" also finds 100 mg, and 5 mg whose barcode has a 10. Whoever
 * takes the first one has to get what they have typed.
 */
export function meantFirst(found: readonly StockItem[], search: string): StockItem[] {
  const typed = partsOf(search);
  const holds = (text: string, isWhole: boolean) => {
    const parts = partsOf(text);
    const isIn = (each: string) =>
      isWhole && /\d/.test(each) ? parts.includes(each) : parts.some(part => part.startsWith(each));
    return typed.every(isIn);
  };
  const rank = (item: StockItem) => {
    const { medicineName, drugCode, batchNumber } = stockResultOf(item);
    const all = [medicineName, drugCode, batchNumber].join(' ');
    return holds(medicineName, true) ? 2 : Number(holds(all, false));
  };
  return found.toSorted((a, b) => rank(b) - rank(a));
}

const MOST = 100;

/** Searches the stock of a ward, or without one that of the pharmacy. */
export const findStock =
  (wardId = '', limit = 10) =>
  async (search: string): Promise<StockResult[]> => {
    const items = wardId
      ? await pharmacyService.getWardStock(wardId, search)
      : (await pharmacyService.getStockInventory({ search, limit: MOST })).rows;
    const found = meantFirst(items, search).map(stockResultOf);
    return wardId ? found : found.slice(0, limit);
  };

/** The pharmacy's medicines, each once, with what can be given of all its batches. */
export async function findMedicines(search: string): Promise<StockResult[]> {
  const { rows, total = 0 } = await pharmacyService.getStockInventory({ search, limit: MOST });
  const once = new Map<string, StockResult>();
  for (const batch of meantFirst(rows, search).map(stockResultOf)) {
    const key = batch.drugCode || batch.medicineName;
    const known = once.get(key);
    const usable = hasExpired(batch.expiryDate) ? 0 : (batch.quantity ?? 0);
    // Of a part of the batches nobody can say how much there is.
    const quantity = total > rows.length ? undefined : (known?.quantity ?? 0) + usable;
    once.set(key, { ...(known ?? batch), key, batchNumber: '', expiryDate: '', quantity });
  }
  return [...once.values()].slice(0, 20);
}

interface StockResultLineProps {
  of: StockResult;
  isRecalled?: boolean;
  withoutQuantity?: boolean;
}

/** One of them in a list: what it is, how much there is, and which batch. */
export function StockResultLine({
  of: result,
  isRecalled = false,
  withoutQuantity = false,
}: StockResultLineProps) {
  const { medicineName, quantity, drugCode, batchNumber, expiryDate } = result;
  const facts = [
    drugCode && `Code: ${drugCode}`,
    batchNumber && `Batch: ${batchNumber}`,
    expiryDate && `Exp: ${formatDay(expiryDate)}${hasExpired(expiryDate) ? ', expired' : ''}`,
    isRecalled && 'Recalled',
  ];
  const canBeGiven = Boolean(quantity && quantity > 0) && !hasExpired(expiryDate) && !isRecalled;
  return (
    <span className="ws-result">
      <b>{medicineName}</b>
      {!withoutQuantity && (
        <span data-none={!canBeGiven || undefined}>Qty: {quantity?.toLocaleString('en') ?? '—'}</span>
      )}
      <small>{facts.filter(Boolean).join(' · ')}</small>
    </span>
  );
}
