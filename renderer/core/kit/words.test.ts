import { expect, test } from 'vitest';
import { inWords, newestFirst } from './words';

test.each([
  ['self_pay', 'Self pay'],
  ['IN-PROGRESS', 'In progress'],
  ['STAT', 'STAT'],
  ['selfPay', 'Self pay'],
  ['ICU_bed', 'ICU bed'],
  ['Self Pay', 'Self pay'],
  [undefined, ''],
])('%s reads "%s"', (code, words) => expect(inWords(code)).toBe(words));

test('what has no time stands below what has one', () => {
  const rows = ['', '2026-01-02', 'soon', '2026-03-04'];
  expect(newestFirst(rows, row => row)).toEqual(['2026-03-04', '2026-01-02', '', 'soon']);
});
