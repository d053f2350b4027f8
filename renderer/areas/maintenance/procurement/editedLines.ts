import type { LineItem } from '#ui/inputs/lineItems';
import type { ItemLine } from '../services/maintenanceRecords';

/** Stored lines as their editor takes them. */
export const editedLines = (lines: readonly ItemLine[]): LineItem[] =>
  lines.map(({ name, qty, unit, unitPrice, partId }) => ({
    ...{ name, qty, unit, unitPrice: unitPrice ?? '', partId: partId || undefined },
  }));
