import { useCallback, useMemo } from 'react';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import {
  hasMorePages,
  joinPages,
  type PageLimits,
  type PageReader,
  type PatientPage,
  type PatientPages,
  readOtherPages,
} from '../services/patientPages';

interface PagesRequest<Row, Page extends PatientPage<Row>> {
  /** Of its own in the whole page: the screen then opens with its last answer. */
  name: string;
  choice: readonly unknown[];
  read: (page: number, signal?: AbortSignal) => Promise<Page>;
  keyOf: (row: Row) => string;
  limits: PageLimits;
  changes: readonly string[];
  /** How often it looks again by itself. */
  every?: number;
  when?: boolean;
}

export interface LoadedPages<Row, Page> {
  first: LoadedState<Page>;
  /** What is here so far. */
  pages: PatientPages<Row> | undefined;
  /** More are on their way. */
  isGrowing: boolean;
  reload: () => Promise<void>;
}

/** A long list of patients: the first page at once, the others together behind it. */
export function usePatientPages<Row, Page extends PatientPage<Row>>({
  name,
  choice,
  read,
  keyOf,
  limits,
  changes,
  every,
  when,
}: PagesRequest<Row, Page>): LoadedPages<Row, Page> {
  const first = useLoaded({ remember: name, choice, load: signal => read(1, signal), changes, every, when });
  const page = first.data;
  const hasMore = page !== undefined && hasMorePages(page, limits);
  const rest = useLoaded({
    remember: `${name}, the rest`,
    choice,
    // Not the moment of the first page: each would leave a whole list behind in memory.
    view: [Math.ceil((page?.total ?? 0) / limits.limit)],
    changes,
    every,
    when: hasMore,
    load: signal => readOtherPages(page!, read as PageReader<Row>, limits, signal),
  });
  const others = hasMore ? rest.data : undefined;
  const isGrowing = hasMore && !others && !rest.error;
  const pages = useMemo(() => {
    if (!page) return undefined;
    const joined = joinPages([page, ...(others ?? [])], keyOf, limits);
    // Nothing is missing of what is still on its way.
    return isGrowing ? { ...joined, truncated: false } : joined;
  }, [page, others, isGrowing, keyOf, limits]);
  const [reloadFirst, reloadRest] = [first.reload, rest.reload];
  const reload = useCallback(async () => {
    await Promise.all([reloadFirst(), reloadRest()]);
  }, [reloadFirst, reloadRest]);
  return { first, pages, isGrowing, reload };
}
