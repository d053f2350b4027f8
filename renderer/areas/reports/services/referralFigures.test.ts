/*
 * Fixes how hours are written, how counts become ranked shares and how a report with gaps becomes
 * lines, on inputs small enough to work out by hand.
 */
import { expect, test } from 'vitest';
import { formatReferralHours, rankWithShares, referralKpiRows } from './referralFigures';

test.each([
  [null, '—'],
  [0, '0 min'],
  [0.25, '15 min'],
  [2.5, '2.5 h'],
])('%s hours read %s', (hours, text) => {
  expect(formatReferralHours(hours)).toBe(text);
});

test('shares are those of all, unknown codes keep their name', () => {
  expect(rankWithShares({ down: 1, up: 3 }, { up: 'Up' })).toEqual([
    { key: 'up', label: 'Up', count: 3, share: 75 },
    { key: 'down', label: 'down', count: 1, share: 25 },
  ]);
  // A third is rounded to 33.3, so the shares add up to 99.9 and are not stretched to 100.
  expect(rankWithShares({ a: 1, b: 1, c: 1 }).map(({ share }) => share)).toEqual([33.3, 33.3, 33.3]);
});

test('a report with half of its figures is written all the same', () => {
  expect(referralKpiRows({})).toEqual([]);
  const rows = referralKpiRows({
    kpis: {
      volume: { sent: 2, byDirection: { up: 2 } },
      triage: { hoursToTriage: { urgent: { median: 3 } } },
    },
    overseas: { cases: 1, approvedCostByCurrency: { AUD: 40_000 } },
  });
  const told = (measure: string) => rows.find(row => row.measure === measure)?.value;
  expect(told('↑ To a higher level')).toBe(2);
  expect([told('Urgent median (h)'), told('Urgent within SLA %')]).toEqual([3, '']);
  // `told` gives undefined where there is no line at all: without `recordsRequests` that whole
  // section is absent, while a single missing figure leaves ''.
  expect([told('Approved cost (AUD)'), told('Break-glass')]).toEqual([40_000, undefined]);
});
