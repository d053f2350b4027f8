import { plainCell } from '#core/kit/spreadsheets';

/** One cell of a file that somebody opens in a spreadsheet. */
function csvCell(value: unknown, isQuoted?: boolean): string {
  const text = Array.isArray(value)
    ? value.join('; ')
    : typeof value === 'object' && value !== null
      ? JSON.stringify(value)
      : String(value ?? '');
  const safe = plainCell(text);
  return isQuoted || /[",\n\r]/.test(safe) ? `"${safe.replaceAll('"', '""')}"` : safe;
}

interface CsvLayout {
  newline?: string;
  /** Every cell stands in quotes, not only those that need them. */
  isQuoted?: boolean;
}

export const csvText = (
  lines: readonly (readonly unknown[])[],
  { newline = '\r\n', isQuoted }: CsvLayout = {},
): string => lines.map(line => line.map(value => csvCell(value, isQuoted)).join(',')).join(newline);
