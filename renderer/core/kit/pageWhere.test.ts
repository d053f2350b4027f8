import { expect, test } from 'vitest';
import { pageWhere } from './pageWhere';

const rows = Array.from({ length: 260 }, (_, at) => ({ _id: `r${at}`, isOver: at < 205 || at % 2 > 0 }));
const toCome = rows.filter(({ isOver }) => !isOver);
type Row = (typeof rows)[number];
const isToCome = (row: Row) => !row.isOver;

/** Asks for a page and tells how often the server was asked for it. */
async function ask(
  read: (page: number, limit: number) => Promise<{ rows: Row[]; total?: number }>,
  page: number,
  belongs: (row: Row) => boolean,
  comesLast?: (row: Row) => boolean,
) {
  let asked = 0;
  const counted = (at: number, limit: number) => {
    asked++;
    return read(at, limit);
  };
  const found = await pageWhere(counted, { page, limit: 20 }, belongs, comesLast);
  return { found, asked };
}

const told = async (page: number, limit: number) => ({
  rows: rows.slice((page - 1) * limit, page * limit),
  total: rows.length,
});
/** Gives fewer rows than it is asked for, and no total. */
const capped = async (page: number) => ({ rows: rows.slice((page - 1) * 50, page * 50) });

test.each([
  ['tells how many there are', told],
  ['gives short pages', capped],
])('what belongs is found behind pages that hold none of it: a server that %s', async (_name, read) => {
  expect((await ask(read, 1, isToCome)).found.rows).toEqual(toCome.slice(0, 20));
  expect((await ask(read, 2, isToCome)).found).toEqual({ rows: toCome.slice(20), total: toCome.length });
});

test('a page on which everything belongs costs one question', async () => {
  expect(await ask(told, 1, () => true)).toEqual({ asked: 1, found: await told(1, 20) });
});

test('what comes last stands behind all others, on whatever page the server has it', async () => {
  const { found } = await ask(
    told,
    2,
    () => true,
    ({ isOver }) => isOver,
  );
  expect(found.rows).toEqual([...toCome.slice(20), ...rows.slice(0, 40 - toCome.length)]);
});

test('a server that repeats the same rows is not asked for ever', async () => {
  const repeated = async () => ({ rows: rows.slice(0, 210), total: 260 });
  const { found, asked } = await ask(repeated, 1, isToCome);
  expect(found.rows.map(({ _id }) => _id)).toEqual(['r206', 'r208']);
  expect(asked).toBeLessThan(5);
});

test('what could not be looked through is not "none"', async () => {
  const endless = async (page: number, limit: number) => ({
    rows: Array.from({ length: limit }, (_, at) => ({ _id: `${page} ${at}`, isOver: true })),
    total: 90_000,
  });
  await expect(ask(endless, 1, isToCome)).rejects.toThrow(
    'Only the first 5,000 of 90,000 were looked through',
  );
});
