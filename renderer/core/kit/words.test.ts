import { expect, test } from 'vitest';
import { inWords, looksLikeEmail, newestFirst } from './words';

test.each([
  ['self_pay', 'Self pay'],
  ['IN-PROGRESS', 'In progress'],
  ['STAT', 'STAT'],
  ['selfPay', 'Self pay'],
  ['ICU_bed', 'ICU bed'],
  ['gp_mobile', 'GP mobile'],
  ['ct_scan', 'CT scan'],
  ['chest_x_ray', 'Chest X-ray'],
  ['Self Pay', 'Self pay'],
  [undefined, ''],
])('%s reads "%s"', (code, words) => expect(inWords(code)).toBe(words));

test('what has no time stands below what has one', () => {
  const rows = ['', '2026-01-02', 'soon', '2026-03-04'];
  expect(newestFirst(rows, row => row)).toEqual(['2026-03-04', '2026-01-02', '', 'soon']);
});

test('what is no address is not taken for one', () => {
  expect(['a@b.org', 'a@b', 'a b@c.org', 'a@@c.org', ''].map(looksLikeEmail)).toEqual([
    true,
    false,
    false,
    false,
    false,
  ]);
});
