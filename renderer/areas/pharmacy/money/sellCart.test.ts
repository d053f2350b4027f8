/*
 * Runs sellCart against a test server whose checkout answer gets cut off, and counts the sales
 * that were really recorded. The first loss is cleared up within the same call, the second not
 * before the next one.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';
import { pharmacyService } from '../services/pharmacyService';
import { sellCart } from './sellCart';

let world: TestWorld;
beforeEach(async () => {
  ({ world } = await startWork('pharmacist'));
});

test('a checkout whose answer is lost is sold once, and the next sale to the same patient is another one', async () => {
  // Sales that were there already are skipped at the end by this count.
  const before = (await world.records('ehr', 'pharmacy-sales')).length;
  const stock = await world.records('ehr', 'pharmacy-stock');
  const [patient] = await world.records('ehr', 'patients');
  const free = stock.filter(each => !each.isControlledDrug && Number(each.quantity) > 20);
  const medicines = [...new Set(free.map(each => String(each.medicineId)))];
  const checkout = { patientId: patient!._id, paymentMethod: 'cash' };
  // Shared by all the calls, as it carries the key of an unanswered checkout from one press to the
  // next.
  const sent = {};
  const sell = () => sellCart(checkout, async () => {}, sent);
  const lost = { mode: 'cut', path: '/checkout', times: 1 } as const;

  await pharmacyService.addToCart(medicines[0]!, 1, patient!._id);
  await world.fail(lost);
  const first = await sell();
  await pharmacyService.addToCart(medicines[1]!, 1, patient!._id);
  const second = await sell();
  expect(second.orderId).not.toBe(first.orderId);

  await pharmacyService.addToCart(medicines[0]!, 2, patient!._id);
  await world.fail(lost);
  // The line is gone for longer: only the next press can find out.
  const read = pharmacyService.getCart;
  const reading = vi.spyOn(pharmacyService, 'getCart');
  // The read before the checkout works, the one after the lost answer fails. sellCart then can't
  // tell whether the cart was emptied, so it throws and keeps the attempt.
  reading.mockImplementationOnce(read).mockRejectedValueOnce(new Error('no line'));
  await expect(sell()).rejects.toThrow();
  const third = await sell();
  const sales = (await world.records('ehr', 'pharmacy-sales')).slice(before);
  expect(sales.map(({ _id }) => _id)).toEqual([first.orderId, second.orderId, third.orderId]);
});
