import { isOfflineError } from '#core/http/ApiError';
import { idOf, type Page } from './answers';

const READ_AT_ONCE = 100;
const MOST_READS = 50;

const inNumbers = (count: number) => count.toLocaleString('en');

type Read<Row, More> = (page: number, limit: number) => Promise<Page<Row> & More>;
interface Place {
  page: number;
  limit: number;
}

/**
 * One page of the rows that belong into a list, some of them behind all others, where the server pages before that is
 * decided: its first pages may hold nothing that belongs, so it is read on until the page is full. Fails where nothing
 * was found in as many rows as are read at most, for that is not "none". Without `belongs` the server's page is it.
 */
export async function pageWhere<Row, More extends object>(
  read: Read<Row, More>,
  place: Place,
  belongs: ((row: Row) => boolean) | undefined,
  comesLast?: (row: Row) => boolean,
): Promise<Page<Row> & More> {
  if (!belongs) return read(place.page, place.limit);
  try {
    return await filledPage(read, place, belongs, comesLast);
  } catch (error) {
    if (!isOfflineError(error)) throw error;
    // The device keeps the pages that were shown, and none to fill them up with.
    const kept = await read(place.page, place.limit);
    const rows = kept.rows.filter(belongs);
    // Others may wait behind them: that is not "none".
    const isAll = kept.total === undefined ? kept.rows.length < place.limit : kept.rows.length >= kept.total;
    if (rows.length === 0 && !isAll) throw error;
    return { ...kept, rows };
  }
}

async function filledPage<Row, More extends object>(
  read: Read<Row, More>,
  { page, limit }: Place,
  belongs: (row: Row) => boolean,
  comesLast?: (row: Row) => boolean,
): Promise<Page<Row> & More> {
  if (page === 1 && !comesLast) {
    const first = await read(1, limit);
    if (first.rows.every(belongs)) return first;
  }
  const seen = new Map<string, Row>();
  let answer: (Page<Row> & More) | undefined;
  let own: Row[] = [];
  let first: Row[] = [];
  let total: number | undefined;
  let isWhole = false;
  for (let at = 1; at <= MOST_READS && !isWhole && first.length <= page * limit; at++) {
    const found = await read(at, READ_AT_ONCE);
    answer ??= found;
    const before = seen.size;
    // Rows move from page to page while others are added.
    for (const row of found.rows) seen.set(idOf(row) || `${seen.size}`, row);
    total = found.total ?? total;
    isWhole = seen.size === before || (total !== undefined && seen.size >= total);
    own = [...seen.values()].filter(belongs);
    first = comesLast ? own.filter(row => !comesLast(row)) : own;
  }
  const ordered = comesLast ? [...first, ...own.filter(comesLast)] : own;
  const rows = ordered.slice((page - 1) * limit, page * limit);
  if (rows.length === 0 && !isWhole)
    throw new Error(
      `Only the first ${inNumbers(seen.size)}${total ? ` of ${inNumbers(total)}` : ''} were looked through. Search or filter to find the others.`,
    );
  return { ...answer!, rows, total: isWhole ? own.length : total && total - (seen.size - own.length) };
}
