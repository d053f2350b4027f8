/*
 * Checks the stock rules on plain records, without a page or a service. The cases cover how a
 * movement changes a balance, what a draft needs before it may be saved, how a card words it, and
 * how unsent movements count.
 */
import { expect, test } from 'vitest';
import { requisition, stockItem, stockMovement } from '../services/cateringRecords';
import {
  balanceAfter,
  cardAmounts,
  cardReference,
  checkMovement,
  lowInWords,
  movementBody,
  seenBy,
  withUnsent,
} from './stockRules';

/**
 * A valid delivery that the tests vary by spreading other fields over it.
 */
const draft = {
  type: 'received',
  itemId: 'i1',
  quantity: 3,
  reference: '',
  requisitionId: '',
  reason: '',
  date: '2026-03-04',
};

test.each([
  ['adjusted', -3, 7],
  ['issued', 3, 7],
  ['received', 3, 13],
])('%s %i leaves %i of 10', (type, quantity, left) => {
  expect(balanceAfter(stockItem({ balance: 10 }), { ...draft, type, quantity })).toBe(left);
});

test('the stores are corrected by an adjustment with a reason, not by a negative delivery', () => {
  // A property in the result stands for an error on that field, and an empty object means the
  // draft may be saved.
  expect(checkMovement({ ...draft, quantity: -3 })).toHaveProperty('quantity');
  expect(checkMovement({ ...draft, type: 'adjusted', quantity: -3 })).toHaveProperty('reason');
  expect(checkMovement({ ...draft, type: 'adjusted', quantity: -3, reason: 'Spoiled' })).toEqual({});
});

test('an issue without a reference went to the kitchen', () => {
  expect(movementBody({ ...draft, type: 'issued' })).toMatchObject({ reference: 'Kitchen' });
  expect(movementBody(draft)).not.toHaveProperty('reference');
});

test('the card shows amounts without their sign, and what waits for a decision', () => {
  // The minus decides the column: -2 becomes 2 under out.
  const taken = stockMovement({ type: 'adjusted', quantity: -2, reason: 'Spoiled', status: 'pending' });
  expect(cardAmounts(taken)).toEqual({ out: 2 });
  expect(cardReference(taken)).toBe('Spoiled (waiting approval)');
});

test('one low item is one', () => {
  const items = [stockItem({ name: 'Flour', low: true }), stockItem({ name: 'Rice' })];
  // The singular is used for one item, and its name is put in lower case.
  expect(lowInWords(items)).toEqual({ lead: '1 item is at or below the reorder level:', names: 'flour.' });
});

test('what was booked without a connection counts at once, but for adjustments that nobody has agreed to', () => {
  const item = stockItem({ _id: 'i1', balance: 10, reorderLevel: 4 });
  const moved = (type: string, quantity: number) => ({ type, quantity, date: '2026-03-04', itemId: 'i1' });
  // 10 less 5 and 2 leaves 3, which is below the level of 4. The adjustment of -1 is left out.
  const [row] = withUnsent([item], [moved('issued', 5), moved('issued', 2), moved('adjusted', -1)]);
  expect(row).toMatchObject({ balance: 3, low: true, waits: true });
  // A movement of another item leaves this one unchanged.
  expect(withUnsent([item], [{ ...moved('issued', 5), itemId: 'i2' }])).toEqual([item]);
});

test('what waits here is known to whoever books the next: it is sent before it', () => {
  const item = stockItem({ _id: 'i1', balance: 10 });
  const orders = [requisition({ _id: 'r1', items: [{ itemId: 'i1', quantity: 8, received: 1 }] })];
  const at = { itemId: 'i1', date: '2026-03-04' };
  const unsent = [
    { ...at, type: 'received', quantity: 3, requisitionId: 'r1' },
    { ...at, type: 'received', quantity: 5 },
    { ...at, type: 'adjusted', quantity: -2 },
  ];
  const seen = (isSupervisor: boolean) =>
    seenBy({ ...draft, requisitionId: 'r1' }, item, orders, { unsent, isSupervisor });
  // Received is 1 plus the waiting 3 for r1; the 5 names no requisition. Only the adjustment of -2
  // lowers the balance seen, and only for a supervisor.
  expect(seen(true)).toEqual({ balance: 8, received: 4 });
  expect(seen(false)).toEqual({ balance: 10, received: 4 });
});
