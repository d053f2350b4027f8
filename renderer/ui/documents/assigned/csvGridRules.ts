export const widthOf = (rows: readonly (readonly string[])[]): number =>
  rows.reduce((most, row) => Math.max(most, row.length), 0);

/** The rows with one cell changed, grown where the cell lies beyond them. */
export function withCell(rows: readonly string[][], at: number, column: number, text: string): string[][] {
  const grown = [...rows];
  while (grown.length <= at) grown.push([]);
  const row = [...grown[at]!];
  while (row.length <= column) row.push('');
  row[column] = text;
  grown[at] = row;
  return grown;
}
