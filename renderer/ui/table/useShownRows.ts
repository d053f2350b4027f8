import { useEffect, useMemo, useRef, useState } from 'react';
import { useKept } from '../data/useKept';
import type { Pages } from './TablePages';
import { byNeed, type Column, type Sort, sortRows } from './tableRules';
import { useSteadyRows } from './useSteadyRows';

interface ShownRowsRequest<Row> {
  name?: string;
  rows: readonly Row[];
  columns: readonly Column<Row>[];
  rowKey: (row: Row) => string;
  growing?: boolean;
  first?: (row: Row) => boolean;
  done?: (row: Row) => boolean;
  critical?: (row: Row) => unknown;
  pageSize?: number;
  page?: number;
  pages?: Pages;
  sort?: Sort;
  onSort?: (sort: Sort | undefined) => void;
}

/** The rows of the present page, in their order. What the server doesn't sort or page, the table does. */
export function useShownRows<Row>(request: ShownRowsRequest<Row>) {
  const { name, rows, columns, rowKey, growing, first, done, critical, pageSize, pages, onSort } = request;
  const [ownSort, setOwnSort] = useKept(onSort ? undefined : name && `${name} sort`, request.sort);
  const [ownPage, setOwnPage] = useKept(pages ? undefined : name && `${name} page`, 1);

  const sort = onSort ? request.sort : ownSort;
  const [givenSort] = useState(request.sort);
  const isOrdered = sort?.by !== givenSort?.by || sort?.descending !== givenSort?.descending;
  // Beside an open record the column that they are sorted by may have no room: the rows stay where they are.
  const former = useRef(columns);
  const sortedBy = columns.some(({ id }) => id === ownSort?.by) ? columns : former.current;
  useEffect(() => {
    former.current = sortedBy;
  });
  const sorted = useMemo(() => {
    const inOrder = onSort ? rows : sortRows(rows, sortedBy, ownSort);
    return isOrdered ? inOrder : byNeed(inOrder, first, done);
  }, [rows, sortedBy, ownSort, onSort, isOrdered, first, done]);

  const { shown: steady, news, gone, letGo, around } = useSteadyRows(sorted, rowKey, growing, critical, done);
  const size = pages ? undefined : pageSize;
  const page = request.page ?? ownPage;
  const start = size ? (page - 1) * size : 0;
  const shown = useMemo(() => (size ? steady.slice(start, start + size) : steady), [steady, size, start]);
  const ownPages =
    size && request.page === undefined
      ? { page: ownPage, size, total: rows.length, onPage: setOwnPage }
      : undefined;
  return {
    shown,
    /** How many stand on the pages before. */
    start,
    /** Who came meanwhile or came into danger, and who left: they find their place once the pointer has left the rows. */
    news,
    gone,
    /** For the element around the rows. */
    around,
    pages: pages ?? ownPages,
    sort,
    onSort:
      onSort ??
      ((order: Sort | undefined) => {
        letGo();
        setOwnSort(order);
        setOwnPage(1);
      }),
  };
}
