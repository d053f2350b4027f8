/*
 * Checks how typed or pasted text is cut down to the digits of a six-box code.
 */
import { expect, test } from 'vitest';
import { lastDigit, pastedCode } from './codeDigits';

// The focus counts from zero: two digits go on at 2, six or more stay on the last box, 5.
test.each([
  ['12-34 56', '123456', 5],
  ['your code: 7 8', '78', 2],
  ['1234567', '123456', 5],
])('pasting "%s" gives %s and goes on at box %i', (text, digits, focus) => {
  const pasted = pastedCode(text);
  expect([pasted?.boxes.join(''), pasted?.boxes.length, pasted?.focus]).toEqual([digits, 6, focus]);
});

test('a text without digits changes nothing', () => expect(pastedCode('none')).toBeUndefined());

test('a box keeps the last digit of what it gets', () => {
  expect([lastDigit('48'), lastDigit('4x'), lastDigit('x')]).toEqual(['8', '4', '']);
});
