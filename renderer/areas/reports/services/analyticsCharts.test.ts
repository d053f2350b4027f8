/*
 * Checks how loosely shaped answers become numbers and chart series, and how visits are counted
 * into time slots when a series has to be built from them.
 */
import { expect, test } from 'vitest';
import { countChartSeries, normalizeChartSeries, readChartSeries } from './analyticsCharts';
import { toAnalyticsNumber } from './analyticsReading';

test.each([
  ['1,234.50', 1234.5],
  ['12 visits', 12],
  [{ amount: 7 }, 7],
  [true, 0],
  [undefined, 0],
])('%j counts as %d', (value, number) => {
  expect(toAnalyticsNumber(value)).toBe(number);
});

// The second case sends one visit for two labels, and the gap is filled with 0.
test.each([
  [{ data: [{ date: '2026-03-01', revenue: '12.5', count: 3 }] }, [12.5], [3], ['2026-03-01']],
  [
    {
      chart: {
        labels: ['a', 'b'],
        datasets: [
          { label: 'Total Revenue', data: [1, 2] },
          { name: 'Visits', data: [3] },
        ],
      },
    },
    [1, 2],
    [3, 0],
    ['a', 'b'],
  ],
  [{ data: { visits: [{ x: 'Mon', y: 4 }] } }, [0], [4], ['Mon']],
])('reads a series however it is sent: %j', (answer, revenue, appointments, labels) => {
  expect(readChartSeries(answer, 'weekly')).toEqual({ revenue, appointments, labels });
});

test('labels that nobody sent follow the period', () => {
  // A week has seven day names, so further values are numbered on from "Day 8".
  expect(normalizeChartSeries(Array(9).fill(1), [], [], 'weekly').labels.slice(5)).toEqual([
    'Sat',
    'Sun',
    'Day 8',
    'Day 9',
  ]);
  expect(readChartSeries({ data: { message: 'none' } })).toBeUndefined();
});

const now = new Date(2026, 2, 10, 22, 0);
const at = (day: number, hour: number) => ({ date: new Date(2026, 2, day, hour, 30).toISOString() });

test('counts who has come so far, and spreads the money over them', () => {
  // Slots are two hours wide, so 21:30 falls in the one from 20:00. The visit at 23:30 is later
  // than `now` and is left out.
  const today = countChartSeries([at(10, 21), at(10, 23), at(9, 21)], {}, 'daily', now);
  expect(today.appointments).toEqual([0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 0]);
  expect(today.labels[10]).toBe('20:00');
  const month = countChartSeries([at(5, 9), at(9, 9), at(10, 9)], { totalRevenue: 100 }, 'monthly', now);
  // Of three visits one falls in the first week, so 100 splits into 33 and 67.
  expect([month.appointments, month.revenue]).toEqual([
    [1, 2, 0, 0],
    [33, 67, 0, 0],
  ]);
});
