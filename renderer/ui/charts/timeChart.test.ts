/*
 * Pins the pure rules behind a time chart, without rendering anything: placing points, joining or
 * breaking the line, choosing ticks, thinning labels and turning series into table rows. Times are
 * built in the local zone because the ticks follow the local calendar.
 */
import { expect, test } from 'vitest';
import {
  drawSeries,
  readableLabels,
  timeRows,
  timeTicks,
  usualGap,
  valueAxis,
  valueTicks,
} from './timeChartRules';

/**
 * Month index 2 is March. Days outside the month roll over, so `at(-70)` is 20 December 2025.
 */
const at = (day: number, hour = 0, minute = 0) => new Date(2026, 2, day, hour, minute).getTime();
const box = { left: 0, right: 100, top: 0, bottom: 100 };

test('the time axis is true, gaps are not joined, and what lies beyond is marked at the edge', () => {
  const points = [
    { at: at(1, 3), value: 80 },
    { at: at(1, 0), value: 60 },
    { at: at(1, 1), value: 60 },
    { at: at(1, 2), value: 200 },
    { at: at(1, 4), value: null },
    { at: at(1, 5), value: 70 },
    { at: at(1, 10), value: -5 },
    { at: '', value: 50 },
  ];
  // Ten hours over 100 units make one hour 10 wide. The gap is left out, so it comes from the
  // readings: the median step is 1 h, which joins up to 3 h.
  const scales = { box, time: [at(1), at(1, 10)] as const, value: [0, 100] as const };
  const { line, drawn } = drawSeries(points, scales);
  expect(drawn.map(({ x, y, beyond }) => [Math.round(x), y, beyond])).toEqual([
    [0, 40, undefined],
    [10, 40, undefined],
    [20, 0, 'above'],
    [30, 20, undefined],
    [50, 30, undefined],
    [100, 100, 'below'],
  ]);
  // After the break and after five hours without a reading a new line begins.
  expect(line.match(/[ML]/g)?.join('')).toBe('MLLLMM');
});

// The third entry limits the steps, not the labels: 12 h / 2 h = 6 fits, yet both ends get a tick,
// giving seven.
test.each([
  [at(1, 8), at(1, 20), 6, ['08:00', '10:00', '12:00', '14:00', '16:00', '18:00', '20:00']],
  [at(1, 20), at(2, 8), 2, ['2 Mar', '06:00']],
  [at(1), at(8), 8, ['1 Mar', '2 Mar', '3 Mar', '4 Mar', '5 Mar', '6 Mar', '7 Mar', '8 Mar']],
  [at(-70), at(20), 4, ['Jan 2026', 'Feb 2026', 'Mar 2026']],
])('ticks stand at full hours, days and months', (from, to, most, labels) => {
  expect(timeTicks(from, to, most).map(tick => tick.label)).toEqual(labels);
});

test('the value axis has round ends and ticks, or those that were given', () => {
  expect(valueAxis([36.4, 39.1])).toEqual([36, 40]);
  expect(valueAxis([82], [40, 180])).toEqual([40, 180]);
  expect(valueTicks([36, 40])).toEqual([36, 37, 38, 39, 40]);
  // Two readings give one step; below three no distance counts as usual, so nothing is split.
  expect(usualGap([at(1), at(2)])).toBe(Infinity);
});

test('labels that would touch are left out, never the newest', () => {
  const points = [0, 10, 50, 60].map(x => ({ x, y: 0, time: x, value: x }));
  // From the right, 60 is kept, 50 is only 10 away, 10 is 50 away and kept, 0 is too near.
  expect(readableLabels(points, 25).map(point => point.value)).toEqual([60, 10]);
});

test('the table has one row a moment, the newest first', () => {
  const rows = timeRows([
    { key: 'sys', label: 'Systolic', points: [{ at: at(1), value: 120, note: 'Ada' }] },
    {
      key: 'dia',
      label: 'Diastolic',
      points: [
        { at: at(1), value: 80, note: 'Ada' },
        { at: at(2), value: 82 },
      ],
    },
  ]);
  expect(rows).toEqual([
    { time: at(2), values: { dia: 82 }, notes: [] },
    { time: at(1), values: { sys: 120, dia: 80 }, notes: ['Ada'] },
  ]);
});
