/**
 * A spreadsheet runs what begins with one of these signs, and names and notes come from outside. A plain number
 * with its sign is harmless and stays one.
 */
const FORMULA = /^(?=\s*[=+\-@\t\r])(?!\s*[+-]?\d+([.,]\d+)*\s*$)/;

/** One cell of a file that somebody opens in a spreadsheet. */
function csvCell(value: unknown, isQuoted?: boolean): string {
  const text = Array.isArray(value)
    ? value.join('; ')
    : typeof value === 'object' && value !== null
      ? JSON.stringify(value)
      : String(value ?? '');
  const safe = text.replace(FORMULA, "'");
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
