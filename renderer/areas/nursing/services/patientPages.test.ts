/*
 * Runs the paging functions in the order a caller needs: the first page, the others if there are
 * more, then the join and its notice. A made-up server varies the row count, whether a total is
 * told, and which page fails.
 */
import { expect, test } from 'vitest';
import { hasMorePages, joinPages, type PageReader, patientListNotice, readOtherPages } from './patientPages';

/**
 * Three rows a page and 25 pages cap a list at 75, the number that the `too many` notices expect.
 */
const limits = { limit: 3, maxPages: 25 };
const keyOf = (id: string) => id;

async function readAll(read: PageReader<string>) {
  const first = await read(1);
  const others = hasMorePages(first, limits) ? await readOtherPages(first, read, limits) : [];
  return joinPages([first, ...others], keyOf, limits);
}

const server =
  (count: number, { tells = true, fails = 0 } = {}): PageReader<string> =>
  async page => {
    // Pages start at 1, so with the default of 0 no page fails.
    if (page === fails) throw new Error('down');
    // With ten rows page 4 holds just one, and that short page ends the reading where no total is
    // told.
    const rows = Array.from({ length: count }, (_, at) => `p${at}`).slice((page - 1) * 3, page * 3);
    return { rows, ...(tells && { total: count }) };
  };

test.each([
  ['one page', server(2), { total: 2, truncated: false, pagesRead: 1 }, null],
  ['all together', server(10), { total: 10, truncated: false, pagesRead: 4 }, null],
  ['without a total', server(10, { tells: false }), { total: 10, truncated: false, failed: false }, null],
  ['too many', server(100), { total: 100, truncated: true }, /^Showing the first 75 of 100 patients/],
  [
    'too many, nobody counts',
    server(100, { tells: false }),
    { truncated: true },
    /^Showing the first 75 patients/,
  ],
  [
    'a page is missing',
    server(10, { fails: 3 }),
    { failed: true, pagesRead: 3 },
    /^Showing 7 patients. The list could/,
  ],
])('%s', async (_, read, expected, notice) => {
  const pages = await readAll(read);
  expect(pages).toMatchObject(expected);
  const text = patientListNotice(pages);
  if (notice) expect(text).toMatch(notice);
  else expect(text).toBeNull();
});
