/*
 * Collects doubts about arriving batches and puts them to the user in a single question. Open
 * recalls are read first, then each batch is compared with them and with the stock, all batches at
 * once. The returned function resolves when there is no doubt or the user confirms, and throws
 * otherwise, so callers must await it before they record anything.
 */
import { asText } from '#core/kit/answers';
import { dateOnly, formatDay } from '#core/kit/dates';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { readBatches } from '../dispensing/shelf';
import { batchKey } from '../services/batchNumbers';
import { pharmacyService } from '../services/pharmacyService';
import {
  isRecalled,
  isRecalledLot,
  type RecalledStockKeys,
  readOpenRecalls,
} from '../services/recalledStock';
import type { StockItem } from '../services/stockCalls';

export interface ArrivingBatch {
  /** Empty for what is added by its name. */
  drugCode: string;
  medicineName: string;
  batchNumber: string;
  expiryDate: string;
}

/**
 * One limit for all the reads together: if the recalls take 2 seconds, the stock reads have 1
 * second left.
 */
const LOOK_MS = 3_000;
const NONE: readonly StockItem[] = [];

async function doubtAbout(batch: ArrivingBatch, recalls: RecalledStockKeys, signal: AbortSignal) {
  const { drugCode, medicineName, batchNumber, expiryDate } = batch;
  const what = `${medicineName}: batch ${batchNumber}`;
  // Without a drug code only the batch number can be compared with the recalls.
  const recalled = drugCode
    ? isRecalled(recalls, drugCode, batchNumber)
    : isRecalledLot(recalls, batchNumber);
  if (recalled) return `${what} is recalled, nobody may get any of it`;
  const there = drugCode
    ? readBatches(drugCode, signal)
    : pharmacyService.getAllStock({ search: medicineName, limit: 100 }, signal).then(({ rows }) => rows);
  // Both numbers go through `batchKey`, so they are compared in the same form. A failed read
  // counts as no stock and raises no doubt.
  const same = (await there.catch(() => NONE)).find(
    item => item.expiryDate && batchKey(item.batchNumber) === batchKey(batchNumber),
  );
  const known = dateOnly(asText(same?.expiryDate));
  return known && known !== expiryDate
    ? `${what} expires on ${formatDay(known)} by the stock, and not on ${formatDay(expiryDate)}`
    : '';
}

/**
 * Asks about batches before they are put on the shelf: a recalled one, or one that stands there with another expiry
 * date. What can't be read in time holds up no delivery.
 */
export function useArrivalCheck() {
  const prompt = usePrompt();
  return async (batches: readonly ArrivingBatch[], others: readonly string[] = []): Promise<void> => {
    const signal = AbortSignal.timeout(LOOK_MS);
    const recalls = await readOpenRecalls(signal).catch((): RecalledStockKeys => new Set());
    const own = await Promise.all(batches.map(batch => doubtAbout(batch, recalls, signal)));
    const doubts = [...others, ...own].filter(Boolean);
    const isSure =
      doubts.length === 0 ||
      (await prompt.confirm({
        title: 'Did it come like this?',
        message: `${doubts.join('. ')}.`,
        confirmLabel: 'It came like this',
        cancelLabel: 'Correct it',
      }));
    if (!isSure) throw new Error('Nothing was recorded yet. Correct what was received.');
  };
}
