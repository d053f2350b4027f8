/*
 * These tests pin the wording and the borders of the purchase rules. The first two run made-up
 * settings through approvalNote with the real money format, so a changed rule, sentence or format
 * fails them; the last matches typed lines to a small store.
 */
import { expect, test } from 'vitest';
import { readSettings, storePart } from '../services/maintenanceRecords';
import { formatMaintenanceMoney } from '../services/maintenanceWords';
import { asParts } from './editedLines';
import { approvalNote } from './purchaseRules';

const rules = readSettings({ approvalLimit: 500, quotes: { above: 1000, count: 2 } });

// 500 equals the limit and stays within it, while 500.01 is over. The 1200 row also passes the
// quote border of 1000 with one quote of two.
test.each([
  [500, 0, 'Total K 500.00. Within your limit of K 500.00: sending it approves it.'],
  [500.01, 0, 'Total K 500.01. Over your limit of K 500.00, so it goes to the approver.'],
  [
    1200,
    1,
    'Total K 1,200.00. Over your limit of K 500.00, so it goes to the approver. Purchases over K 1,000.00 need 2 quotes; 1 attached.',
  ],
])('a purchase of %s with %s quotes', (total, attached, note) => {
  expect(approvalNote({ total, attached }, rules, formatMaintenanceMoney)).toBe(note);
});

test('a rule without a number asks for one quote, and without a limit everything goes to the approver', () => {
  const open = readSettings({ quotes: { above: 0 } });
  expect(approvalNote({ total: 1, attached: 0 }, open, formatMaintenanceMoney)).toBe(
    'Total K 1.00. Over your limit of K 0.00, so it goes to the approver. Purchases over K 0.00 need 1 quote; 0 attached.',
  );
});

test.each([
  ['cable ', null, null, 'p1'],
  ['Cable', 'M', null, 'p1'],
  ['Cable', 'roll', null, null],
  ['Cable, thick', null, null, null],
  ['Cable', 'm', 'p2', 'p2'],
])('"%s" in the unit %s, of part %s, is part %s of the store', (name, unit, partId, id) => {
  // Case and outer spaces do not matter, another unit does, and a partId already given stays: p2
  // is not even in this store.
  const parts = [storePart({ _id: 'p1', name: 'Cable', unit: 'm' })];
  const [line] = asParts([{ name, unit, partId }], parts);
  expect(line).toMatchObject({ partId: id, unit: id === 'p1' ? 'm' : unit });
});
