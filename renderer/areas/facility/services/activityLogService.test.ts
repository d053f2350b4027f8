/*
 * Checks that the export address carries the stored facility and drops filters without a value,
 * and that logging with the server cut off resolves quietly and leaves nothing in the sync queue.
 */
import { expect, test } from 'vitest';
import { db } from '#core/offline/database';
import { startPage } from '#ui/testing/startWork';
import { activityLogService } from './activityLogService';

test('noting what was done never fails and never waits; the export speaks of this facility', async () => {
  expect(activityLogService.getExportUrl()).toBe('/activity-log/export');
  localStorage.setItem('velto_facility_id', 'f1');
  expect(activityLogService.getExportUrl({ search: '', action: null, module: 'billing' })).toBe(
    '/activity-log/export?facilityId=f1&module=billing',
  );
  // A facility in the query wins over the stored one, because the query is spread last.
  expect(activityLogService.getExportUrl({ facilityId: 'f2' })).toBe('/activity-log/export?facilityId=f2');

  const world = await startPage({ sample: false });
  await world.fail({ server: 'ehr', mode: 'cut' });
  expect(await activityLogService.log({ action: 'VIEW', reason: '' })).toBeUndefined();
  expect(await db.syncQueue.count()).toBe(0);
});
