import { expect, test } from 'vitest';
import { surveillanceEventOf } from '../services/surveillanceEvent';
import {
  barrierBreakdown,
  barrierEvents,
  completionRate,
  datedPoints,
  districtBarriers,
  flowCounts,
  flowPoints,
  funnelStages,
  referralTotals,
} from './movementRules';

const drops = (stages: object[]) => funnelStages(flowCounts({ data: { stages } })).map(({ drop }) => drop);

test('a stage says how many fewer it has than the one before, where both are known', () => {
  const stage = (code: string, count?: number) => ({ code, count });
  expect(
    drops([stage('presenting', 1000), stage('registered', 800), stage('triaged', 1000)]).slice(0, 4),
  ).toEqual([undefined, 20, -25, undefined]);
  expect(drops([stage('presenting', 0), stage('registered', 5)])[1]).toBeUndefined();
  expect(flowCounts({ presenting: 7 }).get('presenting')).toBe(7);
});

test('days without reports have no counts', () => {
  expect(flowPoints({ data: { points: [{ date: '2026-12-31', presenting: 4, admitted: null }] } })).toEqual([
    { date: '2026-12-31', presenting: 4, admitted: null, discharged: null },
  ]);
  expect([datedPoints(10).length, datedPoints(11)]).toEqual([10, [0, 2, 4, 6, 8, 10]]);
});

const event = (indicatorCode: string, countValue?: number, districtCode?: string) =>
  surveillanceEventOf({ indicatorCode, countValue, districtCode });

test('referrals add up by their indicator; an event without a count is one', () => {
  const totals = referralTotals([
    event('REFERRALS_MADE', 9),
    event('REFERRALS_MADE'),
    event('REFERRALS_COMPLETED', 6),
    event('OTHER', 50),
  ]);
  expect(totals).toEqual({ made: 10, completed: 6, missed: 0, escalations: 0 });
  expect(completionRate(totals)).toEqual({ percent: 60, color: 'warning' });
  expect([
    completionRate({ made: 0, completed: 3 }),
    completionRate({ made: 10, completed: 5 })?.color,
  ]).toEqual([undefined, 'critical']);
});

test('barriers by kind and district', () => {
  const events = barrierEvents([
    event('ACCESS_BARRIER_COST', 2, 'MPL'),
    event('ACCESS_BARRIER_TRANSPORT', 6, 'GPK'),
    event('REFERRALS_MADE', 9, 'MPL'),
    event('ACCESS_BARRIER_REPEAT_NOSHOW', 0),
  ]);
  expect(barrierBreakdown(events).kinds.map(({ percent }) => percent)).toEqual([75, 25, 0]);
  expect(districtBarriers(events).map(({ district, total }) => [district, total])).toEqual([
    ['GPK', 6],
    ['MPL', 2],
    ['Unknown', 0],
  ]);
});
