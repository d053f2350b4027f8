/*
 * Checks that order and stay numbers are not given twice, using real tables in memory.
 */
import { expect, test, vi } from 'vitest';
import type { Call } from '../kit/routes';
import { Table } from '../kit/table';
import { newStayId, nextNumberIn, stayNumber } from './registerNumbers';

test('no two orders get one number, also after one was deleted', () => {
  const orders = new Table('orders', [{ _id: 'of the sample', orderNumber: 'RX-12' }]);
  const counters = new Table('register-numbers');
  const call = { table: () => counters } as unknown as Call;
  const order = () => orders.add({ orderNumber: nextNumberIn(call, orders, 'orderNumber', 'RX-', 10) });
  // One row is there, so counting starts at 10 + 1 = 11; 12 is taken by the sample, which leaves
  // 13.
  const given = [order(), order()];
  orders.remove(given[1]!._id);
  given.push(order());
  expect(given.map(({ orderNumber }) => orderNumber)).toEqual(['RX-11', 'RX-13', 'RX-14']);
});

test('no two stays get one number', () => {
  const stays = new Table('encounters', [{ _id: '3f09ab12-0000-4000-a000-000000000001' }]);
  // The first identifier begins like the existing stay's, so newStayId has to draw again.
  vi.spyOn(crypto, 'randomUUID').mockReturnValueOnce('3f09ab99-0000-4000-a000-000000000002');
  expect(stayNumber('ADM', { _id: newStayId(stays) })).not.toBe('ADM-3F09AB');
  vi.restoreAllMocks();
});
