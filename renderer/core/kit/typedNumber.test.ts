import { expect, test } from 'vitest';
import { TYPED_NUMBERS } from './testing/typedNumbers';
import { readNumber } from './typedNumber';

test.each([...TYPED_NUMBERS, [' ', 'empty'] as const])('"%s" is read as %s', (text, expected) => {
  const read = readNumber(text);
  expect('value' in read ? read.value : 'message' in read ? read.message : read.state).toBe(expected);
});
