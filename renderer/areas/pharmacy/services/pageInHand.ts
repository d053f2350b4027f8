import { isOfflineError } from '#core/http/ApiError';
import type { Page } from '#core/kit/answers';
import { pageWhere } from '#core/kit/pageWhere';

/**
 * `pageWhere` for lists that are worked on without a connection too. The device keeps the pages that were shown and none
 * to fill them up with: what somebody has just decided leaves its page all the same.
 */
export async function pageInHand<Row, More extends object>(
  read: (page: number, limit: number) => Promise<Page<Row> & More>,
  query: { page: number; limit: number },
  belongs: (row: Row) => boolean,
): Promise<Page<Row> & More> {
  try {
    return await pageWhere(read, query, belongs);
  } catch (error) {
    if (!isOfflineError(error)) throw error;
    const kept = await read(query.page, query.limit);
    const rows = kept.rows.filter(belongs);
    // Others may wait behind them: that is not "none".
    if (rows.length === 0 && kept.rows.length < (kept.total ?? 0)) throw error;
    return { ...kept, rows };
  }
}
