import { counted } from '#core/display/counts';
import { asNumber, asText } from '#core/kit/answers';
import type { ReorderSuggestion } from '../services/stockProcurementApi';

/** Quantities typed over what was suggested, by drug code. */
export type OrderQuantities = Readonly<Record<string, number | ''>>;

export const codeOf = (item: ReorderSuggestion): string => asText(item.drugCode);

/** What is ordered of an item: what was typed, else what was suggested. */
function orderQuantity(item: ReorderSuggestion, typed: OrderQuantities): number {
  const own = typed[codeOf(item)] ?? '';
  return own === '' ? (asNumber(item.suggestedQuantity) ?? 0) : own;
}

/** How near the last one is, at the present use; nothing where nobody knows. */
export function urgencyOf({ daysCover }: ReorderSuggestion): 'critical' | 'warning' | undefined {
  const days = asNumber(daysCover);
  if (days === undefined || days > 7) return undefined;
  return days <= 3 ? 'critical' : 'warning';
}

export interface SupplierOrder {
  supplierId: string;
  supplierName: string;
  lines: { drugCode: string; medicineName: string; quantityOrdered: number }[];
}

/** One order a supplier, in the order of the list; what nobody supplies cannot be ordered. */
export function ordersBySupplier(items: readonly ReorderSuggestion[], typed: OrderQuantities) {
  const orders = new Map<string, SupplierOrder>();
  for (const item of items) {
    const supplierId = asText(item.supplierId);
    if (!supplierId) continue;
    const order = orders.get(supplierId) ?? {
      supplierId,
      supplierName: asText(item.supplierName) || supplierId,
      lines: [],
    };
    order.lines.push({
      drugCode: codeOf(item),
      medicineName: asText(item.medicineName),
      quantityOrdered: orderQuantity(item, typed),
    });
    orders.set(supplierId, order);
  }
  const skipped = items.filter(item => !item.supplierId).length;
  return { orders: [...orders.values()], skipped };
}

/** What became of the orders that were created. */
export function createdText(created: readonly SupplierOrder[], skipped: number): string {
  const list = created.map(({ supplierName, lines }) => `${supplierName} (${counted(lines.length, 'line')})`);
  const left = skipped > 0 ? ` ${skipped} item(s) skipped — no supplier on record.` : '';
  return `Created ${counted(created.length, 'purchase order')}: ${list.join(', ')}. Any order over the facility approval threshold will need approving before goods can be received.${left}`;
}

export const ABC_HINTS: Readonly<Record<string, string>> = {
  A: 'A: the few items on which most of the money is spent',
  B: 'B: items on which a fair part of the money is spent',
  C: 'C: the many items that cost little',
};
export const VEN_HINTS: Readonly<Record<string, string>> = {
  V: 'Vital: lives depend on it',
  E: 'Essential: needed for common illnesses',
  N: 'Non-essential: others do as well',
};
