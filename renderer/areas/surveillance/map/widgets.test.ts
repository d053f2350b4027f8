/*
 * Checks the numbers behind the small widgets: places on the locator map, the ticks of an axis and
 * the parts of a ring.
 */
import { expect, test } from 'vitest';
import { locatorPlace, locatorPoint } from './WorldLocator';
import { donutSegments, shareAxis, tickText } from './widgetRules';

test('the locator knows both sides of the date line', () => {
  expect(locatorPoint(147, -6)).toEqual({ x: expect.closeTo(360.31), y: expect.closeTo(98.82) });
  expect(locatorPoint(-170, -6).x).toBeCloseTo(410.5, 1);
  expect(locatorPlace(0, 0.5)[0]).toBeCloseTo(-161.84, 1);
  expect(locatorPlace(0.5, 1)[1]).toBe(-85);
  // Beyond the date line at the right edge.
  expect(locatorPlace(1, 0.5)[0]).toBeCloseTo(-161.84, 1);
});

test.each([
  [[37], ['0', '10', '20', '30', '40']],
  [[4500], ['0', '2K', '4K', '6K', '8K']],
  [[1250], ['0', '500', '1K', '1.5K', '2K']],
  [
    [0, 0],
    ['0', '1', '2', '3', '4'],
  ],
])('the axis of %j', (values, ticks) => {
  // For 1250 a quarter is 312.5; the next round step is 500, so the axis ends at 2K. Zeros still
  // get steps of 1.
  expect(shareAxis(values).map(tickText)).toEqual(ticks);
});

test('a ring is cut by shares, and evenly where there are none', () => {
  const entries = (...values: number[]) =>
    values.map((value, at) => ({ label: String(at), value, color: '#000' }));
  // Shares of 75 and 25 each lose a gap of 2, while the starts keep the full shares.
  expect(donutSegments(entries(3, 1), 100).map(({ start, length }) => [start, length])).toEqual([
    [0, 73],
    [75, 23],
  ]);
  // Without values each half is 50, less the gap.
  expect(donutSegments(entries(0, 0), 100).map(({ length }) => length)).toEqual([48, 48]);
});
