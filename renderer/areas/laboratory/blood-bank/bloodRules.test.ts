/*
 * Pins down the rules behind the blood bank's pages: how long blood and donors count, how stock
 * and requests are ordered and counted, and when donors or bags belong together. The rules are
 * called directly with small hand-made records, without a page or a server. Where a result depends
 * on the day, most tests pass a fixed one, so the expected values do not drift.
 */
import { expect, test } from 'vitest';
import {
  byNeed,
  computerResult,
  donationQuestion,
  freshness,
  historiesOf,
  patientInWords,
  restDays,
  sameDonor,
  splitProblem,
  stateFor,
  stockFigures,
} from './bloodRules';

/**
 * Dates in the tables are chosen around this day, so moving it shifts the expected states.
 */
const TODAY = '2026-03-10';

// "Soon" reaches seven days ahead: the 17th is 7 days after the 10th and still soon, the 18th is 8
// days and fresh. Dates with and without a time are both accepted.
test.each([
  ['2026-03-09T00:00:00.000Z', 'expired'],
  // Blood keeps until its last day is over.
  ['2026-03-10T00:00:00.000Z', 'soon'],
  ['2026-03-17', 'soon'],
  ['2026-03-18', 'fresh'],
  [undefined, 'unknown'],
])('a unit that keeps until %s is %s', (expiryDate, state) => {
  expect(freshness({ expiryDate }, TODAY)).toBe(state);
});

// A date in the past overrules a reservation, since such a bag must not go out. It does not
// overrule "issued", because that bag has left the stock.
test.each([
  ['reserved', '2026-03-09', 'expired'],
  ['reserved', '2026-03-10', 'reserved'],
  ['issued', '2026-03-09', 'issued'],
])('a unit that is %s and keeps until %s counts as %s', (status, expiryDate, state) => {
  expect(stateFor({ status, expiryDate }, TODAY)).toBe(state);
});

test('the server counts its stock, and the list what it leaves out', () => {
  const units = [
    { status: 'available', expiryDate: '2026-03-12' },
    { status: 'issued', expiryDate: '2026-03-12' },
    { expiryDate: '2026-03-01' },
  ];
  // The total of 40 is the server's, though the list has three units, and the 2 groups are those
  // that the server names, as no unit here carries one. Two units keep until the 12th, yet one
  // counts as expiring soon; the unit without a status is the expired one.
  expect(stockFigures({ total: 40, byBloodGroup: { O_NEG: 3, A_POS: 1 } }, units, TODAY)).toEqual({
    total: 40,
    available: 2,
    expiringSoon: 1,
    expired: 1,
    groups: 2,
  });
});

// Three outputs of 160 mL make 480 and exceed the 450 of the bag, though each would fit alone. The
// first row shows that an output without an expiry date is accepted.
test.each([
  [[{ component: 'Plasma', volumeMl: 200, expiryDate: '' }], undefined],
  [[{ component: '', volumeMl: 200, expiryDate: '' }], /component/],
  [[{ component: 'Plasma', volumeMl: 0, expiryDate: '' }], /at least 1 mL/],
  [Array(3).fill({ component: 'Plasma', volumeMl: 160, expiryDate: '' }), /480 mL\) exceed .*450 mL/],
])('a bag of 450 mL is split into what it holds: %#', (outputs, problem) => {
  const found = splitProblem(outputs, 450, TODAY);
  // No problem is reported as undefined, which cannot be matched against a pattern, hence the two
  // branches.
  if (problem) expect(found).toMatch(problem);
  else expect(found).toBeUndefined();
});

// In the first row 9 days have passed and 75 remain, 84 in all; in the second 90 have passed and
// 22 remain, 112 in all. The last donation is read from either of two fields, and a donor without
// one need not rest.
test.each([
  [{ lastDonationDate: '2026-03-01T00:00:00Z', gender: 'male' }, 75],
  [{ lastDonation: '2025-12-10T00:00:00Z', gender: 'female' }, 22],
  [{ lastDonation: '2025-11-10T00:00:00Z' }, 0],
  [{}, 0],
])('a donor rests for 90 days: %j', (donor, days) => {
  expect(restDays(donor, Date.parse('2026-03-10T00:00:00Z'))).toBe(days);
});

