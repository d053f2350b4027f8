/*
 * Runs the whole completion of a set-up against test servers and watches what the page is told and
 * what the browser stores. Each test starts a new world, builds a page of spies and lets the
 * set-up register and sign in. The first tests cover new facilities, including a failed sign-in, a
 * second factor and taken names; the last group covers facilities that exist already, where
 * nothing may be announced before the person proves to belong there.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { getFacilityName, getTaxRate, setSessionScope } from '#core/session/sessionStore';
import type { TestWorld } from '#servers/kit/testWorld';
import { SAMPLE_PASSWORD } from '#servers/sample/people';
import { startPage } from '#ui/testing/startWork';
import type { FacilitySetupPage } from '../setupSteps';
import { emptyAccount } from './accountRules';
import { completeFacilitySetup } from './completeFacilitySetup';
import { emptyFacility } from './facilityRules';

let world: TestWorld;

beforeEach(async () => {
  world = await startPage({ sample: false });
  // The scope becomes the ending of the storage keys, which is why the tests read names that end
  // in _admin.
  setSessionScope('admin');
});

/**
 * Valid answers that the tests spread and change one at a time, so a refusal can be traced to that
 * change.
 */
const account = {
  ...emptyAccount,
  adminFirstName: 'Ana',
  adminLastName: 'Vula',
  adminUsername: 'ana',
  password: 'Suva-2026!',
  currency: 'FJD',
  taxRate: 9,
};

/**
 * The changes come last and so win over the sample facts, which win over the empty values. Every
 * call makes new spies, so a second page in one test counts its own calls.
 */
function pageFor(orgType: string, changes: object = {}) {
  const info = { hospitalName: 'Bay Health', emailAddress: 'office@bay.example', address: 'Bay Road' };
  const page: FacilitySetupPage = {
    orgType,
    facilityInfo: { ...emptyFacility(orgType), ...info, ...changes },
    registered: vi.fn(),
    askForCode: vi.fn(),
    askToSignIn: vi.fn(),
    signedIn: vi.fn(),
  };
  return page;
}

test('a registered administrator is signed in, with the facts of their facility in place', async () => {
  // The link needs a laboratory that exists. Without one the id would be undefined, no link
  // request would be sent, and the last expectation would fail.
  const [laboratory] = await world.records('lis', 'laboratories');
  const page = pageFor('clinic', { linkedLaboratoryId: laboratory?._id });
  await completeFacilitySetup(account, page);
  expect(page.signedIn).toHaveBeenCalledWith(expect.objectContaining({ name: 'Ana Vula', username: 'ana' }));
  const stored = (key: string) => localStorage.getItem(`velto_${key}_admin`);
  expect([stored('facility_type'), stored('currency'), getTaxRate(), getFacilityName()]).toEqual([
    'clinic',
    'FJD',
    9,
    'Bay Health',
  ]);
  // The set-up swallows a failed link, so its outcome shows in the server's request log and not in
  // an error.
  const linked = (await world.requests('ehr')).find(({ path }) => path.includes('/default-laboratory/'));
  expect(linked?.status).toBe(200);
});

test('a registration whose sign-in fails stays done, and names the account for the form', async () => {
  // Registration goes through and the one sign-in attempt fails. For a new facility that failure
  // is caught and leads to askToSignIn instead of a rejection.
  await world.fail({ server: 'ehr', mode: 'down', path: '/auth/login', times: 1 });
  const page = pageFor('hospital');
  await completeFacilitySetup(account, page);
  expect(page.askToSignIn).toHaveBeenCalled();
  // Both names that the administrator may sign in with are listed, the email address first.
  const pending = expect.objectContaining({
    name: 'Bay Health',
    administrators: ['office@bay.example', 'ana'],
  });
  expect(page.registered).toHaveBeenCalledWith(pending, expect.any(Array), 'ana');
});

test('a server that wants a code gets it from the page; a pharmacy waits for nobody', async () => {
  const page = pageFor('pharmacy');
  await completeFacilitySetup({ ...account, require2FA: true }, page);
  // A new pharmacy is not awaited, so the facility is undefined and the departments are empty. The
  // call comes before the sign-in, and thus also before the code is asked for.
  expect(page.registered).toHaveBeenCalledWith(undefined, [], 'ana');
  expect(page.askForCode).toHaveBeenCalledWith(expect.objectContaining({ email: 'office@bay.example' }));
});

test.each([
  [{ emailAddress: 'admin@velto.example' }, {}, /^This email is already registered to an existing facility/],
  [{}, { adminUsername: 'admin' }, 'This username is taken'],
])('what is taken is named, and nothing is signed in: %j %j', async (info, changes, text) => {
  // The first column changes the facility and the second the account, so each row has one thing
  // that is taken.
  const page = pageFor('hospital', info);
  await expect(completeFacilitySetup({ ...account, ...changes }, page)).rejects.toThrow(text);
  expect(page.registered).not.toHaveBeenCalled();
  // The refusal comes from the registration, which precedes the sign-in, so no token can have been
  // stored.
  expect(localStorage.getItem('velto_auth_token_admin')).toBeNull();
});

describe('a facility that exists already', () => {
  // Collects the keys of a session and of a facility's identity, whatever their scope; an empty
  // list means that the refused attempt left none of them behind.
  const stored = () => Object.keys(localStorage).filter(key => /auth_|facility_(id|name|type)/.test(key));

  test('is not announced as set up to who has no account there', async () => {
    await completeFacilitySetup(account, pageFor('clinic'));
    // Makes the browser forget the first run while the server keeps the facility.
    localStorage.clear();
    const page = pageFor('clinic');
    // The differing password makes the sign-in fail, which for an existing facility becomes the
    // refusal below.
    const again = completeFacilitySetup({ ...account, password: 'Another-2026!' }, page);
    await expect(again).rejects.toThrow('This facility is registered already.');
    expect(page.registered).not.toHaveBeenCalled();
    expect(stored()).toEqual([]);
  });

  test('does not give its name to the session of who works elsewhere', async () => {
    const emailAddress = 'admin@velto.example';
    // The facility carries the email address of somebody who works at another one. Their password
    // is right, so the sign-in succeeds and the refusal must come from the later check of where
    // they belong.
    await world.put('ehr', 'facilities', [
      { _id: 'hill', name: 'Hill Clinic', email: emailAddress, organizationType: 'clinic' },
    ]);
    const page = pageFor('clinic', { hospitalName: 'Hill Clinic', emailAddress });
    const set = completeFacilitySetup({ ...account, password: SAMPLE_PASSWORD }, page);
    await expect(set).rejects.toThrow('This facility is registered already.');
    expect(page.signedIn).not.toHaveBeenCalled();
    // By then a sign-in had taken place, so this shows that its keys were cleared again.
    expect(stored()).toEqual([]);
  });

  test('is gone on with by its own administrator, whose first answer was lost', async () => {
    await completeFacilitySetup(account, pageFor('clinic'));
    localStorage.clear();
    const page = pageFor('clinic');
    // The same answers sent twice: the facility is found to exist, the password fits, and the
    // set-up ends in signedIn as it would the first time.
    await completeFacilitySetup(account, page);
    expect(page.signedIn).toHaveBeenCalledWith(expect.objectContaining({ username: 'ana' }));
    expect(getFacilityName()).toBe('Bay Health');
  });
});
