/*
 * Checks how wholeActivity goes from page to page and when it stops or fails, against small
 * made-up servers. `capped` slices one shared list of 25 rows and notes the pages asked for, so
 * that the tests can compare both rows and calls.
 */
import { expect, test } from 'vitest';
import { wholeActivity } from './wholeActivity';

/**
 * 25 rows in tens make pages of 10, 10 and 5, so the last one is not full.
 */
const rows = Array.from({ length: 25 }, (_, at) => ({ facilityId: `f${at}`, visits: 1 }));
/** A server that gives ten rows at most, whatever it is asked for. */
const capped = (total: number | undefined, pages = true) => {
  // Filled by `ask` as it is called, so it is to be read after the reading has ended.
  const asked: number[] = [];
  const ask = async ({ page }: { page: number }) => {
    asked.push(page);
    // Without pages the first ten rows come again and again.
    const first = pages ? (page - 1) * 10 : 0;
    const pagination = total === undefined ? { totalPages: 3 } : { total };
    return { data: { facilities: rows.slice(first, first + 10), pagination } };
  };
  return { ask, asked };
};

test('an activity is read to its end, and in one call where it fits', async () => {
  const long = capped(25);
  expect((await wholeActivity(long.ask)).rows).toEqual(rows);
  const short = capped(10);
  expect((await wholeActivity(short.ask)).rows).toHaveLength(10);
  expect([long.asked, short.asked]).toEqual([[1, 2, 3], [1]]);
  // Some servers tell only how many pages there are.
  expect((await wholeActivity(capped(undefined).ask)).rows).toEqual(rows);
});

// The repeated first row ends the first reading after 10 rows. In the second the total of 400 is
// never reached, and the empty page 4 ends it at 25.
test('a server without pages, or with a total of something else, keeps nobody waiting', async () => {
  expect((await wholeActivity(capped(25, false).ask)).rows).toHaveLength(10);
  expect((await wholeActivity(capped(400).ask)).rows).toHaveLength(25);
});

// Both answers must reject: read as no rows, a lost connection would look like an area without
// visits.
test('an answer that says nothing is no empty list', async () => {
  await expect(wholeActivity(async () => undefined)).rejects.toThrow(/could not be read/);
  const nothingHere = { data: [], total: 0, _offlineCache: true, _notCached: true };
  await expect(wholeActivity(async () => nothingHere)).rejects.toThrow(/no connection/);
});
