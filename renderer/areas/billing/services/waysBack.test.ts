/*
 * Checks `waysBack` with one table: each row holds a title, the payments with the newest first,
 * the amount to return and the expected parts in their order.
 */
import { expect, test } from 'vitest';
import { waysBack } from './waysBack';

const card = { method: 'credit_card', amount: 1508.25 };
const cash = { method: 'cash', amount: 30 };

// In the third row the card nets 1508.25 − 1500 = 8.25, so the other 30 of the 38.25 come from
// cash.
test.each([
  ['all that was paid', [card, cash], 1538.25, [card, cash]],
  ['a part goes back the newest way', [card, cash], 8, [{ method: 'credit_card', amount: 8 }]],
  [
    'what went back before is not there any more',
    [{ method: 'credit_card', amount: -1500 }, card, cash],
    38.25,
    [{ method: 'credit_card', amount: 8.25 }, cash],
  ],
  [
    'an insurer waits until the family has its own',
    [{ method: 'insurance', amount: 1232 }, cash],
    40,
    [cash, { method: 'insurance', amount: 10 }],
  ],
  ['nobody knows how it came', [], 12, [{ method: 'cash', amount: 12 }]],
  ['more than the cash that came', [cash], 40, [{ method: 'cash', amount: 40 }]],
])('%s', (_, paid, amount, back) => expect(waysBack(paid, amount)).toEqual(back));
