import { idOf, type Page } from '#core/kit/answers';

const SIZE = 100;
const MOST_PAGES = 50;

export interface ManyPages<Row> extends Page<Row> {
  /** Some pages could not be had, or there are more than anybody reads. */
  isCut: boolean;
}

/** Reads a list to its end: the first page tells how many there are, the others come side by side. */
export async function readPages<Row>(
  read: (page: number, limit: number) => Promise<Page<Row>>,
): Promise<ManyPages<Row>> {
  const first = await read(1, SIZE);
  const total = first.total ?? first.rows.length;
  const count = Math.min(Math.ceil(total / SIZE), MOST_PAGES);
  const others = await Promise.all(
    Array.from({ length: Math.max(0, count - 1) }, (_, index) =>
      read(index + 2, SIZE).then(
        page => page.rows,
        () => undefined,
      ),
    ),
  );
  // Rows move from page to page while others are added.
  const rows = new Map<string, Row>();
  for (const row of [first.rows, ...others].flatMap(page => page ?? []))
    rows.set(idOf(row) || String(rows.size), row);
  const isCut = others.includes(undefined) || total > SIZE * MOST_PAGES;
  return { rows: [...rows.values()], total, isCut };
}
