import 'fake-indexeddb/auto';
import Dexie from 'dexie';
import { expect, test } from 'vitest';

test('a store of the first version opens with its rows, which count for the health-record server', async () => {
  const old = new Dexie('VeltoEHR_OfflineDB');
  old.version(1).stores({ syncQueue: '++id, timestamp, endpoint', patients: 'id, name' });
  await old.table('syncQueue').add({ timestamp: 1, endpoint: '/patients/1', method: 'PUT' });
  old.close();

  const { db } = await import('./database');
  const { getPendingCount, reseed } = await import('./pendingCounts');
  await reseed();
  expect(await db.syncQueue.toArray()).toMatchObject([{ id: 1, endpoint: '/patients/1' }]);
  expect([getPendingCount('ehr'), getPendingCount('pharmacy'), getPendingCount('lis')]).toEqual([1, 1, 0]);
  db.close();
});

test.each([
  ['Lab-Results', 'labRequests'],
  ['fee-schedule', 'invoices'],
  ['appointments', 'genericCache'],
  [undefined, 'genericCache'],
])('the collection %s lies in %s', async (collection, table) => {
  const { resolveOfflineTable } = await import('./database');
  expect(resolveOfflineTable(collection)).toBe(table);
});
