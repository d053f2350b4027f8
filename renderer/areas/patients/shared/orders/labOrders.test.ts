/*
 * Runs the loaders of laboratory orders and reports, and the naming of an order, against simulated
 * servers. Before each test a doctor's session starts without sample data and the health record
 * gets one order, "o1". An answer with "o1" therefore came from the health record, and one with
 * "r1" from the laboratory. The tests add rows, make a server fail, and then look at the result or
 * at the requests that the laboratory's server received.
 */
import { beforeEach, expect, test } from 'vitest';
import { orderLabTests } from '#areas/doctor/services/labOrdering';
import { labOrderOf } from '#areas/laboratory/services/labOrder';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';
import { labOrderName, loadLabOrders, loadLabReports } from './labOrders';

const patientId = 'a0b7cfa1-0000-4000-8000-000000000001';
let world: TestWorld;
let facilityId: string;

beforeEach(async () => {
  ({ world, facilityId } = await startWork('doctor', { sample: false }));
  await world.put('ehr', 'orders', [{ _id: 'o1', kind: 'laboratory', patientId, testName: 'Glucose' }]);
});

/**
 * Each state becomes one request by this facility, with the ids s0, s1 and so on. The facility has
 * to match, because requests by others do not hold the laboratory's orders back.
 */
const share = (...states: string[]) =>
  world.put(
    'ehr',
    'data-sharing',
    states.map((status, at) => ({ _id: `s${at}`, patientId, requestingFacilityId: facilityId, status })),
  );
/**
 * Only the path of a patient's order list counts, so other traffic to that server does not disturb
 * the answer.
 */
const askedLaboratory = async () =>
  (await world.requests('lis')).some(each => each.path.includes('/requests/patient/'));

test('while this facility waits for the patient’s records, the laboratory is not asked', async () => {
  await world.put('lis', 'requests', [{ _id: 'r1', patientId, testName: 'Full blood count' }]);
  await share('requested');
  expect((await loadLabOrders(patientId)).orders.map(each => each._id)).toEqual(['o1']);
  // This has to stand before the second load, which does ask the laboratory.
  expect(await askedLaboratory()).toBe(false);
  await share('requested', 'approved');
  // One approved request is enough, even beside an open one. The laboratory's orders then replace
  // those of the health record, so "o1" is gone.
  expect((await loadLabOrders(patientId)).orders.map(each => each._id)).toEqual(['r1']);
});

test('a laboratory that cannot be reached never looks like "no orders"', async () => {
  await world.fail({ server: 'lis', mode: 'down' });
  expect(await loadLabOrders(patientId)).toMatchObject({ isPartial: true, orders: [{ _id: 'o1' }] });
  // This patient has no order in the health record either, so the laboratory's failure is thrown
  // instead of an empty list.
  await expect(loadLabOrders('a0b7cfa1-0000-4000-8000-000000000002')).rejects.toThrow();
});

test('tests that were ordered without a connection stand among those that the laboratory has', async () => {
  await world.put('lis', 'requests', [{ _id: 'r1', patientId, testName: 'Full blood count' }]);
  // Loading once while connected matters: after the connection is gone, "r1" can only come from
  // what this load left on the device.
  await loadLabOrders(patientId);
  await world.fail({ mode: 'down' });
  await orderLabTests(patientId, { testCodes: ['GLU'], priority: 'routine', clinicalIndication: 'Thirst' });
  const { orders } = await loadLabOrders(patientId);
  expect(orders).toMatchObject([
    { _isLocal: true, tests: [{ code: 'GLU' }], status: 'pending' },
    { _id: 'r1' },
  ]);
  expect(orders[0]?.requestedAt).not.toBe('');
});

test('reports are asked for where one may exist, and a failed one is told from none', async () => {
  // "done" and "empty" qualify by their status and "broken" by its dispatch date, although it is
  // still in progress. "waiting" has neither, so no report is requested for it.
  await world.put('lis', 'requests', [
    { _id: 'done', patientId, status: 'completed', results: [{ testName: 'Glucose', value: 5 }] },
    { _id: 'broken', patientId, status: 'in_progress', dispatchedAt: '2026-01-01', results: [{ value: 1 }] },
    { _id: 'empty', patientId, status: 'reported' },
    { _id: 'waiting', patientId, status: 'pending' },
  ]);
  await world.fail({ mode: 'status', status: 500, path: '/requests/broken/report' });
  const { orders } = await loadLabOrders(patientId);
  const reports = await loadLabReports(patientId, orders);
  // "empty" has no entry because its report holds no results. "broken" is null because a 500,
  // unlike a 404, leaves open whether a report exists.
  expect(Object.fromEntries(reports)).toEqual({
    done: expect.objectContaining({ hasCritical: false }),
    broken: null,
  });
  expect((await world.requests('lis')).some(each => each.path.includes('waiting'))).toBe(false);
});

// A code is found whatever its case, a name given with the order wins over the catalogue's, and an
// order that names no test falls back to "Lab Request".
test.each([
  [{ tests: [{ testCode: 'fbc' }, { name: 'Film' }] }, 'Full blood count, Film'],
  [{ tests: [{}] }, 'Lab Request'],
  [{ testCode: 'FBC', testName: 'Blood count, urgent' }, 'Blood count, urgent'],
  [{ testCode: 'FBC' }, 'Full blood count'],
  [{ testName: 'Glucose' }, 'Glucose'],
  [{}, 'Lab Request'],
])('an order is named by its tests', (order, name) => {
  expect(labOrderName(labOrderOf({ id: '1', ...order }), { FBC: 'Full blood count' })).toBe(name);
});
