import { vocabulary } from '#ui/badges/vocabulary';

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
  pending: ['Pending', 'warning'],
  approved: ['Approved', 'info'],
  received: ['Received', 'good'],
  rejected: ['Rejected', 'critical'],
  cancelled: ['Cancelled', 'neutral'],
});

export const WAREHOUSE_URGENCIES = vocabulary({
  routine: ['ROUTINE', 'neutral'],
  urgent: ['URGENT', 'warning'],
  stat: ['STAT', 'critical'],
});

export const STORE_STATES = vocabulary({
  out: ['Out of stock', 'critical'],
  low: ['Low stock', 'warning'],
  in: ['In stock', 'good'],
});

/** Without a level nothing is low before it is gone. */
export function storeStateOf({ quantity, reorderLevel = 0 }: { quantity: number; reorderLevel?: number }) {
  if (quantity <= 0) return 'out';
  return quantity <= reorderLevel ? 'low' : 'in';
}
