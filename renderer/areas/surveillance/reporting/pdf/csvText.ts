/**
 * The rows of a report that the server sent as CSV. Its quotes may begin in the middle of a cell, which the kit's
 * reader refuses; rows of nothing are left out.
 */
export function parseCsvText(text: string | null | undefined): string[][] {
  const signs = (text ?? '').replace(/\r\n?/g, '\n');
  const rows: string[][] = [];
  let [row, cell, isQuoted] = [[] as string[], '', false];
  for (let at = 0; at < signs.length; at++) {
    const sign = signs[at]!;
    if (isQuoted) {
      if (sign !== '"') cell += sign;
      else if (signs[at + 1] === '"') cell += signs[at++];
      else isQuoted = false;
    } else if (sign === '"') isQuoted = true;
    else if (sign === ',' || sign === '\n') {
      row.push(cell);
      cell = '';
      if (sign === ',') continue;
      rows.push(row);
      row = [];
    } else cell += sign;
  }
  if (cell !== '' || row.length > 0) rows.push([...row, cell]);
  return rows.filter(cells => cells.some(Boolean));
}
