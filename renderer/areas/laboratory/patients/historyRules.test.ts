/*
 * Pins down the rules by which requests become patients, visits, notes and bills. Raw records go
 * through labOrderOf and labReportOf first, as the rules expect their normalised form, and the
 * results are compared mostly by id, which shows grouping, order and dropped duplicates at once.
 */
import { expect, test } from 'vitest';
import { labOrderOf } from '../services/labOrder';
import { labReportOf } from '../services/labReport';
import {
  buildClinicalNotes,
  historyRows,
  patientsIn,
  toBill,
  toHistoryRow,
  visitStatus,
  withEarlier,
} from './historyRules';

test('namesakes are two people, and one patient is one, whichever requests name them', () => {
  const rows = historyRows(
    [
      {
        id: '1',
        patientName: 'Mary Kila',
        patient: { dateOfBirth: '1980-05-12' },
        requestDate: '2026-12-01',
      },
      {
        id: '2',
        patientName: 'Mary Kila',
        patient: { dateOfBirth: '2019-01-02' },
        requestDate: '2026-12-02',
      },
      { id: '3', patientId: 'p', patientName: 'Rose', requestDate: '2026-12-03' },
      { id: '4', patientName: 'Nobody knows' },
    ].map(labOrderOf),
    [{ id: '3' }, { id: '5', patient: { id: 'p' }, orderDate: '2026-12-09' }].map(labOrderOf),
  );
  // Request 5 is the newest, so its patient leads, and 3 joins it through the id "p". The outside
  // copy of 3 is dropped. The two called Mary Kila differ by birth date, and 4, without a date,
  // comes last.
  expect(patientsIn(rows).map(({ rows: own }) => own.map(({ id }) => id))).toEqual([
    ['5', '3'],
    ['2'],
    ['1'],
    ['4'],
  ]);
});

test('what is known from before the period adds to it, and outside orders stay', () => {
  const inPeriod = historyRows(
    [labOrderOf({ id: '2', requestDate: '2026-12-02' })],
    [labOrderOf({ id: 'x', orderDate: '2026-12-03' })],
  );
  const all = historyRows(
    [
      { id: '1', requestDate: '2020-01-01' },
      { id: '2', requestDate: '2026-12-02' },
    ].map(labOrderOf),
    [],
  );
  // Request 2 is in both lists and appears once; x is known only to the period and is kept.
  expect(withEarlier(inPeriod, all).map(({ id }) => id)).toEqual(['x', '2', '1']);
});

test('notes: nothing is said twice, and each has its author', () => {
  const rows = [
    toHistoryRow(
      labOrderOf({ id: 'a', clinicalIndication: ' Fever ', notes: 'Fever', requestDate: '2026-12-01' }),
      false,
    ),
    toHistoryRow(
      labOrderOf({ id: 'b', clinicalIndication: 'Fever', requestDate: '2026-12-05', doctorName: 'Okuk' }),
      false,
    ),
  ];
  const report = labReportOf({
    interpretation: 'Iron deficiency',
    tests: [{ name: 'Iron', comment: 'Repeat', verifiedByName: 'Vele' }, { comment: 'Iron deficiency' }],
  });
  const notes = buildClinicalNotes(rows, new Map([['b', report]]));
  // The later "Fever" of b is dropped, for a comes first in the rows and has said it. The second
  // test comment repeats the interpretation and is dropped too. Both notes of b stand before a
  // because b is newer.
  expect(notes.map(({ id, text, doctor }) => [id, text, doctor])).toEqual([
    ['b-ip', 'Iron deficiency', 'Vele'],
    ['b-tc-0', 'Iron: Repeat', 'Vele'],
    ['a-ci', 'Fever', '—'],
  ]);
});

// The rejected specimen outranks "approved" but not "cancelled", and a dispatch date makes a visit
// complete.
test.each([
  [{ status: 'in-progress' }, 'In Progress'],
  [{ status: 'sample_collected' }, 'Sample Collected'],
  [{ status: 'approved', specimenRejected: true }, 'Recollect'],
  [{ status: 'cancelled', specimenRejected: true }, 'Cancelled'],
  [{ status: 'dispatched', dispatchedAt: 'x' }, 'Complete'],
  [{}, 'Pending'],
])('a visit with %o is %s', (request, label) => {
  expect(visitStatus(toHistoryRow(labOrderOf(request), false)).label).toBe(label);
});

test('a bill without a total adds up its items; what is paid is told only in part', () => {
  // The amount of 50 already covers both pieces, so the total is 50 + 10 = 60, not 110.
  const bill = { _id: 'abcdef123456', items: [{ testName: 'FBC', quantity: 2, amount: 50 }, { price: 10 }] };
  expect(toBill({ ...bill, amountPaid: 20 })).toMatchObject({
    number: 'INV-123456',
    total: 60,
    paid: 20,
    items: [
      { name: 'FBC x2', amount: 50 },
      { name: 'Test', amount: 10 },
    ],
    status: ['Pending', 'warning'],
  });
  // With all 60 paid there is no part left to tell.
  expect(toBill({ ...bill, amountPaid: 60 }).paid).toBeUndefined();
});
