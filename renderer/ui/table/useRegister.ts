import { useDeferredValue, useMemo, useState } from 'react';
import { type AllPages, readAllPages } from '#core/kit/allPages';
import { idOf, type Page } from '#core/kit/answers';
import { useKept } from '../data/useKept';
import { type LoadRequest, useLoaded } from '../data/useLoaded';
import { cutText, holds, isSame, pagesOf, searchRows, setFilters } from './registerRules';
import type { Sort } from './tableRules';
import { useTableView } from './useTableView';

/** What the service is asked for; filters that narrow nothing are left out. */
export type RegisterQuery<Filters> = Partial<Filters> & {
  page: number;
  limit: number;
  search?: string;
  sortBy?: string;
  sortOrder?: 'asc' | 'desc';
};

/** How the device searches and filters. Keep it outside the component: a new one goes through all rows again. */
export interface FilteredHere<Row, Filters> {
  /** What the search looks in. */
  textOf: (row: Row) => string;
  fits?: (row: Row, filters: Filters) => boolean;
  /** Filters that the server applies all the same, such as the period. */
  sent?: readonly (keyof Filters & string)[];
  /** As many rows as the server gives at most; 500 when left out. */
  limit?: number;
  /** Which rows it gives then, where they are not the first: "newest". */
  which?: string;
}

export interface RegisterOptions<Row, Filters extends object, More extends object>
  extends Pick<LoadRequest<unknown>, 'choice' | 'changes' | 'every' | 'when'> {
  /** Answers one page; what else the server says with it, such as counts, is in `loaded.data`. */
  load: (query: RegisterQuery<Filters>, signal?: AbortSignal) => Promise<Page<Row> & More>;
  /** Brings the register back as it was left: "invoices". */
  name?: string;
  /** What the filters begin with. "" and "all" narrow nothing. */
  filters?: Filters;
  /** Filters that are tabs: an empty one is "nothing here", and clearing the others leaves them as they are. */
  tabs?: readonly (keyof Filters & string)[];
  /** Rows a page. */
  size?: number;
  sort?: Sort;
  /** The server decides the order of its pages, so no heading offers another one. */
  ordered?: boolean;
  rowKey?: (row: Row) => string;
  /** For lists that come in one piece. Without it the server searches and filters, and gives page after page. */
  here?: FilteredHere<Row, Filters>;
}

const NO_FILTERS = {};
const NOBODY: ReadonlySet<string> = new Set();

/** The state of a `Register`: what is searched, filtered, chosen and loaded. */
export function useRegister<Row, Filters extends object = Record<never, never>, More extends object = object>(
  options: RegisterOptions<Row, Filters, More>,
) {
  const { load, filters: first = NO_FILTERS as Filters, size = 25, sort, rowKey = idOf, here } = options;
  const { choice, changes, every, when, name: kept, tabs = [] } = options;
  const view = useTableView({ name: kept, size, sort });
  const [begin] = useState(first);
  const [filters, setFiltersHere] = useKept(kept && `${kept} filters`, first);
  const limit = here?.limit ?? 500;

  const isSent = ([name]: [string, unknown]) => !here || here.sent?.includes(name as keyof Filters & string);
  const query = {
    ...(here ? { page: 1, limit } : view.query),
    ...setFilters(Object.fromEntries(Object.entries(filters).filter(isSent)) as Filters),
  } as RegisterQuery<Filters>;
  const loaded = useLoaded({
    choice,
    changes,
    every,
    when,
    view: [JSON.stringify(query)],
    load: signal => load(query, signal),
  });
  const page = loaded.data;

  const typed = useDeferredValue(view.search);
  const rows = useMemo(() => {
    if (!page || !here) return page?.rows ?? [];
    const { fits = () => true, textOf } = here;
    return searchRows(
      page.rows.filter(row => fits(row, filters)),
      typed,
      textOf,
    );
  }, [page, here, filters, typed]);

  // People act on what they see: another page, search or filter begins without chosen rows.
  const place = JSON.stringify([choice, query, filters, here && typed]);
  const [ticked, setTicked] = useState({ place, keys: NOBODY });
  const keys = ticked.place === place ? ticked.keys : NOBODY;

  const set = (changes: Partial<Filters>) => {
    setFiltersHere(before => ({ ...before, ...changes }));
    view.toFirstPage();
  };
  const cleared: Filters = {
    ...begin,
    ...Object.fromEntries(tabs.map(tab => [tab, filters[tab]])),
  };
  const narrowing = {
    filtered: view.search.trim() !== '' || !isSame(filters, cleared),
    onClearFilters: () => {
      setFiltersHere(cleared);
      view.setSearch('');
    },
  };
  const paged = view.table(0);

  return {
    loaded,
    reload: loaded.reload,
    rows,
    ordered: !here && options.ordered === true,
    filters,
    set,
    /** `<Select label="Ward" data={wards} {...register.field('ward')} />` */
    field: <Name extends keyof Filters & string>(name: Name) => ({
      // An empty text is a choice to a Select, and would get a button that clears it.
      value: (filters[name] === '' ? null : filters[name]) as Filters[Name],
      // A choice that is taken back reports nothing.
      onChange: (value: Filters[Name] | null) => set({ [name]: value ?? begin[name] } as Filters),
    }),
    /** A tile that filters; pressed again, it gives the filter up: `{ label: 'Late', value: 3, ...register.tile({ late: true }) }` */
    tile: (wanted: Partial<Filters>) => {
      const pressed = holds(filters, wanted);
      const former = Object.keys(wanted).map(name => [name, begin[name as keyof Filters]]);
      return { pressed, onClick: () => set(pressed ? Object.fromEntries(former) : wanted) };
    },
    search: view.search,
    setSearch: view.setSearch,
    chosen: rows.filter(row => keys.has(rowKey(row))),
    unchoose: () => setTicked({ place, keys: NOBODY }),
    /** Said above the rows when the server gave only a part of them. */
    cut: page && here ? cutText(page, limit, here.which) : '',
    /** Every row of the present search and filters, for files and prints. */
    all: async (): Promise<AllPages<Row>> =>
      here
        ? { rows: [...rows], complete: !page || cutText(page, limit) === '', total: page?.total }
        : readAllPages<Row>((number, many) => load({ ...query, page: number, limit: many })),
    table: {
      name: kept,
      outdated: !here && paged.outdated,
      rowKey,
      sort: here ? sort : paged.sort,
      onSort: here ? undefined : paged.onSort,
      pages: here || !page ? undefined : { ...paged.pages, ...pagesOf(page, paged.pages.page, size) },
      pageSize: here ? options.size : undefined,
      selected: keys,
      onSelect: (chosen: ReadonlySet<string>) => setTicked({ place, keys: chosen }),
      ...narrowing,
    },
  };
}

export type RegisterState<Row, Filters extends object> = ReturnType<typeof useRegister<Row, Filters, object>>;
