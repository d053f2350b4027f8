/*
 * Checks, on an in-memory IndexedDB, that counting and discarding reach only the session owner's
 * queued writes.
 */
import 'fake-indexeddb/auto';
import { beforeEach, expect, test } from 'vitest';
import { db } from '#core/offline/database';
import { queueOfflineWrite } from '#core/offline/offlineWrites';
import { setSyncUserGetter } from '#core/offline/syncUser';
import { device } from '#core/offline/testing/device';
import { getSessionOwner, setSessionOwner } from './sessionUser';
import { countUnsentWrites, discardUnsentWrites } from './unsentWrites';

setSyncUserGetter('ehr', getSessionOwner);
const left = async () => (await db.syncQueue.toArray()).map(({ userId }) => userId);

beforeEach(async () => {
  await device.clear();
  // One row each for two users and one that belongs to nobody.
  for (const userId of ['ann', 'ben', null]) await queueOfflineWrite('/patients/1', 'PUT', {}, { userId });
});

test('a session that ends while its work is discarded takes nobody else’s along', async () => {
  setSessionOwner('ann');
  expect(await countUnsentWrites()).toBe(1);
  const discarded = discardUnsentWrites();
  // Ends the session while the discard still runs; were the owner read only after a wait, ann's
  // row would stay.
  setSessionOwner(undefined);
  await discarded;
  expect(await left()).toEqual(['ben', null]);
});

test('without a session nothing is anybody’s to discard', async () => {
  setSessionOwner(undefined);
  await discardUnsentWrites();
  // The null row stays too, since a missing owner matches no row.
  expect(await left()).toHaveLength(3);
});
