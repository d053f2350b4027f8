import type { StockCheck } from '../services/dispensingCalls';

/** What the shelf says now of a medicine that was short; nothing where there is enough again. */
export function recheckText(medicine: string, { unlocked, stock }: StockCheck): string {
  const { quantityOnHand, reorderLevel, isLowStock, stockFound } = stock;
  if (unlocked)
    return isLowStock
      ? `"${medicine}" is now available but low on stock (${quantityOnHand} on hand, reorder level ${reorderLevel}).`
      : '';
  if (stockFound === false)
    return `"${medicine}" was not found in stock at all. Check the drug name and strength in Stock / Inventory match the prescription, or refer the order out.`;
  const onHand = quantityOnHand === undefined ? '' : ` (${quantityOnHand} on hand)`;
  return `"${medicine}" is still short on stock${onHand}. Restock it or refer the order out.`;
}
