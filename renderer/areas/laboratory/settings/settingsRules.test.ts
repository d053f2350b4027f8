/*
 * Checks the pure rules of the settings pages: what a saved laboratory form sends, which forms are
 * refused, how notification answers are read and how initials are made.
 */
import { expect, test } from 'vitest';
import {
  channelsOf,
  laboratoryBody,
  laboratoryOf,
  laboratoryProblem,
  profileInitials,
  profileOf,
} from './settingsRules';

test('an emptied field is taken back, one that never was there is left out', () => {
  const { form: saved } = laboratoryOf({ id: 'l1', name: 'Harbour', licenseNumber: 'L-9', phone: '123' });
  // The comma in "0,5" is read as a decimal sign. Currency was never in the answer, so the
  // expected USD is the default of laboratoryOf; e-mail, website, address and type are empty on
  // both sides and so must be missing from the body.
  const sent = laboratoryBody({ ...saved, licenseNumber: '', taxRate: '0,5' }, saved);
  expect(sent).toEqual({
    name: 'Harbour',
    currency: 'USD',
    taxRate: 0.5,
    licenseNumber: null,
    phone: '123',
  });
});

test.each([
  ['0.005', 'Harbour', undefined],
  ['101', 'Harbour', 'Tax rate must be a number between 0 and 100.'],
  ['', 'Harbour', 'Tax rate must be a number between 0 and 100.'],
  ['5', '  ', 'Laboratory name is required.'],
])('tax rate "%s" of "%s"', (taxRate, name, problem) => {
  // The rows overwrite the default tax rate "0", so an emptied field is refused although a
  // laboratory without a rate is not.
  expect(laboratoryProblem({ ...laboratoryOf({ id: 'l1' }).form, taxRate, name })).toBe(problem);
});

test('preferences hold every channel, on only where the server says so', () => {
  // The word 'yes' is not the boolean true and counts as off; sms is missing altogether and still
  // comes back complete.
  const { email, sms } = channelsOf({ data: { preferences: { email: { enabled: true, lowStock: 'yes' } } } });
  expect(email).toMatchObject({ enabled: true, lowStock: false });
  expect(sms).toEqual({ enabled: false, criticalResults: false, qcFailures: false });
});

test.each([
  [{ firstName: 'Maria', lastName: 'del Mar' }, 'MM'],
  [{ firstName: 'Maria' }, 'MA'],
  [{ id: 's1' }, '?'],
])('initials of %j', (profile, initials) => expect(profileInitials(profileOf(profile))).toBe(initials));
