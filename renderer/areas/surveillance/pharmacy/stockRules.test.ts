import { expect, test } from 'vitest';
import { surveillanceStockItemOf } from '../services/pharmacyStock';
import {
  daysToExpiry,
  displayStatus,
  drugChanges,
  drugForm,
  expiryAlerts,
  scheduleText,
  stockByClass,
  stockName,
} from './stockRules';

const item = (fields: object) => surveillanceStockItemOf({ id: '1', drugName: 'Morphine', ...fields });

test.each([
  [{ currentQuantity: 10, reorderLevel: 10 }, 'low_stock'],
  [{ currentQuantity: 11, minimumQuantity: 10 }, 'active'],
  [{ currentQuantity: 0, reorderLevel: 10 }, 'active'],
  [{ currentQuantity: 5 }, 'active'],
  [{ currentQuantity: 5, reorderLevel: 10, status: 'recalled' }, 'recalled'],
])('%o is %s', (fields, status) => {
  expect(displayStatus(item(fields))).toBe(status);
});

test('a medicine without a class keeps none when its reorder level is changed', () => {
  const form = drugForm(item({ isControlled: true, reorderLevel: 20 }));
  expect(drugChanges({ ...form, reorderLevel: '25' })).toEqual({ reorderLevel: 25 });
  expect(drugChanges({ ...form, scheduleClass: 'S8', reorderLevel: '', doseForm: ' ' })).toEqual({
    scheduleClass: 'S8',
  });
});

test('names and classes', () => {
  expect(stockName(surveillanceStockItemOf({ drugCode: 'N02' }))).toBe('N02');
  expect(['unscheduled', 's4', ''].map(scheduleText)).toEqual(['Unscheduled', 'S4', '—']);
});

test('a batch lives until the end of its day, in every zone', () => {
  expect(daysToExpiry('2026-12-31T00:00:00.000Z', '2026-12-30')).toBe(1);
  expect([daysToExpiry('2026-12-30', '2026-12-30'), daysToExpiry('')]).toEqual([0, undefined]);
});

test('an answer that says nothing of expiry is no "nothing expires"', () => {
  expect(() => expiryAlerts({ success: true })).toThrow();
  expect(
    expiryAlerts({ data: { expired: [{ id: 'b' }], expiringSoon: { items: [], count: 4 } } }),
  ).toMatchObject({
    expired: { count: 1 },
    expiringSoon: { count: 4 },
    daysAhead: 90,
    windows: { expired: 1, in30Days: 0 },
  });
});

test('what has run out is not in stock', () => {
  const items = [
    { classification: 'Antibiotic', status: 'active', currentQuantity: 4 },
    { classification: 'Antibiotic', status: 'out_of_stock', currentQuantity: 0 },
    { classification: 'Opioid', status: 'active', currentQuantity: 0 },
    { status: 'active' },
  ].map(item);
  expect(stockByClass(items)).toEqual([
    { label: 'Antibiotic', value: 1 },
    { label: 'No class entered', value: 1 },
    { label: 'Opioid', value: 0 },
  ]);
});
