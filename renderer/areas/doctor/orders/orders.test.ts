/*
 * Checks how orders are merged, which state and steps a row gets, how rows fit the filters, and
 * what a doctor is told after a referral. Plain server answers go through the same readers that
 * the program uses, doctorOrderOf and labCopyOf, so the tests cover the reading of the fields too.
 */
import { expect, test } from 'vitest';
import type { Fields } from '#core/kit/answers';
import { doctorOrderOf, labCopyOf } from '../services/doctorOrder';
import { canDiscontinue, canReferOut, canReroute, fitsFilters, mergeOrders, toOrderRow } from './orderRows';
import { referralNotice } from './referralNotice';

/**
 * Merges for facility "f1" and keeps only id and status, which show whose copy was chosen.
 */
const merged = (own: Fields[], laboratory: Fields[] = []) =>
  mergeOrders(own.map(doctorOrderOf), laboratory.map(labCopyOf), 'f1').map(({ _id, status }) => [
    _id,
    status,
  ]);

test('an order that both servers know stands once, as far as it has come', () => {
  const requested = { id: 'a', orderType: 'Lab', requestNumber: 'R1', status: 'requested' };
  // Both share R1, so they meet under one key: "resulted" ranks 10 and "requested" 1.
  expect(merged([requested], [{ id: 'b', requestNumber: 'R1', status: 'resulted' }])).toEqual([
    ['b', 'resulted'],
  ]);
  // "dispatched" ranks 9, which is enough against "requested".
  expect(merged([requested], [{ id: 'b', requestNumber: 'R1', status: 'dispatched' }])).toEqual([
    ['b', 'dispatched'],
  ]);
  // The same id is no contest of ranks: the laboratory's copy is dropped beforehand, although
  // "resulted" would win.
  expect(merged([requested], [{ id: 'a', status: 'resulted' }])).toEqual([['a', 'requested']]);
  // What was cancelled stays so, whatever an older copy says.
  expect(
    merged(
      [{ ...requested, status: 'cancelled' }],
      [{ id: 'b', requestNumber: 'R1', status: 'in_progress' }],
    ),
  ).toEqual([['a', 'cancelled']]);
  // Only the imaging order is left: the first prescription belongs to another facility, and the
  // last exists on this device alone. Other types are not bound to the facility.
  expect(
    merged([
      { id: 'c', orderType: 'Rx', facilityId: 'f2' },
      { id: 'd', orderType: 'Imaging', facilityId: 'f2' },
      { id: 'e', orderType: 'Rx', _isLocal: true },
    ]),
  ).toEqual([['d', 'Pending']]);
  // Two medicines of one prescription are two orders: each has to be seen to be stopped.
  const medicine = { orderNumber: 'RX-1', status: 'approved' };
  // Both orders of aspirin share the key "RX-1_Aspirin 75 mg", where "dispensed" (9) wins over
  // "approved" (8). Warfarin has a key of its own.
  expect(
    merged([
      { ...medicine, id: 'f', medicationName: 'Warfarin 5 mg' },
      { ...medicine, id: 'g', medicationName: 'Aspirin 75 mg' },
      { ...medicine, id: 'h', medicationName: 'Aspirin 75 mg', status: 'dispensed' },
    ]),
  ).toEqual([
    ['f', 'approved'],
    ['h', 'dispensed'],
  ]);
});

// Each entry holds the order, the state worked out for it and the steps offered. Orders without an
// orderType are read as prescriptions; otherwise no step would be offered.
test.each<[Fields, string, string[]]>([
  [{ orderType: 'Lab', status: 'Resulted' }, 'results_pending', []],
  [{ orderType: 'Lab', status: 'Resulted', dispatchedAt: 'x' }, 'Resulted', []],
  [{ status: 'pending' }, 'pending', ['refer', 'stop']],
  [{ status: 'pending', targetPharmacyId: 'p' }, 'routed', ['reroute', 'stop']],
  [{ status: 'pending', targetPharmacyId: 'p', approvalStatus: 'requested' }, 'awaiting_approval', ['stop']],
  [{ status: 'stock_unavailable', targetPharmacyId: 'p' }, 'stock_unavailable', ['reroute', 'stop']],
  // The ward gives it until its doctor stops it.
  [{ status: 'dispensed' }, 'dispensed', ['stop']],
  [{ status: 'completed' }, 'completed', []],
  [{ orderType: 'Procedure', status: 'pending' }, 'pending', []],
])('%j is %s and offers %j', (order, state, steps) => {
  const row = toOrderRow(doctorOrderOf({ id: '1', ...order }));
  // A step that is not allowed leaves `false` in the list, which is filtered out before comparing.
  const offered = [canReferOut(row) && 'refer', canReroute(row) && 'reroute', canDiscontinue(row) && 'stop'];
  expect([row.orderState, offered.filter(Boolean)]).toEqual([state, steps]);
});

