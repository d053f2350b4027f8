import { useMemo } from 'react';
import type { Page } from '#core/kit/answers';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { readPages } from '../shared/requests/readPages';

interface ListRequest<Row> {
  /** Opens the list as it was last seen. */
  remember: string;
  read: (query: { page: number; limit: number }, signal: AbortSignal) => Promise<Page<Row>>;
  keyOf: (row: Row) => string;
  changes: readonly string[];
}

export interface WholeList<Row> {
  rows: readonly Row[];
  /** Its newest rows: whether there is anything to show, and how old it is. */
  newest: LoadedState<Page<Row>>;
  /** The list with its older rows; not asked for where there are none. */
  all: LoadedState<unknown>;
  /** Some rows are still on their way, so nobody can say yet how many there are of a kind. */
  isGrowing: boolean;
  /** Older rows could not be had, or there are more than anybody reads. */
  isCut: boolean;
  reload: () => Promise<void>;
}

const NEWEST = 100;
const LOOK_AGAIN_MS = 5 * 60_000;

/** A long list: its newest rows are there at once and looked at again often, the older ones follow. */
export function useWholeList<Row>({ remember, read, keyOf, changes }: ListRequest<Row>): WholeList<Row> {
  const newest = useLoaded({
    remember: `${remember}, newest`,
    load: signal => read({ page: 1, limit: NEWEST }, signal),
    changes,
  });
  const hasMore = (newest.data?.total ?? 0) > (newest.data?.rows.length ?? 0);
  const all = useLoaded({
    remember,
    when: hasMore,
    load: signal => readPages((page, limit) => read({ page, limit }, signal)),
    changes,
    every: LOOK_AGAIN_MS,
  });
  const [first, whole] = [newest.data?.rows, all.data?.rows];
  const isWholeNewer = all.loadedAt > newest.loadedAt;
  const rows = useMemo(() => {
    // A row that others have pushed off the first page is still on the whole list.
    const lists = isWholeNewer ? [first, whole] : [whole, first];
    return [...new Map(lists.flatMap(list => list ?? []).map(row => [keyOf(row), row])).values()];
  }, [first, whole, isWholeNewer, keyOf]);
  const [reloadNewest, reloadAll] = [newest.reload, all.reload];
  const reload = useMemo(
    () => async () => void (await Promise.all([reloadNewest(), reloadAll()])),
    [reloadNewest, reloadAll],
  );
  const isCut = all.data?.isCut === true || Boolean(all.error);
  return { rows, newest, all, isGrowing: newest.loading || all.loading, isCut, reload };
}
