import { useLoaded } from '#ui/data/useLoaded';
import { batchesFor, readBatches, shelfOf } from '../dispensing/shelf';
import type { StockItem } from '../services/stockCalls';
import { useOpenRecalls } from '../stock/useOpenRecalls';

export interface UsableStock {
  left: number;
  /** The batches from which an amount has to be taken. */
  from: (wanted: number) => string;
}

/** What of each medicine can be given out now, by its code; nothing for what can't be read. */
export function useUsableStock(
  drugCodes: readonly string[],
): Readonly<Record<string, UsableStock | undefined>> {
  const recalls = useOpenRecalls();
  const codes = [...new Set(drugCodes.filter(Boolean))].sort();
  const { data } = useLoaded({
    view: [codes.join()],
    when: codes.length > 0,
    load: async signal => {
      const read = codes.map(async code => [code, await readBatches(code, signal).catch(() => undefined)]);
      return Object.fromEntries(await Promise.all(read)) as Record<string, readonly StockItem[] | undefined>;
    },
    changes: ['stock-inventory'],
  });
  const usable = (code: string): UsableStock | undefined => {
    const batches = data?.[code];
    return (
      batches && {
        left: shelfOf(batches, code, recalls.keys)?.left ?? 0,
        from: wanted => batchesFor(batches, code, recalls.keys, wanted),
      }
    );
  };
  return Object.fromEntries(codes.map(code => [code, usable(code)]));
}
