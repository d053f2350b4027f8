/*
 * Exercises the laboratory client and its sign-in service against a simulated world of servers,
 * whose requests can be read back and whose failures can be switched on and off. Tests typically
 * sign in, bring about a failure or an expiry, call the client, and compare the answer with the
 * recorded requests, the queue of waiting writes and localStorage. The session and the facility
 * getter outlive a single test, so both are reset before each one.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { type CachedItem, localCache } from '#core/cache/localCache';
import { listen } from '#core/events/windowEvents';
import { setApiFacilityIdGetter, setAuthToken } from '#core/http/request';
import { serverNow } from '#core/http/serverTime';
import { NetworkAvailabilityMonitor } from '#core/offline/availability';
import { db } from '#core/offline/database';
import type { TestWorld } from '#servers/kit/testWorld';
import { startPage } from '#ui/testing/startWork';
import { lisAuthService } from './labSignIn';
import {
  clearLisAuth,
  getLisAuthToken,
  lisClient,
  lisCollectionForPath,
  persistLisAuth,
  restoreLisAuth,
  setLisFacilityIdGetter,
} from './lisClient';

const PASSWORD = 'Hospital1!';

let world: TestWorld;
let expired: number;
let stop: () => void;

const lastRequest = async () => (await world.requests('lis')).at(-1)!;
const stored = (name: string) => localStorage.getItem(`velto_lis_${name}`);

beforeEach(async () => {
  world = await startPage({ sample: false });
  localCache.setFacilityIdGetter(() => 'lab_1');
  // Without a getter of its own, the client takes the hospital's facility for writes and leaves
  // the server's time unread, so a test that needs either otherwise sets one.
  setLisFacilityIdGetter(null);
  clearLisAuth();
  expired = 0;
  stop = listen('velto:lis-session-expired', () => expired++);
});

afterEach(() => {
  stop();
});

async function signIn() {
  const { token, refreshToken, user } = await world.signIn('scientist', 'lis');
  // Stores a refresh token too, so an expired session can be renewed; tests that want it to end
  // remove that token.
  persistLisAuth(token, user, refreshToken);
  return token;
}

it("tells a laboratory's own page the time, though its clock is five hours ahead", async () => {
  await signIn();
  // A getter that gives null is still a getter: its mere presence makes the client read the time
  // from each answer, which it would not do after null was set.
  setLisFacilityIdGetter(() => null);
  const real = Date.now();
  // Only Date is replaced, so the timers that the request needs keep running. The clock then shows
  // 18,000,000 ms too much, and serverNow has to take that off again.
  vi.useFakeTimers({ toFake: ['Date'], now: real + 5 * 3_600_000 });
  await lisClient.get('/auth/me');
  const told = serverNow().getTime();
  vi.useRealTimers();
  // The first answer was measured against the false clock; this one is read under the real clock,
  // so that the five hours are not carried into later tests.
  await lisClient.get('/auth/me');
  expect(Math.abs(told - real)).toBeLessThan(30_000);
});

describe('a laboratory session', () => {
  it('is taken up by every page from what is stored', async () => {
    const token = await signIn();
    clearLisAuth();
    expect(getLisAuthToken()).toBeNull();
    localStorage.setItem('velto_lis_auth_token', token);
    expect(await lisClient.get('/auth/me')).toMatchObject({ data: { username: 'scientist' } });
    clearLisAuth();
    await expect(lisClient.get('/auth/me')).rejects.toMatchObject({ status: 401 });
    expect((await lastRequest()).headers.authorization).toBeUndefined();
  });

  it('is renewed once for all calls that find it expired', async () => {
    const old = await signIn();
    await world.expireSessions();
    const answers = await Promise.all(
      [1, 2, 3].map(() => lisClient.get('/auth/me', {}, { noOffline: true })),
    );
    expect(answers).toHaveLength(3);
    const renewals = (await world.requests('lis')).filter(({ path }) => path === '/auth/refresh');
    expect(renewals).toHaveLength(1);
    expect(stored('auth_token')).toBe(getLisAuthToken());
    expect(getLisAuthToken()).not.toBe(old);
    expect(expired).toBe(0);
    await world.expireSessions();
    await lisClient.get('/auth/me');
    expect(expired).toBe(0);
  });

  it('ends once when it cannot be renewed, and not because nobody answers', async () => {
    await signIn();
    await world.expireSessions();
    // One unanswered renewal says nothing about the session: the call fails as offline and no
    // expiry is announced. The failure is used up by then, so the calls below reach the server.
    await world.fail({ mode: 'down', path: '/auth/refresh', times: 1 });
    await expect(lisClient.get('/auth/me', {}, { noOffline: true })).rejects.toMatchObject({
      isOffline: true,
    });
    expect(expired).toBe(0);
    localStorage.removeItem('velto_lis_refresh_token');
    for (const _ of [1, 2]) await expect(lisClient.get('/auth/me')).rejects.toMatchObject({ status: 401 });
    expect(expired).toBe(1);
  });
});

describe('somebody else signs in to the laboratory in another window', () => {
  // Writes past persistLisAuth into the storage that windows share, so this page's own session in
  // memory is not told of the change.
  const inOtherWindow = async () => {
    const { token, user } = await world.signIn('laboratory', 'lis');
    localStorage.setItem('velto_lis_auth_token', token);
    localStorage.setItem('velto_lis_auth_user', JSON.stringify(user));
    return token;
  };

  it('and what this page sends stays its own user’s, or is not sent', async () => {
    const token = await signIn();
    const { user } = await world.signIn('scientist', 'lis');
    await inOtherWindow();
    await world.fail({ mode: 'down' });
    await lisClient.post('/laboratory/samples', { code: 'S1' });
    expect(await db.syncQueue.toArray()).toMatchObject([{ userId: user.id }]);
    await world.heal();
    await db.syncQueue.clear();

    await world.expireSessions();
    // Comes after the expiry, so the other user's token is valid while this page's is refused. The
    // write must then wait for its author instead of going out under the token found in storage.
    const other = await inOtherWindow();
    await lisClient.post('/equipment', { code: 'S2' });
    expect(await db.syncQueue.toArray()).toMatchObject([{ userId: user.id }]);
    const sent = (await world.requests('lis')).map(({ headers }) => headers.authorization);
    expect(sent).toContain(`Bearer ${token}`);
    expect(sent).not.toContain(`Bearer ${other}`);
    expect(expired).toBe(1);
  });

  it('or signs out, and a renewal under way brings nobody back', async () => {
    const token = await signIn();
    await world.expireSessions();
    await world.fail({ mode: 'slow', path: '/auth/refresh' });
    const late = lisClient.get('/auth/me', {}, { noOffline: true });
    // Signing out must fall in the middle of the renewal; without this wait it could come before
    // the refresh request was sent.
    await vi.waitFor(async () => expect((await lastRequest()).path).toBe('/auth/refresh'));
    clearLisAuth();
    await world.heal();
    await expect(late).rejects.toBeDefined();
    expect(stored('auth_token')).toBeNull();
    expect(getLisAuthToken()).not.toBe(token);
  });
});

describe('laboratory data', () => {
  // The root path has no segments and falls back to unknown. Under laboratory the second segment
  // names the collection, while for /equipment/7 the first does and the id is dropped.
  it.each([
    ['/', 'lab-unknown'],
    ['/laboratory/samples?x=1', 'lab-samples'],
    ['/equipment/7', 'lab-equipment'],
  ])('at %s belongs to %s', (path, collection) => expect(lisCollectionForPath(path)).toBe(collection));

  it('keeps its answers apart from the hospital’s', async () => {
    await signIn();
    // Both servers have this path. The laboratory reader puts lis: before its cache keys, so
    // neither answer replaces the other.
    localCache.cacheResponse('/auth/me', { data: 'hospital' });
    await lisClient.get('/auth/me');
    localCache.flushPendingWrites();
    expect(localCache.getCachedResponse('/auth/me')).toEqual({ data: 'hospital' });
    await world.fail({ mode: 'down' });
    expect(await lisClient.get('/auth/me')).toMatchObject({
      data: { username: 'scientist' },
      _offlineCache: true,
    });
  });

  it('written offline waits for its author and the laboratory, under the key already sent', async () => {
    await signIn();
    setLisFacilityIdGetter(() => 'lab7');
    // The request arrives but its answer is lost, so the client cannot know whether the sample was
    // made. Queueing it under the same idempotency key lets a repeat be recognised as the same
    // write.
    await world.fail({ mode: 'cut', times: 1 });
    const made = await lisClient.post<CachedItem>('/laboratory/samples', { code: 'S1' });
    const sent = (await lastRequest()).headers['idempotency-key'];
    const { user } = await world.signIn('scientist', 'lis');
    expect(await db.syncQueue.toArray()).toMatchObject([
      { source: 'lis', idempotencyKey: sent, facilityId: 'lab7', userId: user.id, collection: 'lab-samples' },
    ]);
    await world.fail({ mode: 'down' });
    await lisClient.patch(`/laboratory/samples/${made._id}`, { code: 'S2' });
    expect(await lisClient.get('/laboratory/samples')).toMatchObject({
      data: [{ code: 'S2', _isLocal: true }],
      total: 1,
      _offlineCache: true,
    });
    expect(await lisClient.get('/laboratory/tests', { _noMerge: true })).toMatchObject({
      data: [],
      total: 0,
    });
  });

  it('carries what waits online too, each in the lists of its own server', async () => {
    await signIn();
    await world.fail({ mode: 'down', method: 'PATCH' });
    await world.fail({ mode: 'down', method: 'POST' });
    const sample = { _id: '0b7cfa1e-0000-4000-8000-000000000001', code: 'S1', status: 'open' };
    await lisClient.patch(`/laboratory/samples/${sample._id}`, { code: 'S2' });
    await lisClient.post('/laboratory/samples', { code: 'S3', status: 'open' });
    // Each GET now answers with this one sample. The waiting change turns S1 into S2, and the
    // waiting creation adds S3, which fits the status filter, so the total goes from 1 to 2.
    await world.fail({ mode: 'status', status: 200, body: { data: [sample], total: 1 }, method: 'GET' });
    const list = await lisClient.get('/laboratory/samples', { status: 'open' });
    expect(list).toMatchObject({ total: 2, data: [{ code: 'S2', _isLocal: true }, { code: 'S3' }] });
    // The change follows the record's id into another list of the laboratory, but the creation
    // belongs to lab-samples alone, so the total stays 1.
    expect(await lisClient.get('/laboratory/tests')).toMatchObject({ data: [{ code: 'S2' }], total: 1 });
  });

  it('goes to its own server while the hospital’s is away, for the facility that is chosen there', async () => {
    await signIn();
    setApiFacilityIdGetter(() => 'hospital1');
    setAuthToken('somebody');
    await world.fail({ mode: 'down' });
    // No laboratory getter is set, so the waiting write keeps hospital1 from the hospital's
    // getter. The header checked below comes from that stored write, as the client's own facility
    // is undefined here.
    await lisClient.post('/results', { value: 5 });
    await world.failOnly({ server: 'ehr', mode: 'down' });
    await NetworkAvailabilityMonitor.forceCheck();
    // The monitor reports no network because the hospital's server is down, yet the laboratory's
    // queue is sent all the same.
    expect(NetworkAvailabilityMonitor.getIsNetworkAvailable()).toBe(false);
    expect(await lisClient.syncPending()).toMatchObject({ total: 1 });
    expect(await lastRequest()).toMatchObject({
      path: '/results',
      headers: { 'x-facility-id': 'hospital1' },
    });
  });

  it('about accounts is never left waiting', async () => {
    await signIn();
    await world.fail({ mode: 'down' });
    const needed = { message: /^Authentication requires an internet connection/, isOffline: true };
    await expect(lisAuthService.updateProfile({ bio: 'x' })).rejects.toMatchObject(needed);
    await expect(lisAuthService.revokeSession('s1')).rejects.toMatchObject(needed);
    await expect(lisAuthService.changePassword('a', 'b', 'b')).rejects.toMatchObject(needed);
    expect(await db.syncQueue.count()).toBe(0);
  });
});

describe('signing in to the laboratory', () => {
  it('by e-mail address or user name stores the session', async () => {
    await expect(lisAuthService.login('scientist', '')).rejects.toThrow(
      'Email/username and password are required',
    );
    expect(await world.requests('lis')).toEqual([]);
    for (const [identifier, field] of [
      ['scientist', 'username'],
      ['scientist@velto.example', 'email'],
    ] as const) {
      const session = await lisAuthService.login(identifier, PASSWORD);
      expect(session).toMatchObject({ token: stored('auth_token'), user: { username: 'scientist' } });
      expect((await lastRequest()).body).toEqual({ password: PASSWORD, [field]: identifier });
    }
    expect(stored('refresh_token')).toBeTruthy();
    // An @ alone does not make an e-mail address: someone@home has no dot after it and goes out as
    // a user name.
    await expect(lisAuthService.login('someone@home', 'wrong')).rejects.toMatchObject({ status: 401 });
    expect((await lastRequest()).body).toMatchObject({ username: 'someone@home' });
  });

  it('with a second step stores nothing before the code', async () => {
    // A 200 answer with no token. The user id is taken from it, while email and emailOrUsername
    // both repeat what was typed.
    const body = { data: { requires2FA: true, user: { _id: 'u7' } } };
    await world.fail({ mode: 'status', status: 200, body });
    expect(await lisAuthService.login('scientist', PASSWORD)).toEqual({
      requires2FA: true,
      userId: 'u7',
      email: 'scientist',
      emailOrUsername: 'scientist',
    });
    expect(stored('auth_token')).toBeNull();
  });

  it('is restored as it was offline, and ended when the server refuses it', async () => {
    expect(await lisAuthService.restoreAuth()).toBeUndefined();
    const token = await signIn();
    await world.fail({ mode: 'down' });
    expect(await lisAuthService.restoreAuth()).toMatchObject({ token, user: { username: 'scientist' } });
    await world.heal();
    await world.expireSessions();
    // The refresh token is still stored, so the expired session is renewed during the restore and
    // the new token is given.
    expect(await lisAuthService.restoreAuth()).toMatchObject({ token: stored('auth_token') });
    await world.expireSessions();
    localStorage.removeItem('velto_lis_refresh_token');
    expect(await lisAuthService.restoreAuth()).toBeUndefined();
    expect(restoreLisAuth()).toBeUndefined();
  });

  it('ends here even when the server cannot be told', async () => {
    await signIn();
    await world.fail({ mode: 'down' });
    await lisAuthService.logout();
    expect([stored('auth_token'), stored('auth_user'), stored('refresh_token')]).toEqual([null, null, null]);
  });

  it('needs no session to look up regions; a refusal gives none', async () => {
    await world.fail({ mode: 'status', status: 500, path: '/lookups' });
    expect(await lisAuthService.getDistricts('N C')).toEqual([]);
    const { query, headers } = await lastRequest();
    expect(query).toEqual({ regionCode: 'N C' });
    expect(headers.authorization).toBeUndefined();
  });
});
