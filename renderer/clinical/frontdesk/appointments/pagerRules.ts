/** The numbers that a pager shows, with a gap where pages are left out. */
export function pageNumbers(page: number, pages: number): (number | 'gap')[] {
  if (pages <= 7) return Array.from({ length: pages }, (_, index) => index + 1);
  const from = Math.max(2, page - 1);
  const to = Math.min(pages - 1, page + 1);
  const shown = [1, ...Array.from({ length: to - from + 1 }, (_, index) => from + index), pages];
  return shown.flatMap((number, index) => {
    const before = shown[index - 1];
    return before !== undefined && number > before + 1 ? ['gap' as const, number] : [number];
  });
}

/** The page that a typed number means: within the pages there are, the first for anything unreadable. */
export const pageWithin = (wanted: unknown, pages: number): number =>
  Math.min(pages, Math.max(1, Math.floor(Number(wanted)) || 1));
