import { expect, test } from 'vitest';
import { toIsoDay } from '#core/kit/dates';
import { daysOfPeriod } from '#core/kit/periods';
import { barShares, hasFigures, REPORT_FIGURES, REPORT_PERIODS, recipientsIn } from './reportFigures';
import { chartCsv, pointLabel, reportRange } from './reportRange';

test('a month goes back to the same day of the month before, a day is a day', () => {
  const now = new Date(2026, 4, 20, 15, 30);
  expect(reportRange('monthly', now).startDate).toBe(new Date(2026, 3, 20).toISOString());
  expect(reportRange('yearly', now).startDate).toBe(new Date(2025, 4, 20).toISOString());
  expect(reportRange('daily', now).startDate).toBe(new Date(2026, 4, 19, 15, 30).toISOString());
});

test.each(['weekly', 'monthly', 'yearly'] as const)(
  'a %s report begins on one day, chart and figures',
  period => {
    const { startDate } = reportRange(period, new Date(2027, 0, 3, 15, 30));
    expect(daysOfPeriod(period, REPORT_PERIODS, '2027-01-03')?.start).toBe(toIsoDay(new Date(startDate)));
  },
);

test('points of the chart have short names', () => {
  expect(['2026-11-30', '2026-11', 'Week 48'].map(pointLabel)).toEqual(['30 Nov', 'Nov 2026', 'Week 48']);
});

test('the chart is exported as one table, whatever its points are called', () => {
  expect(chartCsv([])).toBe('Date,Prescribed,Revenue\n');
  expect(
    chartCsv([
      { name: '2026-11-30', prescribed: 4, revenue: 12.5 },
      { name: 'Week "48"', prescribed: 0, revenue: 0 },
    ]),
  ).toBe('Date,Prescribed,Revenue\n"2026-11-30",4,12.5\n"Week ""48""",0,0');
});

test.each([
  [
    [30, 60, 120],
    [0.25, 0.5, 1],
  ],
  [
    [undefined, null, ''],
    [0, 0, 0],
  ],
])('bars of %o', (values, shares) => {
  expect(barShares(values)).toEqual(shares);
});

test('a write-off above 5 % of what was used is marked, a part without figures is known', () => {
  const color = (percentOfConsumption: number) =>
    REPORT_FIGURES.inventory
      .find(({ label }) => label === 'Write-off')
      ?.color?.({ writeOff: { value: 1, percentOfConsumption } });
  expect([color(5), color(5.1)]).toEqual([undefined, 'warning']);
  expect([hasFigures('financial', {}), hasFigures('financial', { billed: 0 })]).toEqual([false, true]);
});

test('recipients are parted by whatever people type between them', () => {
  expect([recipientsIn('a@x.org, b@x.org;c@x.org'), recipientsIn(' ,; ')]).toEqual([
    ['a@x.org', 'b@x.org', 'c@x.org'],
    [],
  ]);
});
