/*
 * Checks how the stored session is read, handed to another page's scope, ended from another window
 * and used to narrow lists. Most cases write keys straight into localStorage and then ask the
 * getters of sessionStore or the helpers of requestScope, with no server behind them. The
 * registration flags and the default laboratory need server answers, so those two start a world of
 * their own. Storage, scope and token are shared by the whole module and are therefore reset
 * around each test.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { listen } from '#core/events/windowEvents';
import { ensureToken, getAuthToken, setAuthToken } from '#core/http/request';
import { startPage, startWork, workAs } from '#ui/testing/startWork';
import { countryCodeOf, countryOf } from './facilityRecord';
import {
  filterByFacility,
  filterByFacilityIds,
  getFacilityScope,
  getLabAndFacilityScope,
  scopeRefusedResult,
} from './requestScope';
import { sessionStore } from './sessionStore';

/**
 * Keys are given without their prefix: "tax_rate" lands in "velto_tax_rate", and "tax_rate_doctor"
 * in the key that the doctor scope reads.
 */
const put = (entries: Record<string, string>) => {
  for (const [key, value] of Object.entries(entries)) localStorage.setItem(`velto_${key}`, value);
};

beforeEach(() => {
  localStorage.clear();
  // The scope is a module variable that clearing the storage doesn't touch; a test that ended in
  // "doctor" would otherwise make the next one read suffixed keys.
  sessionStore.setSessionScope('');
});
// The page's token is held apart from localStorage, so it has to be dropped separately.
afterEach(() => setAuthToken(null));

describe('what the storage says', () => {
  // Each row is stored text and what the getters make of it. Coordinates of "0" are a real place,
  // while a latitude without a longitude gives none. Births depend on the exact type "hospital",
  // and for deaths only "false" switches off, so "0" leaves them on.
  test.each([
    ['nothing', {}, { currency: 'USD', tax: 0, births: false, deaths: true, place: undefined }],
    [
      'a hospital',
      { facility_type: 'hospital', tax_rate: '7.5', facility_lat: '0', facility_lng: '0' },
      { currency: 'USD', tax: 7.5, births: true, deaths: true, place: { lat: 0, lng: 0 } },
    ],
    [
      'flags that were switched off',
      { facility_type: 'hospital', birth_management: 'false', death_management: 'false', facility_lat: '1' },
      { currency: 'USD', tax: 0, births: false, deaths: false, place: undefined },
    ],
    [
      'odd values',
      {
        facility_type: 'Hospital',
        tax_rate: 'abc',
        death_management: '0',
        facility_features: '{',
        currency: '',
      },
      { currency: 'USD', tax: 0, births: false, deaths: true, place: undefined },
    ],
  ])('%s', (_name, stored, expected) => {
    put(stored);
    expect({
      currency: sessionStore.getCurrency(),
      tax: sessionStore.getTaxRate(),
      births: sessionStore.isBirthManagementEnabled(),
      deaths: sessionStore.isDeathManagementEnabled(),
      place: sessionStore.getFacilityLocation(),
    }).toEqual(expected);
    // Holds for every row, also for the one whose stored features are the broken text "{".
    expect(sessionStore.getStoredFacilityFeatures()).toBeUndefined();
  });
});

describe('handing a session to another page', () => {
  const session = { auth_token: 't', auth_user: '{"id":"ana"}', facility_id: 'f1', currency: 'PGK' };

  test('keeps what the same person has there for the same facility', () => {
    // User and facility agree in both scopes, so nothing is removed first. The tax rate isn't
    // among the copied keys: the 5 survives from the doctor scope, while PGK arrives with the
    // copy.
    put({ ...session, auth_user_doctor: '{"id":"ana"}', facility_id_doctor: 'f1', tax_rate_doctor: '5' });
    sessionStore.copySessionToScope('doctor');
    sessionStore.setSessionScope('doctor');
    expect([sessionStore.getCurrency(), sessionStore.getTaxRate()]).toEqual(['PGK', 5]);
  });

  test.each([
    ['somebody else', { auth_user_doctor: '{"id":"ben"}', facility_id_doctor: 'f1' }],
    ['another facility', { auth_user_doctor: '{"id":"ana"}', facility_id_doctor: 'f2' }],
  ])('leaves nothing of %s there', (_name, former) => {
    // One difference, in the user or in the facility, is enough to empty the doctor scope before
    // copying. Neither the tax rate nor the laboratory is copied, so anything found there
    // afterwards would be a leftover.
    put({ ...session, ...former, tax_rate_doctor: '5', laboratory_id_doctor: 'l2' });
    sessionStore.copySessionToScope('doctor');
    sessionStore.setSessionScope('doctor');
    expect([sessionStore.getTaxRate(), sessionStore.getLaboratoryId()]).toEqual([0, undefined]);
    expect(sessionStore.getCurrentUser()?.id).toBe('ana');
  });
});

