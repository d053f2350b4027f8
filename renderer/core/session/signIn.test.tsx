/*
 * Runs the session through its whole life against a test world: signing in, the second step,
 * changing the facility, restoring and signing out. Each test opens a fresh world, applies its
 * settings and works in the "admin" scope, so stored keys end in "_admin". Results are checked
 * from three sides: the getters of sessionStore, the raw localStorage entries and the requests
 * that the world has recorded. Failures are staged in the world, so the real request, cache and
 * queue code has to cope with them.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { localCache } from '#core/cache/localCache';
import { applySettings } from '#core/config/settings';
import { apiClient } from '#core/http/apiClient';
import { getAuthToken, setAuthToken } from '#core/http/request';
import { db } from '#core/offline/database';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';
import { sessionStore } from './sessionStore';
import type { SignedIn, TwoStepChallenge } from './signIn';

/**
 * Every account that these tests sign in to shares it.
 */
const password = 'Hospital1!';
let world: TestWorld;

beforeEach(async () => {
  localStorage.clear();
  // Unsent work lives in the database, which clearing localStorage leaves alone; rows of an
  // earlier test would spoil the counts.
  await db.syncQueue.clear();
  setAuthToken(null);
  sessionStore.setSessionScope('admin');
  world = await openWorld();
  // The settings come from the world just opened, so this has to follow it and precede the first
  // request.
  applySettings(world.settings);
});
afterEach(() => world.close());

/**
 * The cast holds only for accounts without a second step; for others the same call gives a
 * challenge.
 */
const signIn = async (emailOrUsername: string) =>
  (await sessionStore.loginWithPassword({ emailOrUsername, password })) as SignedIn;

/**
 * Compares the end of the path, so "/auth/select-facility-doctor" is not counted as
 * "/select-facility".
 */
const asked = async (path: string) => (await world.requests('ehr')).filter(each => each.path.endsWith(path));

