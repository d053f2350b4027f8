/*
 * Stores 230 pending requests of one doctor with the laboratory and checks that a search by number
 * still brings up the oldest of them.
 */
import { expect, test } from 'vitest';
import { startWork } from '#ui/testing/startWork';
import { loadDoctorOrders } from './loadDoctorOrders';

test('an order that the laboratory has had for long is found behind hundreds of newer ones', async () => {
  const { world, user } = await startWork('doctor');
  const [model] = await world.records('lis', 'requests');
  const many = Array.from({ length: 230 }, (_, at) => {
    // A higher `at` is an older day: 0 falls on 3 February 2021 and 229 on 19 June 2020, so
    // OLD-229 lies behind all the others.
    const day = new Date(Date.UTC(2020, 0, 400 - at)).toISOString();
    const names = { _id: `old-${at}`, fhirId: undefined, requestNumber: `OLD-${at}` };
    return { ...model, ...names, doctorId: user.id, requestDate: day, createdAt: day, status: 'pending' };
  });
  await world.put('lis', 'requests', many);
  const filters = { group: 'all', type: 'Lab', priority: 'all', from: '', to: '', text: 'OLD-229' } as const;
  const { rows, missing } = await loadDoctorOrders(filters);
  expect(rows.map(({ number }) => number)).toEqual(['OLD-229']);
  expect(missing).toEqual([]);
});
