import { isSameText } from '#core/kit/words';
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

/**
 * A part of the store that was typed in other letters, or before the list of parts was there, is that part all the same: else
 * what arrives never comes into the store. In another unit it would be counted wrongly: two rolls are not two metres.
 */
export const asParts = <Line extends { name: string; unit: string | null; partId: string | null }>(
  lines: readonly Line[],
  parts: readonly StorePart[] = [],
): Line[] =>
  lines.map(line => {
    const isIt = ({ name, unit }: StorePart) =>
      isSameText(name, line.name) && (!line.unit || isSameText(unit, line.unit));
    const part = line.partId ? undefined : parts.find(isIt);
    return part ? { ...line, name: part.name, unit: part.unit, partId: part._id } : line;
  });
