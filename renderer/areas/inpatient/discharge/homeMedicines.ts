const linesIn = (text: string): string[] =>
  text
    .split('\n')
    .map(line => line.replace(/^[\s•*–-]+/, '').trim())
    .filter(Boolean);

/**
 * Medicines for home that stand in no order as they are written here: nobody has checked them, and the pharmacy hands out what
 * is ordered.
 */
export function notOrdered(written: string, ordered: string): string[] {
  const known = new Set(linesIn(ordered).map(line => line.toLowerCase()));
  return linesIn(written).filter(line => !known.has(line.toLowerCase()));
}
