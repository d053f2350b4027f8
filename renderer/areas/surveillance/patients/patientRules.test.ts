/*
 * Pins down how the readers in patientRules cope with the different shapes of an answer: figures
 * under other names, lists in other places, and days on which nobody reported. Most of what is
 * compared is the difference between null, undefined and 0, since the charts draw these
 * differently. The answers are written out in each test, so the tests share no state.
 */
import { expect, test } from 'vitest';
import {
  activitySeries,
  axisTop,
  diseaseWeeks,
  flowSeries,
  flowStages,
  incidenceLines,
  incidencePoints,
  riskRows,
  statCards,
} from './patientRules';

test('the way of the patients, as stages and as counts', () => {
  // Both spellings are found, and the order is that of the known stages, not that of the answer.
  expect(flowStages({ data: { Presenting: 120, registered: 100 } })).toMatchObject([
    { label: 'Presenting', value: '120', icon: 'people' },
    { label: 'Registered', value: '100', icon: 'registered' },
  ]);
  // An ED count of 0 is left out of the breakdown, and a stage without a count of its own shows a
  // dash.
  expect(flowStages({ stages: [{ code: 'x', opd: 5, ed: 0, ipd: 2 }] })).toMatchObject([
    { value: '—', breakdown: '5 OPD · 2 IPD' },
  ]);
  expect(
    flowSeries({
      data: {
        points: [
          { day: 'Mon', registered: 3 },
          { date: '2', total: null },
        ],
      },
    }),
  ).toEqual([
    { date: 'Mon', value: 3 },
    { date: '2', value: null },
  ]);
});

test('the scale is a multiple of five', () => {
  // 23 goes up to 25 and 7 to 10. An empty list still gives 5, so that the axis has a height.
  expect([[23], [7], [1], [], [null, 30]].map(axisTop)).toEqual([25, 10, 5, 5, 30]);
});

test('a day without reports is a gap of all lines, a date that a line lacks is none', () => {
  const points = incidencePoints({
    programs: [
      {
        programCode: 'NCD',
        points: [
          { date: '1', count: 4 },
          { date: '2', count: null },
          { date: '3', count: 6 },
        ],
      },
      {
        programCode: 'MALARIA',
        points: [
          { date: '1', value: 2 },
          { date: '3', value: 1 },
        ],
      },
    ],
  });
  const { dates, lines, most } = incidenceLines(points);
  expect(dates).toEqual(['1', '2', '3']);
  // In the order of the legend: malaria counts as communicable and has no point on day 2, NCD was
  // sent as null there, and the maternal line has no points.
  expect(lines.map(({ values }) => values)).toEqual([
    [2, undefined, 1],
    [4, null, 6],
    [undefined, undefined, undefined],
  ]);
  // The largest value is 6, but the scale does not go below 10.
  expect(most).toBe(10);
  expect(
    activitySeries([
      { date: '2026-05-01', opd: null },
      { date: '2026-05-02', opdVisits: 8 },
    ]).series.opd,
  ).toEqual([null, 8]);
});

test('weeks of diseases', () => {
  const weeks = (communicableWeeks: object[]) => diseaseWeeks({ data: { communicableWeeks } });
  // The rest in week one is 10 - 4 - 3 = 3. In week two 8 + 5 is more than 10, and the rest stops
  // at 0.
  expect(
    weeks([
      { total: 10, values: { DENGUE: 4, ILI: 3 } },
      { total: 10, values: { dengue: 8, FLU: 5 }, label: 'W2' },
      { total: null, label: 'W3' },
    ]),
  ).toMatchObject([
    { label: 'W1', dengue: 4, influenza: 3, other: 3 },
    { label: 'W2', other: 0 },
    { label: 'W3', total: null },
  ]);
});

test('risks and figures say only what was told', () => {
  expect(
    riskRows({ data: { risks: [{ disease: 'Dengue', score: '31.6', currentWeekCases: 9 }] } }),
  ).toMatchObject([{ label: 'Dengue', value: 32, total: 9, programme: '' }]);
  // Figures that were not sent make no card, and the fatality takes the place of the period under
  // the deaths.
  expect(
    statCards(
      { data: { births: 12, deaths: 3, caseFatalityPercent: 1.2, trends: { births: '+4%' } } },
      'May',
    ),
  ).toMatchObject([
    { title: 'Births', value: '12', trend: '+4%', trendLabel: 'May' },
    { title: 'Deaths', trend: '', trendLabel: 'CFR 1.2%' },
  ]);
});
