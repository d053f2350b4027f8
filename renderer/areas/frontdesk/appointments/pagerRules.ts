/** The rows of one page where all of them are here; the last page in place of one that is gone. */
export function rowsOfPage<Row>(rows: readonly Row[], page: number, size: number): readonly Row[] {
  const start = (pageWithin(page, Math.ceil(rows.length / size)) - 1) * size;
  return rows.slice(Math.max(0, start), start + size);
}

/** The page that a typed number means: within the pages there are, the first for anything unreadable. */
export const pageWithin = (wanted: unknown, pages: number): number =>
  Math.min(pages, Math.max(1, Math.floor(Number(wanted)) || 1));
