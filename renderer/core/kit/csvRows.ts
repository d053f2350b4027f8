/** The cells of a CSV text, row by row. Quotes may begin in the middle of a cell. */
export function readCsvRows(text: string): string[][] {
  const rows: string[][] = [];
  let row: string[] = [];
  let cell = '';
  let quoted = false;
  // An empty quoted cell is a row too, though it leaves nothing behind.
  let started = false;
  const endRow = () => {
    rows.push([...row, cell]);
    row = [];
    cell = '';
    started = false;
  };
  for (let at = 0; at < text.length; at++) {
    const character = text[at]!;
    if (quoted) {
      if (character !== '"') cell += character;
      else if (text[at + 1] === '"') {
        cell += '"';
        at += 1;
      } else quoted = false;
    } else if (character === '"') {
      quoted = true;
      started = true;
    } else if (character === ',') {
      row.push(cell);
      cell = '';
      started = true;
    } else if (character === '\r' || character === '\n') {
      if (character === '\r' && text[at + 1] === '\n') at += 1;
      endRow();
    } else cell += character;
  }
  if (cell || row.length > 0 || started) endRow();
  return rows;
}

export const isBlankRow = (row: readonly string[]): boolean => row.every(cell => cell.trim() === '');

export const withoutBlankRows = (rows: string[][]): string[][] => rows.filter(row => !isBlankRow(row));

/** The rows that hold anything, of a file from whichever program: some begin theirs with a mark. */
export const readFilledRows = (text: string): string[][] =>
  withoutBlankRows(readCsvRows(text.replace(/^\ufeff/, '')));

const written = (cell: string) => (/[",\r\n]/.test(cell) ? `"${cell.replaceAll('"', '""')}"` : cell);

/** The text that `readCsvRows` reads back as the same cells. */
export const writeCsvRows = (rows: readonly (readonly string[])[]): string =>
  rows.map(row => row.map(written).join(',')).join('\n');
