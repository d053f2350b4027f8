/** The parts of the stock page, in the order of their tabs. */
export const STOCK_HUB_TABS = [
  { value: 'inventory', label: 'Inventory' },
  { value: 'replenishment', label: 'Replenishment' },
  { value: 'purchase-orders', label: 'Purchase orders' },
  { value: 'suppliers', label: 'Suppliers' },
  { value: 'expiry-horizons', label: 'Expiry' },
  { value: 'recalls', label: 'Recalls' },
  { value: 'write-offs', label: 'Write-offs' },
  { value: 'cold-chain-log', label: 'Cold chain' },
] as const;

export type StockHubTab = (typeof STOCK_HUB_TABS)[number]['value'];

/** A medicine of the inventory that somebody wants more of. */
export interface WantedMedicine {
  drugCode: string;
  medicineName: string;
  supplier: string;
  unitCost?: number;
}
