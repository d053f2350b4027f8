/*
 * Checks that one failed single call costs its own figure alone and does not make the whole load
 * fail.
 */
import { expect, test } from 'vitest';
import { startWork } from '#ui/testing/startWork';
import { loadHomeFigures } from './homeFigures';

test('on a server without the joint call, referrals that cannot be counted are not none', async () => {
  const { world } = await startWork('pharmacist');
  // The 404 sends the loader to its single calls; there the 500 must end as null, not as 0.
  await world.fail({ server: 'ehr', mode: 'status', status: 404, path: '/pharmacy/dashboard', times: 1 });
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/pharmacy/referred-orders' });
  const { kpis } = await loadHomeFigures('daily');
  expect(kpis.referredOrders).toBeNull();
  expect(kpis.pendingDispensing).toBeGreaterThan(0);
});