test('an order that was refused says why, and no other', () => {
  const decided = (approvalStatus: string) =>
    toOrderRow(
      doctorOrderOf({ id: '1', status: 'pending', approvalStatus, approvalNotes: 'Use gentamicin' }),
    );
  // "pending" ranks below 9, so the approval decides: "rejected" becomes "approval_refused" and
  // brings its notes along. An approved order has the same notes but does not show them.
  expect(['rejected', 'approved'].map(state => decided(state).refusedBecause)).toEqual([
    'Use gentamicin',
    '',
  ]);
});

test('a result that has not left the laboratory is not completed', () => {
  const all = { group: 'all', type: 'all', priority: 'all', from: '', to: '', text: '' } as const;
  const row = toOrderRow(
    doctorOrderOf({
      id: 'abcdef-123456',
      orderType: 'Lab',
      status: 'completed',
      tests: ['FBC'],
      createdAt: '2026-03-05T08:00:00Z',
    }),
    { FBC: 'Full blood count' },
  );
  // The number comes from the last six characters of the id, the name of the test from the map.
  expect(row).toMatchObject({ number: 'ORD-123456', orderDetails: 'Full blood count' });
  // One without a list of tests is called as it came.
  expect(toOrderRow(doctorOrderOf({ orderType: 'Lab', name: 'Blood cultures' })).orderDetails).toBe(
    'Blood cultures',
  );
  // Without `dispatchedAt` the state is "results_pending", which belongs to the approved group.
  // For imaging, below, the status counts as it stands.
  expect(fitsFilters(row, { ...all, group: 'completed' })).toBe(false);
  const sent = toOrderRow(doctorOrderOf({ orderType: 'Imaging', status: 'dispatched' }));
  expect(fitsFilters(sent, { ...all, group: 'completed' })).toBe(true);
  // So the pharmacy leaves what it has approved.
  const approved = toOrderRow(doctorOrderOf({ orderType: 'Rx', status: 'confirmed' }));
  expect(fitsFilters(approved, { ...all, group: 'approved' })).toBe(true);
  // The typed words are found in another order than they stand in "Full blood count", and 5 March
  // lies after the first day asked for.
  expect(fitsFilters(row, { ...all, group: 'approved', text: 'blood full', from: '2026-03-01' })).toBe(true);
  expect(fitsFilters(row, { ...all, to: '2026-03-01' })).toBe(false);
});

test('an order tells what was asked of the pharmacy, and when it begins', () => {
  const order = { createdAt: '2026-03-05T08:00:00Z', quantityToDispense: 20, quantityUnit: 'tablets' };
  const rowOf = (more: Fields) => toOrderRow(doctorOrderOf({ ...order, ...more }));
  // The start is four days after the order, so it is told.
  expect(rowOf({ startDate: '2026-03-09', numberOfRepeatsAllowed: 2 })).toMatchObject({
    handedOut: '20 tablets, 2 repeats',
    beginsOn: '2026-03-09',
  });
  // A medicine that begins on the day of its order needs no notice, and without a number of
  // repeats the text ends after the quantity.
  expect(rowOf({ startDate: '2026-03-05' })).toMatchObject({ handedOut: '20 tablets', beginsOn: '' });
});

// The patterns look for the telling part of each notice. The last one, /^$/, demands an empty
// text: with enough in stock there is nothing to say.
test.each([
  [{ _isLocal: true as const }, /^No connection/],
  [
    { medicationName: 'Ibuprofen', stockAvailability: { available: false } },
    /^Ibuprofen is not available at Main\./,
  ],
  [
    { stockAvailability: { available: true, isLowStock: true, quantityOnHand: 3 } },
    /low stock at Main \(3 remaining\)/,
  ],
  [{ stockAvailability: { available: true } }, /^$/],
])('after a referral that answers %j', (answer, text) => {
  expect(referralNotice(answer, 'Main')).toMatch(text);
});
