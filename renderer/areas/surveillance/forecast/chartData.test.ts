/*
 * Pins down the edge cases of the chart calculations: where real data ends and forecast begins,
 * how gaps differ from zeros, and which wording or source wins when answers are incomplete. The
 * functions are called directly with small hand-made server rows, without rendering anything.
 */
import { expect, test } from 'vitest';
import {
  anomalyChart,
  bedAdvice,
  buildRoleBreakdown,
  buildScenarioNarrative,
  demandChart,
  ncdChart,
  staffChart,
} from './chartData';

test('a day without a report is a gap, and the newest cases stay', () => {
  // Since the rows name their kind, the null on the second day does not start the forecast; the
  // fourth row does. The top of 15 comes from that row's upper bound.
  const points = [
    { kind: 'actual', actualCount: 5 },
    { kind: 'actual', actualCount: null },
    { kind: 'actual', actualCount: 9 },
    { kind: 'forecast', projectedCount: 11, upper95: 15 },
  ];
  const { actuals, top, hasActuals } = demandChart(points);
  expect([actuals, top, hasActuals]).toEqual([[5, null, 9], 15, true]);
});

test('where no point says what it is, a missing real value begins the forecast', () => {
  // No row has a kind here, so the null in the third row marks the start and two real values
  // remain.
  const points = [{ actual: 5 }, { actual: 6 }, { actual: null, projectedCount: 7 }, { projectedCount: 8 }];
  expect(demandChart(points).actuals).toEqual([5, 6]);
  expect(demandChart([{ projectedCount: 1 }, { projectedCount: 0.2 }]).hasActuals).toBe(false);
});

test('the strongest day is named, the earlier of equals', () => {
  // The default leaves a day unflagged, so it can count as an anomaly by its z alone.
  const point = (z: number, isFlagged = false) => ({ count: 1, z, isFlagged });
  // The first day is weak but flagged and stays; 1.9 is neither flagged nor strong and drops out.
  // The days at -2.1 and 2.1 are equally strong, so place 1 wins.
  const chart = anomalyChart([point(0.5, true), point(-2.1), point(2.1), point(1.9)]);
  expect(chart.anomalies.map(({ index }) => index)).toEqual([0, 1, 2]);
  expect(chart.strongest?.index).toBe(1);
  expect([chart.from, chart.to]).toEqual([0, 1]);
});

test.each([
  [
    14,
    'Capacity ceiling: 120 beds. Days to ceiling: 14. Current utilization: 70%. Recommend overflow planning.',
  ],
  [15, 'Capacity ceiling: 120 beds. Days to ceiling: 15. Current utilization: 70%. Capacity stable.'],
  [undefined, 'Utilization: 70%.'],
])('beds that are full in %s days', (daysToCeiling, text) => {
  const beds = { points: 5, hasOccupancy: true, ceiling: 120, daysToCeiling, utilizationPercent: 70 };
  expect(bedAdvice(beds)).toBe(text);
});

test('beds of which less is known', () => {
  // A ceiling of 0 stands for none configured. The later cases change one field each to show which
  // check comes first.
  const beds = { points: 5, hasOccupancy: true, ceiling: 0 };
  expect(bedAdvice(beds)).toBe('No utilization data. Capacity ceiling not configured.');
  expect(bedAdvice({ ...beds, hasOccupancy: false })).toBe('No bed occupancy data recorded in this period.');
  expect(bedAdvice({ ...beds, points: 1 })).toBe('Bed occupancy forecast unavailable.');
});

test('staff by role, from the periods or from the scenario', () => {
  // Thirteen days go in to prove the cut at twelve, and porters, who are not among the known
  // roles, must be passed over. Eight nurses where five are required would be 160 percent, capped
  // at 100.
  const scenario = {
    staffing: {
      roleTimeSeries: Array.from({ length: 13 }, () => ({ date: '2026-03-14', nurses: 4 })),
      roles: { nurses: { required: 5, available: 8 }, porters: { required: 1 } },
    },
  };
  expect(staffChart({}, scenario).columns).toHaveLength(12);
  expect(staffChart({}, scenario).columns[0]).toMatchObject({
    label: '14',
    heading: '03-14',
    counts: [0, 4, 0],
  });
  // Periods of the staffing answer win over the scenario's days.
  expect(staffChart({ periods: [{ doctors: { aiforecast: 3 } }] }, scenario)).toMatchObject({
    title: 'Staffing demand vs capacity forecast — 1 periods',
    columns: [{ label: 'P1', counts: [3, 0, 0] }],
  });
  expect(buildRoleBreakdown({}, scenario)).toMatchObject([{ name: 'Nurses', percentage: 100 }]);
  expect(buildRoleBreakdown({}, {})).toHaveLength(3);
  const nurses = { current: 4, projected: null };
  expect(buildRoleBreakdown({ roleSummary: { nurses } }, {})).toMatchObject([
    { current: 4, projected: null },
  ]);
  // A null projection gives way to a required number where there is one.
  const told = { roleSummary: { nurses: { ...nurses, required: 5 } } };
  expect(buildRoleBreakdown(told, {})).toMatchObject([{ current: 4, projected: 5 }]);
});

test('a scenario says only what it is told', () => {
  // A multiplier of 1 changes nothing and must not be mentioned.
  const risk = { level: 'high', signal: 'rising' };
  expect(buildScenarioNarrative({ multiplier: 1, horizonDays: 30 }, risk)).toBe(
    'Outbreak risk: high (rising). Horizon: 30 days.',
  );
  expect(buildScenarioNarrative({}, {})).toBe('No projection narrative returned for this scenario.');
});

test('forty days of chronic diseases, ten of them expected', () => {
  // The silent fifth day has to stay as null among the 30 real ones; dropping it would shift later
  // days to the left.
  const series = Array.from({ length: 40 }, (_, at) =>
    at < 30 ? { kind: 'actual', actual: at === 4 ? null : 3 } : { kind: 'forecast', forecast: 4, upper95: 9 },
  );
  const { from, actuals, top, sentence } = ncdChart({ series, horizonDays: 10 }, {});
  expect([from, actuals.length, actuals[4], top]).toEqual([30, 30, null, 9]);
  expect(sentence).toBe('30 days of data. Latest signal: normal. Anomalies: 0. Forecast horizon: 10 days.');
});
