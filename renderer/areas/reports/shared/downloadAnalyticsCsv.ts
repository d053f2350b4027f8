import { asText, type Fields, isRecord } from '#core/kit/answers';
import { PLAIN_CSV } from '#ui/files/csv';
import { saveCsv } from '#ui/files/saveFile';
import type { CellValue } from '#ui/table/tableRules';

export interface AnalyticsTable {
  columns: readonly { key: string; label?: string }[];
  rows: readonly Fields[];
}

/** A list of rows has the columns of its first one. */
export const analyticsTable = (table: readonly Fields[] | AnalyticsTable | undefined): AnalyticsTable => {
  if (Array.isArray(table))
    return { columns: Object.keys(table[0] ?? {}).map(key => ({ key })), rows: table };
  const { columns, rows } = (isRecord(table) ? table : {}) as Partial<AnalyticsTable>;
  return Array.isArray(columns) && Array.isArray(rows) ? { columns, rows } : { columns: [], rows: [] };
};

const cell = (value: unknown): CellValue =>
  isRecord(value) || Array.isArray(value) ? JSON.stringify(value) : (value as CellValue);

/** Saves what a card shows as "<stem>.csv"; false when the person closed the dialog. */
export function downloadAnalyticsCsv(
  stem: string,
  table: readonly Fields[] | AnalyticsTable | undefined,
): Promise<boolean> {
  const { columns, rows } = analyticsTable(table);
  return saveCsv(
    `${stem}.csv`,
    rows,
    columns.map(({ key, label }) => ({
      title: asText(label) || key,
      value: (row: Fields) => cell(row[key]),
    })),
    PLAIN_CSV,
  );
}
