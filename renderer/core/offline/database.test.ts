/*
 * Runs the offline store against a real Dexie database: opening old data, forgetting old names and
 * choosing tables. The first two tests share one database and must run in this order.
 */
import Dexie from 'dexie';
import { expect, test } from 'vitest';

test('a store of the first version opens with its rows, which count for the health-record server', async () => {
  const old = new Dexie('VeltoEHR_OfflineDB');
  old.version(1).stores({ syncQueue: '++id, timestamp, endpoint', patients: 'id, name' });
  await old.table('syncQueue').add({ timestamp: 1, endpoint: '/patients/1', method: 'PUT' });
  old.close();

  // Loaded after the version 1 database was written and closed, so the store has to open existing
  // data instead of creating its own.
  const { db } = await import('./database');
  const { getPendingCount, reseed } = await import('./pendingCounts');
  await reseed();
  expect(await db.syncQueue.toArray()).toMatchObject([{ id: 1, endpoint: '/patients/1' }]);
  expect([getPendingCount('ehr'), getPendingCount('pharmacy'), getPendingCount('lis')]).toEqual([1, 1, 0]);
  db.close();
});

test('names of records made here are forgotten after half a year, and not while anything waits', async () => {
  const { db, forgetOldNames } = await import('./database');
  await db.open();
  const mapping = { serverId: 's', collection: 'patients', source: 'ehr' as const };
  await db.idMappings.bulkPut([
    { ...mapping, localId: 'old', mappedAt: 0 },
    { ...mapping, localId: 'new', mappedAt: Date.now() },
  ]);
  // The row queued by the test before still waits, so both names stay, even the one mapped at 0.
  // Once the queue is empty, that one goes.
  await forgetOldNames();
  expect(await db.idMappings.count()).toBe(2);
  await db.syncQueue.clear();
  await forgetOldNames();
  expect(await db.idMappings.toCollection().primaryKeys()).toEqual(['new']);
  db.close();
});

// Names are lowercased before the lookup; one with neither an alias nor a table falls back to
// `genericCache`.
test.each([
  ['Lab-Results', 'labRequests'],
  ['fee-schedule', 'invoices'],
  ['appointments', 'genericCache'],
  [undefined, 'genericCache'],
])('the collection %s lies in %s', async (collection, table) => {
  const { resolveOfflineTable } = await import('./database');
  expect(resolveOfflineTable(collection)).toBe(table);
});
