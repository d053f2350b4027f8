/*
 * Checks that reading page by page collects the rows in order, whether or not a server tells how
 * many there are, and that `complete` tells a whole list from a cut one. Small fakes stand in for
 * the server, and a page that rejects makes the whole reading reject.
 */
import { expect, test } from 'vitest';
import { readAllPages } from './allPages';

const many = Array.from({ length: 230 }, (_, index) => ({ id: `r${index}` }));

/** A server that holds these rows and gives at most `cap` a page. */
const server =
  (rows: object[], cap: number, extra: (page: number) => object = () => ({})) =>
  async (page: number, limit: number) => {
    // The smaller size also sets where a page starts: with a cap of 50, page 2 begins at index 50
    // even if 100 rows were asked for.
    const size = Math.min(cap, limit);
    return { data: rows.slice((page - 1) * size, page * size), ...extra(page) };
  };

test.each([
  ['gives a total', server(many, 100, () => ({ total: 230 }))],
  ['gives no total', server(many, 100)],
  ['caps pages below the limit asked for', server(many, 50)],
  ['counts pages', server(many, 40, () => ({ meta: { totalPages: 6 } }))],
])('reads every row of a server that %s', async (_name, readPage) => {
  const { rows, complete } = await readAllPages(readPage);
  expect(rows).toEqual(many);
  expect(complete).toBe(true);
});

test('a server that ignores the page is asked no more than twice', async () => {
  let asked = 0;
  const all = await readAllPages(async () => {
    asked++;
    return many.slice(0, 100);
  });
  expect(all.rows).toHaveLength(100);
  expect(asked).toBe(2);
});

test('says when rows are missing', async () => {
  // Two pages of at most 100 leave at least 30 of the 230 rows unread.
  expect(await readAllPages(server(many, 100), { maxPages: 2 })).toMatchObject({ complete: false });
  // The empty second page looks like the end of the list, yet an answer marked `_offlineCache`
  // must not pass for a complete one.
  const device = async (page: number) => ({
    data: page === 1 ? many.slice(0, 100) : [],
    _offlineCache: true,
  });
  expect(await readAllPages(device)).toMatchObject({ complete: false });
});

test('a page that fails fails the whole reading', async () => {
  const readPage = server(many, 100);
  const failing = (page: number, limit: number) =>
    page === 3 ? Promise.reject(new Error('down')) : readPage(page, limit);
  await expect(readAllPages(failing)).rejects.toThrow('down');
});
