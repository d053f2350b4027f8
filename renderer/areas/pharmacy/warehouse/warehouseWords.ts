/*
 * Turns warehouse records and stock items into the words and states that a page shows. Medicine
 * names and strengths go through the shared text helpers before they are joined into one line. A
 * stock item gets a single state, found by checks that run from the gravest down, so the first
 * match decides. Nothing here keeps state.
 */
import { unparted, withBlanks } from '#core/display/measures';
import { asText } from '#core/kit/answers';
import { vocabulary } from '#ui/badges/vocabulary';
import { isRecalledLot, type RecalledStockKeys } from '../services/recalledStock';
import type { WarehouseRecord, WarehouseStockItem } from '../services/warehouseService';
import { hasExpired } from '../stock/expiry';

/** The parts of the warehouse page, in the order of their tabs. */
export const WAREHOUSE_TABS = [
  { value: 'stock', label: 'Stock Management' },
  { value: 'requests', label: 'Requests' },
  { value: 'transfers', label: 'Transfers' },
  { value: 'returns', label: 'Returns' },
  { value: 'history', label: 'Transfer History' },
] as const;
export type WarehouseTab = (typeof WAREHOUSE_TABS)[number]['value'];

export const WAREHOUSE_STATES = vocabulary({
  pending: ['Pending'],
  approved: ['Approved'],
  received: ['Received', 'good'],
  rejected: ['Rejected'],
  cancelled: ['Cancelled'],
});

export const WAREHOUSE_URGENCIES = vocabulary({
  routine: ['ROUTINE'],
  urgent: ['URGENT'],
  stat: ['STAT'],
});

/** "Paracetamol 500 mg × 100, Aspirin 100 mg × 20" */
export const contentOf = ({ items }: WarehouseRecord): string =>
  items
    .map(item => `${unparted(asText(item.medicationName))}\u00a0×\u00a0${asText(item.quantity)}`)
    .join(', ');

/** "Paracetamol 500 mg" */
export const storeItemName = ({ medicationName, strengthValue, strengthUnit }: WarehouseStockItem): string =>
  [medicationName || '—', strengthValue !== undefined && withBlanks(`${strengthValue}${strengthUnit}`)]
    .filter(Boolean)
    .join(' ');

type Stored = Pick<WarehouseStockItem, 'quantity' | 'reorderLevel' | 'expiryDate'> & { batchNumber?: string };

/** One of `STOCK_STATES`. Without a level nothing is low before it is gone. */
export function storeStateOf(
  { quantity, reorderLevel = 0, expiryDate, batchNumber }: Stored,
  recalls: RecalledStockKeys = new Set(),
) {
  // The order is the rule: a recalled lot is reported as recalled even when it is used up or
  // expired, and an empty one as out even when it is expired. The level itself counts as low: with
  // a reorder level of 20, a quantity of 20 gives 'low' and 21 gives 'in'.
  if (isRecalledLot(recalls, batchNumber)) return 'recalled';
  if (quantity <= 0) return 'out';
  if (hasExpired(expiryDate)) return 'expired';
  return quantity <= reorderLevel ? 'low' : 'in';
}
