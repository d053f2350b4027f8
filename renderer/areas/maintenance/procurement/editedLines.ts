import type { KnownItem } from '#ui/inputs/LineItemsEditor';
import type { LineItem } from '#ui/inputs/lineItems';
import type { ItemLine, StorePart } from '../services/maintenanceRecords';

/** What the store keeps, to choose from: bought under its own name, it comes into the store. */
export const knownParts = (parts: readonly StorePart[] = []): KnownItem[] =>
  parts.map(({ _id, name, unit, unitCost }) => ({ id: _id, name, unit, unitPrice: unitCost }));

/** Stored lines as their editor takes them. */
export const editedLines = (lines: readonly ItemLine[]): LineItem[] =>
  lines.map(({ name, qty, unit, unitPrice, partId }) => ({
    name,
    qty,
    unit,
    unitPrice: unitPrice ?? '',
    partId: partId || undefined,
  }));
