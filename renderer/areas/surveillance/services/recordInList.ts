import { readAllPages } from '#core/kit/allPages';
import { type Fields, idOf } from '#core/kit/answers';

/** A record as it stands now, where the server tells it in lists alone; none where it is gone. */
export async function recordInList<Row>(
  id: string,
  ask: (paging: { page: number; limit: number }) => Promise<unknown>,
  read: (fields: Fields) => Row,
  ...keys: string[]
): Promise<Row | undefined> {
  const { rows } = await readAllPages<Fields>((page, limit) => ask({ page, limit }), { keys });
  const found = rows.find(row => idOf(row) === id);
  return found && read(found);
}
