/*
 * Checks the functions that turn loosely shaped server answers into cards, risks, advice, anomaly
 * points, and bed and staff records. Inputs are plain object literals, so no request or rendering
 * is involved. The cases vary the field names and nesting, because the functions try several of
 * them in a fixed order.
 */
import { expect, test } from 'vitest';
import {
  anomalyPoints,
  bedRecord,
  outbreakRisks,
  recommendations,
  staffingRecord,
  summaryCards,
} from './forecastRules';

/**
 * Base for the card tests: spreading it and setting one source shows what that source gives alone.
 */
const nothing = { summary: undefined, forecast: undefined, staffing: undefined, trend: undefined };

test('the server tells the cards, four at most', () => {
  const kpis = Array.from({ length: 6 }, (_, at) => ({ value: at, confidence: 90, label: `K${at}` }));
  const cards = summaryCards({ ...nothing, summary: { data: { kpis } } });
  expect(cards).toHaveLength(4);
  expect(cards[1]).toMatchObject({ value: '1', confidence: '90% Confident', desc: 'K1', icon: 'risk' });
});

test('without them, a forecast gives two cards with its change against the usual', () => {
  // No horizon is given, so 30 days apply: 30 × 10 = 300 visits, or 10 a day. Against a mean of 9
  // that is (10 − 9) / 9, rounded to +11%.
  const forecasts = Array.from({ length: 30 }, () => ({ projectedCount: 10 }));
  const forecast = {
    forecasts,
    baseline: { mean: 9 },
    outbreakRisk: { level: 'high', signal: 'escalating' },
  };
  const cards = summaryCards({ ...nothing, forecast });
  expect(cards.map(({ value, trend }) => [value, trend])).toEqual([
    ['300', '+11% vs current week'],
    ['High', 'Escalating'],
  ]);
  // Days that are over are no part of what is to come.
  const past = { kind: 'actual', actualCount: 9, projectedCount: 9 };
  const longer = { ...forecast, forecasts: [past, ...forecasts] };
  expect(summaryCards({ ...nothing, forecast: longer })[0]?.value).toBe('300');
  // With a mean of 0 there is nothing to divide by, so the card shows the signal instead of a
  // percentage.
  const [first] = summaryCards({ ...nothing, forecast: { ...forecast, baseline: { mean: 0 } } });
  expect(first?.trend).toBe('escalating');
});

// The rows walk through the fallbacks: a told gap; doctors 9 − 4 = 5 while spare nurses count as
// 0; the first role with a shortage; the last values 2 + 3 of the series; a dash when nothing is
// told.
test.each([
  [{ summary: { gap: 4 } }, '+4'],
  [{ roleSummary: { doctors: { projected: 9, current: 4 }, nurses: { required: 1, available: 3 } } }, '+5'],
  [{ roles: [{ shortfall: 0, forecast: 3 }, { gap: 7 }] }, '+7'],
  [{ series: [{ data: [1, 2] }, { data: [3] }] }, '+5'],
  [{}, '—'],
])('staff that are missing: %j', (staffing, value) => {
  expect(summaryCards({ ...nothing, staffing })[0]?.value).toBe(value);
});

test('advice is given for the first three districts, by their score', () => {
  // 70, 35 and 15 are the lowest scores of their levels; the 90 stands fourth and yields nothing.
  const scores = [70, 35, 15, 90].map((score, at) => ({ score, districtCode: `D${at}`, disease: 'Dengue' }));
  expect(recommendations(undefined, { districts: scores }).map(({ level, title }) => [level, title])).toEqual(
    [
      ['red', 'Dengue Risk — D0'],
      ['orange', 'Dengue Risk — D1'],
      ['blue', 'Dengue Risk — D2'],
    ],
  );
  const own = Array.from({ length: 5 }, () => ({ severity: 'watch', category: 'stock' }));
  // Five entries from the insights fill the list and leave no room for district advice.
  const advice = recommendations(own, { districts: scores });
  expect(advice).toHaveLength(5);
  expect(advice[4]).toEqual({ level: 'orange', title: 'Stock Alert', desc: '' });
  expect(recommendations(undefined, { districts: [{ score: 14 }] })).toEqual([]);
});

test('risks are called by disease and district', () => {
  const answer = {
    districts: [
      {
        leadingProgramme: 'DENGUE',
        disease: 'Dengue, Suspected measles',
        districtCode: 'MPL',
        riskScorePercent: 85.6,
      },
      {},
    ],
  };
  // 85.6 rounds to 86. The empty row still gives an entry, called by its position and valued 0.
  expect(outbreakRisks(answer, code => (code === 'MPL' ? 'Morobe' : code))).toEqual([
    { label: 'DENGUE — Morobe', further: 'Suspected measles', value: 86 },
    { label: 'Risk 2', value: 0 },
  ]);
});

test('anomalies come from the trend where they have no answer of their own', () => {
  const trend = { data: { points: [{ date: '2026-01-01', count: 3, isAnomaly: true }, { count: 4 }] } };
  expect(anomalyPoints(undefined, trend).map(({ count }) => count)).toEqual([3]);
  // One point in the anomaly answer is enough to set the trend aside, and its null count stays
  // null.
  expect(anomalyPoints({ points: [{ count: null }] }, trend)).toMatchObject([
    { count: null, isFlagged: false },
  ]);
});

test('beds and staff are read in every form', () => {
  expect(
    bedRecord({ data: { beds: { points: [{ occupied: 1 }], totalBeds: 9, occupancyRate: 70 } } }),
  ).toMatchObject({
    points: [{ occupied: 1 }],
    capacityCeiling: 9,
    utilizationPercent: 70,
  });
  const series = [
    { name: 'Doctors', data: [3, 4], shortfall: 1 },
    { name: 'Support staff', data: [5, 6] },
  ];
  // The doctors' last value, 4, is what is required; less the shortfall of 1, 3 are available.
  expect(staffingRecord({ labels: ['W1', 'W2'], series })).toMatchObject({
    periods: [
      { period: 'W1', doctors: 3, supportStaff: 5 },
      { period: 'W2', doctors: 4, supportStaff: 6 },
    ],
    roles: { doctors: { required: 4, available: 3 }, supportStaff: { required: 6 } },
  });
});