describe('signing in', () => {
  test('opens a session in the person’s own facility, with all that is known of it', async () => {
    const { user, token, facilities } = await signIn('doctor@velto.example');
    expect(user).toMatchObject({ name: 'Daniel Okuk', role: 'doctor', roles: ['doctor'] });
    expect(facilities.map(({ name }) => name)).toContain('Hilltop District Hospital');
    expect(token).toBe(getAuthToken());
    // The token must be both held by the page and stored under its scope, or a reload would find
    // no session.
    expect(localStorage.getItem('velto_auth_token_admin')).toBe(token);
    expect({
      name: sessionStore.getFacilityName(),
      type: sessionStore.getFacilityType(),
      currency: sessionStore.getCurrency(),
      taxRate: sessionStore.getTaxRate(),
      country: sessionStore.getFacilityCountryCode(),
      place: sessionStore.getFacilityLocation(),
    }).toEqual({
      name: 'Harbour General Hospital',
      type: 'hospital',
      currency: 'PGK',
      taxRate: 10,
      country: 'PG',
      place: { lat: -9.4805, lng: 147.1537 },
    });
    // Shows that the server accepts the token for this person, beyond its merely being stored.
    expect(await apiClient.get('/auth/me')).toMatchObject({ data: { username: 'doctor' } });
  });

  test('an e-mail address and a user name go under their own names', async () => {
    await signIn('doctor@velto.example');
    await signIn('doctor');
    const bodies = (await asked('/auth/login')).map(({ body }) => body);
    expect(bodies).toMatchObject([{ email: 'doctor@velto.example' }, { username: 'doctor' }]);
    // Matching an object ignores surplus fields, so the missing e-mail address needs a check of
    // its own.
    expect(bodies[1]).not.toHaveProperty('email');
  });

  test('a refused sign-in leaves nobody signed in, not even the person before', async () => {
    await signIn('doctor');
    // The doctor is still signed in at this point; the failed attempt has to end that session as
    // well.
    const wrong = sessionStore.loginWithPassword({ emailOrUsername: 'nurse', password: 'no' });
    await expect(wrong).rejects.toMatchObject({ status: 401, message: expect.stringMatching(/Invalid/) });
    expect(getAuthToken()).toBeNull();
    // Restoring reads the storage, so this shows that the former person's session is gone from
    // there too.
    expect(await sessionStore.restoreSession()).toBeUndefined();
  });

  test('the next person finds no session and no copies of the one before, whose unsent work stays', async () => {
    await signIn('doctor');
    // Leaves a second set of keys ending in "_doctor", which the next sign-in has to find although
    // it happens under "admin".
    sessionStore.copySessionToScope('doctor');
    localCache.saveCollection('patients', [{ _id: 'p1' }]);
    // Only this path is down: the new patient goes to the queue while signing in still works.
    await world.fail({ server: 'ehr', mode: 'down', path: '/patients' });
    await apiClient.post('/patients', { firstName: 'Unsent' });

    const { user } = await signIn('frontdesk');
    expect(localCache.getCollection('patients')).toEqual([]);
    expect(Object.keys(localStorage).filter(key => key.endsWith('_doctor'))).toEqual([]);
    const [row] = await db.syncQueue.toArray();
    // An absent user would also differ from the new one, so the row must first prove to have an
    // owner.
    expect(row?.userId).toBeTruthy();
    expect(row?.userId).not.toBe(user.id);
  });

  test('what a server tells of its own insides is not shown', async () => {
    // Each staged answer serves a single request, so the cases can't run into one another.
    const say = (status: number, body: object) =>
      world.fail({ mode: 'status', status, body, path: 'login', times: 1 });
    // Short messages for people pass, and a list is joined with commas. Technical words, 200
    // characters or an empty body all give the general sentence.
    const cases: [object, string][] = [
      [{ message: 'Your account is locked.' }, 'Your account is locked.'],
      [{ errors: ['One', 'Two'] }, 'One, Two'],
      [{ message: 'SQL error near "users"' }, 'Authentication failed. Please try again.'],
      [{ message: 'x'.repeat(200) }, 'Authentication failed. Please try again.'],
      [{}, 'Authentication failed. Please try again.'],
    ];
    for (const [body, message] of cases) {
      await say(400, body);
      await expect(signIn('doctor')).rejects.toThrow(message);
    }
  });

  test('a platform administrator works without a facility', async () => {
    await signIn('platform');
    expect(sessionStore.getFacilityId()).toBeUndefined();
    // No facility is even asked for, rather than asked for and refused.
    expect(await asked('/select-facility')).toEqual([]);
  });
});

test('a second step opens the session only with its code', async () => {
  // The right password alone gives a challenge, whose fields the later calls send back.
  const challenge = (await sessionStore.loginWithPassword({
    emailOrUsername: 'twostep',
    password,
  })) as TwoStepChallenge;
  expect(challenge).toMatchObject({ requires2FA: true, emailOrUsername: 'twostep' });
  expect(getAuthToken()).toBeNull();
  // Neither the page nor the storage may hold a token before the code is confirmed.
  expect(localStorage.getItem('velto_auth_token_admin')).toBeNull();

  await expect(sessionStore.verifyTwoFactor({ ...challenge, otpCode: 'wrong' })).rejects.toThrow(/code/);
  await sessionStore.resendTwoFactorCode(challenge);
  // The newest message counts, since the sign-in may have sent an earlier code.
  const code = (await world.messages()).at(-1)?.code ?? '';
  const { user } = await sessionStore.verifyTwoFactor({ ...challenge, otpCode: code });
  expect(user.name).toBe('Michael Sere');
  // The facility is taken up after the second step just as after a plain sign-in.
  expect(sessionStore.getFacilityCountryCode()).toBe('PG');
});

