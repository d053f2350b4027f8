/*
 * Checks the rules behind the analytics charts with small literal inputs and exact results:
 * ranking and colouring of units, ages in words, sums, daily series, colour bands and the period
 * before a period. Most cases sit right on a limit or a rounding step, so a change of order in the
 * rules shows up here. The current time is passed in where a rule needs it, which keeps the
 * results independent of the day of the run.
 */
import { expect, test } from 'vitest';
import { CHART_THEME } from '../shared/chartTheme';
import {
  ageSince,
  agingColour,
  buildDailySeries,
  capacityRows,
  expectRows,
  heatBand,
  priorDays,
  revenueLines,
} from './analyticsRules';

const limits = { bedOccupancyEscalate: 85, bedOccupancyWarn: 70 };

test('units are coloured by the figure that is shown, the fullest first, and six of them', () => {
  // "Nothing known" has neither beds nor a percentage and is dropped. "Empty" and "Dropped" both
  // come to 0%, so the stable sort keeps their order and the limit of six cuts the later one.
  const wards = [
    { name: 'C', percent: 69.4 },
    { name: 'A', percent: 84.6 },
    { wardName: 'B', percent: '70' },
    { name: 'Full', occupancyRate: 130 },
    { label: 'Beds', totalBeds: 16, occupied: 12 },
    { name: 'Nothing known' },
    { name: 'Empty', totalBeds: 8 },
    { name: 'Dropped', totalBeds: 9 },
  ];
  // The colour follows the rounded figure: 84.6 becomes 85 and reaches the escalation limit, while
  // 69.4 becomes 69 and stays below the warning. Beds has no percentage of its own, so 12 of 16
  // gives 75.
  expect(capacityRows({ wards }, limits).map(({ name, percent, colour }) => [name, percent, colour])).toEqual(
    [
      ['Full', 130, CHART_THEME.alert],
      ['A', 85, CHART_THEME.alert],
      ['Beds', 75, CHART_THEME.warning],
      ['B', 70, CHART_THEME.warning],
      ['C', 69, CHART_THEME.primary],
      ['Empty', 0, CHART_THEME.primary],
    ],
  );
  // An answer marked as a fallback carries its list in `data`, which has to be unwrapped before
  // the units are read.
  expect(capacityRows({ __fallback: true, data: [{ name: 'Live', percent: 3 }] }, limits)).toHaveLength(1);
});

test('a list that is not there is no empty list', () => {
  const read = expectRows('items');
  expect(read({ items: [] })).toEqual([]);
  for (const answer of [undefined, null, 'Out of order', {}, { items: 'none' }])
    expect(() => read(answer)).toThrow('Could not load this section.');
});

// Rounding happens twice: 1410 minutes are 23.5 hours, rounded to 24, which is no longer under a
// day and reads "1 d". A moment in the future is held at 0.
test.each([
  [90, '2 h'],
  [1410, '1 d'],
  [59, '59 min'],
  [-30, '0 min'],
])('%d minutes ago reads %s', (minutes, text) => {
  const now = Date.parse('2026-03-15T10:00:00Z');
  expect(ageSince(new Date(now - minutes * 60_000).toISOString(), now)).toBe(text);
});

test('the headline of revenue is the sum of the lines under it', () => {
  // Six amounts against a default of five lines: the smallest, 1, falls out of the list and so out
  // of the sum too.
  const amounts = [500, 1500, 2_000_000, 1, 2, 3];
  const { lines, sum } = revenueLines({ buckets: amounts.map(amount => ({ category: 'x', amount })) });
  expect([lines.length, sum]).toEqual([5, 2_002_005]);
});

test('a series has every day once, leap days only where there are any', () => {
  // The time after the T is cut off, `day` stands in for `date`, and the point without a date is
  // ignored.
  const points = [{ date: '2026-03-01T10:00', count: '4' }, { day: '2026-02-27', count: 2 }, { count: 9 }];
  expect(buildDailySeries(points, '2026-02-27', '2026-03-02').map(({ x, value }) => `${x} ${value}`)).toEqual(
    ['27 Feb 2', '28 Feb 0', '01 Mar 4', '02 Mar 0'],
  );
  expect(buildDailySeries(points, '2026-02-27', undefined)).toEqual([]);
});

test('ages of what is owed and the heat of wards have fixed colours', () => {
  const { positive, primary, warning, alert, secondary } = CHART_THEME;
  // Both kinds of dash, with and without spaces, have to be understood. "61–90 days" also contains
  // 90, yet it must get the colour of 61.
  const buckets = ['Current', '1 – 30', '0–30 days', '31 – 60', '61–90 days', '90+ days', 'Other'];
  expect(buckets.map(agingColour)).toEqual([
    positive,
    primary,
    primary,
    '#38BDF8',
    warning,
    alert,
    secondary,
  ]);
  // The scale is never shorter than 100, so with a largest value of 90 the numbers 69 and 70 count
  // as they are. With 200 as the largest, 170 is scaled to 85 and reaches the top band.
  expect([heatBand(69, 90), heatBand(70, 90), heatBand(170, 200)].map(({ colour }) => colour)).toEqual([
    '#38BDF8',
    '#F59E0B',
    '#DC2626',
  ]);
  // No value has a colour of its own, apart from the lowest band that a 0 would get.
  expect(heatBand(null, 90).colour).toBe('#F1F5F9');
});

// A whole March is set against a whole February, although that is 28 days against 31. From 2 to 15
// March are 14 days, so the 14 days up to 1 March come before.
test.each([
  ['2026-03-01', '2026-03-31', '2026-02-01', '2026-02-28'],
  ['2026-03-02', '2026-03-15', '2026-02-16', '2026-03-01'],
  ['2026-03-15', '2026-03-15', '2026-03-14', '2026-03-14'],
])('before %s to %s come %s to %s', (from, to, ...before) => {
  expect(Object.values(priorDays({ from, to }))).toEqual(before);
});
