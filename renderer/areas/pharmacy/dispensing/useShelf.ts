import { useMemo } from 'react';
import { useLoaded } from '#ui/data/useLoaded';
import type { PrescriptionLine } from '../services/prescriptionRows';
import type { RecalledStockKeys } from '../services/recalledStock';
import type { StockItem } from '../services/stockCalls';
import { obstacleOf, otherThanOrdered, readBatches, type ShelfItem, shelfOf } from './shelf';

/** A medicine that was ordered, beside what lies ready for it. */
export interface LineOnShelf {
  line: PrescriptionLine;
  /** Null where the stock could not be read, undefined where there is nothing. */
  shelf: ShelfItem | null | undefined;
  /** Why it can't be handed out; empty where nothing speaks against it. */
  obstacle: string;
  /** What its code leads to, where that is not called what was ordered; else empty. */
  other: string;
}

type Batches = Readonly<Record<string, readonly StockItem[] | null>>;

/** Looks at the shelf for each medicine of a prescription. */
export function useShelf(
  lines: readonly PrescriptionLine[],
  recalls: RecalledStockKeys,
): { onShelf: readonly LineOnShelf[]; loading: boolean } {
  const codes = [...new Set(lines.map(line => line.drugCode).filter(Boolean))];
  const { data, loading } = useLoaded<Batches>({
    choice: [codes.join()],
    when: codes.length > 0,
    load: async signal => {
      const found = codes.map(async code => [code, await readBatches(code, signal).catch(() => null)]);
      return Object.fromEntries(await Promise.all(found));
    },
    changes: ['stock-inventory'],
  });
  // The recalls may come later than the stock.
  const onShelf = useMemo(
    () =>
      lines.map(line => {
        const batches = line.drugCode ? data?.[line.drugCode] : undefined;
        const shelf = batches ? shelfOf(batches, line.drugCode, recalls) : batches;
        return {
          line,
          shelf,
          obstacle: obstacleOf(line, shelf, recalls),
          other: otherThanOrdered(line, batches ?? []),
        };
      }),
    [lines, data, recalls],
  );
  return { onShelf, loading };
}
