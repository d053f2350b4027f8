/*
 * Checks the rules of the monthly return on small literal answers, without a server or a rendered
 * page. The clock is passed in wherever a result depends on today, so the outcomes hold on
 * whatever day the tests run. One table builder serves both the comparison of versions and the
 * naming of cells.
 */
import { expect, test } from 'vitest';
import {
  betweenVersions,
  cellName,
  figureIn,
  previousMonth,
  type ReturnTable,
  returnStateOf,
  surveillanceText,
  typedTable,
  yearsOffered,
} from './monthlyReturnRules';

/**
 * Only the total varies; the women's count stays 4, so a comparison can differ in one cell at
 * most.
 */
const tables = (tested: number): ReturnTable[] => [
  {
    title: 'HIV testing',
    columns: [
      { key: 'F', label: 'Female' },
      { key: 'total', label: 'Total' },
    ],
    rows: [{ label: 'Tests done', cell: 'hiv.tested', counts: { F: 4, total: tested } }],
  },
];

test('in January the return is that of December, and the chosen year stays on offer', () => {
  const january = new Date(2027, 0, 15);
  expect(previousMonth(january)).toEqual({ year: 2026, month: 12 });
  // One year back from 2027 gives 2027 and 2026; the chosen 2023 lies outside that span and is
  // added.
  expect(yearsOffered(1, 2023, january)).toEqual([2027, 2026, 2023]);
});

test('a month without any word of its end is over once the next one has begun', () => {
  // Months are compared as year * 12 + month: October gives 24322, below November's 24323, while
  // November is not below itself, even on its last day.
  const state = (month: number) => returnStateOf({}, { year: 2026, month }, new Date(2026, 10, 30));
  expect([state(10).hasEnded, state(11).hasEnded]).toEqual([true, false]);
  expect(state(10)).toMatchObject({ report: undefined, submitted: undefined, maySubmit: true });
});

test('what nobody has counted is no zero', () => {
  const row = { label: '', cell: 'a.b' };
  // A count set without F means that nobody was in that column; a bare number, as in the last
  // case, fills the total alone.
  expect(figureIn({ ...row, counts: { total: 3 } }, 'F')).toBe(0);
  expect(figureIn({ ...row, counts: undefined }, 'total')).toBeUndefined();
  expect(figureIn({ ...row, counts: 7 }, 'total')).toBe(7);
});

test('between two versions only what was submitted differently counts, not what changed since', () => {
  // The version read had 18 when submitted, so 18 is compared with the newer one's 20, although
  // both tables hold 20 today.
  const read = { tables: tables(20), changed: [{ cell: 'hiv.tested.total', was: '18', now: '20' }] };
  // The newer version was submitted with today's 20.
  expect(betweenVersions(read, { tables: tables(20), changed: [] })).toEqual([
    { cell: 'hiv.tested.total', was: '18', now: '20' },
  ]);
  expect(betweenVersions(read, read)).toEqual([]);
});

// The column is named because the table has two; the last code matches no row and is put into
// words piece by piece.
test.each([
  ['hiv.tested.F', 'HIV · Tests done · F'],
  ['hiv.tested', 'HIV · Tests done · Total'],
  ['outcomes.died_here', 'Outcomes · Died here'],
])('the cell %s is %s', (code, name) => expect(cellName(code, tables(1))).toBe(name));

test.each([
  [{}, ''],
  [{ surveillance: { skipped: true, sent: 3 } }, ''],
  [{ surveillance: { failed: true } }, ' Surveillance: not sent yet, it will be retried.'],
  [{ surveillance: { sent: 12 } }, ' Sent to surveillance (12).'],
])('%j is told as "%s"', (answer, said) => expect(surveillanceText(answer)).toBe(said));

// The submitted version carries no typed figures here, so they come from the entry with the same
// number, 2, in the list; "boards" was not typed and stays undefined.
test('whoever approves a version sees what was typed into it', () => {
  const state = returnStateOf(
    {
      submitted: { version: 2, reportingOfficerName: 'Ana Kila' },
      versions: [
        { version: 1, manual: { outreachVisits: 9 } },
        { version: 2, manual: { outreachVisits: 4 } },
      ],
    },
    { year: 2026, month: 10 },
  );
  const figures = [
    { key: 'outreachVisits', label: 'Outreach visits' },
    { key: 'boards', label: 'Boards' },
  ];
  const [table] = typedTable(figures, state);
  expect(table?.rows.map(row => figureIn(row, 'total'))).toEqual([4, undefined]);
  expect(typedTable(figures, returnStateOf({}, { year: 2026, month: 10 }))).toEqual([]);
});
