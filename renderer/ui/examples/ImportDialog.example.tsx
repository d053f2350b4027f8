/*
 * Imports medicines in two steps: the rows read from a file first go to a check that reports on
 * them, and then to the function that applies them.
 */
import { Code } from '@mantine/core';
import { ImportDialog, type ImportReport } from '#ui/files/ImportDialog';
import { readSheet } from '#ui/files/readSheet';

type Row = Record<string, string>;

/**
 * Gives the template its header and the help text its list; 'Generic Name' must match the key the
 * check reads.
 */
const COLUMNS = 'Generic Name,Strength,Status';

// In a subsystem both ask the server, the first one with its dry-run flag.
const tryMedicines = async (rows: readonly Row[]): Promise<ImportReport> => {
  const wrong = rows.flatMap((row, index) => (row['Generic Name'] ? [] : [index + 2]));
  return {
    ready: rows.length - wrong.length,
    summary: `${rows.length - wrong.length} to add · ${wrong.length} skipped`,
    rows: wrong.map(line => ({ line, name: '(empty)', text: 'Problem: no generic name', wrong: true })),
  };
};
const importMedicines = async (rows: readonly Row[]) => `Imported: ${rows.length} added`;

export function ImportExample() {
  return (
    <ImportDialog
      title="Import medicines from CSV"
      template={{ name: 'medicines.csv', content: `${COLUMNS}\n` }}
      read={readSheet}
      check={tryMedicines}
      apply={importMedicines}
      onClose={() => {}}
    >
      Columns: <Code>{COLUMNS}</Code>. A row for a medicine already in your list updates it.
    </ImportDialog>
  );
}
