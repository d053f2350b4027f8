/*
 * Checks in a test laboratory world that getBlockingRuns still finds a failed control behind many
 * newer runs that passed.
 */
import { beforeEach, expect, test } from 'vitest';
import type { TestWorld } from '#servers/kit/testWorld';
import { startLabWork } from '#ui/testing/startLabWork';
import { type QcRun, qualityControlService } from './qualityControlService';

let world: TestWorld;
beforeEach(async () => {
  ({ world } = await startLabWork('scientist'));
});

test('a failed control keeps results back, however many good ones were measured since', async () => {
  const runs = await world.records<QcRun>('lis', 'qc-runs');
  const failed = runs.find(({ status }) => status === 'failed')!;
  // Copies of the failed run with their own ids, another test and a fresh date. A search that
  // looked only at the latest runs would see these 130 and miss the failure.
  const good = Array.from({ length: 130 }, (_, at) => ({
    ...failed,
    _id: `good-${at}`,
    id: `good-${at}`,
    testId: 'another',
    status: 'passed',
    createdAt: new Date().toISOString(),
  }));
  await world.put('lis', 'qc-runs', good);
  const found = await qualityControlService.getBlockingRuns([{ testId: String(failed.testId), values: [] }]);
  expect(found.map(({ _id }) => _id)).toEqual([failed._id]);
});
