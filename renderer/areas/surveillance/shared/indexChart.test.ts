/*
 * Checks the rules for placing, joining and labelling chart points against worked numbers, without
 * drawing anything.
 */
import { expect, test } from 'vitest';
import {
  type ChartBox,
  chartDay,
  chartScale,
  gapsOf,
  labelledPoints,
  linePath,
  nearestPoint,
  ticksOf,
  tickText,
} from './indexChartRules';

const box: ChartBox = { width: 1000, height: 200, left: 44, right: 988, top: 12, bottom: 176 };

test('values lie between the lowest and the highest line', () => {
  const { x, y } = chartScale(box, 5, { from: 0, to: 40 });
  expect([x(0), x(4), y(0), y(40)]).toEqual([44, 988, 176, 12]);
  expect(ticksOf({ from: 0, to: 2400 }).map(tickText)).toEqual(['0', '800', '1.6k', '2.4k']);
});

test('a day without reports is a gap, a day that a line lacks is none', () => {
  const scale = { x: (at: number) => at, y: (value: number) => value };
  const values = [1, 2, null, null, 5, undefined, 7, null, 9];
  // Only `null` lifts the pen: index 5 is `undefined`, so 4 joins straight to 6. The start of each
  // stretch is written twice, which gives the lone value at 8 a stroke.
  expect(linePath(values, scale)).toBe('M0.0,1.0L0.0,1.0L1.0,2.0M4.0,5.0L4.0,5.0L6.0,7.0M8.0,9.0L8.0,9.0');
  expect(gapsOf(values)).toEqual([
    [2, 3],
    [7, 7],
  ]);
});

test('between two points the chart says which one is meant', () => {
  const middle = 44 + 944 / 8;
  // x = 162 gives (162 - 44) / 944 * 4 = 0.5, halfway between points 0 and 1: `Math.round` makes
  // it 1, `Math.ceil(0.5 - 0.5)` makes it 0.
  expect([nearestPoint(middle, box, 5), nearestPoint(middle, box, 5, 'earlier')]).toEqual([1, 0]);
  expect([nearestPoint(-50, box, 5), nearestPoint(5000, box, 5)]).toEqual([0, 4]);
});

test('dates stand under the first, the middle and the last point', () => {
  expect([labelledPoints(2), labelledPoints(6)]).toEqual([
    [0, 1],
    [0, 3, 5],
  ]);
  expect([chartDay('2026-03-05'), chartDay(undefined, 'D1'), chartDay('soon', 'D2')]).toEqual([
    'Mar 5',
    'D1',
    'D2',
  ]);
});
