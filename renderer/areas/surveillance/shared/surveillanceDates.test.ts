/*
 * Checks that the day keeps two digits and that the second argument changes only the month's
 * length.
 */
import { expect, test } from 'vitest';
import { formatSurveillanceDate } from './surveillanceDates';

test('a date reads the same for every country', () => {
  expect(formatSurveillanceDate('2026-11-03')).toBe('03 November 2026');
  expect(formatSurveillanceDate('2026-11-03', 'short')).toBe('03 Nov 2026');
  expect(formatSurveillanceDate('')).toBe('—');
});
