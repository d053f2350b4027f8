import { expect, test } from 'vitest';
import { stockItem, stockMovement } from '../services/cateringRecords';
import {
  balanceAfter,
  cardAmounts,
  cardReference,
  checkMovement,
  lowInWords,
  movementBody,
} from './stockRules';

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
  expect(checkMovement({ ...draft, quantity: -3 })).toHaveProperty('quantity');
  expect(checkMovement({ ...draft, type: 'adjusted', quantity: -3 })).toHaveProperty('reason');
  expect(checkMovement({ ...draft, type: 'adjusted', quantity: -3, reason: 'Spoiled' })).toEqual({});
});

test('an issue without a reference went to the kitchen', () => {
  expect(movementBody({ ...draft, type: 'issued' })).toMatchObject({ reference: 'Kitchen' });
  expect(movementBody(draft)).not.toHaveProperty('reference');
});

test('the card shows amounts without their sign, and what waits for a decision', () => {
  const taken = stockMovement({ type: 'adjusted', quantity: -2, reason: 'Spoiled', status: 'pending' });
  expect(cardAmounts(taken)).toEqual({ out: 2 });
  expect(cardReference(taken)).toBe('Spoiled (waiting approval)');
});

test('one low item is one', () => {
  const items = [stockItem({ name: 'Flour', low: true }), stockItem({ name: 'Rice' })];
  expect(lowInWords(items)).toEqual({ lead: '1 item is at or below the reorder level:', names: 'flour.' });
});
