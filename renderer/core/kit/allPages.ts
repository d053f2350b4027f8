import { asNumber, expectList, idOf, isRecord, totalOf } from './answers';

export interface AllPages<T> {
  rows: T[];
  /** False when rows are missing: the limit of pages was reached, or the device's copy held only a part. */
  complete: boolean;
  /** How many the server says there are. */
  total?: number;
}

export interface AllPagesOptions {
  /** Names under which the answer may hold its list, besides the usual ones. */
  keys?: string[];
  limit?: number;
  maxPages?: number;
}

/** What the answer itself says about a next page; `undefined` when it says nothing. */
function saysMore(answer: unknown, page: number): boolean | undefined {
  if (!isRecord(answer)) return undefined;
  const data = isRecord(answer.data) ? answer.data : {};
  for (const place of [answer, answer.meta, answer.pagination, data, data.meta, data.pagination]) {
    if (!isRecord(place)) continue;
    const more = place.hasMore ?? place.hasNextPage ?? place.hasNext;
    if (typeof more === 'boolean') return more;
    const pages = asNumber(place.totalPages);
    if (pages !== undefined) return page < pages;
  }
  return undefined;
}

/**
 * Reads a list to its end, page by page: `readAllPages((page, limit) => apiClient.get(..., { page, limit }))`.
 * A page that fails fails the whole reading, so that a part never passes for everything.
 */
export async function readAllPages<T>(
  readPage: (page: number, limit: number) => Promise<unknown>,
  { keys = [], limit = 100, maxPages = 100 }: AllPagesOptions = {},
): Promise<AllPages<T>> {
  const rows: T[] = [];
  const seen = new Set<string>();
  let total: number | undefined;

  for (let page = 1; page <= maxPages; page++) {
    const answer = await readPage(page, limit);
    const found = expectList<T>(answer, ...keys);
    // The first page counts what waits on this device too, since it holds it; the others don't.
    const told = totalOf(answer);
    if (told !== undefined) total = Math.max(total ?? 0, told);
    // Rows move from page to page while others are added, and some servers repeat the first page for ever.
    const fresh = found.filter(row => {
      const id = idOf(row);
      return !id || !seen.has(id);
    });
    for (const row of fresh) if (idOf(row)) seen.add(idOf(row));
    rows.push(...fresh);

    const fromDevice = isRecord(answer) && answer._offlineCache === true;
    const enough = total !== undefined && rows.length >= total;
    if (enough) return { rows, complete: true, total };
    if (fresh.length === 0) {
      const complete = total === undefined && !(fromDevice && page > 1);
      return { rows, complete, total };
    }
    if (total === undefined) {
      // A short page is the last one, unless the server caps pages below our limit: such caps are round.
      const more = saysMore(answer, page) ?? (found.length >= limit || found.length % 10 === 0);
      if (!more) return { rows, complete: true };
    }
  }
  return { rows, complete: false, total };
}
