import { expect, test } from 'vitest';
import {
  byNeed,
  type CellValue,
  newsName,
  nextSort,
  pageNumbers,
  pageText,
  rowName,
  sortRows,
} from './tableRules';

const sorted = (values: CellValue[], descending = false) =>
  sortRows(values, [{ id: 'it', title: 'It', value: (value: CellValue) => value }], { by: 'it', descending });

test.each<[string, CellValue[], CellValue[]]>([
  ['numbers inside texts', ['Bed 10', 'bed 2', 'Bed 1'], ['Bed 1', 'bed 2', 'Bed 10']],
  ['numbers, zero among them', [3, 0, -1], [-1, 0, 3]],
  ['missing values last', [null, 'b', '', 'a', undefined], ['a', 'b', null, '', undefined]],
  [
    'dates',
    [new Date(3), new Date(Number.NaN), new Date(1)],
    [new Date(1), new Date(3), new Date(Number.NaN)],
  ],
])('sorts %s', (_, given, expected) => {
  expect(sorted(given)).toEqual(expected);
});

test('keeps missing values last in the other direction too', () => {
  expect(sorted([1, null, 2], true)).toEqual([2, 1, null]);
});

test('what is done stands last, also where it was urgent; the rest keeps its order', () => {
  const rows = ['b urgent', 'a', 'c urgent done', 'd urgent', 'e done'];
  const holds = (word: string) => (row: string) => row.includes(word);
  expect(byNeed(rows, holds('urgent'), holds('done'))).toEqual([
    'b urgent',
    'd urgent',
    'a',
    'c urgent done',
    'e done',
  ]);
});

test('a column goes from ascending to descending to the given order', () => {
  const first = nextSort('name', { by: 'age' });
  expect(first).toEqual({ by: 'name' });
  expect(nextSort('name', first)).toEqual({ by: 'name', descending: true });
  expect(nextSort('name', { by: 'name', descending: true })).toBeUndefined();
});

test('says which rows are seen', () => {
  expect(pageText(6, 25, 1148)).toBe('126 to 150 of 1,148');
  expect(pageText(2, 25, 26)).toBe('26 to 26 of 26');
});

test.each([
  [6, 12, '1 … 5 6 7 … 12'],
  [3, 12, '1 2 3 4 … 12'],
  [12, 12, '1 … 11 12'],
  [4, 7, '1 2 3 4 5 6 7'],
])('page %i of %i is shown among %s', (page, pages, shown) => {
  const numbers = pageNumbers(page, pages).map(each => (each === 'gap' ? '…' : each));
  expect(numbers.join(' ')).toBe(shown);
});

test('a row that begins with a time is called by what follows it', () => {
  const columns = ['at', 'patient'].map(id => ({
    id,
    title: id,
    value: (row: Record<string, string>) => row[id],
  }));
  expect(rowName(columns, { at: '2026-12-31T13:30:00.000Z', patient: 'Tom Taufa' })).toBe('Tom Taufa');
  expect(rowName(columns, { at: 'A-17', patient: 'Tom Taufa' })).toBe('A-17');
  expect(newsName(columns, { at: 'A-17', patient: 'Tom Taufa' })).toBe('Tom Taufa');
});