describe('changing the facility', () => {
  test('nothing of the former one is left where the new one says nothing', async () => {
    await signIn('doctor');
    // The new facility names no laboratory, so this value would show through if the change only
    // overwrote what it knows.
    sessionStore.setLaboratoryId('old laboratory');
    const [hilltop] = (await world.records('ehr', 'facilities')).filter(({ name }) =>
      /Hilltop/.test(String(name)),
    );
    // The fields are laid over the existing record: its name and place remain, while settings and
    // currency are emptied.
    await world.put('ehr', 'facilities', [
      { _id: hilltop?._id, settings: {}, currency: '', countryCode: 'WS' },
    ]);
    await sessionStore.selectFacility(hilltop?._id ?? '');
    expect(sessionStore.getFacilityName()).toBe('Hilltop District Hospital');
    // The former facility had a rate of 10; falling back to 0 shows that it was removed.
    expect(sessionStore.getTaxRate()).toBe(0);
    expect(sessionStore.getLaboratoryId()).toBeUndefined();
    expect(sessionStore.getFacilityCountryCode()).toBe('WS');
    expect(sessionStore.getFacilityLocation()).toEqual({ lat: -6.0835, lng: 145.3868 });
  });

  test('a full storage gives up copies, not the session', async () => {
    await signIn('doctor');
    const facilityId = sessionStore.getFacilityId() ?? '';
    // With the token gone, selecting the facility has to find new room for it in the full storage.
    localStorage.removeItem('velto_auth_token_admin');
    // Halving from 1,000,000 down to 1 closes ever smaller gaps, until not even one more character
    // fits under such a key.
    for (let size = 1_000_000; size > 0; size = Math.floor(size / 2)) {
      try {
        // The loop has no end condition: it stops when the storage throws because it is full. The
        // keys look like cached copies, which may be given up for the session.
        for (let n = 0; ; n++) localStorage.setItem(`velto_${facilityId}_rc_/${size}/${n}`, 'x'.repeat(size));
      } catch {
        // Full for this size; smaller ones fill the rest.
      }
    }
    await sessionStore.selectFacility(facilityId);
    expect(localStorage.getItem('velto_auth_token_admin')).toBe(getAuthToken());
  });

  test('a refused one changes nothing', async () => {
    await signIn('nurse');
    // Spreading takes a snapshot of the entries; the storage object itself would change along with
    // the test.
    const before = { ...localStorage };
    await expect(sessionStore.selectFacility('elsewhere')).rejects.toThrow('You are not a member');
    // Entries may be added, but each of the earlier ones must still have its value.
    expect({ ...localStorage }).toMatchObject(before);
  });
});

describe('restoring a session', () => {
  // Imitates a reload by dropping the held token, so that restoring depends on what the storage
  // says.
  const reopen = () => {
    setAuthToken(null);
    return sessionStore.restoreSession();
  };

  test('takes it up again, also on the page it was handed to', async () => {
    await signIn('doctor');
    // Copying reads the current scope and does nothing when source and target are the same, so it
    // has to come before the switch.
    sessionStore.copySessionToScope('doctor');
    sessionStore.setSessionScope('doctor');
    expect(await reopen()).toMatchObject({ user: { name: 'Daniel Okuk' } });
    // The facility is selected once more under the doctor page's own address, and only once.
    expect(await asked('/auth/select-facility-doctor')).toHaveLength(1);
    expect(sessionStore.getFacilityName()).toBe('Harbour General Hospital');
  });

  test('keeps it while the server is out of reach', async () => {
    await signIn('doctor');
    // The whole server is down, so the stored user is given back as it is, without asking for the
    // full name.
    await world.fail({ server: 'ehr', mode: 'down' });
    expect(await reopen()).toMatchObject({ user: { name: 'Daniel Okuk' } });
    expect(sessionStore.getFacilityId()).toBeTruthy();
  });

  test('ends it when the server no longer knows it, whatever words it uses', async () => {
    await signIn('doctor');
    // Restoring first sees an error that sounds expired, then asks whether the session is really
    // refused, and only then clears it.
    await world.expireSessions();
    expect(await reopen()).toBeUndefined();
    expect(getAuthToken()).toBeNull();
    expect(localStorage.getItem('velto_auth_token_admin')).toBeNull();
  });

  test('moves somebody who has left their facility to one where they still work', async () => {
    const { user } = await signIn('doctor');
    const former = sessionStore.getFacilityId();
    const account = (await world.records('ehr', 'accounts')).find(({ _id }) => _id === user.id);
    const memberships = account?.memberships as { facilityId: string }[];
    // Only the membership of the open facility is switched off; the others stay, so there is one
    // left to move to.
    const left = memberships.map(each => ({ ...each, isActive: each.facilityId !== former }));
    await world.put('ehr', 'accounts', [{ _id: user.id, memberships: left }]);
    // "Not a member" is no end of the session here: the facility is forgotten and the first one
    // available is picked.
    expect(await reopen()).toBeDefined();
    expect(sessionStore.getFacilityName()).toBe('Hilltop District Hospital');
  });

  test('does not wait for a server that says nothing, and obeys what it says late', async () => {
    const { user } = await signIn('doctor');
    await world.fail({ server: 'ehr', mode: 'slow', path: '/auth/select-facility' });
    // Has to precede the restore, which sets its timer at once. Nothing but setTimeout is
    // replaced, so promises go on as usual.
    vi.useFakeTimers({ toFake: ['setTimeout'] });
    // Not awaited yet: the clock stands still until the next line, so waiting here would never
    // end.
    const reopened = reopen();
    // Exactly the patience that restoring has with a silent server when the facility's features
    // are stored.
    await vi.advanceTimersByTimeAsync(2_500);
    vi.useRealTimers();
    expect(await reopened).toMatchObject({ user: { name: 'Daniel Okuk' } });
    // Listens before the server is healed, since the late answer may raise the event at any moment
    // afterwards.
    const ended = new Promise(listen =>
      window.addEventListener('velto:session-expired', listen, { once: true }),
    );
    // Changed while the answer is still held back, so that what comes late is a refusal for lack
    // of membership.
    await world.put('ehr', 'accounts', [{ _id: user.id, memberships: [] }]);
    await world.heal();
    expect(await ended).toMatchObject({ detail: { message: expect.stringMatching(/^You no longer work/) } });
  });

  test('gives nothing for a session that cannot be read', async () => {
    await signIn('doctor');
    // The token is intact but its user is broken JSON. Such a session is cleared at once, as it
    // would fail the same way each time.
    localStorage.setItem('velto_auth_user_admin', '{');
    expect(await reopen()).toBeUndefined();
    expect(localStorage.getItem('velto_auth_token_admin')).toBeNull();
  });
});

