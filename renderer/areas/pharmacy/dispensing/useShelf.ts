/*
 * Finds the stock for the coded medicines of a prescription and pairs every line with what was
 * found. Lines that share a code and strength share one lookup, and the same key leads each line
 * back to its result.
 */
import { useMemo } from 'react';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import type { PrescriptionLine } from '../services/prescriptionRows';
import type { RecalledStockKeys } from '../services/recalledStock';
import { type LineOnShelf, type LineStock, onShelfOf, stockOfLine } from './shelf';

type Stock = Readonly<Record<string, LineStock | null>>;

/**
 * Without a strength the key is the code and a trailing space. Lookup and read-back must both use
 * it.
 */
const keyOf = ({ drugCode, facts }: PrescriptionLine) => `${drugCode} ${facts.strength ?? ''}`;

/** Looks at the shelf for each medicine of a prescription. */
export function useShelf(
  lines: readonly PrescriptionLine[],
  recalls: RecalledStockKeys,
): { onShelf: readonly LineOnShelf[]; stock: LoadedState<Stock> } {
  const coded = new Map(lines.filter(line => line.drugCode).map(line => [keyOf(line), line]));
  const stock = useLoaded<Stock>({
    // The recalls may come later than the stock, and lead to another product.
    choice: [[...coded.keys()].join(), [...recalls].join()],
    when: coded.size > 0,
    load: async signal => {
      // A failed lookup becomes null, so `Promise.all` still delivers the other medicines.
      const found = [...coded].map(async ([key, line]) => [
        key,
        await stockOfLine(line, recalls, signal).catch(() => null),
      ]);
      return Object.fromEntries(await Promise.all(found));
    },
    changes: ['stock-inventory'],
  });
  const { data } = stock;
  // Undefined stands for a line without a code or stock not loaded yet; null can mean a failed
  // lookup.
  const onShelf = useMemo(
    () => lines.map(line => onShelfOf(line, line.drugCode ? data?.[keyOf(line)] : undefined, recalls)),
    [lines, data, recalls],
  );
  return { onShelf, stock };
}
