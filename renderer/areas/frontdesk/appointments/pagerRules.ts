/** The page that a typed number means: within the pages there are, the first for anything unreadable. */
export const pageWithin = (wanted: unknown, pages: number): number =>
  Math.min(pages, Math.max(1, Math.floor(Number(wanted)) || 1));
