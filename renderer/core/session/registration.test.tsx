/*
 * Tests registration, password reset and the password rules through the session store, against the
 * servers of a test world. Each test starts with a fresh page as an administrator without sample
 * data, so facilities and accounts come from the test itself or from the world's own basics. The
 * shared registration holds some deliberately awkward values, which show how the request body is
 * cleaned up.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import type { TestWorld } from '#servers/kit/testWorld';
import { startPage } from '#ui/testing/startWork';
import { checkPasswordRules, type Registration, sessionStore } from './sessionStore';

let world: TestWorld;

beforeEach(async () => {
  sessionStore.setSessionScope('admin');
  world = await startPage({ sample: false });
});

const password = 'Seaside#1$';
const seaside: Registration = {
  facilityInfo: {
    hospitalName: 'Seaside Clinic',
    facilityType: 'clinic',
    emailAddress: 'office@seaside.example',
    address: '1 Beach Road, Suva, Fiji',
    levelScheme: 'FJ',
    serviceLevel: 'abc',
    hasBirthManagement: false,
  },
  securitySettings: {
    adminFirstName: 'Mere',
    adminLastName: 'Vula',
    adminUsername: 'mere',
    password,
    currency: 'FJD',
    taxRate: '9',
    sessionTimeout: '0',
  },
};

test('a new facility is registered, and its administrator signs in to it', async () => {
  const registered = await sessionStore.registerFacility(seaside);
  expect(registered).toMatchObject({
    adminUsername: 'mere',
    adminFirstName: 'Mere',
    facilityName: 'Seaside Clinic',
    departments: expect.arrayContaining([expect.objectContaining({ name: 'Outpatients', state: 'enabled' })]),
  });
  const [sent] = (await world.requests('ehr')).filter(({ method }) => method === 'POST');
  // The form's '0' for the session timeout is not kept: it falls back to 30. The tax rate '9'
  // arrives as the number 9.
  expect(sent?.body).toMatchObject({ settings: { system: { sessionTimeout: 30 }, billing: { taxRate: 9 } } });
  // The service level 'abc' is no number, so the scheme 'FJ' is dropped along with it.
  expect(sent?.body).not.toHaveProperty('levelScheme');

  await sessionStore.loginWithPassword({ emailOrUsername: 'mere', password });
  expect(sessionStore.getFacilityId()).toBe(registered.facilityId);
  expect(sessionStore.getCurrency()).toBe('FJD');
  // The form has no country field filled in; 'Fiji' stands only at the end of the address.
  expect(sessionStore.getFacilityCountry()).toBe('Fiji');
  expect(sessionStore.isBirthManagementEnabled()).toBe(false);
});

describe('a name that is taken', () => {
  test('is one’s own when the e-mail address matches too: the first answer was lost', async () => {
    const { facilityId } = await sessionStore.registerFacility(seaside);
    const { facilityInfo } = seaside;
    // Only upper and lower case differ, which the comparison of name and address ignores.
    const again = { ...facilityInfo, hospitalName: 'SEASIDE clinic', emailAddress: 'Office@Seaside.example' };
    expect(await sessionStore.registerFacility({ ...seaside, facilityInfo: again })).toMatchObject({
      facilityId,
    });
  });

  test('is never taken over by somebody with another address', async () => {
    await sessionStore.registerFacility(seaside);
    // A copy, since localStorage itself would change along with what the test does.
    const before = { ...localStorage };
    // The empty address matters as well: sameText never lets empty text match, so a name alone
    // cannot claim a facility.
    for (const emailAddress of ['other@seaside.example', '']) {
      const facilityInfo = { ...seaside.facilityInfo, emailAddress };
      await expect(sessionStore.registerFacility({ ...seaside, facilityInfo })).rejects.toThrow();
    }
    expect({ ...localStorage }).toMatchObject(before);
  });
});

test('a server out of reach is said to be so, and nothing is stored', async () => {
  await world.fail({ mode: 'down' });
  await expect(sessionStore.registerFacility(seaside)).rejects.toThrow('Unable to reach the server.');
  // Registration throws before it reaches storeFacts, so no name is left behind.
  expect(sessionStore.getFacilityName()).toBeUndefined();
});

test('a password is reset with the code that was sent', async () => {
  await sessionStore.requestPasswordReset({ emailOrUsername: 'nurse' });
  // Should no message have come, the empty code makes the reset below fail instead of passing
  // unnoticed.
  const otpCode = (await world.messages()).at(-1)?.code ?? '';
  const reset = { otpCode, newPassword: password, confirmPassword: password, emailOrUsername: 'nurse' };
  // Refused before any request, so the code is still unused for the steps that follow.
  await expect(sessionStore.resetPasswordWithOtp({ ...reset, confirmPassword: 'x' })).rejects.toThrow(
    'do not match',
  );
  await expect(sessionStore.resetPasswordWithOtp({ ...reset, otpCode: '1' })).rejects.toThrow(/code/);
  await sessionStore.resetPasswordWithOtp(reset);
  const session = await sessionStore.loginWithPassword({ emailOrUsername: 'nurse', password });
  expect(session).toMatchObject({ user: { username: 'nurse' } });
});

test('what a password lacks', () => {
  expect(checkPasswordRules('')).toHaveLength(5);
  // Eight characters with both cases and a digit, but '#' is not among the special characters that
  // count.
  expect(checkPasswordRules('Abcdef1#')).toEqual(['One special character (@$!%*?&)']);
  // C, O, L and E satisfy the uppercase rule; 'é' lies outside a-z, so the lowercase rule alone
  // fails.
  expect(checkPasswordRules('ÉCOLEé1$')).toEqual(['One lowercase letter']);
  // '#' may appear in a password; it is '$' that satisfies the last rule.
  expect(checkPasswordRules(password)).toEqual([]);
});