test('a sign-out in another window ends the session here, a change of the profile doesn’t', () => {
  const expired = vi.fn();
  const stop = listen('velto:session-expired', expired);
  // Browsers send a storage event only to the other windows, so a write made here has to be
  // followed by an event sent by hand. The storage changes first, as it would have by the time a
  // real event arrives.
  const inOtherWindow = (user: string | null) => {
    if (user) localStorage.setItem('velto_auth_user', user);
    else localStorage.removeItem('velto_auth_user');
    window.dispatchEvent(new StorageEvent('storage', { key: 'velto_auth_user' }));
  };
  // Storing the session also makes "ana" the owner of this page, against whom the later users are
  // compared.
  sessionStore.storeSession('t', { id: 'ana', email: '', name: 'Ana', role: 'nurse', roles: [] });
  setAuthToken('t');
  inOtherWindow('{"id":"ana","name":"Anna"}');
  expect(expired).not.toHaveBeenCalled();
  inOtherWindow(null);
  expect(expired).toHaveBeenCalledOnce();

  // The stored token is now that of "ben", while this page belonged to "ana". The restorer must
  // not pick it up, or her page would go on with his rights.
  localStorage.setItem('velto_auth_token', 'bens');
  inOtherWindow('{"id":"ben"}');
  ensureToken();
  expect(getAuthToken()).toBeNull();
  stop();
});

test('the registration flags follow the server until the watch ends', async () => {
  const { facilityId } = await startWork('doctor', { sample: false });
  // Births start as "false" against the server's true, so there is a change to report.
  put({ facility_id: facilityId, birth_management: 'false', death_management: 'true' });
  const changed = vi.fn();
  const stop = sessionStore.watchFacilityManagementFlags(changed);
  // The answer comes some time after the watch starts, hence the polling. Exactly one call with
  // one argument is accepted.
  await expect.poll(() => changed.mock.calls).toEqual([[{ enabled: true }]]);
  expect(sessionStore.isBirthManagementEnabled()).toBe(true);
  stop();
});

test('one lookup of the default laboratory serves everybody, and a failed one is asked again', async () => {
  const world = await startPage({ sample: false });
  // Counts over the whole life of the world, so the later figure of 2 includes the first lookup.
  const lookups = async () =>
    (await world.requests('ehr')).filter(({ path }) => /default-lab/.test(path)).length;
  await workAs(world, 'doctor');
  await world.fail({ mode: 'status', status: 500, path: 'default-laboratory' });
  const ask = () => sessionStore.getDefaultLaboratoryId('f1');
  // Both ask before an answer is there and share one request. A failed lookup gives undefined
  // instead of rejecting.
  expect(await Promise.all([ask(), ask()])).toEqual([undefined, undefined]);
  expect(await lookups()).toBe(1);
  // A "failure" with status 200 simply puts this body in place of the server's own answer.
  await world.failOnly({
    mode: 'status',
    status: 200,
    body: { data: { laboratoryId: 'l1' } },
    path: 'default-laboratory',
  });
  // The first call asks again because the failure was not kept; the second gets the kept "l1",
  // which brings the total to 2.
  expect([await ask(), await ask()]).toEqual(['l1', 'l1']);
  expect(await lookups()).toBe(2);
});

test('a facility’s country is found wherever it stands', () => {
  // In a plain address the country is the part after the last comma; without a comma nothing is
  // guessed.
  expect(countryOf({ address: '1 Beach Road, Suva, Fiji' })).toBe('Fiji');
  expect(countryOf({ address: 'Suva' })).toBe('');
  expect(countryOf({ address: { country: 'Fiji' } })).toBe('Fiji');
  expect(countryCodeOf({ currency: 'FJD' })).toBe('FJ');
  // A country code that is given outright wins over the one derived from the currency, which would
  // be FJ.
  expect(countryCodeOf({ countryIso2: 'PG', currency: 'FJD' })).toBe('PG');
});

describe('keeping to one’s own facility', () => {
  test('the session’s facility wins over the one that is asked for', async () => {
    expect(getFacilityScope({ facilityId: 'asked' })).toEqual({ facilityId: 'asked' });
    expect(getLabAndFacilityScope()).toBeUndefined();
    put({ facility_id: 'own' });
    expect(getFacilityScope({ facilityId: 'asked' })).toEqual({ facilityId: 'own' });
    expect(getLabAndFacilityScope()).toEqual({ facilityId: 'own' });
    expect(await scopeRefusedResult('/samples', [])).toEqual({ data: [], _scopeRefused: true });
  });

  test('records of others are left out, those without a facility stay', () => {
    const own = [{ facilityId: 'own' }, { facility: { id: 'own' } }, { facility: 'own' }, {}];
    // Its facility is another one, yet it stays because the identifier asked for is that of its
    // laboratory.
    const laboratory = { facilityId: 'other', laboratory: { _id: 'own' } };
    expect(filterByFacility([...own, laboratory, { facilityId: 'other' }], 'own')).toEqual([
      ...own,
      laboratory,
    ]);
    expect(filterByFacility({ message: 'no list' }, 'own')).toEqual([]);

    // The match sits two levels down: "order" is one of the searched holders, and its pharmacy
    // names "parent".
    const nested = { facilityId: 'other', order: { pharmacy: { _id: 'parent' } } };
    expect(filterByFacilityIds([nested, { facilityId: 'other' }, {}], ['own', 'parent'])).toEqual([
      nested,
      {},
    ]);
    // Blank identifiers are dropped, which leaves no facility to filter by, and the list comes
    // back whole.
    expect(filterByFacilityIds([nested], ['', null])).toEqual([nested]);
  });
});
