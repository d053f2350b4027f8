import { Text } from '@mantine/core';
import { useMemo } from 'react';
import { readFilledRows } from '#core/kit/csvRows';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';

interface NumberedRow {
  id: string;
  cells: string[];
}

/** A CSV text as a table; its first row names the columns. */
export function CsvTable({ text }: { text: string }) {
  const table = useMemo(() => {
    const [head, ...body] = readFilledRows(text);
    const columns = head?.map(
      (name, index): Column<NumberedRow> => ({
        id: String(index),
        title: name.trim() || `Column ${index + 1}`,
        value: row => row.cells[index] ?? '',
      }),
    );
    return { columns, rows: body.map((cells, index) => ({ id: String(index), cells })) };
  }, [text]);

  if (!table.columns) return <Text>No CSV data is available for this document.</Text>;
  return <DataTable label="Document table" rows={table.rows} columns={table.columns} maxHeight="60vh" />;
}
