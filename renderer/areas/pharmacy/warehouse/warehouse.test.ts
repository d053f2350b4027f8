import { expect, test } from 'vitest';
import { addDays, today } from '#core/kit/dates';
import { warehouseItemBody, warehouseItemFormOf } from './warehouseItemForm';
import { storeStateOf } from './warehouseWords';

test('a batch number is sent as it is printed', () => {
  const first = warehouseItemFormOf();
  const bodies = ['0012', '12E4'].map(batchNumber => warehouseItemBody({ ...first, batchNumber }, first));
  expect(bodies).toEqual([{ batchNumber: '0012' }, { batchNumber: '12E4' }]);
});

test.each([
  [0, 5, 'out'],
  [5, 5, 'low'],
  [5, 0, 'in'],
])('%d in the store with a level of %d is "%s"', (quantity, reorderLevel, state) => {
  expect(storeStateOf({ quantity, reorderLevel, expiryDate: today() })).toBe(state);
  const old = { quantity, reorderLevel, expiryDate: addDays(today(), -1) };
  expect(storeStateOf(old)).toBe(quantity ? 'expired' : 'out');
});
