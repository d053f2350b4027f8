import { useLoaded } from '#ui/data/useLoaded';
import { type RecalledStockKeys, readOpenRecalls } from '../services/recalledStock';

const NONE: RecalledStockKeys = new Set();

/** Said where recalled batches are marked, while nobody knows them. */
export const RECALLS_UNKNOWN = 'The recalls could not be loaded: a recalled batch looks like any other here.';

/** What must not be given to anybody now. A failed look leaves what was known before. */
export function useOpenRecalls() {
  const recalls = useLoaded({
    // The dispensing queue asks for the same.
    remember: 'pharmacy open recalls',
    load: readOpenRecalls,
    changes: ['stock-inventory'],
  });
  return { keys: recalls.data ?? NONE, areUnknown: Boolean(recalls.error) && !recalls.data };
}
