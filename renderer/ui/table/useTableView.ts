import { useDebouncedValue } from '@mantine/hooks';
import { useKept } from '../data/useKept';
import type { Sort } from './tableRules';

interface ViewOptions {
  /** Brings the list back as it was left: "patients". */
  name?: string;
  size?: number;
  sort?: Sort;
}

/**
 * Page, order and search of a list that the server pages. Hand `view` to `useLoaded`, `query` to the service
 * and `table(total)` to the table; a new search or order begins at the first page.
 */
export function useTableView({ name, size = 25, sort: first }: ViewOptions = {}) {
  const part = (what: string) => name && `${name} ${what}`;
  const [page, setPage] = useKept(part('page'), 1);
  const [sort, setSort] = useKept(part('sort'), first);
  const [search, setSearch] = useKept(part('search'), '');
  const [asked] = useDebouncedValue(search.trim(), 300);
  const fromStart = <Value>(set: (value: Value) => void) => {
    return (value: Value) => {
      set(value);
      setPage(1);
    };
  };
  return {
    search,
    setSearch: fromStart(setSearch),
    /** Call when another filter of the screen changes. */
    toFirstPage: () => setPage(1),
    view: [page, size, sort?.by, sort?.descending, asked] as const,
    query: {
      page,
      limit: size,
      search: asked || undefined,
      sortBy: sort?.by,
      sortOrder: sort && (sort.descending ? 'desc' : 'asc'),
    },
    table: (total: number) => ({
      name,
      outdated: search.trim() !== asked,
      pages: { page, size, total, onPage: setPage },
      sort,
      onSort: fromStart(setSort),
      filtered: asked !== '',
      onClearFilters: () => fromStart(setSearch)(''),
    }),
  };
}
