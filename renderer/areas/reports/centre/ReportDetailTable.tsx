/*
 * Draws the found records of a report as a sorted, paged table. Rows are sorted as a whole and
 * only then cut into a page, so a sort reaches over all pages. The sort and the page live here;
 * the search and the page size come from the parent.
 */
import { useMemo, useState } from 'react';
import type { Fields } from '#core/kit/answers';
import { DataTable } from '#ui/table/DataTable';
import { type Sort, sortRows } from '#ui/table/tableRules';
import type { ReportColumn } from '../services/reportCatalogue';
import { tableColumns } from './reportValues';

interface ReportDetailTableProps {
  columns: readonly ReportColumn[];
  /** Those that were found. */
  rows: readonly Fields[];
  /** 0 for all of them. */
  pageSize?: number;
  /** What was typed: another search begins on the first page. */
  search: string;
}

/** The records of a report. */
export function ReportDetailTable({ columns, rows, pageSize = 25, search }: ReportDetailTableProps) {
  const shown = useMemo(() => tableColumns(columns), [columns]);
  const [sort, setSort] = useState<Sort>();
  const [place, setPlace] = useState({ page: 1, search, pageSize });
  // The page counts only for the search and size it was opened under, so a new search shows page 1
  // without an effect. Going back to the former search brings its page back.
  const page = place.search === search && place.pageSize === pageSize ? place.page : 1;
  const sorted = useMemo(() => sortRows(rows, shown, sort), [rows, shown, sort]);
  // Page 2 of 25 is slice(25, 50); size 0 draws all rows.
  const drawn = useMemo(
    () => (pageSize ? sorted.slice((page - 1) * pageSize, page * pageSize) : sorted),
    [sorted, page, pageSize],
  );
  const open = (next: number) => setPlace({ page: next, search, pageSize });
  return (
    <DataTable
      label="Records"
      rows={drawn}
      columns={shown}
      sort={sort}
      onSort={next => {
        setSort(next);
        // Page 3 of the old order means nothing in the new one.
        open(1);
      }}
      pages={pageSize ? { page, size: pageSize, total: rows.length, onPage: open } : undefined}
      empty="No records found"
      maxHeight={600}
    />
  );
}