// An empty result means that the computer makes no statement, so a differing or unknown group on
// the record is left for a person to test. The record writes the group as "AB+", the request and
// the unit as "AB_POS".
test.each([
  ['AB+', 'AB_POS', 'compatible'],
  ['O-', 'AB_POS', ''],
  ['Unknown', 'AB_POS', ''],
])('with "%s" on the record a computer says of %s: "%s"', (bloodGroup, unit, result) => {
  const request = { bloodGroupRequired: 'AB_POS', patient: { bloodGroup } };
  expect(computerResult(request, { bloodGroup: unit, component: 'packed_red_cells' })).toBe(result);
});

test('open requests come by need, and name their patient so that nobody is taken for another', () => {
  const request = (id: string, urgency: string, createdAt: string, status = 'pending') => ({
    id,
    urgency,
    createdAt,
    status,
  });
  const rows = [
    request('done', 'stat', '2026-03-10', 'issued'),
    request('new', 'routine', '2026-03-10'),
    request('old', 'routine', '2026-03-08'),
    request('ward', 'urgent', '2026-03-09', 'ready'),
    request('theatre', 'STAT', '2026-03-10'),
  ];
  // "done" comes last despite being stat, because it is issued and nobody waits for it. "STAT" in
  // capitals ranks like stat, and of two routine requests the older goes first.
  expect(rows.toSorted(byNeed).map(({ id }) => id)).toEqual(['theatre', 'ward', 'old', 'new', 'done']);
  const patient = { firstName: 'Ruth', lastName: 'Pok', mrn: 'MRN000256' };
  expect(patientInWords({ patient })).toBe('Ruth Pok, MRN000256');
  expect(patientInWords({ patientNameSnapshot: 'Ruth Pok' })).toBe('Ruth Pok');
  // The name on the patient's record wins over the one copied into the request, so a corrected
  // name shows at once.
  const corrected = { patientNameSnapshot: 'Ruth Pok', patient: { name: 'Ruth Poki', mrn: 'MRN7' } };
  expect(patientInWords(corrected)).toBe('Ruth Poki, MRN7');
});

test('a bag that came back tells why, and the others of a donation that made somebody ill are marked', () => {
  const bag = (unitNumber: string, donorId?: string) => ({
    unitNumber,
    donorId,
    collectionDate: '2026-03-01',
  });
  // BU-1 and BU-2 share donor and collection day, so the reaction to BU-1 marks BU-2. BU-3 came
  // back without a reaction, and BU-4 has neither a donor nor a return.
  const histories = historiesOf(
    [bag('BU-1', 'd'), bag('BU-2', 'd'), bag('BU-3', 'e'), bag('BU-4')],
    [
      { bloodUnit: { unitNumber: 'BU-1' }, adverseReactionNotes: 'Hives at once', returnReason: 'Not given' },
      { bloodUnit: { unitNumber: 'BU-3' }, returnReason: 'Lay on the ward, warm' },
    ],
  );
  // Bags without anything to tell get no entry, so BU-4 is absent. The bag that caused the
  // reaction is not its own sibling.
  expect([...histories]).toEqual([
    ['BU-1', { returned: 'Not given', reaction: 'Hives at once', sibling: '' }],
    ['BU-2', { returned: '', reaction: '', sibling: 'BU-1' }],
    ['BU-3', { returned: 'Lay on the ward, warm', reaction: '', sibling: '' }],
  ]);
});

test('one donor is not entered twice', () => {
  const linda = { firstName: 'Linda', lastName: 'Gande', phone: '+675 7123 4567', dateOfBirth: '1990-02-01' };
  const typed = { firstName: ' linda', lastName: 'GANDE ' };
  // Compares by identity, so the rule has to return the known record itself and not a copy.
  const isKnown = (more: object) => sameDonor([linda], { ...typed, ...more }) === linda;
  // The name matches despite spaces and capitals but does not suffice: the phone or the date of
  // birth must agree as well. "71234567" equals "+675 7123 4567" once spaces and country code are
  // set aside.
  expect([{ phone: '71234567' }, { dateOfBirth: '1990-02-01' }, {}].map(isKnown)).toEqual([
    true,
    true,
    false,
  ]);
  expect(donationQuestion({ ...linda, dateOfBirth: '2020-01-01' })?.message).toMatch(/years old/);
  expect(donationQuestion(linda)).toBeUndefined();
});
