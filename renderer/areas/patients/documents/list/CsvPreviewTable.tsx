/*
 * Turns parsed CSV rows into a sortable, paged table. The first row becomes the columns and the
 * rest the body, which is sorted as a whole before one page is cut out, so sorting reaches rows on
 * other pages too.
 */
import { Text } from '@mantine/core';
import { useMemo, useState } from 'react';
import { DataTable } from '#ui/table/DataTable';
import { type Column, type Sort, sortRows } from '#ui/table/tableRules';
import { TablePager } from './TablePager';

interface PreviewRow {
  id: string;
  cells: readonly string[];
}

/**
 * Both the starting page size and the number of rows above which the pager appears.
 */
const PAGE = 25;

/** The table that was read from a document; its first row names the columns. */
export function CsvPreviewTable({ rows }: { rows: readonly (readonly string[])[] }) {
  const [sort, setSort] = useState<Sort>();
  const [page, setPage] = useState(1);
  const [size, setSize] = useState(PAGE);
  const [columns, body] = useMemo(() => {
    const [head = [], ...data] = rows;
    const named = head.map(
      (name, index): Column<PreviewRow> => ({
        id: String(index),
        title: name.trim() || `Column ${index + 1}`,
        // A row shorter than the header gives empty cells; cells beyond the header have no column
        // and are not shown.
        value: row => row.cells[index] ?? '',
      }),
    );
    return [named, data.map((cells, index): PreviewRow => ({ id: String(index), cells }))];
  }, [rows]);
  const sorted = useMemo(() => sortRows(body, columns, sort), [body, columns, sort]);

  if (columns.length === 0) return <Text fz="sm">No CSV data is available for this document.</Text>;
  if (body.length === 0) return <Text fz="sm">The CSV has a header row but no data rows.</Text>;
  return (
    <>
      <DataTable
        label="Table read from the document"
        rows={sorted.slice((page - 1) * size, page * size)}
        columns={columns}
        sort={sort}
        onSort={next => {
          setSort(next);
          setPage(1);
        }}
        maxHeight="60vh"
      />
      {body.length > PAGE && (
        <TablePager
          sizes={[25, 50, 100]}
          table={{
            page,
            size,
            total: body.length,
            onPage: setPage,
            onSize: next => {
              setSize(next);
              // With 60 rows, page 3 at size 25 would become rows 200 to 300 at size 100, an empty
              // page.
              setPage(1);
            },
          }}
        />
      )}
    </>
  );
}
