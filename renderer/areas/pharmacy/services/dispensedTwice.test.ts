import { expect, test } from 'vitest';
import { device, openPage } from '#core/offline/testing/device';
import { openWorld } from '#servers/kit/testWorld';

test('whoever hands out a part of what a colleague has begun with is told before', async () => {
  const world = await openWorld();
  const pharmacist = await world.signIn('pharmacist');
  const page = await openPage(world.settings);
  page.signIn(pharmacist);
  const { dispensingCalls } = await import('./dispensingCalls');
  const order = {
    _id: '5b1f1a52-0000-4000-b000-000000000001',
    kind: 'medication',
    status: 'confirmed',
    facilityId: pharmacist.facilityId,
    totalDispensed: 15,
  };
  await world.put('ehr', 'orders', [order]);
  await world.put('ehr', 'facilities', [{ _id: pharmacist.facilityId, organizationType: 'pharmacy' }]);
  const record = { orderId: order._id, drugCode: 'D1', drugName: 'Amoxicillin', unit: 'tablets' };
  const part = { ...record, quantityOrdered: 15, quantityDispensed: 15, dispensedBy: pharmacist.user.id };

  await expect(dispensingCalls.dispense(part, { dispensed: 0 })).rejects.toThrow(
    'handed out 15 (before: none)',
  );
  expect((await world.requests('ehr')).filter(({ method }) => method === 'POST')).toEqual([]);
  page.close();
  await device.clear();
  await world.close();
});
