/*
 * Checks the rules that turn a stock item into a form and back into a request body, and those that
 * give a stored item its state.
 */
import { expect, test } from 'vitest';
import { addDays, today } from '#core/kit/dates';
import type { WarehouseStockItem } from '../services/warehouseService';
import { warehouseItemBody, warehouseItemFormOf } from './warehouseItemForm';
import { storeStateOf } from './warehouseWords';

test('a batch number is sent as it is printed', () => {
  const first = warehouseItemFormOf();
  // Read as numbers these would become 12 and 120000.
  const bodies = ['0012', '12E4'].map(batchNumber => warehouseItemBody({ ...first, batchNumber }, first));
  expect(bodies).toEqual([{ batchNumber: '0012' }, { batchNumber: '12E4' }]);
});

test.each([
  [{ strengthValue: 20, strengthUnit: '/120 mg' }, '', 'mg', '20/120 mg'],
  [{ strengthValue: 5, strengthUnit: 'mg/mL' }, 5, 'mg/mL', ''],
  [{ strengthValue: 250, strengthUnit: 'mg/5 mL' }, 250, 'mg/5 mL', ''],
  [{ strengthValue: 0.3, strengthUnit: '%' }, 0.3, '%', ''],
])('a strength of %j stays what it is until another number is entered', (stored, value, unit, text) => {
  // The expiry date has to be there, since the form cuts it without checking; other missing fields
  // become empty.
  const first = warehouseItemFormOf({ ...stored, medicationName: 'A', expiryDate: '' } as WarehouseStockItem);
  expect([first.strengthValue, first.strengthUnit, first.strengthText]).toEqual([value, unit, text]);
  // A change elsewhere must leave the strength out of the body.
  expect(warehouseItemBody({ ...first, remarks: 'x' }, first)).toEqual({ remarks: 'x' });
  // The same two fields the dialog sets when a number is typed.
  const other = { ...first, strengthValue: 40, strengthText: '' };
  expect(warehouseItemBody(other, first)).toEqual({ strengthValue: 40, strengthUnit: unit });
});

test.each([
  [0, 5, 'out'],
  [5, 5, 'low'],
  [5, 0, 'in'],
])('%d in the store with a level of %d is "%s"', (quantity, reorderLevel, state) => {
  // An item that expires today is not expired yet.
  expect(storeStateOf({ quantity, reorderLevel, expiryDate: today() })).toBe(state);
  // One day past, 'expired' wins over 'low' and 'in', but an empty stock stays 'out'.
  const old = { quantity, reorderLevel, expiryDate: addDays(today(), -1) };
  expect(storeStateOf(old)).toBe(quantity ? 'expired' : 'out');
});
