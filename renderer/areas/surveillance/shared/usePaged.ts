import { useEffect, useState } from 'react';
import type { Page } from '#core/kit/answers';
import { type LoadedState, type LoadRequest, useLoaded } from '#ui/data/useLoaded';
import { pagesIn } from './pagesIn';

interface PagedRequest<Row>
  extends Pick<LoadRequest<unknown>, 'choice' | 'view' | 'changes' | 'every' | 'when'> {
  ask: (page: number, signal: AbortSignal) => Promise<unknown>;
  read: (answer: unknown) => Page<Row>;
}

export interface PagedRows<Row> {
  loaded: LoadedState<{ rows: Row[]; total: number; totalPages: number; answer: unknown }>;
  page: number;
  totalPages: number;
  setPage: (page: number) => void;
}

const none: readonly unknown[] = [];

/** A list that the surveillance server pages by number. Whatever else is chosen or narrowed begins at the first page. */
export function usePaged<Row>(request: PagedRequest<Row>): PagedRows<Row> {
  const { choice = none, view = none, ask, read, ...others } = request;
  const key = JSON.stringify([choice, view]);
  const [at, setAt] = useState({ key, page: 1 });
  const page = at.key === key ? at.page : 1;
  const [known, setKnown] = useState(1);
  const loaded = useLoaded({
    ...others,
    choice,
    view: [...view, page],
    load: async signal => {
      const answer = await ask(page, signal);
      const { rows, total = rows.length } = read(answer);
      const totalPages = pagesIn(answer);
      if (!signal.aborted) setKnown(totalPages);
      return { rows, total, totalPages, answer };
    },
  });
  const { data, former } = loaded;
  const isGone = page > 1 && !former && data?.rows.length === 0;
  const last = Math.max(1, Math.min(page - 1, data?.totalPages ?? 1));
  // Its last row has left it: an empty page would read as an empty list.
  useEffect(() => {
    if (isGone) setAt({ key, page: last });
  }, [isGone, last, key]);
  return {
    loaded,
    page,
    // A page that failed must leave a way to the others.
    totalPages: loaded.data?.totalPages ?? (loaded.error ? known : 1),
    setPage: next => setAt({ key, page: next }),
  };
}
