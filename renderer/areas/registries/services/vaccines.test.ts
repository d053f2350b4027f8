import { expect, test } from 'vitest';
import { buildWeightGrowthSeries, formatAgeSpan, withWeighings } from './childMeasurements';
import { formatAgeInDays, getDoseStatus, groupByAgeLabel } from './doseStatus';
import { reactionAgainst, severeReactionsOf } from './immunizationReactions';
import { immunizationRecordOf, plannedDoseOf } from './plannedDose';

const now = new Date(2026, 2, 10, 9);
const dose = (fields: object) => plannedDoseOf({ vaccineName: 'Pentavalent', ...fields });

test.each([
  [{ status: 'due', dueDate: '2026-03-10T00:00:00.000Z' }, 'Due today'],
  [{ status: 'due', dueDate: '2026-03-09T00:00:00.000Z' }, 'Overdue · 1 day'],
  [{ status: 'due', dueDate: '2026-03-20T00:00:00.000Z' }, 'Due in 10 days'],
  [{ status: 'planned', dueDate: '2026-03-20T00:00:00.000Z' }, 'Due 20 Mar'],
  [{ status: 'deferred', dueDate: '2026-03-09T00:00:00.000Z' }, 'Deferred to 9 Mar'],
  [{ status: 'overdue', isDefaulter: true, dueDate: '2026-02-01T00:00:00.000Z' }, '37 days overdue'],
  [{ status: 'overdue', windowClosed: true, dueDate: '2026-02-01' }, 'Missed'],
  [{ status: 'due' }, 'Due'],
  [{ status: 'overdue', isDefaulter: true }, 'Overdue'],
  [
    { status: 'due', immunizationRecord: { id: 'r1', administeredDate: '2025-12-24T08:00:00' } },
    'Given 24 Dec 2025',
  ],
])('%o reads "%s"', (fields, label) => {
  expect(getDoseStatus(dose(fields), now).label).toBe(label);
});

test('ages in words, and doses that are due at the same one', () => {
  expect([0, 1, 13, 14, 119, 120, 270, 365, 730, 1000, -1].map(formatAgeInDays)).toEqual([
    ...['At birth', '1 day', '13 days', '2 weeks', '17 weeks', '4 months', '9 months', '12 months'],
    ...['2 years', '2.7 years', '—'],
  ]);
  const groups = groupByAgeLabel([{ ageInDays: 270 }, { ageInDays: 45 }, { ageInDays: 42 }]);
  expect(groups.map(({ label, ageInDays, items }) => [label, ageInDays, items.length])).toEqual([
    ['6 weeks', 42, 2],
    ['9 months', 270, 1],
  ]);
});

test('a severe reaction beside the plan speaks against the doses of the plan', () => {
  const plan = [dose({ seriesName: 'DTP-HepB-Hib', doseNumber: '2nd dose' }), dose({ vaccineName: 'BCG' })];
  const recorded = immunizationRecordOf.list([
    { id: 'r1', vaccineName: 'PENTA-valent', reactionSeverity: 'severe', adverseReactions: 'Seizure' },
    { id: 'r2', vaccineName: 'BCG', reactionSeverity: 'severe', fhirStatus: 'entered-in-error' },
  ]);
  const reactions = severeReactionsOf(plan, recorded);
  expect(reactions.map(({ text }) => text)).toEqual(['Seizure']);
  expect(plan.map(each => reactionAgainst(each, reactions)?.text)).toEqual(['Seizure', undefined]);
  // The same series under another name, as another hospital writes it.
  expect(reactionAgainst({ vaccineName: 'Penta 3', seriesName: 'DTP HepB Hib' }, reactions)).toBeDefined();
});

test.each([
  [0, [], 'days', 28, 5],
  [40, [4.2], 'weeks', 8, 5],
  [200, [7], 'months', 12, 10],
  [400, [9], 'months', 24, 20],
  [800, [12], 'years', 3, 20],
])('the growth of a child of %i days is drawn in its own unit', (age, weights, unit, xMax, yMax) => {
  const born = new Date(now.getTime() - age * 86_400_000);
  const rows = weights.map(weight => ({ weight, rawDate: now }));
  expect(buildWeightGrowthSeries(rows, born, now)).toMatchObject({ unit, xMax, yMax });
});

test('a weighing from before the birth, or without a weight, is not drawn', () => {
  const rows = [
    { weight: 3, rawDate: '2026-03-07' },
    { weight: 3.1, rawDate: '2026-03-08' },
    { weight: 0, rawDate: '2026-03-10' },
  ];
  const { points } = buildWeightGrowthSeries(rows, '2026-03-09', now);
  expect(points).toMatchObject([{ weight: 3.1, ageDays: 0 }]);
  expect(buildWeightGrowthSeries(rows, '', now).hasData).toBe(false);
  expect([1, 27, 28, 182].map(formatAgeSpan)).toEqual(['1 day', '27 days', '4 weeks', '5 months']);
});

test('a weighing of the newborn unit stands in the growth log once, in kilograms', () => {
  const logged = [{ id: 'g1', rawDate: '2026-03-05T04:26:00Z', weight: 2.1, height: 44 }];
  const weighings = [
    { _id: 'g1 weight', recordedAt: '2026-03-05T04:26:00Z', value: 2.1, unit: 'kg' },
    { _id: 'n1 weight', recordedAt: '2026-03-07T06:00:00Z', value: 2050, unit: 'g', recordedByName: 'Ana' },
  ];
  expect(withWeighings(logged, weighings)).toEqual([
    ...logged,
    { id: 'n1 weight', rawDate: '2026-03-07T06:00:00Z', weight: 2.05, loggedBy: 'Ana' },
  ]);
});
