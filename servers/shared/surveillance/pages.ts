import { type Answer, listed } from '#servers/kit/answers';
import type { Call } from '#servers/kit/routes';

/** The page of a list that a request asks for; each row of it as it is shown. */
export function pageOf<Row>(
  call: Call,
  rows: readonly Row[],
  show: (row: Row) => unknown = row => row,
): Answer {
  const page = Math.max(1, Math.floor(Number(call.query.page)) || 1);
  const limit = Math.min(Math.max(1, Math.floor(Number(call.query.limit)) || 25), 10_000);
  return listed(rows.slice((page - 1) * limit, page * limit).map(show), { total: rows.length, page, limit });
}
