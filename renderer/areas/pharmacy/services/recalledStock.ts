import { readAllPages } from '#core/kit/allPages';
import { asText, isRecord } from '#core/kit/answers';
import { plainText } from '#core/kit/words';
import { batchKey } from './batchNumbers';
import { type StockRecall, stockProcurementApi } from './stockProcurementApi';

/** What must not be given: "code" for a whole medicine, "code::batch" for one batch. */
export type RecalledStockKeys = ReadonlySet<string>;

const drugKey = (code: unknown): string => plainText(code).replace(/^drug-/, '');

const batchesOf = ({ batchNumbers, affectedBatches }: StockRecall): string[] =>
  (batchNumbers?.length ? batchNumbers : (affectedBatches ?? []))
    .map(batch => batchKey(asText(isRecord(batch) ? batch.batchNumber : batch)))
    .filter(Boolean);

export function recalledStockKeys(recalls: readonly StockRecall[]): RecalledStockKeys {
  const open = recalls.filter(({ status }) => ['', 'open'].includes(plainText(status)));
  return new Set(
    open.flatMap(recall => {
      const key = drugKey(recall.drugCode);
      const batches = batchesOf(recall);
      if (!key) return [];
      return batches.length > 0 ? batches.map(batch => `${key}::${batch}`) : [key];
    }),
  );
}

/** All of them, page by page: a recall past the first page is one too. */
export async function readOpenRecalls(signal?: AbortSignal): Promise<RecalledStockKeys> {
  const { rows } = await readAllPages<StockRecall>((page, limit) =>
    stockProcurementApi.listRecalls({ status: 'open', page, limit }, signal),
  );
  return recalledStockKeys(rows);
}

/** For stores that know no codes: a lot number is given once. */
export const isRecalledLot = (keys: RecalledStockKeys, batchNumber: unknown): boolean =>
  batchKey(batchNumber) !== '' && [...keys].some(key => key.endsWith(`::${batchKey(batchNumber)}`));

/** Whether a medicine, or the batch of it that one is speaking of, is recalled. */
export function isRecalled(keys: RecalledStockKeys, drugCode: unknown, batchNumber?: unknown): boolean {
  const key = drugKey(drugCode);
  return key !== '' && (keys.has(key) || keys.has(`${key}::${batchKey(batchNumber)}`));
}
