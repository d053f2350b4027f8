/*
 * Checks the user name rules on both sides: which fault is reported, and what cleaning makes of
 * typed text.
 */
import { expect, test } from 'vitest';
import { sanitizeUsername, validateUsername } from './usernameRules';

// The 17 capitals break two rules, and the expected text shows that length is judged before
// characters.
test.each([
  ['', undefined],
  ['ab', 'Username must be at least 3 characters.'],
  ['ABCDEFGHIJKLMNOPQ', 'Username must be at most 16 characters.'],
  ['wardEn', 'Only lowercase letters, numbers, and underscores are allowed.'],
  ['ward 4', 'Only lowercase letters, numbers, and underscores are allowed.'],
  ['ward_clerk_42', undefined],
])('the user name "%s": %s', (name, problem) => {
  expect(validateUsername(name)).toBe(problem);
});

test('a missing user name is a fault only where one is required', () => {
  expect(validateUsername(undefined, { required: true })).toBe('Username is required.');
});

test('what was typed becomes an acceptable user name', () => {
  expect(sanitizeUsername('Ward.Clerk-42')).toBe('wardclerk42');
  // Twenty letters are cut to the first sixteen, ending at "p".
  expect(sanitizeUsername('abcdefghijklmnopqrst')).toBe('abcdefghijklmnop');
  expect(sanitizeUsername(null)).toBe('');
});
