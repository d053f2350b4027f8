import { expect, test } from 'vitest';
import { readNumber } from './typedNumber';

test.each<[string, number | string]>([
  ['38.5', 38.5],
  ['38,5', 38.5],
  ['12,50', 12.5],
  [' .5 ', 0.5],
  ['−3', -3],
  ['1,500', '1500 or 1.5?'],
  ['-12,345', '-12345 or -12.345?'],
  ['1,500.5', 1500.5],
  ['1,500,000', 1_500_000],
  ['1,5000', 1.5],
  ['0,123', 'Write 0.123 with a point'],
  [',123', 'Write 0.123 with a point'],
  ['6.8 H', 'Not a number'],
  ['12e1', 'Not a number'],
  ['<0.4', 'Not a number'],
  ['1.2.3', 'Not a number'],
  [' ', 'empty'],
])('"%s" is read as %s', (text, expected) => {
  const read = readNumber(text);
  expect('value' in read ? read.value : 'message' in read ? read.message : read.state).toBe(expected);
});
