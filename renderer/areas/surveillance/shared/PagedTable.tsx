import { useMemo } from 'react';
import { Loaded } from '#ui/data/Loaded';
import { DataTable, type DataTableProps } from '#ui/table/DataTable';
import { SurveillancePagination } from './SurveillancePagination';
import type { PagedRows } from './usePaged';

interface PagedTableProps<Row>
  extends Pick<DataTableProps<Row>, 'label' | 'columns' | 'empty' | 'people' | 'rowKey' | 'critical'> {
  of: PagedRows<Row>;
  /** What could not be loaded, as a sentence. */
  failed: string;
  /** As in `Loaded`. */
  named?: boolean;
}

/** The rows of one page, in the server's order, and the way to the other pages. */
export function PagedTable<Row>({ of, failed, named = true, columns, ...table }: PagedTableProps<Row>) {
  const fixed = useMemo(() => columns.map(column => ({ ...column, sortable: false })), [columns]);
  return (
    <>
      <Loaded from={of.loaded} failed={failed} named={named}>
        {({ rows }) => <DataTable {...table} rows={rows} columns={fixed} />}
      </Loaded>
      {named && <SurveillancePagination page={of.page} totalPages={of.totalPages} onPage={of.setPage} />}
    </>
  );
}
