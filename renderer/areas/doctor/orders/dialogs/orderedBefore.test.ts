/*
 * Feeds orders through labOrderOf, as the reader of earlier orders expects them, and checks which
 * test codes are reported as ordered already. The moment is fixed, so the age of each order is
 * known.
 */
import { expect, test } from 'vitest';
import { labOrderOf } from '#areas/laboratory/services/labOrder';
import { orderedBefore } from './orderedBefore';

test('a test that is awaited, or a day old, is not ordered again by a slip', () => {
  const now = Date.parse('2026-12-31T12:00:00Z');
  // Eleven days old but awaited, and finished two hours ago: both count. Finished long ago,
  // cancelled or refused by the server: none of these does.
  const orders = [
    { _id: '1', tests: ['FBC'], status: 'pending', createdAt: '2026-12-20T10:00:00Z' },
    { _id: '2', tests: [{ testCode: 'GLU' }], status: 'completed', createdAt: '2026-12-31T10:00:00Z' },
    { _id: '3', tests: ['CRP'], status: 'completed', createdAt: '2026-12-20T10:00:00Z' },
    { _id: '4', tests: ['UE'], status: 'cancelled', createdAt: '2026-12-31T10:00:00Z' },
    { _id: 'local_5', _syncFailed: true, tests: ['K'], status: 'pending', createdAt: '2026-12-31T10:00:00Z' },
  ];
  const found = orderedBefore(orders.map(labOrderOf), now);
  // A Map keeps the order of insertion, so the codes follow the orders.
  expect([...found.keys()]).toEqual(['FBC', 'GLU']);
  expect(found.get('FBC')).toMatch(/result awaited$/);
});
