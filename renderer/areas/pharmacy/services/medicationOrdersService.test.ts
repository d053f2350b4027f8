import { expect, test } from 'vitest';
import { startWork } from '#ui/testing/startWork';
import { medicationOrdersService } from './medicationOrdersService';

const PATIENT = '5b1f1a52-0000-4000-a000-000000000001';

test('a medicine that still holds is known to the prescriber, however much was ordered since', async () => {
  const { world, facilityId } = await startWork('doctor', { sample: false });
  const order = { kind: 'medication', patientId: PATIENT, facilityId };
  const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString();
  await world.put('ehr', 'patients', [{ _id: PATIENT, firstName: 'Mary', lastName: 'Kila', facilityId }]);
  await world.put('ehr', 'orders', [
    ...Array.from({ length: 120 }, (_, at) => ({
      ...order,
      _id: `since-${at}`,
      medicationName: 'amoxicillin',
      status: 'completed',
      createdAt: daysAgo(at),
    })),
    { ...order, _id: 'old', medicationName: 'warfarin', status: 'active', createdAt: daysAgo(400) },
  ]);
  const orders = await medicationOrdersService.getByPatient(PATIENT);
  expect(orders.filter(({ status }) => status === 'active').map(({ _id }) => _id)).toEqual(['old']);
  expect(new Set(orders.map(({ _id }) => _id)).size).toBe(orders.length);
});
