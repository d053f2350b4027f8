/*
 * Stores one id mapping in the offline database and checks which of four records `ownOnly` keeps.
 */
import { expect, test } from 'vitest';
import { db } from '#core/offline/database';
import { ownOnly } from './ownRecords';

test('of somebody registered on this device records under both identifiers count, and nobody else’s', async () => {
  await db.idMappings.put({
    localId: 'local_ana',
    serverId: 'p1',
    collection: 'patients',
    source: 'ehr',
    mappedAt: 0,
  });
  const records = ['local_ana', 'p1', 'p2', ''].map(patientId => ({ patientId }));
  const own = await ownOnly('local_ana', records);
  // 'p2' is dropped; the empty id stays, since it names nobody.
  expect(own.map(each => each.patientId)).toEqual(['local_ana', 'p1', '']);
});
