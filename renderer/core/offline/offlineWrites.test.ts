import { beforeEach, describe, expect, it } from 'vitest';
import { ApiError } from '#core/http/ApiError';
import { db } from './database';
import { isNetworkError, parseEndpoint, queueOfflineWrite } from './offlineWrites';
import { openSecrets } from './secretFields';
import { setSyncUserGetter } from './syncUser';

beforeEach(() => db.syncQueue.clear());

it('takes only a missing or absent server for "offline"', () => {
  const failure = (name: string, message: string) => Object.assign(new Error(message), { name });
  expect([408, 503, 504, 500, 404].map(status => isNetworkError(new ApiError('', { status })))).toEqual([
    true,
    true,
    true,
    false,
    false,
  ]);
  expect(isNetworkError(failure('AbortError', ''))).toBe(true);
  expect(isNetworkError(failure('TypeError', 'Failed to fetch'))).toBe(true);
  expect(isNetworkError(failure('TypeError', 'x is undefined'))).toBe(false);
  expect(isNetworkError(failure('Error', 'connect ECONNREFUSED'))).toBe(true);
  expect(isNetworkError()).toBe(false);
});

it.each([
  ['/appointments', 'appointments', null],
  ['/patients/p1?x=/a', 'patients', 'p1'],
  ['/patients/search', 'patients', null],
  ['/patients/p1/Vitals', 'vitals', 'p1'],
  ['/patients/p1/next-of-kin/k1', 'next-of-kin', 'p1'],
  ['/pharmacy/orders', 'orders', null],
  ['/pharmacy/orders/o1/cancel', 'orders', 'o1'],
  ['/', 'generic', null],
])('reads %s as %s, item %s', (endpoint, collection, itemId) => {
  expect(parseEndpoint(endpoint, 'POST')).toMatchObject({ collection, itemId, operation: 'create' });
});

describe('a queued write', () => {
  it('keeps the body as given and answers the record as it will look', async () => {
    setSyncUserGetter('ehr', () => 'u1');
    const answer = await queueOfflineWrite('/patients', 'post', { name: 'Ada' }, { facilityId: 'f1' });
    const [row] = await db.syncQueue.toArray();
    const itemId = `local_${answer.idempotencyKey}`;
    expect(row).toMatchObject({
      endpoint: '/patients',
      method: 'POST',
      data: { name: 'Ada' },
      collection: 'patients',
      operation: 'create',
      itemId,
      facilityId: 'f1',
      source: 'ehr',
      userId: 'u1',
      retries: 0,
    });
    expect(answer).toMatchObject({ success: true, _id: itemId, id: itemId, _isLocal: true });
    expect(answer.data).toMatchObject({ name: 'Ada', facilityId: 'f1', _id: itemId, _offlineQueued: true });
  });

  it.each([
    ['a record under its parent', '/patients/p1/notes'],
    ['an address that ends in a word', '/emergency/visits/quick'],
    ['a list of two words', '/blood-bank/donors'],
  ])('gives %s an identifier of its own', async (_, endpoint) => {
    const { _id, idempotencyKey } = await queueOfflineWrite(endpoint, 'POST', {});
    expect(_id).toBe(`local_${idempotencyKey}`);
  });

  it('without any item has none', async () => {
    const answer = await queueOfflineWrite('/settings', 'PUT', {}, { source: 'pharmacy' as 'ehr' });
    expect([answer._id, answer.id]).toEqual(['', '']);
    expect(await db.syncQueue.toArray()).toMatchObject([{ itemId: null, source: 'ehr' }]);
  });

  it('never waits with a sign-in', async () => {
    await expect(queueOfflineWrite('/auth/login', 'POST', {})).rejects.toMatchObject({ isOffline: true });
    expect(await db.syncQueue.count()).toBe(0);
  });

  it('holds passwords and PINs that only this device can read', async () => {
    const body = { name: 'Ada', password: 'Xy-7!', witness: { coSignerPin: 4711 }, mustChangePassword: true };
    const answer = await queueOfflineWrite('/staff', 'POST', body);
    const [row] = await db.syncQueue.toArray();
    expect(JSON.stringify([row, answer])).not.toMatch(/Xy-7!|4711/);
    expect(row?.data).toMatchObject({ name: 'Ada', mustChangePassword: true });
    expect(await openSecrets(row?.data)).toEqual(body);
  });
});
