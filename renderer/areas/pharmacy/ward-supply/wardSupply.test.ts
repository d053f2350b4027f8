/*
 * Checks the rules for ward lines, stock searches and returns as plain functions, without a page
 * or a server. Raw records go through `wardRecordOf` and `stockResultOf` first, so the rules get
 * their data in the shape they work with. One requisition serves two of the tests; that works
 * because the rules make new lines and leave its items alone.
 */
import { expect, test } from 'vitest';
import { wardRecordOf } from '../services/wardSupplyCalls';
import { meantFirst, stockResultOf } from './stockResults';
import {
  checkWardLines,
  filledLines,
  linesToIssue,
  markTwins,
  sameReturn,
  unfinishedWardLine,
  withMedicine,
  withPicked,
} from './wardSupplyRules';
import { itemStatus } from './wardSupplyWords';

/**
 * One item is done, one half done and one untouched. The second names its amount `quantity`, and
 * the third has neither a code nor an issued amount, so reading such records is tested along with
 * the rules.
 */
const requisition = wardRecordOf({
  _id: 'r',
  items: [
    { id: '1', drugCode: 'a', medicineName: 'A', quantityRequested: 10, quantityIssued: 10 },
    { id: '2', drugCode: 'b', medicineName: 'B', quantity: 10, quantityIssued: 4 },
    { id: '3', medicineName: 'C', quantityRequested: 5 },
  ],
});

test('only what is still missing is issued, and another medicine answers the item no more', () => {
  expect(requisition.items.map(item => itemStatus(item).label)).toEqual([
    'Fulfilled',
    'Partial (4/10)',
    'Pending',
  ]);
  const [half, open] = linesToIssue(requisition.items);
  // 10 − 4 leaves 6 of the second item and 5 − 0 leaves 5 of the third; the first has 10 of 10 and
  // gives no line.
  expect([half?.quantity, half?.requisitionItemId, open?.quantity]).toEqual([6, '2', 5]);
  const batch = stockResultOf({ id: 's1', medicineName: 'B', drugCode: 'b', batchNumber: 'B7' });
  expect(withMedicine(half!, batch).requisitionItemId).toBe('2');
  // Only the drug code is compared: batch B7 has the same code "b" and keeps item 2, while "x"
  // loses it.
  expect(withMedicine(half!, { ...batch, drugCode: 'x' }).requisitionItemId).toBeUndefined();
});

test('the strength that was typed stands first, whatever else in a record holds its number', () => {
  // Codes and batches are numbered by position, so digits also turn up outside the strength.
  const found = ['2.5 mg', '100 mg', '5 mg', '10 mg'].map((strength, at) => ({
    medicineName: 'Enalapril',
    strength,
    drugCode: `HP-${at}`,
    batchNumber: `EN${at}`,
  }));
  const first = (search: string) => meantFirst(found, search)[0]!.strength;
  // For "enalapril 10" the 10 has to be a whole number in the name, which puts 10 mg before 100
  // mg. "enal" fits all four names alike, so the order found stays. "en1" is split into "en" and
  // "1", which no name holds whole; 100 mg and 10 mg both have a part that begins with 1, and the
  // one found earlier wins.
  expect(['enalapril 10', 'Enalapril, 10 mg', 'enalapril 5', 'enal', 'en1'].map(first)).toEqual([
    '10 mg',
    '10 mg',
    '5 mg',
    '2.5 mg',
    '100 mg',
  ]);
});

test('a counted nought is a count, an empty field is none', () => {
  const [line] = linesToIssue(requisition.items);
  // A counted nought, a medicine without a quantity, and a quantity without a medicine: only the
  // first is a finished line.
  const lines = [
    { ...line!, quantity: 0 },
    { ...line!, quantity: '' as const },
    { ...line!, of: null },
  ];
  expect(filledLines(lines)).toHaveLength(1);
  expect(unfinishedWardLine(lines, false)).toMatch(/^B has no quantity/);
  // With `mayLack` the second line counts as left out on purpose, so the third is the first one
  // named.
  expect(unfinishedWardLine(lines, true)).toMatch(/^Line 3 has no medicine/);
});

test('two batches of a medicine are two lines, the same one stands once', () => {
  const [one, two] = ['B1', 'B2'].map(batchNumber =>
    stockResultOf({ drugCode: 'a', medicineName: 'A', batchNumber }),
  );
  // The list starts with B1, then B1, B2 and B1 are picked again. Without an id the key is made of
  // code, name and batch, so only B2 is new.
  const lines = [one!, two!, one!].reduce(
    (all, picked) => withPicked(all, picked, ''),
    withPicked([], one!, 1),
  );
  expect(lines.map(line => line.batchNumber)).toEqual(['B1', 'B2']);
  // B2 was added with an empty quantity, which counts as 0 and fails the check.
  expect(checkWardLines({ wardId: 'w', lines }).lines).toContain('greater than 0');
});

// The record is of 11:30, so 13:00 is an hour and a half later and 23:59 nearly twelve and a half,
// just past the twelve hours in which a return can be the same.
test.each([
  ['the same bag, written down by the ward an hour ago', { quantity: 20 }, '13:00', true],
  ['a batch that only one side noted', { quantity: 20, batchNumber: 'B1' }, '13:00', true],
  ['another amount', { quantity: 5 }, '13:00', false],
  ['the same amount on the next day', { quantity: 20 }, '23:59', false],
])('a return is recognised that the other side has recorded: %s', (_, item, time, isKnown) => {
  const items = [{ drugCode: 'a', medicineName: 'A', quantity: 20 }];
  const known = wardRecordOf({ _id: 'r', returnedAt: '2026-12-30T11:30:00Z', items });
  // `item` is spread last, so in the second case B1 replaces the empty batch. The record has no
  // batch, and one missing on either side doesn't prevent a match.
  const returned = [{ drugCode: 'a', batchNumber: '', ...item }];
  expect(sameReturn([known], returned, Date.parse(`2026-12-30T${time}:00Z`))).toBe(
    isKnown ? known : undefined,
  );
});

test('a return that two devices have sent is marked in the list, the later one as the twin', () => {
  const items = [{ drugCode: 'a', medicineName: 'A', quantity: 20 }];
  const record = (returnNumber: string, returnedAt: string, wardId = 'w') =>
    wardRecordOf({ _id: returnNumber, returnNumber, returnedAt, wardId, items });
  // R3 is the latest but of another ward, so it is no twin. R2 finds R1 ten minutes before it; R1
  // has nothing earlier to match.
  const rows = [
    record('R3', '2026-12-30T11:50:00Z', 'v'),
    record('R2', '2026-12-30T11:40:00Z'),
    record('R1', '2026-12-30T11:30:00Z'),
  ];
  expect(markTwins({ rows }).rows.map(({ twin }) => twin)).toEqual([undefined, 'R1', undefined]);
});
