/*
 * Pins the pure rules of the laboratory set-up with worked values: short codes, clock times,
 * opening hours and the wording of errors. None of them needs a server or a page.
 */
import { expect, test } from 'vitest';
import { ApiError } from '#core/http/ApiError';
import {
  codeOf,
  distinctCodes,
  emptyLabFacility,
  in24Hours,
  labSetupErrorText,
  withOperatingHours,
} from './labSetupRules';

test.each([
  ["St. Mary's Lab 2", 10, 'STMARYSLAB'],
  ['!?', 10, 'LAB'],
])('"%s" has the code %s', (name, length, code) => expect(codeOf(name, length, 'LAB')).toBe(code));

// The second name is cut to seven letters to make room for its 2. The last two names have no
// letter or digit, so both start from DEPT.
test('names that begin alike get codes of their own', () => {
  const code = distinctCodes(8, 'DEPT');
  expect(['Biochemistry', 'Biochemistry 2', '…', '–'].map(name => code(name))).toEqual([
    'BIOCHEMI',
    'BIOCHEM2',
    'DEPT',
    'DEPT2',
  ]);
});

// Twelve is the odd hour: it is 0 in the morning and stays 12 after noon.
test.each([
  ['12', '00', 'AM', '00:00'],
  ['12', '30', 'PM', '12:30'],
  ['5', '00', 'PM', '17:00'],
])('%s:%s %s is %s', (hour, minute, period, text) => expect(in24Hours(hour, minute, period)).toBe(text));

test('every day gets the same hours', () => {
  const hours = (values: object) =>
    withOperatingHours({ ...emptyLabFacility, ...values }).operatingHours as Record<string, string>;
  // Only the opening hour is changed, so the end comes from the empty form's 5:00 PM, and the
  // single digit 6 is padded.
  expect(hours({ timing: 'Custom', fromHour: '6' }).monday).toBe('06:00-17:00');
  expect(Object.values(hours({ timing: 'Night (8 PM to 8 AM)' }))).toEqual(Array(7).fill('20:00-08:00'));
});

test('a name or address that is taken is told in the laboratory’s words', () => {
  // The capitals show that the match ignores case.
  expect(labSetupErrorText(new ApiError('E11000 Duplicate Key'))).toMatch(/^A laboratory with this name/);
  expect(labSetupErrorText(new ApiError('Disk full'))).toBe('Disk full');
  expect(labSetupErrorText(undefined)).toBe('Setup failed. Please try again.');
});
