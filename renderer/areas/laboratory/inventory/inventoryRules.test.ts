/*
 * Checks the rules that turn a stock item into a row, a row into a form and a form into what is
 * sent, with the summary and the wording of movements beside them.
 */
import { expect, test } from 'vitest';
import { addDays, today } from '#core/kit/dates';
import {
  formOf,
  movementLine,
  newItemOf,
  stockChanges,
  summaryOf,
  toLabInventoryRow,
} from './inventoryRules';

/**
 * Counted from today, so the expiry cases hold on whatever day they run.
 */
const day = (offset: number) => `${addDays(today(), offset)}T00:00:00.000Z`;

// Ten still counts as low. A status that the item brings is kept over its figures, and "low" is
// looked for before "expired", so "EXPIRED, LOW" counts as low.
test.each([
  [{ stock: 10 }, 'Low Stock', 'low'],
  [{ stock: 11 }, 'Normal', 'normal'],
  [{ quantity: 0, expiryDate: day(-1) }, 'Expired', 'expired'],
  // It may be used up to the end of its last day.
  [{ stock: 50, expiryDate: day(0) }, 'Normal', 'normal'],
  [{ stock: 5, status: 'On order' }, 'On order', 'normal'],
  [{ stock: 500, status: 'EXPIRED, LOW' }, 'EXPIRED, LOW', 'low'],
])('%j is %s', (item, status, statusType) => {
  expect(toLabInventoryRow({ _id: 'i1', ...item })).toMatchObject({ status, statusType });
});

const row = toLabInventoryRow({
  _id: 'i1',
  inventoryName: 'EDTA tubes',
  category: 'Consumables',
  departmentId: 'd1',
  stock: 40,
  price: 0.4,
  expiryDate: '2031-05-01T00:00:00.000Z',
});

test('an edit sends what was changed, and takes back what was emptied', () => {
  const form = formOf(row);
  expect(stockChanges(formOf(row), form)).toEqual({});
  expect(
    stockChanges(formOf(row), { ...form, departmentId: '', expiryDate: '', stock: '38', price: '' }),
  ).toEqual({
    departmentId: null,
    expiryDate: null,
    stock: 38,
    price: null,
  });
});

test('a new item without an expiry never expires', () => {
  const empty = {
    inventoryName: ' Gloves ',
    category: '',
    departmentId: '',
    expiryDate: '',
    stock: '',
    price: '',
  };
  expect(newItemOf(empty)).toEqual({ inventoryName: 'Gloves', category: 'Equipment', stock: 0, price: 0 });
});

test('the summary counts all rows', () => {
  const others = [{ stock: 3, price: 2 }, { stock: 4 }].map(item => toLabInventoryRow(item));
  // 40 × 0.4 and 3 × 2 make 22; the row without a price adds nothing. Stocks of 3 and 4 are the
  // two low ones.
  expect(summaryOf([row, ...others])).toEqual({ total: 3, low: 2, expired: 0, totalValue: 22 });
});

test('a count that found less reads as a loss', () => {
  expect(movementLine({ type: 'adjustment', quantity: -3, balanceAfter: 7 })).toMatchObject({
    kind: 'Adjustment',
    quantity: '−3',
    isLess: true,
    balance: 'bal 7',
    reason: '—',
  });
});
