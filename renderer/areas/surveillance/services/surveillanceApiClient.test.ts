/*
 * Runs the surveillance client against a test server that can be taken down, told to fail or asked
 * what it has received. The tests share one pattern: sign in, which also stores the person's
 * scope, then disturb the connection, the clock or the session, and compare what the client
 * answers with what reached the server. Scope, session and waiting changes live outside the
 * client's calls, so the order of steps within a test matters.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { localCache } from '#core/cache/localCache';
import { listen } from '#core/events/windowEvents';
import { serverNow } from '#core/http/serverTime';
import type { Fields } from '#core/kit/answers';
import { db } from '#core/offline/database';
import { processSyncQueue } from '#core/offline/syncEngine';
import type { TestWorld } from '#servers/kit/testWorld';
import { startPage } from '#ui/testing/startWork';
import { surveillanceApiClient as client, resolveSurveillanceImageUrl } from './surveillanceApiClient';
import { storeCountry, storeScopeOf, withScope } from './surveillanceScope';
import { clearSurveillanceSession } from './surveillanceSession';

let world: TestWorld;
/**
 * Requests are listed oldest first, so this has to be read before anything else is asked.
 */
const lastRequest = async () => (await world.requests('surveillance')).at(-1)!;

beforeEach(async () => {
  world = await startPage();
  clearSurveillanceSession();
  localCache.setFacilityIdGetter(() => 'officer');
});

/**
 * Stores the scope as the second step of signing in, because reads are narrowed by what is stored.
 * It throws where a code is asked for, which also tells the compiler that the answer holds a user.
 */
async function signIn(as: string) {
  const answer = await client.login(as, 'Hospital1!');
  if (answer.requires2FA) throw new Error('A code was asked for');
  storeScopeOf(answer.user);
  return answer.user;
}

it('keeps the session that a code has opened, and nothing before', async () => {
  await signIn('morobe');
  await client.toggle2FA({ enabled: true });
  // The first session only served to switch the code on. It has to go, or its token would still be
  // there when the check below expects none.
  clearSurveillanceSession();
  const asked = await client.login('morobe', 'Hospital1!');
  expect(asked).toMatchObject({ requires2FA: true, email: 'morobe@velto.example' });
  expect(localStorage.getItem('velto_auth_token_surveillance')).toBeNull();
  await client.resend2FA();
  const { code = '' } = (await world.messages()).at(-1)!;
  await client.verify2FA(code);
  expect(await client.getProfile()).toMatchObject({ data: { username: 'morobe', geoLevel: 'district' } });
});

it('tells its pages what day it is, though this computer is ten days ahead', async () => {
  await signIn('morobe');
  const real = Date.now();
  // Only Date is replaced. Timers keep running, so the request can still finish.
  vi.useFakeTimers({ toFake: ['Date'], now: real + 10 * 86_400_000 });
  await client.getProfile();
  const told = serverNow().getTime();
  vi.useRealTimers();
  // Asks again under the right clock, so that nothing learnt about the time under the false one is
  // carried into later tests.
  await client.getProfile();
  expect(Math.abs(told - real)).toBeLessThan(30_000);
});

it('narrows reads to where somebody works, and the server does so whatever it is asked', async () => {
  // Each row holds what is stored, what a page asks for and what must be sent. Of the codes MP and
  // MPL the last one names the district; an empty district does not count as a choice, so the
  // facility is still sent; a district that the page names itself, such as NCD, wins over the
  // stored MPL.
  for (const [stored, asked, sent] of [
    [
      { id: 'a', countryIso2: 'PG', geoLevel: 'district', geoCodes: ['MP', 'MPL'] },
      {},
      { districtCode: 'MPL' },
    ],
    [
      { id: 'b', geoLevel: 'facility', geoCodes: ['7f3a-41c2-9'] },
      { districtCode: '' },
      { facilityId: '7f3a-41c2-9' },
    ],
    [{ id: 'c', countryIso2: 'PG', geoLevel: 'region', geoCodes: ['MOMASE'] }, {}, { countryCode: 'PG' }],
    [
      { id: 'd', countryIso2: 'PG', geoLevel: 'district', geoCodes: ['MPL'] },
      { districtCode: 'NCD' },
      { districtCode: 'NCD' },
    ],
  ] as const) {
    storeScopeOf(stored);
    expect(withScope(asked)).toMatchObject(sent);
  }
  // The client passes a foreign district on, and it is the server that answers with an empty list.
  // Without a district the same person gets rows from MPL alone.
  await signIn('morobe');
  const { data } = await client.getFacilityLookup<{ data: Fields[] }>({ districtCode: 'NCD' });
  expect(data).toEqual([]);
  const own = await client.getFacilityLookup<{ data: Fields[] }>();
  expect(new Set(own.data.map(each => each.districtCode))).toEqual(new Set(['MPL']));
});

