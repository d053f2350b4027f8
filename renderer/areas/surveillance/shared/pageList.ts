/** The page buttons of a register: the first, the last and those around the present one. */
export function buildPageList(page: number, pages: number): (number | '...')[] {
  const numbers = (first: number, last: number) =>
    Array.from({ length: Math.max(0, last - first + 1) }, (_, at) => first + at);
  if (pages <= 7) return numbers(1, pages);
  return [
    1,
    ...(page > 3 ? ['...' as const] : []),
    ...numbers(Math.max(2, page - 1), Math.min(pages - 1, page + 1)),
    ...(page < pages - 2 ? ['...' as const] : []),
    pages,
  ];
}
