/*
 * Checks that a search without the server finds people from an earlier search, and rejects rather
 * than returning an empty list when it can't tell.
 */
import { expect, test } from 'vitest';
import { localCache } from '#core/cache/localCache';
import { startWork } from '#ui/testing/startWork';
import { searchStaff } from './StaffSearch';

test('without the server, whoever was found lately can still be given work; nobody is called missing', async () => {
  const { world } = await startWork('headnurse');
  const [found] = await searchStaff('Anna Wari');
  localCache.flushPendingWrites();
  await world.fail({ server: 'ehr', mode: 'down' });
  // Part of the name, in lower case, is enough.
  expect(await searchStaff('wari')).toMatchObject([{ _id: found!._id, userId: found!.userId }]);
  await expect(searchStaff('wari', 'Doctor')).rejects.toThrow();
  await expect(searchStaff('Helen')).rejects.toThrow();
});
