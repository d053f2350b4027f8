/*
 * Runs the pharmacy service in a test world as a pharmacist, to check what it gives once the
 * connection is down or an order has lost its number. Both tests assert that they had something to
 * work on, as an empty start would prove nothing.
 */
import { expect, test } from 'vitest';
import { pageWhere } from '#core/kit/pageWhere';
import { startWork } from '#ui/testing/startWork';
import { pharmacyService } from '../services/pharmacyService';
import { hasLeft, orderIdsOf } from '../services/prescriptionRows';

test('without a connection, what was just approved leaves the list and the others stay', async () => {
  const { world } = await startWork('pharmacist');
  const load = async () => {
    const read = (page: number, limit: number) => pharmacyService.getPendingPrescriptions({ page, limit });
    return (await pageWhere(read, { page: 1, limit: 20 }, row => !hasLeft(row, 'pending'))).rows;
  };
  const [first, ...others] = await load();
  expect(others).not.toEqual([]);
  await world.fail({ mode: 'down' });
  // A row may stand for several orders, and each is approved by itself.
  for (const id of orderIdsOf(first!)) await pharmacyService.approvePrescription(id);
  expect((await load()).map(({ id }) => id)).toEqual(others.map(({ id }) => id));
});

test('what speaks against a prescription is found also where its server gives it no number', async () => {
  const { world } = await startWork('pharmacist');
  const known = (await pharmacyService.getPendingPrescriptions({ limit: 1 })).rows[0]!;
  const orders = await world.records('ehr', 'orders');
  const own = orders.filter(({ _id }) => orderIdsOf(known).includes(String(_id)));
  const changed = own.map(order => ({ ...order, orderNumber: '' }));
  await world.put('ehr', 'orders', changed);
  expect(own).not.toEqual([]);
  // Its rxId is now made of the last six characters of its id, so the emptied number can't lead to
  // it.
  const unnumbered = { ...known, rxId: `RX-${known.id.slice(-6)}` };
  expect((await pharmacyService.getPendingPrescription(unnumbered))?.id).toBe(known.id);
});
