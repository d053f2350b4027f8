/*
 * Feeds small made-up answers to the facility and department builders and checks the tiles and
 * cards that come back, with nothing drawn or fetched. Two helpers reduce a figure set to what the
 * cases compare: values by label, and card titles in their order. Much here turns on the kind of a
 * value: null stands for a figure that could not be had, a bare 0 for one that was left out or
 * merely counted, and text such as '4' for one that was found and formatted.
 */
import { expect, test } from 'vitest';
import { departmentFigures } from './departmentFigures';
import { facilityFigures } from './facilityFigures';
import type { FigureSet } from './figureSet';

/**
 * Keyed by label over all rows of tiles, so of two tiles with the same label the later one would
 * hide the earlier.
 */
const tilesOf = ({ tiles }: FigureSet) =>
  Object.fromEntries(tiles.flat().map(({ label, value }) => [label, value]));
const cardsOf = ({ cards }: FigureSet) => cards.map(({ title }) => title);

const facility = (id: string, data: unknown) => facilityFigures(id, data);
const department = (id: string, data: unknown) => departmentFigures(id, data, 'Emergency');

test('what was not loaded is a dash, what a server left out is nothing', () => {
  // Compared by position, so the order of the tiles counts as well. The 4 that was sent comes back
  // as the text '4', while a count that the answer lacks is the number 0.
  const { tiles } = facility('exec-overview', { summary: { ipd: 4 }, waitTimes: null, beds: null });
  expect(tiles.flat().map(({ value }) => value)).toEqual([0, '4', 0, 0, '0%', 0, null, 0]);
});

test('of what nobody could measure there is no figure', () => {
  // The part itself is loaded, yet a null inside it still gives null. The total of 0 is a found
  // figure, and so becomes the text '0'.
  const waits = { avgWaitMinutes: null, average: null, p90: null, totalVisits: 0 };
  expect(tilesOf(department('ed-stats', { waitTimes: waits }))).toMatchObject({
    'Avg Wait (min)': null,
    'P90 Wait (min)': null,
    'Total Visits': '0',
  });
});

// Each case holds its name, the figures, the tiles it must have at least, and the exact titles of
// its cards. The builders run while this table is being set up, so one that throws stops the whole
// file and not just its own case.
test.each([
  [
    'the census adds up what it has',
    facility('daily-census', { census: { ipdCount: 5, opdCount: 7, edCount: 2 } }),
    { Total: '14' },
    ['Admissions vs Discharges'],
  ],
  [
    'an average stay has its decimal',
    facility('discharge-register', { admissionsDischarges: { avgLos: 4 }, queue: [] }),
    { 'Avg LOS (days)': '4.0', 'Pending Discharge': '0' },
    ['Summary'],
  ],
  ['growth', facility('revenue-trend', { trend: { growthRate: 12.345 } }), { Growth: '12.3%' }, []],
  [
    'referrals without a trend',
    facility('referrals-report', { kpis: { total: 3 }, breakdown: [] }),
    { 'Total Referrals': '3' },
    ['Referral Summary'],
  ],
  ['referrals with an empty one', facility('referrals-report', { total: 3, trend: [] }), {}, []],
  [
    'debts are added up where the server only lists them',
    facility('ar-aging', [
      { name: '0–30 days', amount: 10 },
      { name: '90+ days', amount: 5 },
    ]),
    { 'Total Outstanding': '$15', Current: '$10', '90+ Days': '$5', '30-60 Days': '$0' },
    ['Aging Buckets'],
  ],
  [
    'emergency without a board',
    department('ed-stats', { board: null, waitTimes: { average: 12 } }),
    { 'Avg Wait (min)': '12' },
    ['A&E Statistics'],
  ],
  ['emergency with one', department('ed-stats', { board: [{ name: 'Ada' }] }), {}, ['A&E Board']],
  [
    'imaging that only tells how many',
    department('radiology-volume', { requests: [], total: 12 }),
    { 'Total Studies': '12' },
    [],
  ],
  [
    'rejected samples',
    department('lab-tat', { rejectionRate: 0.05 }),
    { 'Rejection Rate': '5.0%' },
    undefined,
  ],
  ['a month without totals', department('surgery-audit-stats', {}), { 'Total Bookings': 0 }, undefined],
])('%s', (_, figures, tiles, cards) => {
  // A partial match: tiles that a case doesn't name are let through, and {} asks for none.
  expect(tilesOf(figures)).toMatchObject(tiles);
  // An empty list still counts as given and insists on no cards; undefined skips the check.
  if (cards) expect(cardsOf(figures)).toEqual(cards);
});

