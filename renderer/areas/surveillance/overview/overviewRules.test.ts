/*
 * Pins down how the overview's figures are read and drawn: the births and deaths lines, activity
 * totals and bars, coverage and facility counts. The same figures are fed in several answer shapes
 * to show that the result does not depend on the shape. A recurring rule is that null means nobody
 * reported and must not turn into zero.
 */
import { expect, test } from 'vitest';
import { buildSmoothPath, runsOf } from './chartPaths';
import {
  activityBars,
  activityTotals,
  birthsDeathsSeries,
  coverageOf,
  percentOf,
  shortCount,
  typeCounts,
} from './overviewRules';

const day = (date: string, births: number | null, deaths: number | null) => ({ date, births, deaths });

test('births and deaths share one scale', () => {
  // The peak of both series, 40, lies at y 30 and zero at y 300. Ten births therefore give 300 -
  // 270 × 10 / 40 = 232.5, rounded to 233. The trend compares the first day with the last, 10 with
  // 20.
  const series = birthsDeathsSeries({
    data: { series: [day('2026-05-01', 10, 5), day('2026-05-02', 40, 0), day('2026-05-03', 20, 30)] },
  })!;
  expect(series).toMatchObject({
    birthsPoints: '0,233 500,30 1000,165',
    deathsPoints: '0,266 500,300 1000,98',
    labels: ['May 1', 'May 2', 'May 3'],
    trend: '+100.0%',
    dateLabel: '01 May 2026 to 03 May 2026',
  });
});

test('a single day is a flat line, and a first day without births counts as one', () => {
  // The lone point is repeated at x 1000, so that there is a line to draw.
  expect(birthsDeathsSeries([day('2026-05-01', 4, 0)])?.birthsPoints).toBe('0,30 1000,30');
  // The first day's 0 is taken as 1, so the rise is (3 - 1) / 1.
  expect(birthsDeathsSeries([day('2026-05-01', 0, 0), day('2026-05-02', 3, 0)])?.trend).toBe('+200.0%');
  expect(birthsDeathsSeries([day('2026-05-01', 1000, 0), day('2026-05-02', 1000, 0)])?.trend).toBe('+0.0%');
  expect(birthsDeathsSeries({ series: [] })).toBeUndefined();
});

test('a day on which nobody reported parts the line, and is no zero', () => {
  const days = [
    day('1', 10, 1),
    day('2', null, null),
    day('3', null, null),
    day('4', 20, 1),
    day('5', null, null),
  ];
  const { birthsPoints, trend } = birthsDeathsSeries(days)!;
  // Two silent days in a row leave a single "|", and the silent last day leaves none. The days
  // keep their places, so the fourth of five stands at x 750.
  expect(birthsPoints).toBe('0,165 | 750,30');
  expect(runsOf(birthsPoints)).toEqual([[{ x: 0, y: 165 }], [{ x: 750, y: 30 }]]);
  expect(trend).toBe('+100.0%');
});

test('smooth lines keep their points', () => {
  const at = (x: number, y: number) => ({ x, y });
  // The first control point is a sixth of the way between the neighbours: 500 / 6 gives 83, and
  // 100 - 50 / 6 gives 92.
  expect(buildSmoothPath([at(0, 100), at(500, 50), at(1000, 100)])).toBe(
    'M0,100 C83,92 333,50 500,50 C667,50 917,92 1000,100',
  );
  expect(buildSmoothPath([at(0, 300), at(1000, 30)])).toBe('M0,300 C167,255 833,75 1000,30');
  expect([buildSmoothPath([at(3, 4)]), buildSmoothPath([])]).toEqual(['M3,4', '']);
});

test('activity is read by category, by day and at once', () => {
  const expected = { deaths: 2, births: 7, opd: 90, ncd: 0, ed: 12 };
  expect(
    activityTotals([
      { code: 'DEATH', count: 2 },
      { label: 'Births', value: 7 },
      { type: 'outpatient', total: 90 },
      { code: 'ed', count: 12 },
    ]),
  ).toEqual(expected);
  // Days are added up under either spelling: 40 `opd` and 50 `opdVisits` make 90.
  expect(
    activityTotals({
      data: [
        { date: '1', totalDeaths: 2, births: 3, opd: 40, ed: 12 },
        { date: '2', births: 4, opdVisits: 50 },
      ],
    }),
  ).toEqual(expected);
  expect(activityTotals({ data: { Deaths: 2, birth: 7, outPatient: 90, emergency: 12 } })).toEqual(expected);
  expect(activityTotals([])).toBeUndefined();
  // Heights follow the square root of the share: 2500 of 10,000 is a quarter and gives 50. Small
  // values are raised to 14, and zero keeps a stub of 4.
  const bars = activityBars({ deaths: 0, births: 1, opd: 10_000, ncd: 2500, ed: 1000 });
  expect(bars.map(bar => [bar.height, bar.text])).toEqual([
    [4, '0'],
    [14, '1'],
    [100, '10.0k'],
    [50, '2.5k'],
    [32, '1.0k'],
  ]);
  expect([999, 1500, 12_345, undefined].map(shortCount)).toEqual(['999', '1.5k', '12.3k', '0']);
});

test('coverage is read from wherever it stands', () => {
  expect(
    coverageOf({ summary: { total: 120, fresh: 97, staleFacilities: 15, inactive: 8 } }, undefined),
  ).toEqual({ total: 120, fresh: 97, stale: 15, offline: 8 });
  // A total of 0 in the first answer gives way to the 40 in the second. Missing states stay 0 and
  // are not worked out from the rest.
  expect(coverageOf({ totalFacilities: 0 }, { coverage: { totalFacilities: 40, synced: 30 } })).toEqual({
    total: 40,
    fresh: 30,
    stale: 0,
    offline: 0,
  });
  expect([percentOf(97, 120), percentOf(3, 0)]).toEqual([81, 0]);
  expect(
    typeCounts({ data: { tabs: [{ code: 'laboratory', count: 18 }, { code: 'hospital' }], clinics: 4 } }),
  ).toMatchObject({ hospitals: 0, clinics: 4, labs: 18, pharmacies: 0 });
});

test('days of which nobody has reported are no zeros', () => {
  const silent = ['2026-05-01', '2026-05-02'].map(date => ({ date, births: null, deaths: null, opd: null }));
  expect(activityTotals(silent)).toBeUndefined();
  // One reported day is enough for totals, and fields it does not mention are then 0.
  expect(activityTotals([...silent, { date: '2026-05-03', births: 2 }])).toMatchObject({ births: 2, opd: 0 });
  expect(birthsDeathsSeries(silent)?.trend).toBe('—');
});
