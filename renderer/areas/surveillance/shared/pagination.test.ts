/*
 * Pins the page numbers offered around the present page, and the written form of a date.
 */
import { expect, test } from 'vitest';
import { pagesAround } from './SurveillancePagination';
import { formatSurveillanceDate } from './surveillanceDates';

// The list begins three before the page, though not below 1, and is at most seven long: 9 of 10
// begins at 6 and stops at 10.
test.each([
  [9, 10, [6, 7, 8, 9, 10]],
  [5, 10, [2, 3, 4, 5, 6, 7, 8]],
  [2, 12, [1, 2, 3, 4, 5, 6, 7]],
  [3, 4, [1, 2, 3, 4]],
])('page %i of %i', (page, total, pages) => {
  expect(pagesAround(page, total)).toEqual(pages);
});

test('a date reads the same for every country', () => {
  expect(formatSurveillanceDate('2026-11-03')).toBe('03 November 2026');
  expect(formatSurveillanceDate('2026-11-03', 'short')).toBe('03 Nov 2026');
  expect(formatSurveillanceDate('')).toBe('—');
});