test('red stands only where there is something to see to', () => {
  const colour = (count: number) =>
    department('pharmacy-cd-register', { dashboard: { discrepancies: count } })
      .tiles.flat()
      .find(({ label }) => label === 'Discrepancies')?.color;
  // A zero takes the red away but keeps the tile; one discrepancy brings it back.
  expect([colour(0), colour(1)]).toEqual([undefined, 'critical']);
});

test('a return shows the lists that its department has, and an average only where one was taken', () => {
  // The empty byAgeGroup is there, so it wins over byAgeGender although that one has a row.
  // Procedures are sent too, but this department's return has no card for them.
  const lists = { byAgeGroup: [], byAgeGender: [{ a: 1 }], procedures: [], byReferralSource: [] };
  expect(cardsOf(department('dental-monthly-stats', lists))).toEqual([
    ...['By Age & Gender', 'By Gender', 'Top Diagnoses', 'By Referral Source'],
  ]);
  expect(department('dental-monthly-stats', lists).cards[0]?.rows).toEqual([]);
  expect(cardsOf(department('eye-activity-summary', {}))).toContain('Procedures');
  const audit = (avgDurationMinutes: unknown) =>
    tilesOf(department('surgery-audit-stats', { totals: { avgDurationMinutes } }));
  // Zero is a measurement and keeps its tile; null is none, and the tile goes away altogether.
  expect(audit(0)).toMatchObject({ 'Avg Duration (min)': 0 });
  expect(audit(null)).not.toHaveProperty('Avg Duration (min)');
  // 4.25 × 10 is 42.5, which rounds to 43 and gives 4.3.
  const hours = department('histopathology-stats', { totals: { avgTurnaroundHours: 4.25 } });
  expect(tilesOf(hours)['Avg TAT (hrs)']).toBe(4.3);
});

test('any board shows its first 30 patients', () => {
  const patients = Array.from({ length: 45 }, (_, at) => ({
    displayName: `P${at}`,
    admittedAt: '2026-03-05T08:00:00',
  }));
  const [card] = department('icu-outcomes', { patients }).cards;
  expect(card?.rows).toHaveLength(30);
  // The display name moves into the name column and does not stand there twice; the moment is cut
  // to its day.
  expect(card?.rows?.[0]).toEqual({ name: 'P0', admittedAt: '5 Mar 2026' });
});

test("a clinic's month shows its lines, not what its reader may do with them", () => {
  // The level called rows adds nothing to the name of a line, hiv and done are joined into one,
  // and a sex that wasn't counted gets no field. Of a gap, its code is dropped.
  const answer = {
    report: {
      patients: { lateStage: { M: 1, F: 2, total: 3 } },
      tests: { rows: { hiv: { done: { F: 4 } } } },
    },
    dataQuality: [{ code: 'NO_STAGE', message: 'Without a stage', count: 2 }],
    canSubmit: false,
  };
  expect(department('oncology-monthly', answer).cards.map(({ title, rows }) => [title, rows])).toEqual([
    ['Patients', [{ item: 'Late Stage', male: 1, female: 2, total: 3 }]],
    ['Tests', [{ item: 'HIV · Done', female: 4 }]],
    ['Missing in the records', [{ message: 'Without a stage', count: 2 }]],
  ]);
});

test('boards speak in words: no identifiers of records, no codes', () => {
  // The identifier costs its whole column, since no row has anything else there. The side keeps
  // its column, because 'na' is plain text when columns are chosen and turns into null only when
  // the cell is written.
  const patients = [
    { name: 'Ada', decidedBy: '4a2992f6-1a47-4b1f-ab3c-f90655e8dfb1', bloodGroup: 'A_NEG', side: 'na' },
  ];
  expect(department('surgery-outcomes', { patients }).cards[0]?.rows).toEqual([
    { name: 'Ada', bloodGroup: 'A-', side: null },
  ]);
});
