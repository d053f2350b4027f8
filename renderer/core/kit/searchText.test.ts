import { expect, test } from 'vitest';
import { holdsTyped } from './searchText';

test.each([
  ['400mg', 'Ibuprofen 400 mg tablet', true],
  ['ibuprofen 400 mg', 'Ibuprofen 400mg tablet', true],
  ['40 mg', 'Ibuprofen 400 mg', false],
  ['tuipulotu', 'Sione Tu‘ipulotu', true],
])('"%s" in "%s": %s', (typed, text, found) => expect(holdsTyped(text, typed)).toBe(found));
