/*
 * Runs sign-in, restoring and sign-out against the test servers, and checks what passes from one
 * session to the next: the chosen country, the figures asked for in advance and the writes still
 * queued. Requests are counted at the server, so an answer that was reused does not show up as a
 * new one.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { askOverview } from '#areas/surveillance/services/overviewFigures';
import { surveillanceApiClient } from '#areas/surveillance/services/surveillanceApiClient';
import { latestDay } from '#areas/surveillance/services/surveillanceDays';
import { readCountryCode, storeCountry } from '#areas/surveillance/services/surveillanceScope';
import { addDays } from '#core/kit/dates';
import { db } from '#core/offline/database';
import { setSessionScope } from '#core/session/sessionStore';
import type { TestWorld } from '#servers/kit/testWorld';
import { startPage } from '#ui/testing/startWork';
import { endSurveillanceSession, surveillanceSignIn } from './surveillanceSignIn';

let world: TestWorld;

beforeEach(async () => {
  world = await startPage();
  setSessionScope('surveillance');
});
afterEach(() => endSurveillanceSession({ force: true, discardOfflineData: true }));

const password = 'Hospital1!';
/**
 * Names the session entries still stored; an empty list means that nobody is signed in on this
 * device.
 */
const keys = () =>
  ['velto_auth_token_surveillance', 'velto_auth_user_surveillance'].filter(key => localStorage.getItem(key));

it('goes on with the country that somebody has chosen, until the next one signs in', async () => {
  await surveillanceSignIn.login({ emailOrUsername: 'surveillance', password });
  storeCountry('WS', 'Samoa');
  // Restoring keeps the stored country, whereas a sign-in replaces it with that of the person who
  // arrives.
  expect((await surveillanceSignIn.restore())?.user).toMatchObject({
    username: 'surveillance',
    role: 'super admin',
  });
  expect(readCountryCode()).toBe('WS');
  await surveillanceSignIn.login({ emailOrUsername: 'morobe', password });
  expect(readCountryCode()).toBe('PG');
  // The health records were never asked for any of them.
  expect(await world.requests('ehr')).toEqual([]);
});

it('has the first figures on their way before the overview wants them, for this person alone', async () => {
  const asked = async () =>
    (await world.requests('surveillance')).filter(({ path }) => path === '/surveillance/overview').length;
  const days = { from: addDays(latestDay(), -6), to: latestDay() };
  await surveillanceSignIn.login({ emailOrUsername: 'surveillance', password });
  // Signing in has already sent this request, so asking now joins it and the count stays at one.
  await askOverview(days, {}).overview;
  expect(await asked()).toBe(1);
  await surveillanceSignIn.login({ emailOrUsername: 'morobe', password });
  expect(await askOverview(days, { districtCode: 'MPL' }).overview).toMatchObject({
    data: { coverage: { totalFacilities: 6 } },
  });
  // The second sign-in added one request of its own, and the question about MPL was answered from
  // it.
  expect(await asked()).toBe(2);
  // An answer fetched in advance serves one question; repeating the question goes to the server,
  // which makes three.
  await askOverview(days, { districtCode: 'MPL' }).overview;
  expect(await asked()).toBe(3);
});

it('asks about unsent work, and ends the session at both ends', async () => {
  await surveillanceSignIn.login({ emailOrUsername: 'surveillance', password });
  const [facility] = await world.records('surveillance', 'facilities');
  // The line must be down before the write, or it would be sent at once and nothing would be left
  // to ask about.
  await world.fail({ mode: 'down' });
  await surveillanceApiClient.setFacilityLocation(facility!._id, { latitude: -6, longitude: 146 });
  await expect(endSurveillanceSession()).rejects.toMatchObject({
    code: 'PENDING_SYNC_DATA',
    pendingSyncCount: 1,
  });
  // The refusal comes before anything is cleared, so the person is still signed in and can decide.
  expect(keys()).toHaveLength(2);
  // The server must be reachable again for the sign-out to arrive there with status 200.
  await world.heal();
  await endSurveillanceSession({ force: true, discardOfflineData: true });
  expect([keys(), await db.syncQueue.count()]).toEqual([[], 0]);
  const last = (await world.requests('surveillance')).at(-1);
  expect(last).toMatchObject({ path: '/surveillance/auth/logout', status: 200 });
});
