/*
 * Checks the rules of the account set-up by example: which addresses count as governmental, how
 * the remaining seconds are written, and how one refusal reads at two different steps.
 */
import { expect, test } from 'vitest';
import { ApiError } from '#core/http/ApiError';
import { codeErrorText, completionErrorText, countDownText, isGovernmentEmail } from './accountSetupRules';

test.each([
  ['a@health.gov', true],
  ['a@health.GOV.ws', true],
  ['a@salud.gob.mx', true],
  ['a@navy.mil', true],
  ['a@gov', false],
  ['health.gov', false],
  ['a@health.gov.example.com', false],
])('%s belongs to a government: %s', (address, expected) => {
  expect(isGovernmentEmail(address)).toBe(expected);
});

test('the time left reads like a clock', () => {
  expect([600, 65, 0].map(countDownText)).toEqual(['10:00', '01:05', '00:00']);
});

test('only a refused code reads as one', () => {
  // This message contains "invalid", so the code step rewrites it as a bad code, while the
  // completion step passes it on unchanged.
  const refused = new ApiError('Invalid password', { status: 400 });
  expect(codeErrorText(refused)).toBe('Invalid or expired OTP. Please request a new code.');
  expect(completionErrorText(refused)).toBe('Invalid password');
  expect(completionErrorText(new ApiError('Taken', { status: 409 }))).toMatch(/^This email is already/);
});