describe('signing out', () => {
  // The server is down only for the one write, which therefore waits in the queue while later
  // calls get through.
  const queueOne = async () => {
    await world.fail({ server: 'ehr', mode: 'down' });
    await apiClient.post('/patients', { firstName: 'Unsent' });
    await world.heal();
  };

  test('ends the session here and on the server', async () => {
    const { token } = await signIn('doctor');
    const copies = () => Object.keys(localStorage).filter(key => key.includes('patients'));
    await apiClient.get('/patients');
    // Copies are written with a delay; without this the storage might still be empty and the check
    // after signing out would prove nothing.
    localCache.flushPendingWrites();
    expect(copies()).not.toEqual([]);
    await sessionStore.logoutSession();
    expect(copies()).toEqual([]);
    expect(sessionStore.getCurrentUser()).toBeUndefined();
    expect(sessionStore.getFacilityId()).toBeUndefined();
    // Puts the old token back on purpose: the refusal shows that the server has ended the session,
    // not just this page.
    setAuthToken(token);
    await expect(apiClient.get('/auth/me', {}, { noOffline: true })).rejects.toMatchObject({ status: 401 });
  });

  test('is refused while the person’s own work waits, and loses it only when told so', async () => {
    await signIn('doctor');
    await queueOne();
    await expect(sessionStore.logoutSession()).rejects.toMatchObject({
      code: 'PENDING_SYNC_DATA',
      pendingSyncCount: 1,
      message: expect.stringContaining('You have 1 unsaved offline change that'),
    });
    // The refusal comes before anything is ended, so the person can go on and let the work be
    // sent.
    expect(getAuthToken()).toBeTruthy();

    await sessionStore.logoutSession({ force: true });
    // Forcing alone leaves the row in the queue for its owner.
    expect(await db.syncQueue.count()).toBe(1);

    await signIn('frontdesk');
    await queueOne();
    await sessionStore.logoutSession({ force: true, discardOfflineData: true });
    // Two rows were waiting, one of each person. Discarding takes only the row of the one who
    // signs out, so the doctor's remains.
    expect(await db.syncQueue.count()).toBe(1);
  });
});
