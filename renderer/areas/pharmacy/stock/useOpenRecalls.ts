import { useLoaded } from '#ui/data/useLoaded';
import { type RecalledStockKeys, recalledStockKeys } from '../services/recalledStock';
import { stockProcurementApi } from '../services/stockProcurementApi';

const NONE: RecalledStockKeys = new Set();

/** What must not be given to anybody now. A failed look leaves what was known before. */
export function useOpenRecalls() {
  const recalls = useLoaded({
    // The dispensing queue asks for the same.
    remember: 'pharmacy open recalls',
    load: async signal =>
      recalledStockKeys(await stockProcurementApi.listRecalls({ status: 'open', limit: 100 }, signal)),
    changes: ['stock-inventory'],
  });
  return { keys: recalls.data ?? NONE, areUnknown: Boolean(recalls.error) && !recalls.data };
}
