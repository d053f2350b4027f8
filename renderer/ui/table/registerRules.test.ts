import { expect, test } from 'vitest';
import { cutText, pagesOf, searchRows, setFilters } from './registerRules';
import { pageText } from './tableRules';

const rows = (count: number) => Array.from({ length: count }, () => ({}));

test('only filters that narrow are sent; zero does', () => {
  expect(setFilters({ status: 'all', ward: '', late: false, of: null, level: 0, day: 'today' })).toEqual({
    level: 0,
    day: 'today',
  });
});

test('a search finds all its words, in any order', () => {
  const names = ['Mary Kila', 'Kila Mary Ann', 'Mary Toua'];
  expect(searchRows(names, ' kila  MARY ', name => name)).toEqual(['Mary Kila', 'Kila Mary Ann']);
});

test.each([
  [500, 2310, /newest 500 of 2,310/],
  [500, undefined, /may be more/],
  [499, undefined, /^$/],
  [500, 500, /^$/],
])('%s rows of %s in one piece', (count, total, said) => {
  expect(cutText({ rows: rows(count), total }, 500, 'newest')).toMatch(said);
});

test('without a total a full page promises another one', () => {
  expect(pagesOf({ rows: rows(20) }, 2, 20)).toEqual({ total: 41, more: true });
  expect(pageText(2, 20, 41, true)).toBe('21 to 40, and more');
  expect(pagesOf({ rows: rows(3) }, 2, 20)).toEqual({ total: 23 });
  expect(pagesOf({ rows: rows(20), total: 40 }, 2, 20)).toEqual({ total: 40 });
});