it('gives nobody the place of whoever signed in before', () => {
  storeScopeOf({ id: 'a', countryIso2: 'WS', geoLevel: 'district', geoCodes: ['TUA'] });
  // The same person without codes keeps the place stored before. Only another id, as below, clears
  // country and district.
  storeScopeOf({ id: 'a', geoCodes: [] });
  expect(withScope({})).toMatchObject({ countryCode: 'WS', districtCode: 'TUA' });
  storeScopeOf({ id: 'b' });
  expect(withScope({})).toEqual({});
});

it('sends later what was saved without a connection, under the country of that moment', async () => {
  await signIn('surveillance');
  storeCountry('PG');
  const [facility] = (await client.getFacilityLookup<{ data: { id: string }[] }>()).data;
  await world.fail({ server: 'surveillance', mode: 'down' });
  const place = { latitude: -6.7, longitude: 146.9, districtCode: 'MPL' };
  expect(await client.setFacilityLocation(facility!.id, place)).toMatchObject({ _offlineQueued: true });
  // The country changes while the request is still waiting, so the PG found afterwards can only
  // come from the moment of saving.
  storeCountry('WS');
  await world.heal();
  expect(await processSyncQueue({ force: true })).toMatchObject({ synced: 1, failed: 0 });
  expect((await lastRequest()).query.countryCode).toBe('PG');
  const held = await world.records('surveillance', 'facilities');
  expect(held.find(each => each._id === facility!.id)).toMatchObject({ latitude: -6.7 });
});

it('keeps a programme in the list when it is deactivated, with a connection and without', async () => {
  await signIn('surveillance');
  const list = async () => (await client.getProgrammes<{ data: Fields[] }>()).data;
  // Two active programmes are needed: one is deactivated with a connection, the other without.
  const [first, second] = (await list()).filter(({ status }) => status === 'active');
  const stateOf = async (id: unknown) => (await list()).find(({ _id }) => _id === id)?.status;
  await client.deactivateProgramme(String(first!._id));
  expect(await stateOf(first!._id)).toBe('inactive');
  await world.fail({ server: 'surveillance', mode: 'down' });
  await client.deactivateProgramme(String(second!._id));
  // The server is down here, so the list comes from this device and must already show the change
  // that is still waiting. The last check repeats this once the server has it.
  expect(await stateOf(second!._id)).toBe('inactive');
  await world.heal();
  expect(await processSyncQueue({ force: true })).toMatchObject({ synced: 1, failed: 0 });
  expect(await stateOf(second!._id)).toBe('inactive');
});

it('never lets a password wait on this device', async () => {
  await signIn('morobe');
  await world.fail({ server: 'surveillance', mode: 'down' });
  const secrets = { old_password: 'Hospital1!', new_password: 'Another1!', confirm_password: 'Another1!' };
  // Other changes are answered with a mark that they are queued; this one has to be refused
  // outright, with nothing left in the queue or in local storage.
  await expect(client.changePassword(secrets)).rejects.toThrow('This action requires an internet connection');
  expect(await db.syncQueue.count()).toBe(0);
  expect(JSON.stringify(Object.entries(localStorage))).not.toContain('Another1!');
});

it('tells once that a session has ended, and the words of every other refusal', async () => {
  await signIn('morobe');
  // The failure is used up by one request, so the reads that follow meet only the ended session.
  await world.fail({
    server: 'surveillance',
    mode: 'status',
    status: 422,
    body: { error: 'No such area' },
    times: 1,
  });
  await expect(client.getRegions()).rejects.toMatchObject({ message: 'No such area', status: 422 });
  let ended = 0;
  const stop = listen('velto:session-expired', () => ended++);
  await world.expireSessions();
  // Both reads are refused with 401, yet the event may be sent only once, or people would be told
  // twice about one ended session.
  for (const _ of [1, 2])
    await expect(client.getRegions()).rejects.toMatchObject({ message: 'Session Expired', status: 401 });
  expect(ended).toBe(1);
  stop();
});

it('asks for the address of a picture once, and again after it could not be had', async () => {
  await signIn('morobe');
  await world.put('files', 'objects', [{ _id: 'photos/1.jpg', name: '1.jpg', type: 'image/jpeg' }]);
  // The first try fails and gives null. That must not be remembered as the answer, or the picture
  // would stay missing.
  await world.fail({ server: 'surveillance', mode: 'status', status: 500, path: 'signed-url', times: 1 });
  expect(await resolveSurveillanceImageUrl('photos/1.jpg')).toBeNull();
  const address = await resolveSurveillanceImageUrl('photos/1.jpg');
  expect(address).toContain('photos');
  expect(await resolveSurveillanceImageUrl('photos/1.jpg')).toBe(address);
  const asked = (await world.requests('surveillance')).filter(each => each.path.includes('signed-url'));
  // Three calls for the photo make two requests: the failed one and the one that succeeded. The
  // third call is answered from memory.
  expect(asked).toHaveLength(2);
  // A full web address needs no signing and comes back unchanged.
  expect(await resolveSurveillanceImageUrl('https://pictures.example/a.png')).toBe(
    'https://pictures.example/a.png',
  );
});
